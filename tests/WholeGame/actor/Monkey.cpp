/*
 * Turns seeded random draws into play: each turn picks one weighted habit, which sends touches,
 * back presses or plain waiting to whatever the game shows at that moment. Places to touch are
 * collected from the visible nodes, so that much of the input hits something. A second mode walks
 * back to the hub step by step, judging the screen afresh each time, until the settings have
 * opened once and the hub is free. All choices draw from one generator, and an added or moved draw
 * changes everything that a seed does after it.
 */
#include "WholeGame/actor/Monkey.h"

#include "Battle/View/BattleWindow.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "UI/Exit/ExitWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/OverBattle/CoopInviteOverlay.h"
#include "UI/Settings/SettingsWindow.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "Utils/TimeUtils.h"
#include "robot/Steps.h"

using namespace engine;

namespace {

constexpr double longestWayToHub = 400;  // seconds; a new player has the tutorial's battles before him

// An invisible node ends the descent, whatever its children say of themselves.
void collectButtons(const Node& node, std::vector<Vec2>& places) {
    if (!node.isVisible()) return;
    if (dynamic_cast<const QKButton*>(&node) || node.getName() == "tapZone") places.push_back(Robot::middleOf(node));
    for (const Node* child : node.getChildren()) collectButtons(*child, places);
}

// An overlay, a lost login or an open request each make the hub unfit; goToHub() then takes
// another step instead of tapping the settings.
bool isInFreeHub() {
    const ServerConnection& server = *ServerConnection::instance();
    return Robot::sees<HubWindow>() && WindowManager::instance()->getOverlays().empty() &&
           server.getState() == ConnectionState::AUTORISED && !server.isAwaitingAnswer();
}

}  // namespace

void Monkey::doSomething() {
    struct Habit {
        void (Monkey::*action)();
        int inBattle, elsewhere;  // how often, of 1,000 times
    };
    // Each column adds up to 1,000, the range of the lot. With a smaller sum some turns would end
    // without a habit and without a frame; with a larger one the last habits would come too
    // seldom.
    static constexpr Habit habits[] = {
        {&Monkey::tapBlindly, 100, 200},   {&Monkey::tapButton, 20, 380},  {&Monkey::tapTwiceInOneFrame, 10, 50},
        {&Monkey::holdButton, 10, 30},     {&Monkey::drag, 100, 60},       {&Monkey::pressBack, 10, 70},
        {&Monkey::lookAway, 8, 10},        {&Monkey::idle, 120, 50},       {&Monkey::fight, 610, 0},
        {&Monkey::letMonstersCome, 12, 0}, {&Monkey::seekCompany, 0, 150},
    };
    // The id is tested first, and without an invitation no number is drawn here.
    if (UserController::instance()->battlesController->getActiveInvite().inviteId != 0 && below(3) == 0) {
        return answerCall();
    }
    // In a battle a lot of 125 goes to 25, to 5 and then to -5, which picks tapTwiceInOneFrame. A
    // weight of 0 can't turn the lot negative, and that habit is passed over.
    int lot = below(1000);
    for (const Habit& habit : habits) {
        lot -= Robot::sees<BattleWindow>() ? habit.inBattle : habit.elsewhere;
        if (lot < 0) return (this->*habit.action)();
    }
}

// --- places

Vec2 Monkey::anywhere() {
    // Both sides must be at least 1, because below() divides by its limit.
    const Size screen = Director::getInstance()->getWinSize();
    const int x = below(static_cast<int>(screen.width));
    const int y = below(static_cast<int>(screen.height));
    return {static_cast<float>(x), static_cast<float>(y)};
}

// Also those of a window that is still opening, or closing already. Now and then those of the windows below.
Vec2 Monkey::someButton() {
    const WindowManager& windows = *WindowManager::instance();
    const Node* top = windows.lastStackWindow();
    std::vector<Vec2> places;
    if (!top || below(10) == 0) {
        collectButtons(windows, places);
    } else if (!dynamic_cast<const ExitWindow*>(top)) {  // or he would hardly play
        collectButtons(*top, places);
    }
    // Overlays count in every case. Over an exit window they are the only buttons on offer, and
    // without them the touch goes anywhere.
    for (const Node* overlay : windows.getOverlays()) collectButtons(*overlay, places);
    return places.empty() ? anywhere() : places[below(static_cast<int>(places.size()))];
}

// The order of the names is their priority: one call taps one node at most.
bool Monkey::tapFirstOf(std::initializer_list<const char*> names) {
    for (const char* name : names) {
        if (const Node* node = Robot::find(name)) {
            robot.tap(*node);
            return true;
        }
    }
    return false;
}

// --- habits

