/*
 * Plays a new player's first session as a chain of steps on a Robot. A step waits for the window
 * it needs, taps nodes by their names, and often waits for the window that follows, so that the
 * next step can start from there. The order matters: the tutorial leads to the hub, and the house,
 * the boosters and the settings are reached from it. When the game shows something else, a step
 * throws Stuck instead of going on.
 */
#include "robot/Steps.h"

#include "Battle/ClientBattle.h"
#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/View/BattlePlayerView.h"
#include "Battle/View/BattleViewMath.h"
#include "Battle/View/BattleWindow.h"
#include "GameLogic/Loading/LoadingWindow.h"
#include "UI/Buy/BuyWindow.h"
#include "UI/ChoiceHero/ChoiceHeroWindow.h"
#include "UI/Exit/ExitWindow.h"
#include "UI/House/HouseItemWindow.h"
#include "UI/House/HouseScrollItem.h"
#include "UI/House/HouseWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/OverBattle/BattleResultWindow.h"
#include "UI/OverBattle/BattleSearchWindow.h"
#include "UI/OverBattle/PreBattleWindow.h"
#include "UI/OverBattle/ResurrectionWindow.h"
#include "UI/Settings/SettingsWindow.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "Utils/TimeUtils.h"
#include "world/AutoPlayer.h"

using namespace engine;

