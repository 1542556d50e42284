/*
 * Keeps two separate collections of owners, plain locks and circle requests, and derives the rest
 * from them. Each request or withdrawal is followed by a check: checkLockScreen lets input through
 * only when both collections are empty, and checkLoadingCircle shows the circle, removes it or
 * queues itself for the earliest due moment. The checks compare the wanted state with the present
 * one, so repeating them does no harm.
 */
#include "UIExtensions/ScreenLock/LockScreenController.h"

#include <algorithm>
#include <limits>

#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKString.h"
#include "UIExtensions/ScreenLock/LoadingCircle.h"
#include "UIExtensions/Windows/WindowManager/WindowManager.h"
#include "Utils/TimeUtils.h"
#include "engine/Director.h"

using namespace engine;

LockScreenController::~LockScreenController() { removeCircle(); }

void LockScreenController::showLoadingCircle(ScreenLocker* owner, float delay) {
    circleRequests[owner] = TimeUtils::getTime() + delay;
    checkLoadingCircle();
    checkLockScreen();
}

void LockScreenController::hideLoadingCircle(ScreenLocker* owner) {
    circleRequests.erase(owner);
    checkLoadingCircle();
    checkLockScreen();
}

void LockScreenController::lockScreen(ScreenLocker* owner) {
    // Noted while the object is whole: when ~ScreenLocker calls unlockScreen, typeid would name
    // only the base. A null owner is accepted and counts as a lock like any other.
    if (owner) owner->lockerType = &typeid(*owner);
    lockOwners.insert(owner);
    logLock(" + ", owner);
    checkLockScreen();
}

void LockScreenController::unlockScreen(ScreenLocker* owner) {
    lockOwners.erase(owner);
    logLock(" - ", owner);
    checkLockScreen();
}

void LockScreenController::logLock(const char* sign, const ScreenLocker* owner) {
    QK_LOG("LOCK_SCREEN",
           sign << owner << " " << (owner && owner->lockerType ? className(*owner->lockerType) : classNameOf(owner)));
}

void LockScreenController::reset() {
    circleRequests.clear();
    checkLoadingCircle();
    lockOwners.clear();
    checkLockScreen();
}

void LockScreenController::checkLoadingCircle() {
    if (circleRequests.empty()) return removeCircle();
    // The circle follows whoever is due first: at time 100, with requests due at 103 and 101, the
    // wait is 1 second.
    double earliest = std::numeric_limits<double>::infinity();
    for (const auto& [owner, due] : circleRequests) earliest = std::min(earliest, due);

    const double wait = earliest - TimeUtils::getTime();
    if (wait <= 0) return addCircle();
    // A circle may be up here, if the owner it came for has withdrawn and the others are still
    // within their delays.
    removeCircle();
    checkAgainWithin(wait);
}

void LockScreenController::addCircle() {
    if (loadingCircle) return;
    loadingCircle = LoadingCircle::create();
    if (!loadingCircle) return;
    WindowManager::instance()->addOverlay(loadingCircle, 0);
    QK_LOG("SCREEN_LOCK", "show LoadingCricle");
}

void LockScreenController::removeCircle() {
    // Forgotten before it dies: it is a ScreenLocker itself, whose destructor comes back here.
    const RefPtr<Node> circle = std::move(loadingCircle);
    if (!circle) return;
    circle->removeFromParent();
    QK_LOG("SCREEN_LOCK", "hide LoadingCricle");
}

void LockScreenController::checkAgainWithin(double seconds) {
    QKCallManager* calls = QKSingleton<QKCallManager>::instance();
    if (const QKFuncBase* queued = checkFunctor.get()) {
        // A queued check that comes early enough is kept, since it will work out the remaining
        // wait itself. With 1 second left and 3 asked for it stays; with 3 left and 1 asked for it
        // is replaced, and so is one with no time left.
        const float left = queued->interval - queued->elapsed;
        if (left > 0 && left <= seconds) return;
        calls->breakByFunction(checkFunctor);
    }
    checkFunctor = QKFuncCreate(this, &LockScreenController::checkLoadingCircle);
    calls->perform(checkFunctor, static_cast<float>(seconds));
}

void LockScreenController::checkLockScreen() {
    EventDispatcher* dispatcher = Director::getInstance()->getEventDispatcher();
    const bool free = lockOwners.empty() && circleRequests.empty();
    // The dispatcher's own state is the reference, so no second flag can get out of step with it.
    if (free == dispatcher->isEnabled()) return;
    dispatcher->setEnabled(free);
    QK_LOG("SCREEN_LOCK", (free ? "screen unlock" : "screen lock"));
}