// A slow frame brings all the input that has gathered.
void Monkey::tapTwiceInOneFrame() {
    host::Device& device = robot.getDevice();
    const Vec2 first = someButton();
    // Both places are chosen before the first touch, from the same screen. At least half the time
    // it is a double tap on one spot.
    for (const Vec2 place : {first, below(2) == 0 ? first : someButton()}) {
        const Vec2 pixel = Director::getInstance()->convertToUI(place);
        device.touch(EventTouch::began, pixel.x, pixel.y);
        device.touch(EventTouch::ended, pixel.x, pixel.y);
        // This can fall between the two taps or after both, still ahead of the frame that handles
        // them.
        if (below(6) == 0) device.pressBack();
    }
    robot.frame();
}

// The screen may change under the finger.
void Monkey::holdButton() {
    // Kept for the lift, which must end the same touch even when the button has gone.
    const Vec2 place = someButton();
    robot.press(place);
    if (below(3) == 0) robot.back();
    robot.wait(below(20) / 10.0);
    robot.lift(place);
}

void Monkey::drag() {
    Vec2 place = below(2) == 0 ? anywhere() : someButton();
    // A fifth of the way to a random point, taken up to nine times, goes past that point: from x =
    // 100 towards 600 the stride is 100, and nine moves end at 1000.
    const Vec2 stride = (anywhere() - place) * 0.2f;  // enough of them lead off the screen
    robot.press(place);
    for (int moves = below(10); moves > 0; --moves) robot.move(place = place + stride);
    // The finger is still down when the game goes to the background, and no lift follows.
    if (below(20) == 0) return lookAway();
    robot.lift(place);
}

void Monkey::lookAway() {
    robot.getDevice().setBackground(true);
    robot.frame();
    // Mostly 0 to 2 seconds; once in eight times up to 79.
    robot.wait(below(8) == 0 ? below(80) : below(3));
    robot.getDevice().setBackground(false);
}

void Monkey::idle() {
    robot.frame();
    robot.wait(below(15) == 0 ? below(25) : below(10) / 10.0);
}

void Monkey::fight() {
    // When the ability isn't to be seen, the turn goes on to a shot.
    if (below(4) == 0 && tapFirstOf({"firstAbilBgActive"})) return;
    steps::canShoot() ? steps::shoot(robot) : robot.wait(0.2);
}

void Monkey::letMonstersCome() {
    const double end = TimeUtils::getTime() + 120;
    while (Robot::sees<BattleWindow>() && TimeUtils::getTime() < end) robot.frame();
}

// Two monkeys would seldom want the same at the same time.
void Monkey::seekCompany() {
    if (tapFirstOf({"twoPlayersBtn"})) {
        tapFirstOf({"fightBtn"});
        robot.wait(below(25));
    } else if (!tapFirstOf({"acceptBtn", "fightBtn", "btnClose", "bgLbl"})) {
        // Even with nothing to tap a frame must pass, since the next cue from the stage arrives at
        // the end of a frame.
        robot.frame();
    }
}

void Monkey::answerCall() {
    const Node* hub = Robot::sees<HubWindow>();
    const Node* call = hub ? hub->findByName("coopInvite") : Screens::findOverlay<CoopInviteOverlay>();
    // The invitation can be known before anything on the screen shows it.
    if (!call) return robot.frame();
    robot.tap(hub ? *call : **call->getChildren().begin());
    // Each button gets 1.2 seconds to appear, and before each he loses interest once in eight
    // times. With both buttons there he gets through in 49 of 64 cases.
    for (const char* button : {"acceptBtn", "fightBtn"}) {
        robot.wait(1.2);
        if (below(8) == 0 || !tapFirstOf({button})) return;
    }
}

// --- the way back

void Monkey::stepTowardsHub() {
    // This comes before the named buttons, because a tutorial in a battle may want a tap on
    // something that isn't in the list below.
    if (Robot::sees<BattleWindow>() && TutorialOverlay::anyExist()) return tapButton();
    if (tapFirstOf({"tapZone", "conenctBtn", "continueBtn", "declineBtn", "cancelBtn", "btnClose", "close"})) return;
    if (tapFirstOf({"boyInactive"})) return;
    if (steps::canShoot()) return steps::shoot(robot);  // the tutorial's battles can't be left
    if (TutorialOverlay::anyExist()) robot.tap("avatar");
}

void Monkey::goToHub() {
    const double end = TimeUtils::getTime() + longestWayToHub;
    // A call from the other player, or late news of the line, may come between any two steps.
    for (bool hasSeenSettings = false; !hasSeenSettings || !isInFreeHub();) {
        if (TimeUtils::getTime() > end) robot.giveUp("a hub that works");
        hasSeenSettings |= Robot::sees<SettingsWindow>() != nullptr;
        // In a free hub the tap on the settings tests whether it still answers a finger. Once they
        // are open the hub is no longer free, and the next steps close them again.
        isInFreeHub() ? robot.tap("btnSettings") : stepTowardsHub();
        robot.wait(0.3);
    }
}
