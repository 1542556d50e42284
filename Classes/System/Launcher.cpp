/*
 * Carries the start-up along as a chain of callbacks. launch builds what lasts for the whole run
 * and then begins the login; after a reset, relaunch enters the chain at that same login.
 * authorization and adminDataLoader hold the object of the step in progress and are let go when it
 * reports back. Failures are sent out through raiseFullReset to all observers, this object among
 * them, so one clean-up serves both a failed start and a lost session. started is set by start and
 * cleared by the reset, and guards both ends of the chain.
 */
#include "System/Launcher.h"

#include <limits>

#include "Battle/ClientBattle.h"
#include "Common/Numbers.h"
#include "GameLogic/Battle/ActivatorDataHolder.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Battle/GameLogicPerformer.h"
#include "GameLogic/Battle/MobsDataHolder.h"
#include "GameLogic/Bonus/BonusHolder.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Hero/HeroDataHolder.h"
#include "GameLogic/Loading/LoadingWindow.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/Money/MoneyHolder.h"
#include "GameLogic/Skill/PerksHolder.h"
#include "GameLogic/Skill/SkillsHolder.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/AdminDataLoader/AdminDataLoader.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/Authorization/Authorization.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "QK/Observer/Observer.h"
#include "QK/UniqData/QKUniqData.h"
#include "Sound/SoundManager.h"
#include "UI/ChoiceHero/ChoiceHeroWindow.h"
#include "UI/Dev/DevWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/OverBattle/CoopUIController.h"
#include "UI/Reconnect/ReconnectWindow.h"
#include "UI/Screens/Screens.h"
#include "UI/Tutorial/TutorialHints.h"
#include "UIExtensions/Fonts.h"
#include "UIExtensions/ScreenLock/LockScreenController.h"
#include "Utils/GameUtils/GameUtils.h"
#include "engine/Director.h"

namespace {

using std::placeholders::_1;
using std::placeholders::_2;

// Puts the windows above whatever else is added to the GUI node, with four values left over for
// something higher still.
constexpr int windowsZOrder = std::numeric_limits<int>::max() - 4;

// The fold over the comma operator runs from left to right, so the singletons are made in the
// order in which they are listed.
template <class... Singletons>
void instantiate() {
    (QKSingleton<Singletons>::instance(), ...);
}

struct ResetCause {
    ReconnectReason reason;
    const char* text;
};

// Only a login conflict and technical works have a reason of their own. The other errors share
// AnswerIsUndef and differ in the text alone, and a value not listed here becomes "error_unknown".
ResetCause resetCauseOf(AuthError error) {
    switch (error) {
        case AuthError::ERROR_CURL_PERFORM:
            return {ReconnectReason::AnswerIsUndef, "error_curl_perform"};
        case AuthError::ERROR_BAD_AUTH:
            return {ReconnectReason::AnswerIsUndef, "error_bad_authorization"};
        case AuthError::ERROR_USER_LOGIN_CONFLICT:
            return {ReconnectReason::LoginConflict, "error_social_network_logins_conflict"};
        case AuthError::ERROR_SERVER_UNAVAILABLE:
            return {ReconnectReason::AnswerIsUndef, "error_server_unavailable"};
        case AuthError::ERROR_ANSWER_IS_UNDEF:
            return {ReconnectReason::AnswerIsUndef, "error_answer_is_undef"};
        case AuthError::ERROR_USER_BANNED:
            return {ReconnectReason::AnswerIsUndef, "error_user_banned"};
        case AuthError::ERROR_SERVER_TECH_WORKS:
            return {ReconnectReason::TechWorks, "error_server_tech_works"};
        default:
            return {ReconnectReason::AnswerIsUndef, "error_unknown"};
    }
}

}  // namespace

// Registering here lets this object hear every full reset, including those it raises itself.
Launcher::Launcher() { Observer<ServerProtocol>::add(this); }

Launcher::~Launcher() = default;

// --- what is done once

