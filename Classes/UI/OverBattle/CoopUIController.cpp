/*
 * Turns news about the match, the invitation and the battle into windows that open and close. News
 * of the match and the invitation is dropped while it can't be trusted; otherwise the wanted
 * screen is derived from the state, and only what differs from it is opened or closed. Which
 * windows are open is looked up each time instead of being remembered. Results go another way:
 * battleFinished shows them at once or covers the game, and battleAwarded then shows them and
 * uncovers it.
 */
#include "UI/OverBattle/CoopUIController.h"

#include "Battle/ClientBattle.h"
#include "Battle/View/BattleWindow.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Battle/GameLogicPerformer.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "UI/Exit/ExitWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/OverBattle/BattleResultWindow.h"
#include "UI/OverBattle/BattleSearchWindow.h"
#include "UI/OverBattle/CoopInviteOverlay.h"
#include "UI/OverBattle/CoopInviteWindow.h"
#include "UI/OverBattle/PreBattleHelpWindow.h"
#include "UI/OverBattle/PreBattleWindow.h"
#include "UI/Screens/Screens.h"
#include "UI/Tutorial/TutorialHints.h"
#include "UIExtensions/ScreenLock/LockScreenController.h"

using Screens::battles;
using Screens::user;

namespace {

constexpr float answerCircleDelay = 0.75f;  // seconds; a quick answer shows no circle

// The hook may be unset, which counts as not started.
bool isStarted() { return GameLogicPerformer::isStarted && GameLogicPerformer::isStarted(); }

// What we know during a wait is about to be replaced, and its end brings a check.
bool canTrustCoopNews() { return isStarted() && !battles().isWaitingForCoopAnswer(); }

// --- decisions

enum class CoopScreen {
    None,
    Search,  // the owner waits for a helper, or for the helper's word
    Help,    // the helper gets ready
    Fight,
};

// One status can mean different screens for the two players: during the preparation the helper
// gets ready while the owner goes on waiting. A helper has no part in a search, so that pair is
// reported and gets no screen.
CoopScreen screenFor(const BattleCoopState& state, int userId) {
    const bool isOwner = state.owner.id == userId;
    switch (state.getActualStatus(userId)) {
        case BattleCoopState::STATUS_SEARCHING:
            if (isOwner) return CoopScreen::Search;
            qkAssertFailed(__FILE__, "coopStateChanged", 69, "whong helper battle status");
            return CoopScreen::None;
        case BattleCoopState::STATUS_PREPARING:
            return isOwner ? CoopScreen::Search : CoopScreen::Help;
        case BattleCoopState::STATUS_FIGHTING:
            return CoopScreen::Fight;
        default:
            return CoopScreen::None;
    }
}

// The dead get nothing and needn't wait for it, but the tutorial goes on only with the server's answer.
bool resultWaitsForAward(const BattleData& data) {
    const TutorialStep step = BeginnerTutorial::step();
    return step == BeginnerTutorial::endingFirstBattle || step == BeginnerTutorial::fightingTogether ||
           data.hasSurvived(user().uid);
}

// --- windows

template <class... Windows>
bool isAnyOpen() {
    // Stops at the first type that has an open window.
    return (Screens::findOpenWindow<Windows>() || ...);
}

template <class T>
void ensureOpen() {
    if (!isAnyOpen<T>()) Window::show<T>();
}

// Closes one window at most, and does nothing when there is none, so callers needn't ask first.
template <class T>
void closeFirst() {
    if (T* window = Screens::findFirstWindow<T>()) window->clcClose(nullptr);
}

// In the step fightingTogether PreBattleWindow opens the search itself and takes it away in
// onTutorFight. There is no searching match behind it, so a check in between would otherwise close
// it too early.
void showSearch(bool wanted) {
    if (wanted) {
        ensureOpen<BattleSearchWindow>();
    } else if (BeginnerTutorial::step() != BeginnerTutorial::fightingTogether) {  // that search is only played
        closeFirst<BattleSearchWindow>();
    }
}

// The windows of the first test forbid the call whenever they are found open, while the hub and
// the exit window matter only on top of the stack. With an empty stack both casts give null, and
// the tutorial alone decides.
bool mayShowCall() {
    if (isAnyOpen<BattleWindow, CoopInviteWindow, BattleSearchWindow, PreBattleHelpWindow, BattleResultWindow>()) {
        return false;
    }
    Window* top = WindowManager::instance()->lastStackWindow();
    if (dynamic_cast<HubWindow*>(top) || dynamic_cast<ExitWindow*>(top)) return false;  // the hub rings by itself
    return !user().tutorialController->isAnyActive();
}

// The overlay itself is the record of whether a call is shown, so repeated calls neither stack up
// tabs nor remove one twice.
void showCall(bool wanted) {
    CoopInviteOverlay* shown = Screens::findOverlay<CoopInviteOverlay>();
    if (wanted && !shown) {
        if (CoopInviteOverlay* call = CoopInviteOverlay::create()) WindowManager::instance()->addOverlay(call, 0);
    } else if (!wanted && shown) {
        shown->removeFromParent();
    }
}

}  // namespace

