/*
 * Takes the game from login to a running session without a screen, one stage after the other.
 * launch() sends the login, loggedIn() starts the loader, loaded() connects and connected()
 * announces the start. A failure at any of these steps goes through stop(), whose notification
 * comes back as fullDisconnectWithFullReset() and puts the launcher into Stopped, ready for
 * another launch(). The caller drives the work by calling frame() again and again.
 */
#include "client/HeadlessLauncher.h"

#include "GameLogic/Battle/ActivatorDataHolder.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Battle/GameLogicPerformer.h"
#include "GameLogic/Battle/MobsDataHolder.h"
#include "GameLogic/Bonus/BonusHolder.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/Money/MoneyHolder.h"
#include "GameLogic/Skill/PerksHolder.h"
#include "GameLogic/Skill/SkillsHolder.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/AdminDataLoader/AdminDataLoader.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/AdminDataLoader/GameLoadingProtocol.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "QK/Observer/Observer.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "engine/Files.h"
#include "java/Answers.h"
#include "world/HeadlessBattle.h"

namespace {

using std::placeholders::_1;
using std::placeholders::_2;

// The comma fold calls instance() from left to right, so the list of types is also the order in
// which they are first asked for.
template <class... Singletons>
void instantiate() {
    (Singletons::instance(), ...);
}

}  // namespace

const HeadlessLauncher* HeadlessLauncher::running = nullptr;

HeadlessLauncher::HeadlessLauncher(const std::string& folder, const std::string& deviceId) {
    engine::FileUtils::getInstance()->setWritablePath(folder);
    engine::FileUtils::getInstance()->setSearchPaths({folder});
    // Exactly one of the two strings is filled: the folder when no device is named, otherwise the
    // device.
    java::installAnswers({deviceId.empty() ? folder : "", deviceId, {}});
    ThreadManager::instance();  // makes this the main thread
    // Before UserController: a battle that a reset breaks off must still find its record.
    Observer<ServerProtocol>::add(this);

    // Whoever is to hear of the admin data, or of the user's, must be there before it comes.
    instantiate<QKStringsFromAmf, DataHolder, MobsDataHolder, HeroDataHolder, ActivatorDataHolder, BattleSettings,
                BusterHolder, SkillsHolder, PerksHolder, MapHolder, MoneyHolder, BonusHolder, ServerConnection,
                GameLogicPerformer, UserController>();
    UserController::installHooks();
    HeadlessBattle::install();
    running = this;
    // Asks through the static pointer instead of holding this launcher, so the answer is simply
    // false once the launcher is gone.
    GameLogicPerformer::isStarted = [] { return running && running->isStarted(); };
}

HeadlessLauncher::~HeadlessLauncher() {
    // Must happen in this destructor's body, while the object is still whole and its override of
    // the reset can be called. The pointer is cleared only after that.
    stop("the client ends");
    running = nullptr;
}

void HeadlessLauncher::launch() {
    QK_ASSERT(stage == Stage::Stopped, "game already started");
    if (stage != Stage::Stopped) return;
    // Set before the request is sent: an answer that arrived within sendAuth() would otherwise
    // have its later stage overwritten.
    stage = Stage::LoggingIn;
    authorization = std::make_shared<Authorization>(
        QKFuncCreate<void, AuthParams>(this, &HeadlessLauncher::loggedIn, _1),
        QKFuncCreate<void, AuthError, Amf>(this, &HeadlessLauncher::loginFailed, _1, _2));
    authorization->sendAuth(AuthAction::LOGIN);
}

void HeadlessLauncher::stop(const std::string& why) {
    // Goes out to the observers of ServerProtocol instead of changing the stage here, so the
    // others reset along with the launcher. The reason ends up in resetCause.
    Observer<ServerProtocol>::notify(this, &ServerProtocol::fullDisconnectWithFullReset, ReconnectReason::StartFailed,
                                     why, ServerErrorDesc{});
}

void HeadlessLauncher::frame(float seconds) {
    ThreadManager::instance()->mainThreadRunloop(seconds);
    QKSingleton<QKCallManager>::instance()->tick(seconds);
}

void HeadlessLauncher::fullDisconnectWithFullReset(ReconnectReason, const std::string& text, const ServerErrorDesc&) {
    stage = Stage::Stopped;
    ++resetCount;
    resetCause = text;
    loader.reset();  // or it would go on, and connect in the middle of the next start
    // The stage is already Stopped, so a CoopFollower that hears of the broken battle finds
    // isStarted() false and does not launch it again.
    if (UserBattle::activeBattle) UserBattle::activeBattle->breakBattle();
}

void HeadlessLauncher::loggedIn(AuthParams params) {
    if (params.serverUrl.empty()) return stop("serverUrl empty!");
    stage = Stage::Loading;
    // loaded() takes the connection's parameters from here, so they must be stored before the
    // loader runs.
    DataHolder::instance()->authParams = params;
    UserController::instance()->uid = readInt(params.cid);
    loader = std::make_shared<AdminDataLoader>(
        nullptr, nullptr, [this] { loaded(); },
        [this](const std::string& error) { stop("loadAndParseStaticDataFailed: " + error); });
    loader->run();
}

void HeadlessLauncher::loginFailed(AuthError error, Amf) {
    stop("authPhpFail: " + std::to_string(static_cast<int>(error)));
}

void HeadlessLauncher::loaded() {
    stage = Stage::Connecting;
    ServerConnection::instance()->connectToHost(DataHolder::instance()->authParams.connectParams,
                                                QKFuncCreate<void, bool>(this, &HeadlessLauncher::connected, _1));
}

void HeadlessLauncher::connected(bool success) {
    // Comes before the test for a started game, so a failure reported later also leads to a full
    // reset.
    if (!success) return stop("error_bad_connection_eserv");
    if (isStarted()) return;  // it comes again with each "userInfo"
    // Set before the notification: CoopFollower answers gameStarted() with a check that does
    // nothing unless isStarted() is true.
    stage = Stage::Started;
    Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::gameStarted, nullptr);
}