void Launcher::launch() {
    Window::show<LoadingWindow>();
    instantiateGlobals();
    initFonts();
    initGUI();
    initSound();
    QKSingleton<QKCallManager>::instance();
    // The login comes last because its callbacks lead on to the data holders, the windows and the
    // scene nodes that the lines above set up.
    authOnPhp();
}

void Launcher::instantiateGlobals() {
    // A section of the admin data reaches only those who are there when it is delivered.
    instantiate<QKUniqData, DataHolder, MobsDataHolder, HeroDataHolder, ActivatorDataHolder, BattleSettings,
                BusterHolder, SkillsHolder, PerksHolder, MapHolder, MoneyHolder, BonusHolder, GameLogicPerformer,
                QKStringsFromAmf>();
}

void Launcher::initFonts() { scaleFonts(); }

void Launcher::initGUI() {
    const engine::Size screen = engine::Director::getInstance()->getWinSize();
    // The node sits in the centre, so a child at (0, 0) appears in the middle of the screen: on
    // 1920 by 1080 the node is at (960, 540). rootNode must have been set by now.
    guiNode = engine::Node::create();
    guiNode->setPosition({screen.width / 2, screen.height / 2});
    rootNode->addChild(guiNode.get());
    guiNode->addChild(WindowManager::instance(), windowsZOrder);
}

void Launcher::initSound() {
    // The sound manager is itself a node and runs its fades as actions, so it is given a place in
    // the scene.
    if (rootNode) rootNode->addChild(SoundManager::instance());
}

// --- the login

void Launcher::authOnPhp() {
    // A login outlives a full reset, so relaunch can arrive while one is still waiting for its
    // answer. No second one is sent then, and the answer to the first carries the chain on.
    const bool isLoggingIn = authorization && authorization->isRequestInFlight();
    QK_ASSERT(!isLoggingIn, "auth already in progress");
    if (isLoggingIn) return;

    Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::gameStartingStatus, "authphp");
    // The local pointer keeps the object alive until sendAuth returns, even if a callback comes
    // during that call and clears the member.
    const auto login =
        std::make_shared<Authorization>(QKFuncCreate<void, AuthParams>(this, &Launcher::onAuthPhpSuccess, _1),
                                        QKFuncCreate<void, AuthError, Amf>(this, &Launcher::onAuthPhpFail, _1, _2));
    authorization = login;
    login->sendAuth(AuthAction::LOGIN);
}

void Launcher::onAuthPhpSuccess(AuthParams params) {
    QK_ASSERT(!params.serverUrl.empty(), "serverUrl empty!");
    if (params.serverUrl.empty()) return;

    engine::Director::getInstance()->setServerText(GameUtils::serverNameFromServerUrl(params.serverUrl));
    // Stored before the next step, because connectToEserv takes its connection parameters from
    // here.
    DataHolder::instance()->authParams = params;
    UserController::instance()->uid = readInt(params.cid);
    authorization.reset();
    loadStaticData();
}

void Launcher::onAuthPhpFail(AuthError error, Amf) {
    // Cleared before the resets are raised, so that a relaunch doesn't find the failed login in
    // its way.
    authorization.reset();
    // Observers hear two resets: first that the start failed, then the cause. For a banned user
    // these are "authPhpFail" and "error_user_banned". The second clears away the windows of the
    // first and shows them anew.
    raiseFullReset(ReconnectReason::StartFailed, "authPhpFail");
    const ResetCause cause = resetCauseOf(error);
    raiseFullReset(cause.reason, cause.text);
}

// --- the admin data

void Launcher::loadStaticData() {
    // Each load remembers its own number. If load 2 starts while load 1 is running, loadCount is
    // 2, and the callbacks of load 1 find that 1 differs from 2 and do nothing. Without this, a
    // replaced loader would drop its successor and connect too early.
    const int load = ++loadCount;
    const auto onLoaded = [this, load] {
        if (load == loadCount) loadAndParseStaticDataFinished();
    };
    const auto onError = [this, load](const std::string&) {
        if (load == loadCount) loadAndParseStaticDataFailed();
    };
    const auto loader = std::make_shared<AdminDataLoader>(nullptr, nullptr, onLoaded, onError);
    // As with the login, the local pointer holds the loader through run, whatever its callbacks do
    // to the member.
    adminDataLoader = loader;
    loader->run();
}

