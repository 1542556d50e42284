/*
 * Builds a button from layers that it owns, and turns a click on it into two functor calls, the
 * sound and then the action. Layers go in through addLayer, which attaches the node and tells the
 * layer the button's size; later size changes are passed on to them as well. Touches are accepted
 * or refused by hitTest, and clicks arrive in onClick.
 */
#include "UI/CommonWidgets/QKButton/QKButton.h"

#include "QK/Debug/QKLog.h"
#include "UIExtensions/GameButtons/ButtonsProtocol.h"

using namespace engine;

namespace {

bool isEmpty(const QKButtonLayer* layer) { return !layer || !layer->getNode(); }

}  // namespace

QKButton* QKButton::create(const QKFunctorT<void>& clickFunctor) {
    return createAutoreleased<QKButton>([&](QKButton* button) { return button->init(clickFunctor); });
}

bool QKButton::init(QKFunctorT<void> functor) {
    Widget::init();
    clickFunctor = std::move(functor);
    setClickListener([this](RefCounted* sender) { onClick(sender); });
    setAnchorPoint({0.5f, 0.5f});
    setTouchEnabled(true);
    return true;
}

void QKButton::setBackgroundLayer(std::unique_ptr<QKButtonLayer> layer) {
    if (isEmpty(layer.get())) return;
    // The size is set first, so that addLayer gives the new layer its final size; earlier layers
    // are adjusted by the same call.
    setContentSize(layer->getNode()->getContentSize());
    backgroundLayer = layer.get();
    addLayer(std::move(layer));
}

void QKButton::setLabelLayer(std::unique_ptr<QKButtonLayerStringed> layer) {
    if (isEmpty(layer.get())) return;
    // Taken before the move empties the pointer. It stays valid because layers are never removed
    // from the vector.
    labelLayer = layer.get();
    addLayer(std::move(layer));
}

void QKButton::addLayer(std::unique_ptr<QKButtonLayer> layer) {
    if (isEmpty(layer.get())) return;
    addChild(layer->getNode());
    layer->buttonContentSizeChanged(getContentSize());
    layers.push_back(std::move(layer));
}

void QKButton::setContentSize(const Size& size) {
    Widget::setContentSize(size);
    for (const auto& layer : layers) layer->buttonContentSizeChanged(getContentSize());
}

void QKButton::setString(std::string text) {
    if (!labelLayer) {
        qkAssertFailed(__FILE__, "setString", 66, "not label layer");
        return;
    }
    labelLayer->setString(std::move(text));
}

bool QKButton::hitTest(const Vec2& world) {
    Rect rect(Vec2(), getContentSize());
    // The rule gets the rect in the button's own coordinates, so what it adds scales with the
    // button.
    touchRule(rect);
    return rect.containsPoint(convertToNodeSpace(world)) && !isClippedAt(world);
}

// A scroll view keeps rows visible that lie well outside it: their buttons must not take what is meant for others.
bool QKButton::isClippedAt(const Vec2& world) const {
    for (Node* node = getParent(); node; node = node->getParent()) {
        auto* region = dynamic_cast<ButtonsProtocol*>(node);
        if (region && !region->isTouchAtRegion(world)) return true;
    }
    return false;
}

void QKButton::onClick(RefCounted*) {
    const RefPtr<QKButton> held = this;  // either call may remove it
    clickSoundFunctor.call();
    clickFunctor.call();
}
