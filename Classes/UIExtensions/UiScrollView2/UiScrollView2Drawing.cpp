// What shows of a scroll view: clipping, culling, shadows and the developer's backdrop.
#include "QK/Screen/QKDefine.h"
#include "UIExtensions/UiScrollView2/UiScrollView2.h"
#include "UIExtensions/Windows/GroupSprite/GroupSprite9x.h"
#include "engine/Sprite.h"

using namespace engine;

namespace {

constexpr int shadowsZ = 15;
constexpr int debugMarkZ = 5000;
constexpr int debugMarkTag = 65824;

// Whether an item is in the view or within half a view of it. All is measured from the start of the content.
bool isNearView(double itemStart, double itemEnd, double viewStart, double viewLength) {
    // A view of 400 that starts at 1000 keeps what touches 800 to 1600; an item from 700 to 790 is
    // hidden.
    return itemEnd >= viewStart - 0.5 * viewLength && itemStart <= viewStart + 1.5 * viewLength;
}

// Taken by value, so the node lives through its removal while the caller gives up its field. Null
// is ignored.
void remove(RefPtr<Node> node) {
    if (node) node->removeFromParent();
}

}  // namespace

void UiScrollView2::visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) {
    scissor.beforeDraw(renderer, getGlobalZOrder(), getViewRect());
    Layer::visit(renderer, parentTransform, parentFlags);
    // This visit still drew with the old visibility. The half view of slack in isNearView hides
    // that, as long as the content moves no further than this between two visits.
    if (std::exchange(itemsDirty, false)) cullItems();
    scissor.afterDraw(renderer);
}

void UiScrollView2::cullItems() {
    const Vec2 offset = getContentOffset();
    const double left = -offset.x;
    // How far the upper edge of the view is below the start: content 1000 high at offset -700
    // gives 300. Item boxes have negative y, so they are negated below to be measured the same
    // way.
    const double top = double{offset.y} + getContentSize().height;
    for (Node* item : contentNode->getChildren()) {
        // The controller carries all buttons, so hiding it would hide them together.
        if (item == buttons) continue;
        const Rect box = item->getBoundingBox();
        item->setVisible((!scrollsX(direction) || isNearView(box.getMinX(), box.getMaxX(), left, viewSize.width)) &&
                         (!scrollsY(direction) || isNearView(-box.getMaxY(), -box.getMinY(), top, viewSize.height)));
    }
}

// The content takes its opacity from the view, whatever that of the container between them is.

void UiScrollView2::setCascadeOpacityEnabled(bool enabled) {
    Layer::setCascadeOpacityEnabled(enabled);
    contentNode->setCascadeOpacityEnabled(enabled);
    buttons->setCascadeOpacityEnabled(enabled);
    // The same value again, just to pass the opacity down under the new setting.
    setOpacity(getOpacity());
}

void UiScrollView2::updateDisplayedOpacity(uint8_t parentOpacity) {
    Layer::updateDisplayedOpacity(parentOpacity);
    // Must follow the base call, which works its way down through the container. The container's
    // own opacity is 0 after enableDebugLayer(false), and the content would vanish with it.
    contentNode->updateDisplayedOpacity(getDisplayedOpacity());
    buttons->updateDisplayedOpacity(getDisplayedOpacity());
}

void UiScrollView2::setShadowType(ShadowType type) {
    if (std::exchange(shadowType, type) == type) return;
    remove(std::move(topShadow));
    remove(std::move(bottomShadow));
    if (type == NONE) return;

    const std::string prefix = std::string("scroll_shadow_") + (type == FLAT ? "flat_" : "round_");
    const auto addShadow = [&](const char* edge, const char* name, const Vec2& anchor) -> Node* {
        Node* shadow = GroupSprite9x::create((prefix + edge).c_str(), Size(), "GroupSprites");
        shadow->setName(name);
        shadow->setAnchorPoint(anchor);
        // Added to the view itself, so that the shadows stay at its edges while the content moves.
        // Their size is still empty; updateShadows sets it once they show.
        Layer::addChild(shadow, shadowsZ);
        return shadow;
    };
    bottomShadow = addShadow("bottom_", "Scroll shadow bottom", {0.5f, 0});
    topShadow = addShadow("top_", "Scroll shadow top", {0.5f, 1});
    updateShadows();
}

void UiScrollView2::updateShadows() {
    const float contentHeight = getContentSize().height;
    const bool scrolls =
        direction == ScrollingDirection::VERTICAL && buttonsEnabled && scrollEnabled && contentHeight > 0;
    const auto update = [&](Node* shadow, bool moreBehindIt, float y) {
        if (!shadow) return;
        shadow->setVisible(scrolls && moreBehindIt);
        if (!shadow->isVisible()) return;
        shadow->setPosition(Vec2(viewSize.width / 2, y));
        shadow->setContentSize(viewSize);
    };
    // An offset of 0 means that no content has been placed yet, and counts as the start. For
    // content 1000 high in a view of 400, -1000 shows only the bottom shadow, -700 both, and -400
    // only the top one.
    const bool neverMoved = lastOffset.y == 0;
    update(topShadow, !neverMoved && lastOffset.y > -contentHeight, viewSize.height);
    update(bottomShadow, neverMoved || lastOffset.y < -viewSize.height, QKDefine::forDevice(-2.f, -2.6f, -4.f));
}

void UiScrollView2::enableDebugLayer(bool enable) {
    // Old marks go first in either case, so enabling twice does not pile them up.
    container->removeChildByTag(debugMarkTag);
    remove(std::exchange(debugLayer, nullptr).get());
    if (enable) {
        if (Sprite* mark = Sprite::create("WhitePixel.pvr", "")) {
            mark->setScale(5);
            container->addChild(mark, debugMarkZ, debugMarkTag);
        }
        debugLayer = ColorLayer::create({0, 0, 255, 255}, viewSize.width, viewSize.height);
        Layer::addChild(debugLayer);
    }
    container->setColor(enable ? Color3(0, 255, 0) : Color3(255, 255, 255));
    container->setOpacity(enable ? 255 : 0);
    setOpacity(getOpacity());  // gives the content its own back
}
