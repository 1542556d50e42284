// Moving a scroll view's content to a chosen place, and asking where things are.
#include <algorithm>
#include <cmath>

#include "UIExtensions/UiScrollView2/UiScrollView2.h"
#include "engine/Actions.h"

using namespace engine;

namespace {

constexpr float insetRatio = 0.2f;  // of the view
const char* const animatedScrollKey = "performedAnimatedScroll";

}  // namespace

// Focus.

// Content that is smaller than the view stays in its upper-left corner.
Vec2 UiScrollView2::getContentOffsetForNodePosition(const Vec2& point) const {
    // Content 1000 high, a view of 400 and a point at y -500 give -1000 - 200 + 500 = -700: the
    // view then spans 300 to 700 below the start, with the point in the middle.
    const Vec2 centring(viewSize.width / 2 - point.x, -getContentSize().height - viewSize.height / 2 - point.y);
    const Vec2 least = minContainerOffset(), most = maxContainerOffset();
    // The order of the limits matters once the content is smaller than the view and they cross.
    // Each axis applies the limit at its start last: with height 300 in a view of 400, y becomes
    // -300 and not -400.
    return {std::min(std::max(centring.x, least.x), most.x), std::max(std::min(centring.y, most.y), least.y)};
}

void UiScrollView2::focusToPoint(const Vec2& point) { setContentOffset(getContentOffsetForNodePosition(point)); }

void UiScrollView2::focusToNodeByTag(int tag) {
    if (const Node* child = getChildByTag(tag)) focusToPoint(child->getPosition());
}

void UiScrollView2::focusToNodeByName(const std::string& name) {
    if (const Node* child = getChildByName(name)) focusToPoint(child->getPosition());
}

// Moves of the axes.

void UiScrollView2::niceMoveTo(const Vec2& offset, float duration) {
    // deaccelerateScrolling does nothing under any other value, so an untouched view would not
    // move. A finger that is dragging loses its hold, as its id no longer matches.
    touchId = noTouch;  // the axes run from now on
    if (scrollsX(direction)) axisX.niceMoveTo(offset.x, duration);
    if (scrollsY(direction)) axisY.niceMoveTo(offset.y, duration);
}

void UiScrollView2::niceMoveTo(const Node* item, float duration, float extraY) {
    // The extra is added after the limits, so the target may lie beyond the ends.
    niceMoveTo(getContentOffsetForNodePosition(item->getPosition()) + Vec2(0, extraY), duration);
}

void UiScrollView2::stopNiceMove() {
    axisX.stopNiceMode();
    axisY.stopNiceMode();
}

void UiScrollView2::scrollToWithFixSpeed(const Vec2& offset, float speed) {
    // Also turns away a speed that is not a number; zero would divide below.
    if (!(speed > 0)) return;
    const Vec2 way = offset - getContentOffset();
    // Each axis gets the time for its own way, so one may arrive before the other: at speed 150,
    // 300 points take 2 seconds and 150 take 1.
    if (scrollsX(direction)) axisX.linearMoveTo(offset.x, std::abs(way.x) / speed);
    if (scrollsY(direction)) axisY.linearMoveTo(offset.y, std::abs(way.y) / speed);
}

// A move of the container alone, of which the axes know nothing.

void UiScrollView2::scrollTo(const Vec2& offset, float duration) {
    // Also drops the closing callback of an earlier move, which would otherwise end the reports of
    // the new one.
    container->stopAllActions();
    container->runAction(Sequence::create(
        {MoveTo::create(duration, offset), CallFunction::create([this] { stoppedAnimatedScroll(); })}));
    // The action sets the container's position without moveContainer, so the culling and the
    // delegate have to be served every frame from here.
    schedule([this](float) { performedAnimatedScroll(); }, animatedScrollKey);
}

void UiScrollView2::performedAnimatedScroll() {
    itemsDirty = true;
    updateProtocolState();
}

void UiScrollView2::stoppedAnimatedScroll() {
    unschedule(animatedScrollKey);
    // One last report, so that the delegate hears of the final offset. It may free the view, so
    // nothing follows.
    performedAnimatedScroll();
}

// Where things are.

float UiScrollView2::getContentOffsetRelative(bool vertical) const {
    const Vec2 offset = getContentOffset();
    const Size& content = getContentSize();
    // For content 1000 high in a view of 400, offset -1000 gives 600 / 600 = 1, -700 gives 0.5 and
    // -400 gives 0.
    const float part = vertical ? (-viewSize.height - offset.y) / (content.height - viewSize.height)
                                : -offset.x / (content.width - viewSize.width);
    return part > 0 ? std::min(part, 1.f) : 0;  // no number, when the content is as large as the view
}

Vec2 UiScrollView2::getChildPositionRelativeToScroll(const Node* child) const {
    const Size& content = getContentSize();
    return Vec2((1 - getContentOffsetRelative(false)) * (content.width - viewSize.width),
                (1 - getContentOffsetRelative(true)) * (content.height - viewSize.height)) +
           child->getPosition();
}

bool UiScrollView2::isPointVisible(const Vec2& point) const {
    return Rect(-getContentOffset(), viewSize).containsPoint(point);
}

void UiScrollView2::setPointVisible(const Vec2& point, bool) {
    const Vec2 offset = getContentOffset();
    // At most one term differs from 0. In a view 300 wide at offset -100, which shows 100 to 400,
    // a point at 40 gives 60 and one at 450 gives -50; either lands right on the nearer edge.
    const float shift = std::max(-offset.x - point.x, 0.f) + std::min(viewSize.width - offset.x - point.x, 0.f);
    // A point already in sight leaves the offset alone, so a running movement is not ended.
    if (shift != 0) setContentOffset(offset + Vec2(shift, 0));
}

Vec2 UiScrollView2::minInset() const {
    // Lies past the greatest offset by a fifth of the view: a view of 300 x 400 gives (60, -320).
    return maxContainerOffset() + Vec2(viewSize.width, viewSize.height) * insetRatio;
}

Vec2 UiScrollView2::maxInset() const {
    return minContainerOffset() - Vec2(viewSize.width, viewSize.height) * insetRatio;
}

Node* UiScrollView2::getButtonByWorldPos(const Vec2& world) const {
    const Vec2 point = container->convertToNodeSpace(world);
    const RefVector<Node>& all = buttons->getChildren();
    const auto nearest = std::min_element(all.begin(), all.end(), [&](const Node* a, const Node* b) {
        return a->getPosition().distance(point) < b->getPosition().distance(point);
    });
    // Null only if there are no buttons; otherwise the nearest counts, however far away it is.
    return nearest == all.end() ? nullptr : *nearest;
}
