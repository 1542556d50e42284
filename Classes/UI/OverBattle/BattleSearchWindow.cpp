/*
 * Shows the stages of a co-op match with a status, a countdown and a cancel button that can be on
 * or off. Notifications and a call once a second both lead through coopStateChanged to
 * changeState, which sets the texts and then fits the plate around them. The tutorial's search
 * takes the same last step but ignores the real match. Two skulls fade in and out at random places
 * meanwhile.
 */
#include "UI/OverBattle/BattleSearchWindow.h"

#include <cstdlib>

#include "Common/Numbers.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Observer/Observer.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKFormat/QKFmt.h"
#include "QK/Screen/QKDefine.h"
#include "UI/OverBattle/CoopUIController.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "Utils/TimeUtils.h"
#include "engine/Actions.h"
#include "engine/Label.h"

using namespace engine;
using Screens::battles;

namespace {

constexpr float refreshSeconds = 1;
constexpr int labelZOrder = 5;  // above the pieces of their plate

struct Look {
    BattleSearchWindow::State state;
    const char* status;
    bool canCancel;
};

// One row for each state. changeState leaves the status and the buttons as they are for a state
// without a row, so a new state needs one here.
constexpr Look looks[] = {
    {BattleSearchWindow::STATE_FINDING, "Finding a neighbor...", true},
    {BattleSearchWindow::STATE_WAITING, "Waiting for agreement...", true},
    {BattleSearchWindow::STATE_PREPARING, "Preparing for battle...", false},
    {BattleSearchWindow::STATE_TUTOR, "Finding a neighbor...", false},
};

float widthOf(const Node* node) { return node ? node->getContentSize().width : 0; }

// A whole number from 0 up to, but not including, the limit; 0 when there is none.
int randomBelow(int limit) { return limit > 0 ? static_cast<int>(lrand48() % limit) : 0; }

// From 1.5 to 2.4 seconds, in steps of a tenth.
float randomFadeSeconds() { return 1.5f + static_cast<float>(randomBelow(10)) / 10; }

// The node needs a parent, whose size limits the position.
void moveAnywhereInParent(Node* node) {
    const Size room = node->getParent()->getContentSize();
    const int x = randomBelow(toInt(room.width));
    const int y = randomBelow(toInt(room.height));
    node->setPosition({static_cast<float>(x), static_cast<float>(y)});
}

}  // namespace

bool BattleSearchWindow::init() {
    Window::init();
    SetCloseByBackBtnAllowed(false);
    withAnimation = false;
    coversWindowsBelow = true;

    const Screens::Layout layout = Screens::loadLayout("layout/searchBattle.amf", this, this, {__FILE__, 35});
    if (!layout.root) return false;
    if (Node* back = layout.getNode<Scale9Sprite>("back")) back->setContentSize(getWindowSize());
    statusLabel = layout.getNode<Label>("statusLabel");
    countLabel = layout.getNode<Label>("countLabel");
    for (Node* label : {statusLabel, countLabel}) {
        if (label) label->setLocalZOrder(labelZOrder);
    }
    statusBack = layout.getNode<Scale9Sprite>("statusBack");
    cancelButton = Screens::makeButton(layout, "cancelBtn", QKFuncCreate(this, &BattleSearchWindow::onCancel));
    cancelInactive = layout.getNode<Sprite>("cancelInactive");

    QKSingleton<QKCallManager>::instance()->schedule(QKFuncCreate(this, &BattleSearchWindow::update), refreshSeconds,
                                                     0);
    skull1 = layout.getNode<Sprite>("skull1");
    skull2 = layout.getNode<Sprite>("skull2");
    runRandomFade(skull1);
    runRandomFade(skull2);

    // Shows the present state at once; until the first notification or timed call the labels would
    // otherwise keep the layout's texts.
    coopStateChanged(battles().getCoopState());
    Observer<CoopProtocol>::add(this);
    return true;
}

bool BattleSearchWindow::initForTutor(int seconds) {
    if (!init()) return false;
    // Comes after init, which may have set a state from a real match; this one replaces it and is
    // then kept. At server time 1000, 5 seconds give a deadline of 1005.
    changeState(STATE_TUTOR, toInt(double(TimeUtils::serverTime()) + seconds));
    return true;
}

void BattleSearchWindow::runRandomFade(Node* skull) {
    if (!skull) return;
    const float fadeInSeconds = randomFadeSeconds();
    const float fadeOutSeconds = randomFadeSeconds();
    Action* haunt =
        RepeatForever::create(Sequence::create({CallFunction::create([skull] { moveAnywhereInParent(skull); }),
                                                FadeIn::create(fadeInSeconds), FadeOut::create(fadeOutSeconds)}));
    skull->runAction(haunt);
    // Has to come before the steps below, which may already have made the skull partly visible.
    skull->setOpacity(0);
    for (int steps = randomBelow(100); steps > 0; --steps) haunt->step(0.1f);  // so that the two are out of step
}

// After the base call no member may be used. The controller is reached through its own instance,
// so it can still be asked.
void BattleSearchWindow::clcClose(Node* sender) {
    FarmWindow::clcClose(sender);  // may destroy us
    CoopUIController::instance()->check();
}

// The state stays as it is here; what comes of the request shows when the match is next read.
void BattleSearchWindow::onCancel() { battles().requestCoopCancel(); }

// The status changes with the time alone, too.
void BattleSearchWindow::update(float) {
    if (state == STATE_TUTOR) {
        // The same state and deadline again: the point is to have the seconds left worked out
        // anew.
        changeState(STATE_TUTOR, deadline);
    } else {
        coopStateChanged(battles().getCoopState());
    }
}

void BattleSearchWindow::coopStateChanged(const BattleCoopState& match) {
    if (state == STATE_TUTOR) return;
    // The status is the match's as seen by this user. One that isn't listed leaves the window as
    // it was.
    switch (match.getActualStatus(UserController::instance()->uid)) {
        case BattleCoopState::STATUS_SEARCHING:
            return changeState(STATE_FINDING, match.maxSearchCooldown);
        case BattleCoopState::STATUS_PREPARING:
            return changeState(STATE_WAITING, match.fightStartCooldown);
        case BattleCoopState::STATUS_FIGHTING:
            // The deadline 0 has long passed, so there is no countdown in this state.
            return changeState(STATE_PREPARING, 0);
        default:
            return;
    }
}

void BattleSearchWindow::changeState(State newState, int newDeadline) {
    state = newState;
    deadline = newDeadline;
    for (const Look& look : looks) {
        if (look.state != state) continue;
        Screens::setText(statusLabel, look.status);
        Screens::setVisible(cancelButton, look.canCancel);
        Screens::setVisible(cancelInactive, !look.canCancel);
    }
    const int secondsLeft = Screens::secondsUntil(deadline);
    // A deadline 5 seconds away gives " 5s". The space parts it from the status, as the plate's
    // width allows for no gap between the two labels.
    Screens::setText(countLabel, secondsLeft > 0 ? QKFmt(" {}s", secondsLeft) : std::string());
    fitPlate();
}

// Must follow each change of the texts, whose widths it measures: 200 and 30 with a margin of 40
// make a plate of 270. The middle is taken after that, since it moves with the width.
void BattleSearchWindow::fitPlate() {
    if (!statusBack) return;
    statusBack->setWidth(widthOf(statusLabel) + widthOf(countLabel) + QKDefine::forDevice(40.f, 52.f, 80.f));
    Screens::centerRow({statusLabel, countLabel}, Screens::middleOf(*statusBack), 0);
}