namespace steps {

namespace {

constexpr double longestBattle = 900;  // seconds
constexpr double actionPause = 0.5;    // seconds after which the battle has played a shot or a cast

// Null unless the battle is on top.
const BattlePlayer* hero() {
    // Asked anew at each call, because any frame can put another window on top or end the battle.
    const BattleWindow* battle = Robot::sees<BattleWindow>();
    return battle ? battle->getSelfPlayer() : nullptr;
}

bool canCast() { return hero() && hero()->canAbil(); }

// Where to put the finger for a good shot: along its line, and inside the arena.
Vec2 aimingPlace(const BattleWindow& battle) {
    const QKVec2<Fix16> direction = AutoPlayer::aim(*battle.getModel(), {battle.getSelfPlayer()->position, 0.5});
    const Node& arena = *battle.getArena();
    const Vec2 from = battle.getSelfPlayerView()->getPosition();
    Vec2 line = BattleViewMath::toPoints(direction) * 4;
    // Halving keeps the direction and only brings the finger closer to the hero. With a line of
    // 400 points and 120 points left to the wall, it goes to 200 and then to 100. After eight
    // halvings the place is taken as it is.
    for (int tries = 8; tries > 0 && !Rect(Vec2(), arena.getContentSize()).containsPoint(from + line); --tries) {
        line = line * 0.5f;
    }
    return arena.convertToWorldSpace(from + line);
}

void cast(Robot& robot) {
    robot.tap("firstAbilBgActive");
    robot.wait(actionPause);
}

void waitForHint(Robot& robot) {
    // A hint can exist before the window below it takes touches, so both are waited for.
    robot.waitUntil("a hint", [] { return TutorialOverlay::anyExist() && Robot::sees<Window>(); });
}

// The first hint wants a finger that aims; it is drawn along the hint and then to a good shot.
void learnToAim(Robot& robot) {
    waitForHint(robot);
    robot.waitUntil("the hero to be ready", canShoot);
    robot.takePicture("hint-aim");
    robot.press(Robot::middleOf(*Robot::find("tapZone")));
    // The aim is worked out with the finger already down, from the battle as it is at that moment.
    // The finger stays down through the picture, and only lifting it shoots.
    const Vec2 aim = aimingPlace(robot.waitFor<BattleWindow>());
    robot.move(aim);
    robot.takePicture("aim");
    robot.lift(aim);
    robot.wait(actionPause);
    robot.takePicture("shot");
}

void winAndGoOn(Robot& robot, const std::string& pictureName) {
    if (!fightToTheEnd(robot)) throw Robot::Stuck("Lost a battle that is there to be won.");
    robot.takePicture(pictureName);
    closeResult(robot);
}

Node& boosterIn(Robot& robot, int slot) {
    robot.waitFor<PreBattleWindow>();
    // The name "bg" alone would not tell the slots apart, so it is searched for below the node of
    // the slot, such as "booster3".
    return *Robot::find("bg", Robot::find("booster" + std::to_string(slot)));
}

// The house makes its rows anew with each upgrade.
const Node& houseRow(Robot& robot, size_t index) {
    std::vector<const Node*> rows;
    const std::function<void(const Node&)> collect = [&](const Node& node) {
        // A parent comes before its children and siblings keep their order, so index 0 is the
        // first row in the scene. An index past the last row throws std::out_of_range.
        if (dynamic_cast<const HouseScrollItem*>(&node)) rows.push_back(&node);
        for (const Node* child : node.getChildren()) collect(*child);
    };
    collect(robot.waitFor<HouseWindow>());
    return *rows.at(index);
}

}  // namespace

// --- in a battle

bool canShoot() { return hero() && hero()->canAttack(); }

void shoot(Robot& robot) {
    robot.waitUntil("the hero to be ready", canShoot);
    // The place is chosen after the wait, so that it fits the battle at the moment of the shot.
    robot.tap(aimingPlace(robot.waitFor<BattleWindow>()));
    robot.wait(actionPause);
}

void waitToDie(Robot& robot) {
    // A battle begins with the first shot. Straight up it comes straight back, and does little harm.
    robot.waitUntil("the hero to be ready", canShoot);
    const BattleWindow& battle = robot.waitFor<BattleWindow>();
    robot.tap(battle.getArena()->convertToWorldSpace(battle.getSelfPlayerView()->getPosition() + Vec2(0, 400)));

    // A result also ends the wait. Otherwise a battle that is over without an offer would hold the
    // robot for the full 900 seconds.
    const auto isDecided = [] { return Robot::sees<ResurrectionWindow>() || Robot::sees<BattleResultWindow>(); };
    robot.waitUntil("the hero's death", isDecided, longestBattle);
    if (!Robot::sees<ResurrectionWindow>()) throw Robot::Stuck("The battle has ended without an offer to rise.");
}

void rise(Robot& robot) {
    robot.waitFor<ResurrectionWindow>();
    robot.tap("acceptBtn");
    // Until the offer has closed, the battle is not the top window and the hero can't be asked
    // for.
    robot.waitUntil("the offer to close", [] { return !Robot::sees<ResurrectionWindow>(); });
}

bool fightToTheEnd(Robot& robot) {
    const auto isHinted = [] { return hero() && TutorialOverlay::anyExist(); };
    const auto canRise = [] { return Robot::sees<ResurrectionWindow>() && Robot::find("acceptBtn"); };
    const auto isOver = Robot::sees<BattleResultWindow>;
    // Names each case that the loop below handles, so that the wait ends only when one of them can
    // be acted on. Rising counts once its button can be found, not as soon as its window is there.
    const auto hasSomethingToDo = [&] { return isOver() || isHinted() || canRise() || canCast() || canShoot(); };

    const double end = TimeUtils::getTime() + longestBattle;
    while (!isOver()) {
        // This limits the battle as a whole, while the wait below limits each pause in it to its
        // own patience.
        if (TimeUtils::getTime() > end) throw Robot::Stuck("The battle doesn't end.");
        robot.waitUntil("the battle to go on", hasSomethingToDo);
        // A hint goes first, since it takes the touches meant for the battle. A cast goes before a
        // shot, so the ability is used as soon as it is ready.
        if (isHinted()) {
            followHint(robot, "hint-ability");
        } else if (canRise()) {
            rise(robot);
        } else if (canCast()) {
            robot.frame();  // the button, and a hint about it, come a frame after the rage
            // The frame may have brought a hint or taken the chance away; then nothing is done,
            // and the next round decides afresh.
            if (canCast() && !isHinted()) cast(robot);
        } else if (canShoot()) {
            shoot(robot);
        }
    }
    // Only visible nodes are found, so a hidden header counts as a defeat.
    return Robot::find("victoryHeader");
}

void closeResult(Robot& robot) {
    robot.waitFor<BattleResultWindow>();
    robot.tap("continueBtn");
    robot.waitFor<HubWindow>();
}

// --- a new player

void chooseHero(Robot& robot, Gender gender) {
    robot.waitFor<ChoiceHeroWindow>();
    robot.tap(gender == Gender::Girl ? "girlInactive" : "boyInactive");
    robot.takePicture("hero-choice");
    robot.tap("continueBtn");
}

void followHint(Robot& robot, const std::string& pictureName) {
    waitForHint(robot);
    robot.takePicture(pictureName);
    // Holding a reference keeps the hint alive after it has left the scene, so its parent can
    // still be asked for. It waits for this very hint: the next one may appear at once, and asking
    // whether any hint exists would then never end.
    const RefPtr<Node> hint(Screens::findOverlay<TutorialOverlay>());
    robot.tap("tapZone");
    robot.waitUntil("the hint to go", [&] { return !hint->getParent(); });
}

void playTutorial(Robot& robot) {
    // The first hint can't be followed like the others, because a plain tap in its zone is not the
    // drawn shot that it asks for.
    learnToAim(robot);
    winAndGoOn(robot, "victory");

    followHint(robot, "hint-battle");
    followHint(robot, "hint-two-players");
    followHint(robot, "hint-fight");
    robot.waitFor<BattleSearchWindow>();
    robot.takePicture("search");
    // Waits by itself until the search has led to a battle and the hero is ready.
    shoot(robot);
    robot.takePicture("battle-for-two");
    winAndGoOn(robot, "victory-for-two");

    followHint(robot, "hint-house");
    followHint(robot, "hint-upgrade");
    followHint(robot, "hint-close");
    robot.waitFor<HubWindow>();
    waitForHint(robot);
    robot.takePicture("hint-next-battle");
    robot.tap("avatar");  // any touch ends the last hint
}

// --- in the house

void upgrade(Robot& robot, size_t row) {
    const Node* button = Robot::find("upBtn", &houseRow(robot, row));
    // A button that is missing or hidden is taken as a lack of money.
    if (!button) throw Robot::Stuck("Can't pay for the upgrade.");
    robot.tap(*button);
}

// --- in the hub

void upgradeInHouse(Robot& robot, size_t row) {
    robot.waitFor<HubWindow>();
    robot.tap("houseLbl");
    robot.tap(*Robot::find("btnI", &houseRow(robot, row)));
    robot.waitFor<HouseItemWindow>();
    robot.takePicture("upgrade-info");
    robot.back();

    // The row is looked up once more here, after the window with the details has closed, and not
    // kept from above.
    upgrade(robot, row);
    robot.takePicture("house");
    robot.tap("btnClose");
    robot.waitFor<HubWindow>();
}

void switchMusicOff(Robot& robot) {
    robot.waitFor<HubWindow>();
    robot.tap("btnSettings");
    robot.tap("btnMusicOn");
    robot.takePicture("settings");
    robot.back();
    robot.waitFor<HubWindow>();
}

void openPreBattle(Robot& robot) {
    robot.waitFor<HubWindow>();
    robot.tap("bgLbl");
    robot.waitFor<PreBattleWindow>();
}

void buyBooster(Robot& robot, int slot) {
    // The same tap that selects a booster opens the purchase while there is none. That is why
    // buying leaves it unselected and selectBooster has to follow.
    robot.tap(boosterIn(robot, slot));
    robot.waitFor<BuyWindow>();
    robot.takePicture("purchase");
    robot.tap("buyBtn");
    robot.waitFor<PreBattleWindow>();
}

void selectBooster(Robot& robot, int slot) { robot.tap(boosterIn(robot, slot)); }

void exitGame(Robot& robot) {
    robot.waitFor<HubWindow>();
    // Leaving only after the last answer makes sure that the server has dealt with all that was
    // played and bought.
    robot.waitForServer();
    robot.back();
    robot.waitFor<ExitWindow>();
    robot.takePicture("exit");
    // In this window the button of that name confirms the exit.
    robot.tap("buyBtn");
    robot.waitUntil("the game to close", [&] { return robot.getDevice().isClosed(); });
}

void playFirstMinutes(Robot& robot) {
    robot.waitFor<LoadingWindow>();
    robot.takePicture("loading");
    chooseHero(robot, Gender::Girl);
    playTutorial(robot);
    // Rows count from zero, so this is the third one.
    constexpr size_t blackPowder = 2;
    upgradeInHouse(robot, blackPowder);

    constexpr int grapeshot = 3;  // the booster that the tutorial doesn't give
    openPreBattle(robot);
    buyBooster(robot, grapeshot);
    selectBooster(robot, grapeshot);
    robot.takePicture("before-battle");
    robot.tap("fightBtn");
    // The hero has to die first, as the offer to rise comes only then; the battle is won
    // afterwards with the shots that follow.
    waitToDie(robot);
    robot.takePicture("resurrection");
    rise(robot);
    shoot(robot);
    robot.takePicture("risen");
    winAndGoOn(robot, "victory-after-rising");

    robot.takePicture("hub");
    switchMusicOff(robot);
    exitGame(robot);
}

}  // namespace steps
