/*
 * Turns touches on a node into clicks. Enabling touches registers a listener whose lambdas forward
 * to the virtual handlers, and the listener pointer doubles as the enabled flag. The default
 * handlers claim a touch that begins inside the content rectangle and click if it also ends there,
 * with the state of the ancestors checked both times.
 */
#include "engine/Widget.h"

namespace engine {

Widget* Widget::create() {
    return createAutoreleased<Widget>([](Widget* widget) { return widget->init(); });
}

Widget::Widget() { Node::setAnchorPoint({0.5f, 0.5f}); }
// The lambdas hold a bare pointer to this widget, so the listener has to go before it does.
Widget::~Widget() { Widget::setTouchEnabled(false); }

void Widget::setTouchEnabled(bool value) {
    // Enabling twice would otherwise register a second listener and lose the pointer to the first.
    if (value == Widget::isTouchEnabled()) return;
    if (!value) {
        getEventDispatcher()->removeListener(listener);
        listener = nullptr;
        return;
    }
    listener = TouchListener::create();
    listener->setSwallowTouches(swallowTouches);
    listener->onTouchBegan = [this](Touch* touch, Event* event) { return canReact() && onTouchBegan(touch, event); };
    listener->onTouchMoved = [this](Touch* touch, Event* event) { onTouchMoved(touch, event); };
    listener->onTouchEnded = [this](Touch* touch, Event* event) { onTouchEnded(touch, event); };
    listener->onTouchCancelled = [this](Touch* touch, Event* event) { onTouchCancelled(touch, event); };
    getEventDispatcher()->addSceneListener(listener, this);
}

void Widget::setSwallowTouches(bool value) {
    swallowTouches = value;
    if (listener) listener->setSwallowTouches(value);
}

bool Widget::canReact() const {
    if (!isVisibleInTree()) return false;
    for (const Node* node = this; node; node = node->getParent()) {
        const auto* widget = dynamic_cast<const Widget*>(node);
        if (widget && !widget->isEnabled()) return false;
    }
    return true;
}

bool Widget::hitTest(const Vec2& world) {
    // In node space the rectangle begins at 0,0 wherever the widget stands.
    return Rect(Vec2(), Node::getContentSize()).containsPoint(convertToNodeSpace(world));
}

bool Widget::onTouchBegan(Touch* touch, Event*) { return hitTest(touch->getLocation()); }
void Widget::onTouchMoved(Touch*, Event*) {}

void Widget::onTouchEnded(Touch* touch, Event*) {
    const auto click = clickListener;  // it may set another one, or free this widget
    if (click && canReact() && hitTest(touch->getLocation())) click(this);
}

void Widget::onTouchCancelled(Touch*, Event*) {}

}  // namespace engine
