// How the scroll view follows a finger, and moves on after it.
#include <cmath>

#include "QK/Screen/QKDefine.h"
#include "UIExtensions/UiScrollView2/UiScrollView2.h"
#include "engine/Director.h"

using namespace engine;

namespace {

constexpr int touchPriority = 1000;  // after all buttons

double dragThreshold() { return QKDefine::forDevice(25.0, 32.5, 50.0); }  // points; up to here a touch is a tap

}  // namespace

void UiScrollView2::listenToTouches() {
    TouchListener* listener = TouchListener::create();
    listener->onTouchBegan = [this](Touch* touch, Event* event) { return onTouchBegan(touch, event); };
    listener->onTouchMoved = [this](Touch* touch, Event* event) { onTouchMoved(touch, event); };
    listener->onTouchEnded = [this](Touch* touch, Event* event) { onTouchEnded(touch, event); };
    listener->onTouchCancelled = [this](Touch* touch, Event* event) { onTouchCancelled(touch, event); };
    getEventDispatcher()->addFixedListener(listener, touchPriority, this);
}

bool UiScrollView2::acceptsTouches() const {
    return isVisible() && buttonsEnabled && scrollEnabled && buttons->getIsEnabled();
}

bool UiScrollView2::onTouchBegan(Touch* touch, Event*) {
    if (acceptsTouches() && touchId < 0 && getViewRect().containsPoint(touch->getLocation())) {
        touchId = touch->getID();
        isScrolling = false;
        moveStartSoftBondedXY(axisX, axisY, direction);
    }
    return true;
}

void UiScrollView2::onTouchMoved(Touch* touch, Event*) {
    if (!acceptsTouches() || touch->getID() != touchId) return;
    const Vec2 delta = touch->getDelta() / QKDefine::getWorldScale(this);
    if (!std::isfinite(delta.x) || !std::isfinite(delta.y)) return;  // the window has shrunk to nothing
    moveSoftBondedXY(axisX, axisY, direction, delta);

    if (!isScrolling) {
        const double threshold = dragThreshold();
        if (getCurrentMoveDistanceSquaredSoftBondedXY(axisX, axisY, direction) <= threshold * threshold) return;
        isScrolling = true;
        ButtonsController::setIsAlreadyReactedToTouchEndExternal(true);
    }
    moveContainer(offsetOfAxes());
}

void UiScrollView2::onTouchEnded(Touch* touch, Event*) {
    if (touch->getID() != touchId) return;
    moveEndSoftBondedXY(axisX, axisY, direction);
    // The buttons have heard this end already, and let it pass.
    if (isScrolling && buttonsEnabled) ButtonsController::setIsAlreadyReactedToTouchEndExternal(false);
    isScrolling = false;
    touchId = noTouch;
}

// Not under the node's own address: a clean-up drops what is scheduled there, and a view may be put back afterwards.
void UiScrollView2::scheduleScroll() {
    if (std::exchange(scrollScheduled, true)) return;
    Director::getInstance()->getScheduler()->scheduleUpdate([this](float dt) { deaccelerateScrolling(dt); },
                                                            &scrollScheduled, 0, false);
}

void UiScrollView2::unscheduleScroll() {
    if (!std::exchange(scrollScheduled, false)) return;
    Director::getInstance()->getScheduler()->unscheduleUpdate(&scrollScheduled);
}

void UiScrollView2::deaccelerateScrolling(float dt) {
    if (touchId != noTouch) return;
    updateSoftBondedXY(axisX, axisY, direction, dt);
    const Vec2 offset = offsetOfAxes();
    if (offset != getContentOffset()) moveContainer(offset);
}

// Along an axis that does not scroll, the content stays at its start.
Vec2 UiScrollView2::offsetOfAxes() const {
    const Vec2 start = getBeginingContainerPosition();
    return {scrollsX(direction) ? static_cast<float>(axisX.getValue()) : start.x,
            scrollsY(direction) ? static_cast<float>(axisY.getValue()) : start.y};
}