void Launcher::loadAndParseStaticDataFinished() {
    adminDataLoader.reset();
    connectToEserv();
}

void Launcher::loadAndParseStaticDataFailed() {
    adminDataLoader.reset();
    raiseFullReset(ReconnectReason::StartFailed, "loadAndParseStaticDataFailed");
}

// --- the game server

void Launcher::connectToEserv() {
    Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::gameStartingStatus, "eservconnect");
    const DataHolder& data = *DataHolder::instance();
    ServerConnection& server = *ServerConnection::instance();
    server.updateAdminAmf("settings", data.getSettings());  // it may have been made after their delivery
    server.connectToHost(data.authParams.connectParams,
                         QKFuncCreate<void, bool>(this, &Launcher::onConnectToEservCallback, _1));
}

// This may come more than once for one connection; start ignores the repeats.
void Launcher::onConnectToEservCallback(bool connected) {
    if (connected) {
        start();
    } else {
        raiseFullReset(ReconnectReason::BadConnection, "error_bad_connection_eserv");
    }
}

// --- the first screen

void Launcher::start() {
    if (started) return;  // the session calls back with each "userInfo"

    if (LoadingWindow* loading = Screens::findFirstWindow<LoadingWindow>()) loading->clcClose(nullptr);
    if (UserController::instance()->isAdmin) {
        Window::show<DevWindow>();
    } else {
        openHub();
    }
    // A reset destroys this controller, so each start makes a fresh one.
    CoopUIController::instance();
    // Set before the notification, so that an observer that asks isStarted is told true.
    started = true;
    Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::gameStarted, nullptr);
}

// A new player's first battle begins at once, above the hub, and he chooses his hero above that.
void Launcher::openHub() {
    const UserController& user = *UserController::instance();
    const TutorialController& tutorial = *user.tutorialController;
    // Only a player who has neither finished the tutorial nor is in the middle of it is put at its
    // first step. One who left half way keeps the step he had reached.
    if (!tutorial.isGroupFinished(BeginnerTutorial::group) && !tutorial.isGroupActive(BeginnerTutorial::group)) {
        BeginnerTutorial::reach(BeginnerTutorial::choosingHero);
    }
    Window::show<HubWindow>();

    // Read after the lines above, which may just have moved the player to choosingHero.
    const TutorialStep step = BeginnerTutorial::step();
    // A player who chose a hero but went no further comes back at heroChosen: he gets the battle
    // again, but not the choice.
    if (step == BeginnerTutorial::choosingHero || step == BeginnerTutorial::heroChosen) {
        user.battlesController->requestSoloCampaignStart({});
    }
    if (step == BeginnerTutorial::choosingHero) Window::show<ChoiceHeroWindow>();
}

// --- the full reset

void Launcher::raiseFullReset(ReconnectReason reason, const std::string& text) {
    // The reset goes out to everyone and not just to the method below, so other observers clean up
    // as they do for a lost session. The description is empty because no server sent one.
    Observer<ServerProtocol>::notify(this, &ServerProtocol::fullDisconnectWithFullReset, reason, text,
                                     ServerErrorDesc{});
}

void Launcher::fullDisconnectWithFullReset(ReconnectReason, const std::string&, const ServerErrorDesc&) {
    // From here on relaunch is allowed and start will run again.
    started = false;
    LockScreenController::instance()->reset();
    if (ClientBattle::activeBattle) ClientBattle::activeBattle->breakBattle();
    // The old windows must be gone before the two below are shown, or those would be swept away
    // with them. start later looks for the loading window and closes it.
    WindowManager::instance()->safeRemoveAllWindowsAfter(nullptr);
    WindowManager::instance()->removeOverlays();
    CoopUIController::destroy();

    Window::show<LoadingWindow>();
    Window::show<ReconnectWindow>();
}

void Launcher::relaunch() {
    QK_ASSERT(!started, "game already started");
    // Goes back to the login and not to launch: the nodes, fonts and singletons are still there
    // and must not be added twice.
    if (!started) authOnPhp();
}
