/*
 * Turns the server's "userInfo" and "userInfoUpdate" events into the user's fields and the state
 * of his controllers. Both go through updateUserData, which hands the parts that are present to
 * their controllers; "userInfo" also sets the debug switches and the id before it, and has the
 * money regeneration recalculated after it. Observers then hear userFinishUpdating at once, and
 * userSettled as soon as a check finds the session authorised and no answer awaited.
 */
#include "GameLogic/UserController/UserController.h"

#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Bonus/BonusController.h"
#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Hero/HeroController.h"
#include "GameLogic/Map/MapController.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/Skill/PerksController.h"
#include "GameLogic/Skill/SkillsController.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "Network/Authorization/Authorization.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKSettings.h"
#include "QK/UniqData/QKUniqData.h"
#include "Utils/GameUtils/GameUtils.h"
#include "Utils/TimeUtils.h"
#include "engine/Director.h"

namespace {

// Marks the delayed check, so that it can be cancelled by target and tag.
constexpr int settlingCheckTag = 1;
constexpr float settlingCheckSeconds = 0.5f;

// The old one is gone before the new one is made.
template <class Controller>
void renew(std::unique_ptr<Controller>& controller) {
    // A plain assignment of make_unique would build the new controller while the old one still
    // lived. With the reset first, the pointer is null while the constructor runs.
    controller.reset();
    controller = std::make_unique<Controller>();
}

// The server decides who gets logs and the developers' displays. The settings carry that over to the next start.
void applyDebugSwitches(const Amf& info) {
    const bool isAdmin = info.at("isAdmin").intValue() != 0;
    const bool enableAsserts = info.at("enableAsserts").intValue() != 0;
    QKSettings& settings = *QKSettings::instance();

    QKLog::setEnableUserAsserts(enableAsserts);
    settings.setBool(enableAsserts || isAdmin, "displayStats");
    engine::Director::getInstance()->setDisplayStats(enableAsserts || isAdmin);
    engine::Director::getInstance()->setDisplayDrawCalls(enableAsserts);

    // Only switches logging on: a 0 leaves it as it was.
    if (info.at("logEnabled").intValue() > 0) QKLog::setEnableLogging(true);
    QKLog::enableLogChannels(info.at("logChannels"));
    QKLog::saveChannelsToNextLaunchRestore();
    settings.setBool(true, "timestampLogEnabled");
    QKLog::enableTimestampLogging = true;

    settings.setBool(enableAsserts, "ShowDebugInfo");
    settings.setBool(isAdmin, "ShowAdminFeatures");
    settings.setBool(info.at("showTextsCodes").intValue() != 0, "ShowPhrasesCodes");
}

}  // namespace

UserController::UserController() {
    Observer<ServerProtocol>::add(this);
    resetControllers();
}

// Defaulted here and not in the header, because unique_ptr needs the complete controller types to
// delete them, and the header only declares their names.
UserController::~UserController() = default;

void UserController::installHooks() {
    // The hooks look up the instance at each call, so nothing is held on to here.
    GameUtils::currentUserId = [] { return instance()->uid; };
    Authorization::setUserId = [](int userId) { instance()->uid = userId; };
}

void UserController::serverEvent(const std::string& code, const Amf& event) {
    if (code == "userInfo") {
        applyUserInfo(event);
    } else if (code == "userInfoUpdate") {
        updateUserData(event);
    } else {
        return;
    }
    // Comes after the whole event is applied, so observers may read from any controller. Events
    // with other codes have returned above and tell nobody.
    Observer<UserProtocol>::notify(this, &UserProtocol::userFinishUpdating);
    tellWhenSettled();
}

// Not while the line is down, either: the requests that wait for it will be sent again, and the data come anew.
void UserController::tellWhenSettled() {
    QKCallManager* calls = QKSingleton<QKCallManager>::instance();
    // Drops a check that is still waiting: several updates in a row then leave one timer, not one
    // each, and userSettled isn't told once for each of them.
    calls->breakByTargetAndTag(this, settlingCheckTag);
    const ServerConnection& server = *ServerConnection::instance();
    if (server.getState() == ConnectionState::AUTORISED && !server.isAwaitingAnswer()) {
        Observer<UserProtocol>::notify(this, &UserProtocol::userSettled);
    } else {
        calls->perform(QKFuncCreate(settlingCheckTag, this, &UserController::tellWhenSettled), settlingCheckSeconds);
    }
}

