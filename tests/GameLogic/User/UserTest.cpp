#include "GameLogic/User/Account.h"
#include "Network/Authorization/Authorization.h"
#include "QK/QKSettings.h"
#include "QK/UniqData/QKUniqData.h"
#include "Utils/GameUtils/GameUtils.h"
#include "Utils/TimeUtils.h"
#include "engine/Director.h"

namespace {

Texts switchesThatAreOn() {
    Texts on;
    for (const char* setting : {"displayStats", "ShowDebugInfo", "ShowAdminFeatures", "ShowPhrasesCodes"}) {
        if (QKSettings::instance()->boolForKey(setting)) on.push_back(setting);
    }
    if (engine::Director::getInstance()->isDisplayStats()) on.push_back("statistics");
    if (QKLog::enableUserAsserts) on.push_back("asserts");
    if (QKLog::enableLogging) on.push_back("log");
    return on;
}

}  // namespace

using User = Account;

TEST_F(User, AnUpdateSetsNoSwitchAndRecalculatesNothing) {
    const Record data = withMoney({{"5", 3}}, kNow + 1000, {{"uid", 7}, {"isAdmin", 1}, {"name", 42}, {"avatar", 2}});
    server.push("userInfoUpdate", data);
    EXPECT_EQ(journal.take(), (Texts{"name", "avatar", "updated"}));
    EXPECT_EQ(user.name, "42");
    EXPECT_TRUE(user.isAdmin);
    EXPECT_EQ(user.uid, 1);
    EXPECT_EQ(balance(5), 3);
    EXPECT_EQ(switchesThatAreOn(), Texts{});

    server.push("userInfo", data);
    EXPECT_EQ(journal.take(), (Texts{"name", "avatar", "updated"}));
    EXPECT_EQ(user.uid, 7);
    EXPECT_EQ(balance(5), 6);

    server.push("somethingElse", withMoney({}));
    EXPECT_EQ(journal.take(), Texts{});
    EXPECT_EQ(balance(5), 6);
}

TEST_F(User, TheServerSwitchesTheDevelopersAidsButNeverTheLogOff) {
    const std::pair<Record, Texts> cases[] = {
        {{{"isAdmin", 1}, {"logEnabled", -1}}, {"displayStats", "ShowAdminFeatures", "statistics"}},
        {{{"enableAsserts", 1}}, {"displayStats", "ShowDebugInfo", "statistics", "asserts"}},
        {{{"showTextsCodes", 1}, {"logEnabled", 1}}, {"ShowPhrasesCodes", "log"}},
        {{{"logEnabled", 0}}, {"log"}},
    };
    for (const auto& [switches, on] : cases) {
        given(withMoney({}, kNow, switches));
        EXPECT_EQ(switchesThatAreOn(), on);
    }
    EXPECT_TRUE(QKSettings::instance()->boolForKey("timestampLogEnabled"));
}

TEST_F(User, KeepsWhatNewDataLacksAndWhoHeIsOverAFullReset) {
    given(withMoney({{"1", 50}, {"5", 10}}, kNow,
                    {{"name", "Ann"},
                     {"lang", "de"},
                     {"timezoneOffset", 3600},
                     {"skills", Record{{"hp", 1}}},
                     {"perks", Record{{"1", 2}}},
                     {"heroes", Record{{"1", Record{}}}},
                     {"boosters", Record{{"4", 2}}},
                     {"map", Record{{"points", Record{{"1", Record{{"count", 1}}}}}}},
                     {"tutorialGroupSteps", Record{{"1", 101}}}}));
    const auto belongings = [&] {
        return std::vector<int>{balance(1),
                                user.skillsController->getSkillValue("hp"),
                                user.perksController->getLevelNum(1),
                                user.heroController->getHeroPtr(1) != nullptr,
                                user.busterController->getBusterCount(4),
                                user.mapController->getNumCapturedPoints(),
                                user.tutorialController->isAnyActive()};
    };
    given({{"money", Record{{"1", 0}}}});  // counts only together with the regeneration
    EXPECT_EQ(belongings(), (std::vector<int>{50, 101, 2, 1, 2, 1, 1}));
    EXPECT_EQ(QKUniqData::instance()->getLanguage(), "de");
    EXPECT_EQ(TimeUtils::getClientTime(), kNow + 3600);

    Observer<ServerProtocol>::notify(nullptr, &ServerProtocol::fullDisconnectWithFullReset, ReconnectReason::TechWorks,
                                     std::string(), ServerErrorDesc());
    EXPECT_EQ(belongings(), (std::vector<int>{0, 100, 0, 0, 0, 0, 0}));
    EXPECT_EQ(user.name, "Ann");
}

TEST_F(User, SettlesOnceHoweverOftenTheLineBreaksBeforeTheServerHasAnswered) {
    struct Screen : UserProtocol {
        void userSettled() override { ++timesSettled; }
        int timesSettled = 0;
    } screen;
    Observer<UserProtocol>::add(&screen);

    user.requestChangeGender(Gender::Girl);
    for (int breaks = 0; breaks < 3; ++breaks) {
        server.setLine(ScriptedServer::Line::Hanging);
        server.cut();
        server.pass(1);
        server.setLine(ScriptedServer::Line::Accepting);
        server.logIn(withMoney({}));
    }
    EXPECT_EQ(screen.timesSettled, 0);
    for (const Amf& request : server.takeRequests()) server.answer(request);
    server.pass(2);
    EXPECT_EQ(screen.timesSettled, 1);
}

TEST_F(User, ChoosesAGenderOnce) {
    for (const Gender gender : {Gender::NotChosen, Gender::Girl, Gender::Boy}) user.requestChangeGender(gender);
    EXPECT_EQ(journal.take(), (Texts{"-> setGender gender=2", "gender 2"}));
    EXPECT_EQ(asserts.take(), (Texts{"new gender is not valid", "gender already set"}));

    user.updateUserData(Record{{"gender", 1}});
    EXPECT_EQ(user.gender, Gender::Boy);
    EXPECT_EQ(journal.take(), Texts{});
}

TEST_F(User, TheIdFromAFailedLoginReachesTheReports) {
    UserController::installHooks();
    Authorization::setUserId(77);
    EXPECT_EQ(GameUtils::currentUserId(), 77);
}
