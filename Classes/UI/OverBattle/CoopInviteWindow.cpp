/*
 * Fills the window from the active invitation that BattlesController holds, and turns its buttons
 * into answers. The texts, the price and the figure are written once in init. updateCountdown runs
 * on every frame and reads the invitation anew each time.
 */
#include "UI/OverBattle/CoopInviteWindow.h"

#include <algorithm>
#include <cmath>

#include "Common/Numbers.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Map/MapHolder.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKFormat/QKFmt.h"
#include "UI/Buy/Price.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Windows/PopupMessage.h"
#include "Utils/StrUtils.h"
#include "engine/Label.h"

using namespace engine;
using Screens::battles;

namespace {

// The colour tells whether the price was covered at the moment of this call.
void showPrice(Label* label, const Money& price) {
    if (!label) return;
    label->setString(price.getCountStr());
    label->setTextColor(Color4(StrUtils::colorFromString(Price::isCovered(price) ? "4D4858" : "D62614")));
}

}  // namespace

void CoopInviteWindow::showUnlessOpen() {
    if (!Screens::findOpenWindow<CoopInviteWindow>()) Window::show<CoopInviteWindow>();
}

bool CoopInviteWindow::init() {
    Window::init();
    const Screens::Layout layout = Screens::loadLayout("layout/coopInvite.amf", this, this, {__FILE__, __LINE__});
    if (!layout.root) return false;
    const BattleCoopInvite& invite = battles().getActiveInvite();
    QK_ASSERT(invite.inviteId != 0, "no invite");
    // Id 0 stands for no invitation. The level, the price and the owner below are all looked up
    // through it, so there would be nothing to show.
    if (invite.inviteId == 0) return false;

    const MapHolder& map = *MapHolder::instance();
    Screens::showName(layout.getNode<Label>("name"), invite.ownerName);
    // The pass order counts from 0, so the point with order 4 is shown as level 5.
    Screens::setText(layout.getNode<Label>("level"), std::to_string(map.getPointPassOrder(invite.pointId) + 1));
    showPrice(layout.getNode<Label>("cost"), map.getPoint(invite.pointId).energyHelper);
    countdownLabel = layout.getNode<Label>("cooldown");

    Screens::makeButton(layout, "declineBtn", QKFuncCreate(this, &CoopInviteWindow::onDecline));
    // Leaving by the cross is an answer too: it declines, just like the back key.
    Screens::makeButton(layout, "close", QKFuncCreate(this, &CoopInviteWindow::onDecline));
    Screens::makeButton(layout, "acceptBtn", QKFuncCreate(this, &CoopInviteWindow::onAccept));
    if (Sprite* bar = layout.getNode<Sprite>("cooldownProgress")) {
        countdownBar = {bar, TextureRectProgressBarHelper::Orientation::Horizontal};
    }
    Screens::showFigure(layout.getNode<Sprite>("hero"), Gender{invite.ownerGender});

    // Called once by hand, so that the label and the bar are right before the first scheduled
    // call. Both must have been looked up by now.
    updateCountdown(0);
    QKSingleton<QKCallManager>::instance()->scheduleEveryFrame(QKFuncCreate(this, &CoopInviteWindow::updateCountdown));
    Observer<CoopProtocol>::add(this);
    return true;
}

void CoopInviteWindow::onAccept() { battles().requestCoopAnswerInvite(true); }

void CoopInviteWindow::onDecline() { battles().requestCoopAnswerInvite(false); }

void CoopInviteWindow::coopInviteCanceled() { GameUtils::addPopupMessage("Your help is no longer required."); }

// Works from the server's clock instead of adding up frame times, so a slow frame causes no drift.
// With a cooldown of 100 and a server time of 92.5, 7.5 seconds are left: the label says 8s, and
// with a preparing time of 10 the bar stands at 0.75. Rounding up keeps 1s on show until the time
// is really over; then the suffix disappears and the bar is at 0.
void CoopInviteWindow::updateCountdown(float) {
    const double now = ServerConnection::instance()->getServerTime();
    const double secondsLeft = std::max(battles().getActiveInvite().cooldown - now, 0.0);

    const std::string suffix = secondsLeft > 0 ? QKFmt(" {}s", toInt(std::ceil(secondsLeft))) : std::string();
    Screens::setText(countdownLabel, "need your help..." + suffix);
    countdownBar.setProgress(static_cast<float>(secondsLeft / BattleSettings::instance()->getCoopPreparingTime()));
}