void UserController::fullDisconnectWithFullReset(ReconnectReason, const std::string&, const ServerErrorDesc&) {
    // The tutorial's reached steps go with the old controller, so the next user data is taken as
    // it comes.
    resetControllers();
}

void UserController::updateUserData(const Amf& data) {
    if (data.isSet("name")) {
        name = data.at("name").stringValue();
        Observer<UserProtocol>::notify(this, &UserProtocol::nameChanged);
    }
    if (data.isSet("gender")) gender = Gender{data.at("gender").intValue()};
    if (data.isSet("avatar")) {
        avatar = data.at("avatar").intValue();
        Observer<UserProtocol>::notify(this, &UserProtocol::avatarChanged);
    }
    if (data.isSet("lang")) QKUniqData::instance()->setLanguage(data.at("lang").stringValue());
    if (data.isSet("country")) country = data.at("country").stringValue();
    if (data.isSet("isAdmin")) isAdmin = data.at("isAdmin").intValue() != 0;
    if (data.isSet("timezoneOffset")) {
        timezoneOffset = data.at("timezoneOffset").intValue();
        TimeUtils::setClientTimeOffset(timezoneOffset);
    }
    if (data.isSet("timezoneChangeTime")) timezoneChangeTime = data.at("timezoneChangeTime").intValue();

    if (data.isSet("skills")) skillsController->update(data.at("skills"));
    if (data.isSet("perks")) perksController->update(data.at("perks"));
    if (data.isSet("heroes")) heroController->update(data.at("heroes"));
    if (data.isSet("map")) mapController->updateMap(data.at("map"));
    if (data.isSet("tutorialGroupSteps")) tutorialController->update(data.at("tutorialGroupSteps"));
    if (data.isSet("coopFight")) battlesController->updateCoopState(data.at("coopFight"));
    if (data.isSet("coopInvite")) battlesController->updateCoopInvite(data.at("coopInvite"));
    if (data.isSet("boosters")) busterController->update(data.at("boosters"));
    // An amount without its regeneration, or the reverse, is passed over: both are handed on in
    // one call.
    if (data.isSet("money") && data.isSet("regeneration")) {
        moneyController->updateMoney(data.at("money"), data.at("regeneration").at("money"));
    }
}

void UserController::resetControllers() {
    // During the first round, from the constructor, the controllers further down are still null;
    // in a later one they are still the old ones.
    renew(battlesController);
    renew(perksController);
    renew(skillsController);
    renew(mapController);
    renew(moneyController);
    renew(bonusController);
    renew(busterController);
    renew(heroController);
    renew(tutorialController);
}

void UserController::requestChangeGender(Gender chosen) {
    if (gender != Gender::NotChosen) return qkAssertFailed(__FILE__, __func__, 182, "gender already set");
    if (chosen == Gender::NotChosen) return qkAssertFailed(__FILE__, __func__, 183, "new gender is not valid");

    // Set before the server answers, so a second call already fails the first check above.
    gender = chosen;
    ServerConnection::instance()->requestTemplate("rc", "setGender", "gender", static_cast<int>(chosen));
    Observer<UserProtocol>::notify(this, &UserProtocol::genderChanged, chosen);
}

void UserController::applyUserInfo(const Amf& info) {
    // Goes first, so that the log line below already obeys the new switches.
    applyDebugSwitches(info);
    QK_LOG("GAME_STAGE", "User info came!");
    if (info.isSet("uid")) {
        // Set before updateUserData, whose notifications of name and avatar may lead observers to
        // read the id.
        uid = info.at("uid").intValue();
        engine::Director::getInstance()->setUserText(std::to_string(uid));
    }
    updateUserData(info);
    moneyController->recalcMoneyRegeneration();  // last: caps and speeds are skills, which perks raise
}
