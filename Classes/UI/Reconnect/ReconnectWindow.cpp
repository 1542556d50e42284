/*
 * Init draws a random lock time, and update compares it with the wall clock to set the label, the
 * button's frame and whether it takes taps. When the lock is over, a tap closes the window and
 * calls relaunch.
 */
#include "UI/Reconnect/ReconnectWindow.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKFormat/QKFmt.h"
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UI/Screens/Screens.h"
#include "Utils/TimeUtils.h"

namespace {

constexpr int shortestLock = 3;  // seconds
constexpr int longestLock = 7;

}  // namespace

bool ReconnectWindow::init() {
    Window::init();
    SetCloseByBackBtnAllowed(false);
    const Screens::Layout layout = Screens::loadLayout("layout/noConection.amf", this, this, {__FILE__, 24});
    if (!layout.root) return false;

    timerLabel = layout.getNode<engine::Label>("timer");
    retrySprite = layout.getNode<engine::Sprite>("conenctBtn");
    if (retrySprite) {
        retryButton =
            QKButtonFactory::createForExistingSprite(QKFuncCreate(this, &ReconnectWindow::onConnect), retrySprite);
    }

    // The remainder is 0 to 4, so the lock is 3 to 7 seconds.
    const long lock = shortestLock + lrand48() % (longestLock - shortestLock + 1);
    // At 100.6 with a lock of 3 the end is 103. That leaves 2.4 seconds, shown as 2, and the
    // button opens once less than a whole second is left.
    endTime = std::trunc(TimeUtils::getTime() + static_cast<double>(lock));
    QKSingleton<QKCallManager>::instance()->schedule(QKFuncCreate(this, &ReconnectWindow::update), 0.5f, 0);
    update(0);
    return true;
}

void ReconnectWindow::update(float) {
    const double now = TimeUtils::getTime();
    // If the clock goes from 100 back to 40 while the end is 105, the end becomes 47.
    endTime = std::min(endTime, std::trunc(now + longestLock));  // the device may have set its clock back
    const int secondsLeft = static_cast<int>(std::max(endTime - now, 0.0));

    const bool locked = secondsLeft > 0;
    Screens::setText(timerLabel,
                     locked ? QKFmt("Connection is available in: {} sec", secondsLeft) : "Connection is available");
    Screens::setFrame(retrySprite, locked ? "btn-locked.png" : "btn-turquoise.png");
    if (retryButton) retryButton->setEnabled(!locked);
}

void ReconnectWindow::onConnect() {
    closeFunctor();
    // The pointer is static, so reading it is fine even if closing has destroyed this window.
    if (relaunch) relaunch();
}
