/*
 * Plays a second user, who talks to the server's sessions directly. The constructor registers him
 * and logs him in. From then on step() hands each answer and event that has arrived to hear(), and
 * follow() turns a new battle state into a delayed coopStartFight or into a Battle. The Battle
 * lets an AutoPlayer choose his moves, reports its end with a request and destroys itself. After
 * that hasFought keeps him from calling for help or fighting again.
 */
#include "BrokenLine/Partner.h"

#include <algorithm>

#include "Battle/ClientBattleBase.h"
#include "Battle/Model/Directors/BattleDirector.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "BrokenLine/Complaints.h"
#include "GameLogic/Battle/BattleData.h"
#include "GameLogic/Map/MapHolder.h"
#include "Utils/TimeUtils.h"
#include "server/Turn.h"
#include "world/AutoPlayer.h"

namespace {

constexpr double timeToPrepare = 2;  // seconds that he takes before he helps
constexpr int longestDelay = 400;    // ms after which a command has been played
constexpr int pointId = 1;

}  // namespace

class Partner::Battle final : public ClientBattleBase {
public:
    explicit Battle(Partner& partner) : partner(partner), hero(partner.userId) {}
    // Whoever destroys the battle, the partner's pointer is cleared, so step() and follow() don't
    // take it for a running one.
    ~Battle() override { partner.battle = nullptr; }

    void update(float dt) override {
        fight();
        ClientBattleBase::update(dt);
    }

private:
    void fight() {
        const BattlePlayer* self = getSelfPlayer();
        // A command shows in the model only after a delay. Without busyUntil he would decide again
        // on a model that doesn't know his last command. After one at 1000 ms he waits until 1400.
        if (model->state != BattleModelState::RUNNING || model->time < busyUntil || self->dead) return;
        const std::optional<BattlePlayerCommand> wish = hero.decide(*model, 0);
        const bool hasBegun = model->director->state == BattleState::FIGHT;
        if (!wish || (hasBegun && !mayFire())) return;
        busyUntil = model->time + longestDelay;
        // Even one who holds his fire makes this shot, since mayFire() is asked only once the
        // fight has begun.
        if (!hasBegun) {
            attack(self->id, {self->position, 0.5}, {0, 1});  // does little harm
        } else if (wish->abil.playerId != 0) {
            abil(wish->abil.slot);
        } else {
            attack(self->id, wish->attack.aimStart, wish->attack.aimDir);
        }
    }

    bool mayFire() const {
        const auto& log = getCommandLog();
        // The first command in the log that raises a player ends the waiting for good, as the log
        // is searched from its beginning each time.
        return !partner.manner.holdsFire ||
               std::any_of(log.begin(), log.end(), [](const auto& command) { return command.rise.playerId != 0; });
    }

    void finish() override {
        setStopReason(BattleStopReason::Finished);
        BattleData data;
        data.initParams = getParams();
        data.result = getResult();
        end("coopFinishFight", {{"fightData", data.toAmf()}});
    }
    // Leaving sends no coopFinishFight, so the server notes no report of his for this battle.
    void leaveBattle() override {
        setStopReason(BattleStopReason::Left);
        end("cancelResurrectFight", {});
    }
    void end(const std::string& report, const Members& members) {
        partner.hasFought = true;
        partner.request(report, members);
        // This has to come last, as the battle may no longer exist after it.
        destroy(this);
    }

    Partner& partner;
    AutoPlayer hero;
    int busyUntil = 0;  // ms of model time
};

Partner::Partner(GameServer& server, Manner manner) : server(server), manner(manner) {
    // Nobody is registered then: userId stays 0, and step() returns at once as well.
    if (manner.role == Role::Away) return;
    const demo::Sessions::Login login = *server.getSessions().registerUser("partner");
    userId = login.userId;
    if (manner.isImmortal) {
        server.getSessions().play([&](demo::Turn& turn) { turn.user(userId)["skills"]["hp"] = 1'000'000; });
    }
    request("auth", {{"sq", "authRequest"}, {"cid", std::to_string(userId)}, {"key", login.session.key}});
}

Partner::~Partner() { ClientBattleBase::destroy(battle); }

void Partner::request(const std::string& command, Members members) {
    // emplace() doesn't replace a member that is already there, so the caller's own sq wins. That
    // is how "auth" keeps "authRequest", while other requests use the command's name.
    members.emplace("rc", command);
    members.emplace("sq", command);
    // The counter tells apart requests of the same second, such as "1700000000;3" and
    // "1700000000;4".
    members.emplace("uniqid",
                    std::to_string(static_cast<int>(TimeUtils::getTime())) + ";" + std::to_string(++requests));
    server.getSessions().receive(line, members);
}

void Partner::step() {
    if (manner.role == Role::Away) return;
    while (!line->arrived.empty()) {
        // Taken out before it is heard, because hear() may send a request. Anything that the
        // server sends back meanwhile joins the end of the queue and is heard in this same loop.
        const Amf message = std::move(line->arrived.front());
        line->arrived.pop_front();
        hear(message.getString("sq", ""), message.at("data"));
        for (int i = 0; i < message.at("ev").size(); ++i) {
            const Amf& event = message.at("ev")[i];
            hear(event.getString("ec", ""), event.at("data"));
        }
    }
    if (confirmTime != 0 && TimeUtils::getTime() >= confirmTime) {
        // Cleared first, so that the request goes out once for each preparation.
        confirmTime = 0;
        request("coopStartFight", {{"boosters", Amf(Amf::Array)}});
    }
    const bool isIdle = !battle && !hasFought && match.status == BattleCoopState::STATUS_NONE;
    // An Owner repeats his call at each step until a state from the server says that something is
    // under way.
    if (manner.role == Role::Owner && isIdle) {
        request("coopQueueIn", {{"pointId", pointId}, {"boosters", Amf(Amf::Array)}});
    }
}

void Partner::hear(const std::string& news, const Amf& data) {
    // Any message may bring a battle state, whatever its name, so this is looked at before the
    // names.
    if (data.isSet("fightData")) follow(BattleCoopState(data.at("fightData")));
    if (news == "coopSearchEnded") {
        complain("a call for help runs out");
        // Forgetting the old state lets an Owner call again at his next step.
        match = {};
    }
    if (news == "inviteCoop" && manner.role == Role::Helper) {
        request("coopAcceptInvite", {{"inviteId", data.at("inviteData").at("inviteId")}});
    }
}

void Partner::follow(const BattleCoopState& news) {
    match = news;
    const bool isPreparing = match.status == BattleCoopState::STATUS_PREPARING && match.helper.id == userId;
    // Each state sets the wait anew or cancels it. If he hears of the preparation at 100, he
    // confirms at the first step from 102 on. A second such state at 101 moves that to 103.
    confirmTime = isPreparing ? TimeUtils::getTime() + timeToPrepare : 0;
    // The server may tell of the same fight more than once, but only the first time starts a
    // battle.
    if (match.status != BattleCoopState::STATUS_FIGHTING || battle || hasFought) return;
    BattleInitParams params = BattleInitParams::createForCoop(1, match.owner, match.helper, match.pointId,
                                                              MapHolder::instance()->getPoint(match.pointId).encounter,
                                                              match.fightId, match.startTime, match.randseed);
    params.selfPlayerId = userId;
    battle = new Battle(*this);
    battle->init(std::move(params));
}
