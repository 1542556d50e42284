/*
 * Puts a logged-in user between a scripted server and recording screens, so that a test can drive
 * the battles controller and read its effects as short lines of text. The constructor delivers
 * settings, puts its own callbacks in place and logs in. A test then changes user data with
 * given(), acts through battles(), and compares sent(), purse() and the screens' take(). Both
 * sent() and take() hand over just what has come since their last call, so where a test calls them
 * decides what it sees. The heard lines and created battles are static, because the callbacks that
 * fill them capture nothing.
 */
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <utility>

#include "Battle/TestGame.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Battle/GameLogicPerformer.h"
#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Map/MapController.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/Money/MoneyHolder.h"
#include "GameLogic/Records.h"
#include "GameLogic/Skill/SkillsHolder.h"
#include "GameLogic/UserController/UserController.h"
#include "support/Asserts.h"
#include "support/ScriptedServer.h"

// A value on one line: {a=1 b=[2 3]}. Texts are quoted, so that a wrong type shows.
inline std::string brief(const Amf& value) {
    if (value.isString()) return "'" + value.stringValue() + "'";
    if (value.type() == Amf::True || value.type() == Amf::False) return value.intValue() ? "true" : "false";
    if (!value.isArray()) return value.stringValue();
    std::string text;
    for (const Amf& element : value.vecValue()) text += " " + brief(element);
    for (const auto& [name, element] : value) text += " " + name + "=" + brief(element);
    // Each element was written with a space before it, so the first one goes. An empty array
    // leaves nothing to erase and comes out as {}.
    text.erase(0, 1);
    // One indexed element is enough for square brackets, even if named elements follow it.
    return value.indexedSize() > 0 ? "[" + text + "]" : "{" + text + "}";
}

// Writes down what the screens hear.
class Screens : BattlesProtocol, CoopProtocol {
public:
    Screens() {
        // The protocols are private bases, so this conversion to an observer compiles only inside
        // the class.
        Observer<BattlesProtocol>::add(this);
        Observer<CoopProtocol>::add(this);
        BattlesController::addPopupMessage = [](const std::string& text) { heard.push_back(text); };
    }

    Texts take() { return std::exchange(heard, {}); }

    BattleData battle;                 // as last heard of
    std::function<void()> onFinished;  // what they do then

private:
    void battleStarted(const BattleData& data) override { hear("started", data); }
    void battleFinished(const BattleData& data) override {
        hear("finished", data);
        if (onFinished) onFinished();
    }
    void battleAwarded(const BattleData& data) override { hear("awarded", data); }
    // This is the status as the server stored it, not the one derived from the clock: after a
    // deadline the screens may still hear "state 2" while getActualCoopStatus() gives 1.
    void coopStateChanged(const BattleCoopState& state) override { hear("state", state.status); }
    // An invitation that is gone is heard as "invite 0".
    void coopInviteChanged(const BattleCoopInvite& invite) override { hear("invite", invite.inviteId); }
    void coopWaitingChanged(bool waiting) override { heard.push_back(waiting ? "waiting" : "done"); }
    void coopInviteCanceled() override { heard.push_back("invite canceled"); }

    void hear(const std::string& what, int number) { heard.push_back(what + " " + std::to_string(number)); }
    void hear(const std::string& what, const BattleData& data) {
        battle = data;
        hear(what, data.id);
    }

    inline static Texts heard;
};

// User 7, logged in at server time 80 with 100 caps, 10 energy and two boosters 4. He has won point 11; the next is 12,
// which costs him 3 energy, or a helper 2. Resurrections cost 20 and 50 caps. A co-op fight may last 900 s.
class Battles : public testing::Test {
protected:
    static constexpr int kUser = 7;
    static constexpr int kOther = 9;

    Battles() {
        // The holders are created before the first settings are delivered below.
        MapHolder::instance();
        MoneyHolder::instance();
        SkillsHolder::instance();
        const List resurrections{Record{{"number", 1}, {"price", amount(20, Money::kCaps)}},
                                 Record{{"number", 2}, {"price", amount(50, Money::kCaps)}}};
        game.set({{"hero", 1},
                  {"resurrection", resurrections},
                  {"coopFightMaxDiration", 900},
                  {"opponentAwaitCooldown", 30},
                  {"roomClosedCooldown", 120},
                  {"photonAppid", "app"}});
        deliver("moneyTypes", List{Record{{"code", Money::kCaps}}, Record{{"code", Money::kEnergy}}});
        deliver("skillsKeys", Record{{"hpKey", "hp"},
                                     {"hpMultKey", "hpMult"},
                                     {"bulletsNumKey", "bullets"},
                                     {"bulletPowerKey", "power"},
                                     {"bulletPowerMultKey", "powerMult"},
                                     {"aimDistKey", "aim"}});
        deliver("userSettings", Record{{"skills", skills()}});
        deliver("boosters", List{Record{{"id", 4}}});
        deliver("mapSettings", Record{{"loosePointCnt", 1}});
        deliverMap({TestGame::wave({{1, 2}})});

        // Reads the flag at each call, so a test can stop and restart the game's updates by
        // setting it.
        GameLogicPerformer::isStarted = [] { return started; };
        BattlesController::createBattle = [](BattleInitParams params) { created.push_back(std::move(params)); };
        server.logIn(withPurse(100, 10) + Record{{"uid", kUser},
                                                 {"name", "Ada"},
                                                 {"gender", 2},
                                                 {"heroes", Record{{"1", Record{{"abilities", Record{{"1", 1}}}}}}},
                                                 {"map", mapAt(11)}});
    }

