/*
 * Withdraws, when an owner is destroyed, whatever it still holds with the controller, the circle
 * request first.
 */
#include "UIExtensions/ScreenLock/ScreenLocker.h"

#include "UIExtensions/ScreenLock/LockScreenController.h"

ScreenLocker::~ScreenLocker() {
    LockScreenController* controller = LockScreenController::instance();
    if (controller->hasCircleRequest(this)) controller->hideLoadingCircle(this);
    controller->unlockScreen(this);
}