CoopUIController::CoopUIController() {
    lockerType = &typeid(CoopUIController);
    Observer<CoopProtocol>::add(this);
    Observer<UserProtocol>::add(this);
    Observer<GameLoadingProtocol>::add(this);
    Observer<WindowProtocol>::add(this);
    Observer<BattlesProtocol>::add(this);
}

// --- the match and the invitation

void CoopUIController::check() {
    // The match goes first: it may open the search or the help window, and mayShowCall then keeps
    // the call of an invitation back.
    coopStateChanged(battles().getCoopState());
    coopInviteChanged(battles().getActiveInvite());
}

// Breaking a battle off and closing the search both call check: each step looks at the windows anew.
void CoopUIController::coopStateChanged(const BattleCoopState& state) {
    if (!canTrustCoopNews()) return;
    QK_LOG("COOP", "check coop state");
    // In STATUS_PREPARING, for example, the helper gets Help: his window opens and a search is
    // closed. The owner gets Search: a help window is closed and the search stays or opens.
    const CoopScreen screen = screenFor(state, user().uid);

    if (screen == CoopScreen::Help) {
        ensureOpen<PreBattleHelpWindow>();
    } else {
        closeFirst<PreBattleHelpWindow>();
    }

    if (screen == CoopScreen::Fight) {
        // Id 0 means that no battle is in progress. The test keeps a repeated STATUS_FIGHTING from
        // launching the same battle again.
        if (battles().getBattleInProgress().id == 0) battles().launchCoopBattle();
        closeFirst<PreBattleWindow>();
        showSearch(!isAnyOpen<BattleWindow>());  // that opens only when both players are in the room
    } else {
        // The match was cancelled under it, or has run out of time.
        if (battles().getBattleInProgress().isCoop() && ClientBattle::activeBattle) {
            ClientBattle::activeBattle->breakBattle();
        }
        showSearch(screen == CoopScreen::Search);
    }
}

void CoopUIController::coopInviteChanged(const BattleCoopInvite& invite) {
    QK_LOG("COOP", "check coop invite");
    if (!canTrustCoopNews()) return;
    const bool isCalling = invite.inviteId != 0 && !invite.isExpired();
    // Only a missing or expired invitation closes the window. While it still calls, an open window
    // stays, and mayShowCall takes the tab away because of it.
    if (!isCalling) closeFirst<CoopInviteWindow>();
    showCall(isCalling && mayShowCall());
}

void CoopUIController::checkCall() {
    const BattleCoopInvite& invite = battles().getActiveInvite();
    // Windows open and close at any time, mostly without an invitation. Then nothing is done here,
    // and the end of a call is left to coopInviteChanged.
    if (invite.inviteId != 0) coopInviteChanged(invite);
}

void CoopUIController::coopWaitingChanged(bool waiting) {
    if (!isStarted()) return;
    if (waiting) {
        LockScreenController::instance()->showLoadingCircle(this, answerCircleDelay);
    } else {
        LockScreenController::instance()->hideLoadingCircle(this);
        // Makes up for the news that was dropped during the wait. The wait must be over in
        // BattlesController by now, or canTrustCoopNews would drop this check as well.
        check();
    }
}

// --- results

void CoopUIController::battleFinished(const BattleData& data) {
    if (!isStarted()) return;
    // A battle that was broken off shows no result; the windows are just brought back in line with
    // the match.
    if (data.result.stopReason == BattleStopReason::Broken) return check();
    // Outside the two tutorial steps, a user who died sees the result at once, while a survivor
    // waits for battleAwarded.
    if (!resultWaitsForAward(data)) {
        Window::show<BattleResultWindow>(data);
        return;
    }

    // A backdrop that still hangs in the overlay layer is used again, so a second one never lies
    // on top of it.
    if (!hasBackdrop()) {
        waitBackSprite = Screens::createBackground("back1.png");
        waitBackSprite->setScale(Window::getWindowScale());
        WindowManager::instance()->addOverlay(waitBackSprite, 0);
    }
    LockScreenController::instance()->showLoadingCircle(this, 0);  // added later, so it lies above the backdrop
}

void CoopUIController::battleAwarded(const BattleData& data) {
    if (!isStarted()) return;
    // Read once, before anything below can move the tutorial on. Both tests at the end compare
    // with this value, so the first reach can't make the second one true.
    const TutorialStep step = BeginnerTutorial::step();

    // The same question as in battleFinished: whoever has already seen the result there must not
    // get a second window.
    if (resultWaitsForAward(data)) {
        Window::show<BattleResultWindow>(data);
        // The result opens before the backdrop goes, so the game isn't uncovered in between. The
        // overlay layer may have been emptied meanwhile, hence the test for a parent.
        if (hasBackdrop()) waitBackSprite->removeFromParent();
        waitBackSprite = nullptr;
    }
    LockScreenController::instance()->hideLoadingCircle(this);

    if (step == BeginnerTutorial::endingFirstBattle) BeginnerTutorial::reach(BeginnerTutorial::firstBattleAwarded);
    if (step == BeginnerTutorial::fightingTogether) BeginnerTutorial::reach(BeginnerTutorial::secondBattleAwarded);
}
