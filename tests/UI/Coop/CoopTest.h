/*
 * Lets a test play the server and the other player against the running game. State built by
 * owning() or helping() is wrapped by fightData() and sent with push(), or with answer() when the
 * game has asked for something. Both let the game settle before they return, so checks can follow
 * directly. Deadlines are counted from the server's clock at the moment the state is built, so
 * build it just before sending. Real fights need playUntil(), which moves the relay and the game
 * on together.
 */
#pragma once

#include <functional>

#include "Battle/ClientBattle.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Battle/GameLogicPerformer.h"
#include "GameLogic/Money/Money.h"
#include "GameLogic/Skill/SkillsController.h"
#include "QK/QKString.h"
#include "UI/Hub/HubWindow.h"
#include "UI/Lobby/LobbyTest.h"
#include "UI/OverBattle/CoopUIController.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Windows/PopupMessage.h"
#include "relay/Hub.h"

// The started game with its hub, wired as the application does it; battles are real, and meet at a relay in memory.
// Matches are on point 1, whose price is 1 energy for either player.
class CoopTest : public LobbyTest {
protected:
    using Match = BattleCoopState;
    static constexpr int otherId = 9;
    static constexpr engine::Vec2 house = centre + engine::Vec2(-172, 170);  // in the hub's picture
    static constexpr engine::Vec2 gate = centre + engine::Vec2(112, -195);

    // The hooks are static and are filled before the controller and the hub exist. The active
    // battle is passed on as a function, so that each call sees the battle of that moment.
    explicit CoopTest(engine::Size screen = {702, 1248}) : LobbyTest(screen) {
        GameLogicPerformer::isStarted = [] { return started; };
        BattlesController::createBattle = ClientBattle::create;
        BattlesController::activeBattle = []() -> ClientBattleBase* { return battle(); };
        BattlesController::addPopupMessage = GameUtils::addPopupMessage;
        CoopUIController::instance();
        open<HubWindow>();
    }
    // The controller goes first, so it is no longer there when a battle left over by the test is
    // broken off.
    ~CoopTest() override {
        CoopUIController::destroy();
        if (battle()) battle()->breakBattle();
    }

    // --- what the server says

    int in(int seconds) const { return static_cast<int>(server.now()) + seconds; }

    // Its search ends in 30 s and its preparation in 12. The other player is a girl. A fight has begun so long ago that
    // she isn't waited for.
    Members match(Match::Status status, int ownerId, int helperId) const {
        // Both descriptions are filled in even while the helper's id is 0; he then gets the other
        // player's name and gender.
        return {{"status", static_cast<int>(status)},
                {"pointId", 1},
                {"fightId", "match"},
                {"ownerId", ownerId},
                {"helperId", helperId},
                {"ownerParams", describe(ownerId)},
                {"helperParams", describe(helperId)},
                {"maxSearchCooldown", in(30)},
                {"fightStartCooldown", in(12)},
                {"startTime", status == Match::STATUS_FIGHTING ? in(-60) : 0}};
    }
    // During the search there is no helper yet, hence the id 0.
    Members owning(Match::Status status) const {
        return match(status, userId, status == Match::STATUS_SEARCHING ? 0 : otherId);
    }
    Members helping(Match::Status status) const { return match(status, otherId, userId); }
    static Members fightData(const Members& state) { return {{"data", Members{{"fightData", state}}}}; }

    void push(const std::string& code, const Members& event = {}) {
        server.push(code, event);
        settle();
    }
    // Requests the game sends on the quiet fail the test here too, as exactly one is expected.
    Amf takeRequest(const std::string& command) {  // the only one, but for the session's own
        std::vector<Amf> requests;
        for (const Amf& request : server.takeRequests()) {
            if (request.at("rc").stringValue() != "getFullUserInfo") requests.push_back(request);
        }
        EXPECT_EQ(requests.size(), 1u) << command;
        // A failed EXPECT doesn't end the function, so the list is brought to one element before
        // the first is read.
        requests.resize(1);
        EXPECT_EQ(requests[0].at("rc").stringValue(), command);
        return requests[0];
    }
    // The game must have sent this very command before; use push() for news it didn't ask for.
    void answer(const std::string& command, const Members& members = {}) {
        server.answer(takeRequest(command), members);
        settle();
    }
    void pass(double seconds) {
        server.pass(seconds);
        settle();
    }

    // --- the game

    BattlesController& battles() { return *user.battlesController; }
    // Null when no battle is running. Ask again after each step, since a battle can end in
    // between.
    static UserBattle* battle() { return ClientBattle::activeBattle; }

    Texts windows() const {  // bottom first
        Texts names;
        for (const Window* window : manager->stack.getObjects()) names.push_back(classNameOf(window));
        return names;
    }
    // Input can be blocked in two places, for the whole game in the dispatcher or by leaving no
    // window enabled. Both must be open.
    bool takesInput() const { return director->getEventDispatcher()->isEnabled() && manager->lastEnabledWindow(); }
    template <class Target>
    void click(const Target& target) {
        // Use tap() alone where the test has to look at the game before it has settled.
        tap(target);
        settle();
    }

    // Gives up after 600 frames of 0.1 s, and only the result tells, so it must be checked. The
    // condition is asked before each frame and once more at the end, so it may have effects but
    // must bear being repeated after it has come true.
    [[nodiscard]] bool playUntil(const std::function<bool()>& done) {
        for (int frame = 0; frame < 600 && !done(); ++frame) {
            relayHub.advance(100);
            step(1, 0.1f);
        }
        return done();
    }

    // Read when a state is built, so a test that changes it must do so before sending.
    std::string otherName = "Wilhelmina Saltmarsh";
    inline static bool started = true;
    relay::Hub relayHub;

private:
    Members describe(int playerId) const {
        // Both players get the user's own skills; only name and gender tell them apart.
        const BattlePlayerStats stats = user.skillsController->getBattleSkills();
        return {{"name", playerId == userId ? "Maren" : otherName},
                {"gender", static_cast<int>(playerId == userId ? Gender::Boy : Gender::Girl)},
                {"skills", Members{{"hp", stats.hp},
                                   {"hpMult", stats.hpMult},
                                   {"bullets", stats.bulletsNum},
                                   {"power", stats.bulletPower},
                                   {"powerMult", stats.bulletPowerMult},
                                   {"aim", stats.aimDist}}}};
    }
};
