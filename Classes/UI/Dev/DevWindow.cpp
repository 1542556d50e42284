/*
 * Builds the developer's buttons from one table that pairs a label with a method, and defines
 * those methods. A click hands over at once to a controller, a window, the connection or a
 * self-test, except that three actions go through the shared call manager and finish seconds
 * later. The base class runs addButtons from its init, so the table is read once for each window.
 */
#include "UI/Dev/DevWindow.h"

#include "Battle/ClientBattle.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Skill/SkillsController.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKCallManager/QKFunctorTest.h"
#include "UI/Buy/BuyWindow.h"
#include "UI/ChoiceHero/ChoiceHeroWindow.h"
#include "UI/Dev/EffectsWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "UIExtensions/ScreenLock/LockScreenController.h"

namespace {

// The click just schedules the reconnect, so whatever is on screen ten seconds later meets it.
constexpr float reconnectDelay = 10;  // s
constexpr float lockDuration = 7;     // s

QKCallManager& calls() { return *QKSingleton<QKCallManager>::instance(); }

// The two players of a test battle differ in id and hero alone: both get the battle skills of the
// current user.
BattlePlayerInfo testPlayer(int id, int heroId) {
    BattlePlayerInfo player;
    player.id = id;
    player.hero.article = HeroDataHolder::instance()->getHero(heroId);
    player.stats = UserController::instance()->skillsController->getBattleSkills();
    return player;
}

}  // namespace

// The order of the table is the order on the screen. A space is 20 units, so the 2 after "coop
// Battle" put 40 more between it and "HUB". The label also becomes the node's name, by which a
// button can be found.
void DevWindow::addButtons() {
    static const struct {
        const char* label;
        void (DevWindow::*action)();
        int spacesAfter;
        bool endsColumn = false;
    } buttons[] = {
        {"UPD STATIC", &DevWindow::updateStaticData, 1},
        {"Battle", &DevWindow::battle, 1},
        {"coop Battle", &DevWindow::coopbattle, 2},
        {"HUB", &DevWindow::hub, 0},
        {"UI test", &DevWindow::prebattle, 2},
        {"determ test", &DevWindow::determ, 1},
        {"effects test", &DevWindow::effects, 1, true},
        {"testQKFunc", &DevWindow::testQKFunc, 1},
        {"reconnect", &DevWindow::reconnect, 0},
        {"performReconnect", &DevWindow::performReconnect, 0},
        {"sreconnect", &DevWindow::sreconnect, 0},
        {"performSReconnect", &DevWindow::performSReconnect, 1},
        {"lockScreen", &DevWindow::lockScreen, 1},
        {"assert", &DevWindow::asrt, 1},
        {"buy", &DevWindow::buy, 1},
        {"choiceHero", &DevWindow::choiceHero, 1},
        {"tutor", &DevWindow::tutor, 1},
        {"Coop web", &DevWindow::coopWeb, 0},
    };
    for (const auto& button : buttons) {
        addButton(button.label, QKFuncCreate(this, button.action))->setName(button.label);
        for (int i = 0; i < button.spacesAfter; ++i) addSpace(20);
        if (button.endsColumn) addBR();
    }
}

void DevWindow::updateStaticData() {
    const engine::RefPtr<Window> self(this);  // a load that fails at once removes every window
    if (loadStaticData) loadStaticData();
    // Named with its class because our own clcClose does nothing; a plain call would leave the
    // window open.
    FarmWindow::clcClose(this);
}

// Battles

void DevWindow::battle() { UserController::instance()->battlesController->requestSoloCampaignStart({}); }

void DevWindow::coopbattle() { UserController::instance()->battlesController->requestCoopStart({}); }

// Always the same one, and the server knows nothing of it.
void DevWindow::coopWeb() {
    ClientBattle::create(BattleInitParams::createForCoop(0, testPlayer(15, 126022), testPlayer(22, 126023), 0,
                                                         Encounter(), "test_room_for_web_13", 0, 123));
}

// Screens

void DevWindow::hub() { Window::show<HubWindow>(true); }

void DevWindow::effects() { Window::show<EffectsWindow>(); }

void DevWindow::buy() { BuyWindow::offerBooster(126005); }

void DevWindow::choiceHero() { Window::show<ChoiceHeroWindow>(); }

void DevWindow::tutor() { TutorialOverlay::show("layout/beginnerTutor1", TutorialOverlay::PassTouchMode::Swallow); }

// Schedules its own end: nothing else here hides the circle, so without the delayed call it would
// stay. Both calls pass this window.
void DevWindow::lockScreen() {
    LockScreenController::instance()->showLoadingCircle(this, 0);
    calls().perform(QKFuncCreate(this, &DevWindow::unlockScreen), lockDuration);
}

void DevWindow::unlockScreen() { LockScreenController::instance()->hideLoadingCircle(this); }

// The connection

void DevWindow::reconnect() {
    // Poses as a server error with a made-up code and an empty description. It is sent to the
    // observers of ServerProtocol, and what follows is up to them.
    Observer<ServerProtocol>::notify(this, &ServerProtocol::fullDisconnectWithFullReset, ReconnectReason::ServerError,
                                     "error_test", ServerErrorDesc());
}

void DevWindow::performReconnect() { calls().perform(QKFuncCreate(this, &DevWindow::reconnect), reconnectDelay); }

// Calls the connection directly, while reconnect() goes through the observers.
void DevWindow::sreconnect() { ServerConnection::instance()->reconnect(150); }

// Bound to the connection and not to this window, unlike performReconnect.
void DevWindow::performSReconnect() {
    calls().perform(QKFuncCreate(ServerConnection::instance(), &ConnectionLogic::reconnect_DEBUG_ONLY), reconnectDelay);
}

// Self-tests

void DevWindow::testQKFunc() { QKFunctorTest(); }

void DevWindow::asrt() { QK_ASSERT(false, "alarm"); }
