#include "server/rules/GameRules.h"

#include <algorithm>
#include <memory>

#include "server/rules/Lobby.h"

// There are two ways to refuse. An error that the client doesn't expect makes it start anew: right where it would
// otherwise play on in a fight that we know nothing of. Elsewhere it is enough to send the user his data again, which
// undoes what his client has done in advance.

namespace demo {
namespace {

constexpr int beginnersCaps = 50;  // the tutorial asks for an upgrade, also of him who lost its fights
constexpr int veteransCaps = 500;
const char* const names[] = {"Maren", "Olaf", "Sigrid", "Torben", "Inga", "Henrik", "Runa", "Eirik"};  // girl, boy, ...

// When the client carried the request out. It counts its energy from then, so we do too, however long the request
// was under way; but its word is taken only within reason.
double timeOf(const Call& call) {
    constexpr int longestDelay = 60, longestLead = 2;  // seconds
    int time = 0;
    if (!readInt(call.request.getString("uniqid", ""), &time)) return call.turn.now;
    return std::clamp<double>(time, call.turn.now - longestDelay, call.turn.now + longestLead);
}

// One request, with all that it may touch.
struct Command : Call {
    Command(const Catalogue& catalogue, const Call& call)
        : Call(call), catalogue(catalogue), lobby(catalogue, turn), account(catalogue, turn, userId, timeOf(call)) {
        // Something of his has just run out. He hears that behind the answer, and would take it for the later news.
        if (turn.pushed().count(userId)) turn.resendUserInfo(userId);
    }

    int number(const char* key) const { return request.getInt(key, 0); }
    std::vector<int> boosters() const { return readIds(request.at("boosters")); }

    void correctUnless(bool done) {
        if (!done) turn.resendUserInfo(userId);
    }
    void answerFightData() { answer["data"]["fightData"] = lobby.fightData(userId); }