    // --- data

    static void deliverMap(const List& waves) {
        List points;
        for (int id = 10; id <= 13; ++id) {
            points.push_back(Record{{"id", id}, {"num", id}, {"energy", 3}, {"energyHelper", 2}, {"encounter", waves}});
        }
        deliver("mapPoints", points);
    }
    static Record skills() {
        return {{"hp", 30}, {"hpMult", 1}, {"bullets", 5}, {"power", 10}, {"powerMult", 2}, {"aim", 6}};
    }
    static Record withPurse(int caps, int energy, int boosters = 2) {
        return {{"money", Record{{"1", caps}, {"5", energy}}},
                {"regeneration", Record{}},
                {"boosters", Record{{"4", boosters}}}};
    }
    // Names a single won point. Given to a user who has already won others, it adds to them: after
    // mapAt(11) and mapAt(13) both 11 and 13 count as captured.
    static Record mapAt(int pointId) {
        return {{"lastPoint", pointId}, {"points", Record{{std::to_string(pointId), Record{{"count", 1}}}}}};
    }

    // A match on point 12, whose preparation ends at 90 and whose search at 100.
    static Record match(int status, int ownerId, int helperId) {
        // Each deadline is filled in only for the statuses that use it and is 0 otherwise. Tests
        // override single members by adding a Record, whose members replace those of the same name
        // as a whole.
        return {{"status", status},
                {"pointId", 12},
                {"fightId", "match"},
                {"randseed", 77},
                {"ownerId", ownerId},
                {"helperId", helperId},
                {"ownerParams", Record{{"name", "Owner"}, {"gender", 1}, {"skills", skills()}}},
                {"helperParams", Record{{"name", "Helper"}, {"gender", 2}, {"skills", skills()}}},
                {"ownerBoosters", List{4}},
                {"fightStartCooldown", status == 2 ? 90 : 0},
                {"maxSearchCooldown", status == 1 || status == 2 ? 100 : 0},
                {"startTime", status == 3 ? 80 : 0}};
    }
    // With status 1 the search is still on, so there is no helper yet and his id is 0.
    static Record owning(int status) { return match(status, kUser, status == 1 ? 0 : kOther); }
    static Record helping(int status) { return match(status, kOther, kUser); }
    static Record invitation(int cooldown = 95) { return {{"inviteId", 5}, {"pointId", 12}, {"cooldown", cooldown}}; }

    // Of answers and events
    static Record data(const Record& members) { return {{"data", members}}; }
    static Record fightData(const Record& state) { return data({{"fightData", state}}); }
    static Record awardOf(int caps) { return data({{"award", Record{{"a", moneyReward(caps, Money::kCaps)}}}}); }

    // --- the game

    BattlesController& battles() { return *user.battlesController; }
    void given(const Record& userData) { server.push("userInfoUpdate", userData); }
    int nextPoint() { return user.mapController->getPointToFight().id; }

    using Purse = std::vector<int>;  // caps, energy, boosters
    Purse purse() {
        return {user.moneyController->getMoney(Money::kCaps).getCount(),
                user.moneyController->getMoney(Money::kEnergy).getCount(), user.busterController->getBusterCount(4)};
    }

    // What the server has got since the last call, each as "command {its own keys}". The last one stays in request.
    Texts sent() {
        Texts lines;
        for (Amf one : server.takeRequests()) {
            // The whole message is kept for server.answer(), while the keys that vary from request
            // to request are struck from the loop's own value. If nothing was sent, request stays
            // as it was, which lets a test answer the same request twice.
            request = one;
            for (const char* key : {"rc", "sq", "uniqid", "buildNum"}) one.unset(key);
            lines.push_back(request.at("rc").stringValue() + " " + brief(one));
        }
        return lines;
    }

    inline static bool started = true;
    // The fixture never empties this, so created[0] is the first battle since the process started;
    // created.back() is the one to use after several.
    inline static std::vector<BattleInitParams> created;

    TestGame game;
    ScriptedServer server{80};
    UserController& user = *UserController::instance();
    Screens screens;
    ExpectedAsserts asserts;
    Amf request;
};