    const Catalogue& catalogue;
    Lobby lobby;
    Account account;
};

void startSoloFight(Command& c) {
    const int pointId = c.request.at("fightData").getInt("pointId", 0);
    const Stake stake{c.catalogue.point(pointId).energy, c.boosters()};
    if (!c.account.hasReached(pointId) || c.account.isFightingCoop()) throw Refusal{"ERROR_BAD_FIGHT"};
    Account payer = Account::ofPayer(c.catalogue, c.turn, c.userId, timeOf(c), stake);
    if (!payer.canAfford(stake)) throw Refusal{"ERROR_NOT_ENOUGH_MONEY"};
    payer.startFight(pointId, stake);
    c.lobby.withdrawInvitation(c.userId);
    if (c.lobby.leave(c.userId)) c.turn.resendUserInfo(c.userId);
}

// The battle is fought on the devices, and each user's word is taken for his own fate.
void finishFight(Command& c, bool isCoop) {
    const Amf& report = c.request.at("fightData");
    if (!c.account.isFighting() || c.account.isFightingCoop() != isCoop ||
        c.account.fightPoint() != report.getInt("pointId", 0)) {
        throw Refusal{"ERROR_BAD_FIGHT"};
    }
    const bool won = report.at("players").at(std::to_string(c.userId)).getInt("alive", 0) != 0;
    c.answer["data"]["award"] = c.account.finishFight(won);
    c.answer["data"]["nextRotationPoint"] = c.account.nextRotationPoint();
}

void resurrect(Command& c) {
    if (!c.account.resurrect(c.number("resurrectNumber"))) throw Refusal{"ERROR_BAD_RESURRECTION"};
}

// His partner fights on.
void leaveCoopFight(Command& c) {
    if (c.account.isFightingCoop()) c.account.finishFight(false);
    c.answer["data"]["nextRotationPoint"] = c.account.nextRotationPoint();
}

void queueIn(Command& c) {
    c.correctUnless(c.lobby.queueIn(c.userId, c.number("pointId"), c.boosters()));
    c.answerFightData();
}

void queueOut(Command& c) {
    if (c.account.isFightingCoop()) throw Refusal{"FIGHT_ALREADY_STARTED"};
    c.lobby.leave(c.userId);
    c.answerFightData();
}

void acceptInvitation(Command& c) {
    if (!c.lobby.accept(c.userId, c.number("inviteId"))) throw Refusal{"ERROR_NO_INVITE"};
    c.answerFightData();
}

void rejectInvitation(Command& c) {
    if (!c.lobby.reject(c.userId, c.number("inviteId"))) throw Refusal{"ERROR_NO_INVITE"};
}

void startCoopFight(Command& c) {
    if (c.lobby.startFight(c.userId, c.boosters(), timeOf(c))) return c.answerFightData();
    // Not thrown: he is let go, and gets back what his client has paid.
    c.answer["err"] = "ERROR_BAD_FIGHTID";
    if (c.lobby.fightData(c.userId).getInt("helperId", 0) == c.userId) c.lobby.leave(c.userId);
    c.turn.resendUserInfo(c.userId);
}

const std::map<std::string, void (*)(Command&)> commands{
    {"setGender", [](Command& c) { c.correctUnless(c.account.setGender(c.number("gender"))); }},
    {"setTutorialGroupStep",
     [](Command& c) { c.correctUnless(c.account.setTutorialStep(c.number("group"), c.number("step"))); }},
    {"getMoneyWithRegen", [](Command& c) { c.turn.resendUserInfo(c.userId); }},
    {"buyEnergy", [](Command& c) { c.correctUnless(c.account.buyEnergy()); }},
    {"purchaseBooster",
     [](Command& c) { c.correctUnless(c.account.buyBoosters(c.number("boosterId"), c.number("count"))); }},
    {"upgradeAbility",
     [](Command& c) { c.correctUnless(c.account.upgradeAbility(c.number("heroId"), c.number("abilityId"))); }},
    {"upgradePerk", [](Command& c) { c.correctUnless(c.account.upgradePerk(c.number("perkId"))); }},
    {"startFightCampaignSingle", startSoloFight},
    {"finishFightCampaignSingle", [](Command& c) { finishFight(c, false); }},
    {"coopFinishFight", [](Command& c) { finishFight(c, true); }},
    {"resurrectFight", resurrect},
    {"cancelResurrectFight", leaveCoopFight},
    {"coopQueueIn", queueIn},
    {"coopQueueOut", queueOut},
    {"coopAcceptInvite", acceptInvitation},
    {"coopRejectInvite", rejectInvitation},
    {"coopStartFight", startCoopFight},
};

}  // namespace

Rules gameRules(const Amf& sections, NewUsers newUsers) {
    const auto catalogue = std::make_shared<const Catalogue>(sections);
    Rules rules;
    for (const auto& [name, carryOut] : commands) {
        rules.commands[name] = [catalogue, carryOut = carryOut](Call& call) {
            Command command(*catalogue, call);
            carryOut(command);
            command.lobby.close();
        };
    }
    rules.newUser = [catalogue, newUsers](Turn& turn, int userId) {
        Account account(*catalogue, turn, userId);
        const bool isVeteran = newUsers == NewUsers::Veterans;
        account.open(names[(userId - 1) % std::size(names)], isVeteran ? veteransCaps : beginnersCaps);
        if (!isVeteran) return;
        account.setGender(1 + userId % 2);
        account.finishTutorial();
    };
    // A client that starts anew finds its way back into a co-op fight only.
    rules.newSession = [catalogue](Turn& turn, int userId) {
        Account account(*catalogue, turn, userId);
        if (!account.isFightingCoop()) account.forgetFight();
        account.forgetFuture();
    };
    rules.userData = [catalogue](Turn& turn, int userId) {
        Lobby lobby(*catalogue, turn);
        lobby.close();
        Amf data = Account(*catalogue, turn, userId).userData();
        data["coopFight"] = lobby.fightData(userId);
        data["coopInvite"] = lobby.inviteData(userId);
        return data;
    };
    rules.tick = [catalogue](Turn& turn) { Lobby(*catalogue, turn).close(); };
    return rules;
}

}  // namespace demo
