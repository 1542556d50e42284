// The game's rules as a client meets them, without sockets: above all the requests that no honest client sends.

#include <gtest/gtest.h>

#include <climits>
#include <random>

#include "GameLogic/Damaged.h"
#include "server/Sessions.h"
#include "server/rules/GameRules.h"
#include "server/rules/Lobby.h"
#include "sources/Sources.h"
#include "support/WritableFolder.h"

namespace {

constexpr int start = 1'700'000'000;

// Stands in for a client's link: it keeps what the sessions send, and derives from those messages
// alone where the user believes he stands.
struct User : demo::Link {
    void send(const Amf& message) override {
        // A message with sq answers a request; one without it is a push. Only the codes of pushed
        // events are kept for heard(), though the news in both kinds is followed.
        if (message.isSet("sq")) answer = message;
        follow(message);
        forEachByIndex(message.at("ev"), [&](const Amf& event) {
            if (!message.isSet("sq")) events.push_back(event.getString("ec", ""));
            follow(event);
        });
    }
    // The status can come as the fightData of an answer or as a coopFight record; if both are
    // there, the latter counts. At any status but 3, a nextRotationPoint changes nothing.
    void follow(const Amf& news) {
        if (news.at("data").isSet("fightData")) status = news.at("data").at("fightData").getInt("status", -1);
        if (news.isSet("coopFight")) status = news.at("coopFight").getInt("status", -1);
        if (news.at("data").isSet("nextRotationPoint") && status == 3) status = 0;  // he has ended his fight
    }
    void close() override {}
    Texts heard() { return std::exchange(events, {}); }

    int id = 0;
    Amf answer;      // the last
    Texts events;    // their codes
    int status = 0;  // of his co-op match, by the last word that he has of it
};
using Who = std::shared_ptr<User>;

class RulesTest : public testing::Test {
protected:
    // The clock reads the member at each call, so a test moves time by assigning to now.
    RulesTest() {
        options.clock = [this] { return now; };
    }
    // Builds the sessions anew from the sections and options as they are at this moment, so
    // changes to these must come first. A second call acts as a restart: with a database set, what
    // was stored is still there.
    void serve(demo::NewUsers newUsers = demo::NewUsers::Veterans) {
        sessions.emplace(options, demo::gameRules(sections, newUsers));
    }

    // Registers an identity that is still unknown. A repeated call opens a new session on a new
    // link, as if the client had been started again.
    Who logIn(const std::string& identity) {
        auto login = sessions->logIn(identity);
        if (!login) login = sessions->registerUser(identity);
        const Who user = std::make_shared<User>();
        user->id = login->userId;
        ask(user, "auth", {{"cid", std::to_string(user->id)}, {"key", login->session.key}});
        return user;
    }
    // The answer is there as soon as receive returns, since no socket lies between.
    Amf ask(const Who& user, const std::string& command, Record request = {}) {
        request["rc"] = request["sq"] = command;
        EXPECT_TRUE(sessions->receive(user, request));
        return user->answer;
    }
    std::string errorOf(const Who& user, const std::string& command, const Record& request = {}) {
        return ask(user, command, request).getString("err", "");
    }
    Amf data(const Who& user) { return ask(user, "getFullUserInfo").at("ev")[0]; }
    int money(const Who& user, int type) { return data(user).at("money").getInt(std::to_string(type), 0); }
    int status(const Who& user) { return data(user).at("coopFight").getInt("status", -1); }
    Record invitation(const Who& user) { return {{"inviteId", data(user).at("coopInvite").at("inviteId")}}; }
    void change(const Who& user, const std::function<void(Amf&)>& how) {
        sessions->play([&](demo::Turn& turn) { how(turn.user(user->id)); });
    }
    void pass(int seconds) {
        now += seconds;
        sessions->tick();
    }

    // Names the point both inside fightData and beside it, so the same request serves a single
    // fight and a co-op queue.
    static Record at(int pointId, const List& boosters = {}) {
        return {{"fightData", Record{{"pointId", pointId}}}, {"pointId", pointId}, {"boosters", boosters}};
    }
    static Record result(int pointId, const Who& user, bool alive) {
        const Record players{{std::to_string(user->id), Record{{"alive", alive}}}};
        return {{"fightData", Record{{"pointId", pointId}, {"players", players}}}};
    }
    // The order matters: there is no invitation before the owner queues, and the helper's
    // confirmation is what begins the fight.
    void startCoopFight(const Who& owner, const Who& helper) {
        ask(owner, "coopQueueIn", at(1));
        ask(helper, "coopAcceptInvite", invitation(helper));
        ask(helper, "coopStartFight");
    }

    // The sessions are declared last so that they are destroyed first, while the clock that they
    // read still exists.
    Amf sections = demo::readJsonFolder("demo/data/sections");
    double now = start;
    demo::ServerOptions options;
    std::optional<demo::Sessions> sessions;
};

TEST_F(RulesTest, ARequestThatHeCannotPayForOrIsNotEntitledToChangesNothing) {
    serve();
    const Who ann = logIn("ann");
    // Just below what some cases ask: 24 is one short for perk 4, and two of booster 1 are wanted
    // where she has one.
    change(ann, [](Amf& record) {
        record["money"]["1"] = 24;
        record["boosters"]["1"] = 1;
    });
    const struct {
        const char* command;
        Record request;
        const char* error;  // none: he gets his data again
    } cases[] = {
        {"buyEnergy", {}, ""},
        {"upgradePerk", {{"perkId", 4}}, ""},  // one short
        {"upgradePerk", {{"perkId", 99}}, ""},
        {"upgradeAbility", {{"heroId", 1}, {"abilityId", 1}}, ""},
        {"purchaseBooster", {{"boosterId", 2}, {"count", 2}}, ""},
        {"purchaseBooster", {{"boosterId", 2}, {"count", -1}}, ""},
        {"purchaseBooster", {{"boosterId", 2}, {"count", 1 << 30}}, ""},  // the price would wrap to 0
        {"purchaseBooster", {{"boosterId", 99}, {"count", 1}}, ""},
        {"setGender", {{"gender", 1}}, ""},
        {"setTutorialGroupStep", {{"group", 1}, {"step", 101}}, ""},
        {"setTutorialGroupStep", {{"group", 2}, {"step", 101}}, ""},
        {"startFightCampaignSingle", at(2), "ERROR_BAD_FIGHT"},
        {"startFightCampaignSingle", {{"fightData", "x"}}, "ERROR_BAD_FIGHT"},
        {"startFightCampaignSingle", at(1, {1, 1}), "ERROR_NOT_ENOUGH_MONEY"},
        {"finishFightCampaignSingle", result(1, ann, true), "ERROR_BAD_FIGHT"},
        {"coopFinishFight", result(1, ann, true), "ERROR_BAD_FIGHT"},
        {"resurrectFight", {{"resurrectNumber", 1}}, "ERROR_BAD_RESURRECTION"},
        {"coopQueueIn", at(2), ""},
        {"coopQueueIn", at(1, {2}), ""},
        {"coopAcceptInvite", {{"inviteId", 0}}, "ERROR_NO_INVITE"},
        {"coopRejectInvite", {{"inviteId", 1}}, "ERROR_NO_INVITE"},
    };
    const std::string before = data(ann).dump();
    for (const auto& one : cases) {
        SCOPED_TRACE(one.command + Amf(one.request).dump());
        EXPECT_EQ(errorOf(ann, one.command, one.request), one.error);
        // A refusal without a code is followed by a pushed userInfo, from which the client can put
        // its own copy right; one with a code pushes nothing.
        EXPECT_EQ(ann->heard(), *one.error ? Texts{} : Texts{"userInfo"});
        EXPECT_EQ(data(ann).dump(), before);
    }
}

TEST_F(RulesTest, MoneyDoesNotBuyWhatIsNotOnOffer) {
    serve();
    const Who ann = logIn("ann");
    // One below the limit of an int, so that a purchase would show as a lower sum, and the reward
    // at the end would overflow if it weren't capped.
    change(ann, [](Amf& record) {
        record["money"]["1"] = INT_MAX - 1;
        record["perks"]["4"] = 3;
    });
    ask(ann, "upgradePerk", {{"perkId", 4}});                       // at its top
    ask(ann, "upgradeAbility", {{"heroId", 1}, {"abilityId", 3}});  // another hero's
    ask(ann, "upgradeAbility", {{"heroId", 2}, {"abilityId", 3}});  // whom he doesn't have
    EXPECT_EQ(money(ann, 1), INT_MAX - 1);

    ask(ann, "startFightCampaignSingle", at(1));
    ask(ann, "finishFightCampaignSingle", result(1, ann, true));
    EXPECT_EQ(money(ann, 1), INT_MAX);
}

TEST_F(RulesTest, AFightIsRewardedOnceAndHasItsResurrectionsInOrder) {
    serve();
    Who ann = logIn("ann");
    ask(ann, "startFightCampaignSingle", at(1));
    // Number 2 is refused until 1 has been granted, 1 is refused the second time, and there is no
    // third.
    for (const auto& [number, isGranted] : {std::pair{2, false}, {1, true}, {1, false}, {2, true}, {3, false}}) {
        EXPECT_EQ(errorOf(ann, "resurrectFight", {{"resurrectNumber", number}}).empty(), isGranted) << number;
    }
    EXPECT_NE(errorOf(ann, "finishFightCampaignSingle", result(10, ann, true)), "");
    EXPECT_NE(errorOf(ann, "coopFinishFight", result(1, ann, true)), "");
    EXPECT_EQ(errorOf(ann, "finishFightCampaignSingle", result(1, ann, true)), "");
    EXPECT_NE(errorOf(ann, "finishFightCampaignSingle", result(1, ann, true)), "");
    // The 500 at the beginning, less 20 and 50 for the two resurrections, plus 60 for the win,
    // make 490.
    EXPECT_EQ(money(ann, 1), 500 - 20 - 50 + 60);

    ask(ann, "startFightCampaignSingle", at(2));
    // A new session drops the single fight, so its result comes too late.
    ann = logIn("ann");
    EXPECT_NE(errorOf(ann, "finishFightCampaignSingle", result(2, ann, true)), "");
}

TEST_F(RulesTest, EnergyCountsFromWhenTheClientSpentIt) {
    sections["userSettings"]["skills"]["energyCap"] = 1;
    serve();
    const Who ann = logIn("ann");
    // The first part of uniqid is the client's time of the request; the second holds the server's
    // here, to keep the requests apart.
    const auto fightAsOf = [&](int time) {
        Record request = at(1);
        request["uniqid"] = std::to_string(time) + ";" + std::to_string(int(now));
        return errorOf(ann, "startFightCampaignSingle", request).empty();
    };
    pass(1000);
    EXPECT_TRUE(fightAsOf(start + 980));  // 20 seconds under way
    // One energy takes 120 seconds, counted from the client's 980 and not from the server's 1000.
    EXPECT_EQ(data(ann).at("regeneration").at("money").getInt("5", 0), start + 1100);
    pass(50);
    // At 1050 a claim of 1100 would just reach the energy that is due then, so a time ahead of the
    // server's own must not be believed.
    EXPECT_FALSE(fightAsOf(start + 1100));  // a clock that has been put forward
    pass(55);
    // The server's clock stands at 1105, past the due 1100. The claimed 1098 lies before it, yet
    // the fight is granted.
    EXPECT_TRUE(fightAsOf(start + 1098));  // a late answer has set it back since he counted that energy

    pass(1'000'000);
    EXPECT_EQ(money(ann, 5), 1);
    // If the claim of 2000 were taken as it is, the next energy would be due at 2120 and the claim
    // of 3000 could spend it.
    EXPECT_TRUE(fightAsOf(start + 2000));  // and one that has been put back, to spend all that time's energy
    EXPECT_FALSE(fightAsOf(start + 3000));
}

TEST_F(RulesTest, AHelperPaysAtTheMomentOfHisConfirmation) {
    serve();
    const Who owner = logIn("owner"), helper = logIn("helper");
    ask(owner, "coopQueueIn", at(1));
    ask(helper, "coopAcceptInvite", invitation(helper));
    pass(5);
    ask(helper, "coopStartFight", {{"uniqid", std::to_string(start + 2) + ";1"}});
    // The helper's confirmation carries his own time, so his energy counts from 2 seconds after
    // the start. The owner sent nothing at that moment, so his counts from the server's 5.
    EXPECT_EQ(data(helper).at("regeneration").at("money").getInt("5", 0), start + 2 + 120);
    EXPECT_EQ(data(owner).at("regeneration").at("money").getInt("5", 0), start + 5 + 120);
}

TEST_F(RulesTest, AClockThatJumpsToAndFroBringsNoEnergySooner) {
    sections["userSettings"]["skills"]["energyCap"] = 1;
    serve();
    const Who ann = logIn("ann");
    pass(1000);
    ask(ann, "purchaseBooster", {{"boosterId", 2}, {"count", 1}});  // shows that his time has come so far
    Record request = at(1);
    request["uniqid"] = std::to_string(start + 950) + ";1";
    ask(ann, "startFightCampaignSingle", request);
    // The claimed 950 lies before the purchase at 1000, so the 120 seconds run from 1000. With no
    // request in between, an earlier time does count, as the client's 980 in the test above shows.
    EXPECT_EQ(data(ann).at("regeneration").at("money").getInt("5", 0), start + 1120);
}

TEST_F(RulesTest, EnergySpentUnderAClockThatWasAheadComesBackOnceItIsRight) {
    const WritableFolder folder;
    options.database = folder.path + "server.sqlite";
    constexpr int month = 30 * 24 * 3600;
    now += month;
    serve();
    ask(logIn("ann"), "startFightCampaignSingle", at(1));
    // Counted from the moment it was spent, the energy would be due a month and 120 seconds from
    // here; it must be back after the 120.
    now -= month;
    serve();
    const Who ann = logIn("ann");
    const int energy = money(ann, 5);
    pass(120);
    EXPECT_EQ(money(ann, 5), energy + 1);
}

TEST_F(RulesTest, MatchesBegunUnderAClockThatWasAheadAreOverOnceItIsRight) {
    const WritableFolder folder;
    options.database = folder.path + "server.sqlite";
    constexpr int month = 30 * 24 * 3600;
    now += month;
    serve();
    // The three owners stand at a different stage each: fighting, preparing and searching. After
    // the restart all must be free again.
    startCoopFight(logIn("fighter"), logIn("his helper"));
    ask(logIn("preparer"), "coopQueueIn", at(1));
    const Who helper = logIn("her helper");
    ask(helper, "coopAcceptInvite", invitation(helper));
    ask(logIn("searcher"), "coopQueueIn", at(1));
    now -= month;
    serve();
    for (const char* identity : {"fighter", "preparer", "searcher"}) EXPECT_EQ(status(logIn(identity)), 0) << identity;
}

TEST_F(RulesTest, OnlyWhoIsFreeIsInvited) {
    // Beginners still have their tutorial before them. The fighter gets past it by reporting step
    // 199; the pupil doesn't, and hears of no search.
    serve(demo::NewUsers::Beginners);
    const Who owner = logIn("owner"), pupil = logIn("pupil"), fighter = logIn("fighter");
    ask(fighter, "setTutorialGroupStep", {{"group", 1}, {"step", 199}});
    ask(fighter, "startFightCampaignSingle", at(1));
    ask(owner, "coopQueueIn", at(1));
    EXPECT_EQ(fighter->heard(), Texts{});

    // Being free again, he is invited at once to the search that still runs; the next fight takes
    // the invitation back.
    ask(fighter, "finishFightCampaignSingle", result(1, fighter, false));
    ask(fighter, "startFightCampaignSingle", at(1));
    EXPECT_EQ(fighter->heard(), (Texts{"inviteCoop", "coopInviteCanceled"}));
    EXPECT_NE(invitation(logIn("fighter")).at("inviteId").intValue(), 0);  // his fight ended with its client

    pass(demo::Lobby::searchSeconds);
    EXPECT_EQ(owner->heard(), Texts{"coopSearchEnded"});
    EXPECT_EQ(pupil->heard(), Texts{});
}

TEST_F(RulesTest, TheFirstToAcceptHelpsAndTheOthersAreAskedAgainWhenHeGoes) {
    serve();
    const Who owner = logIn("owner"), quick = logIn("quick"), slow = logIn("slow"), refuser = logIn("refuser");
    ask(owner, "coopQueueIn", at(1));
    const Record slowsInvitation = invitation(slow);
    ask(refuser, "coopRejectInvite", invitation(refuser));
    ask(quick, "coopAcceptInvite", invitation(quick));
    EXPECT_EQ(errorOf(slow, "coopAcceptInvite", slowsInvitation), "ERROR_NO_INVITE");
    EXPECT_EQ(errorOf(slow, "coopStartFight"), "ERROR_BAD_FIGHTID");
    EXPECT_EQ(errorOf(owner, "coopStartFight"), "ERROR_BAD_FIGHTID");
    EXPECT_EQ(status(owner), 2);

    ask(quick, "coopQueueOut");
    EXPECT_EQ(status(owner), 1);
    EXPECT_EQ(owner->heard(), (Texts{"coopMatchPreparing", "userInfo", "coopMatchCanceled"}));
    // The userInfo here and in the owner's list follows their refused coopStartFight. Quick, who
    // left, and the refuser are not invited a second time by the same search.
    EXPECT_EQ(slow->heard(), (Texts{"inviteCoop", "coopInviteCanceled", "userInfo", "inviteCoop"}));
    EXPECT_EQ(quick->heard(), Texts{"inviteCoop"});
    EXPECT_EQ(refuser->heard(), Texts{"inviteCoop"});

    ask(owner, "coopQueueOut");
    EXPECT_EQ(slow->heard(), Texts{"coopInviteCanceled"});
    EXPECT_EQ(money(owner, 5), 10);
}

TEST_F(RulesTest, APreparationMayOutlastTheSearch) {
    serve();
    const Who owner = logIn("owner");
    ask(owner, "coopQueueIn", at(1));
    // One second of the search is left when the helper accepts; two seconds later its end has
    // passed and the preparation still stands.
    pass(demo::Lobby::searchSeconds - 1);
    const Who helper = logIn("helper");
    ask(helper, "coopAcceptInvite", invitation(helper));
    pass(2);
    EXPECT_EQ(status(owner), 2);

    now += sections["battleSettings"].getInt("coopPreparingTime", 0);  // and no tick has seen it
    // The request itself has to notice that the time is up, and let both go.
    EXPECT_EQ(errorOf(helper, "coopStartFight"), "ERROR_BAD_FIGHTID");
    EXPECT_EQ(status(owner), 0);
    EXPECT_EQ(status(helper), 0);
    EXPECT_EQ(money(helper, 5), 10);
}

TEST_F(RulesTest, EachOfTheTwoEndsTheirFightForHimself) {
    serve();
    Who owner = logIn("owner");
    const Who helper = logIn("helper");
    ask(helper, "upgradePerk", {{"perkId", 1}});
    startCoopFight(owner, helper);
    const Amf fight = data(owner).at("coopFight");
    EXPECT_EQ(data(helper).at("coopFight").dump(), fight.dump());
    EXPECT_EQ(fight.at("helperParams").at("skills").getInt("hp", 0), 125);
    EXPECT_EQ(errorOf(owner, "coopQueueOut"), "FIGHT_ALREADY_STARTED");
    EXPECT_NE(errorOf(owner, "startFightCampaignSingle", at(1)), "");

    // Giving up ends the fight for the helper alone. The owner can still resurrect, log in again
    // and win.
    ask(helper, "cancelResurrectFight");
    EXPECT_NE(errorOf(helper, "coopFinishFight", result(1, helper, true)), "");
    EXPECT_EQ(status(helper), 0);

    ask(owner, "resurrectFight", {{"resurrectNumber", 1}});
    // Unlike a single fight, a co-op fight survives a new session, with the count of its
    // resurrections.
    owner = logIn("owner");
    EXPECT_EQ(data(owner).at("coopFight").getInt("resurrections", 0), 1);
    ask(owner, "coopFinishFight", result(1, owner, true));
    EXPECT_EQ(money(owner, 1), 500 - 20 + 60);
}

TEST_F(RulesTest, AFightThatRanOutWhileHeWasAwayIsLost) {
    serve();
    Who owner = logIn("owner");
    const Who helper = logIn("helper");
    // Makes the loss at point 1 visible: lastPoint stands at 2 before, and must be 1 after.
    change(owner, [](Amf& record) {
        for (const char* point : {"1", "2"}) record["map"]["points"][point]["count"] = 1;
        record["map"]["lastPoint"] = 2;
    });
    startCoopFight(owner, helper);
    sessions->linkClosed(*owner);
    pass(sections["battleSettings"].getInt("coopFightMaxDiration", 0));
    EXPECT_EQ(helper->heard(), (Texts{"inviteCoop", "coopFightCanceled"}));

    const Amf back = logIn("owner")->answer.at("ev")[0];
    EXPECT_EQ(back.at("coopFight").getInt("status", -1), 0);
    EXPECT_EQ(back.at("map").getInt("lastPoint", 0), 1);
}

// The end of the old search reaches him behind the answer that begins the new one.
TEST_F(RulesTest, WhoQueuesAgainBeforeATickHasEndedHisSearchKnowsThatHeSearches) {
    serve();
    const Who owner = logIn("owner");
    ask(owner, "coopQueueIn", at(1));
    // No tick, so the second request finds the expired search still in place.
    now += demo::Lobby::searchSeconds;
    ask(owner, "coopQueueIn", at(1));
    EXPECT_EQ(owner->status, 1);
}

TEST_F(RulesTest, AnyRequestsInAnyOrderLeaveEverybodyKnowingWhereHeStands) {
    sections["battleSettings"]["coopFightMaxDiration"] = 60;
    sections["userSettings"]["skills"]["energySeconds"] = 5;
    serve();
    const std::vector<Who> users{logIn("ann"), logIn("bob"), logIn("cat")};
    const Texts commands{"buyEnergy",
                         "purchaseBooster",
                         "upgradePerk",
                         "upgradeAbility",
                         "startFightCampaignSingle",
                         "finishFightCampaignSingle",
                         "resurrectFight",
                         "cancelResurrectFight",
                         "coopFinishFight",
                         "coopQueueIn",
                         "coopQueueOut",
                         "coopAcceptInvite",
                         "coopRejectInvite",
                         "coopStartFight"};
    // Names the request that takes a user one stage further. Chance alone would seldom get a match
    // through all its stages.
    const auto nextStep = [](const Amf& user) -> std::string {
        if (user.at("coopInvite").isSet("inviteId")) return "coopAcceptInvite";
        const int stage = user.at("coopFight").getInt("status", 0);
        if (stage >= 2) return stage == 2 ? "coopStartFight" : "coopFinishFight";
        return user.getInt("uid", 0) == 1 ? "coopQueueIn" : "finishFightCampaignSingle";  // to be free to help
    };
    std::mt19937 dice(1);
    std::set<int> statusesMet;

    for (int round = 0; round < 150; ++round) {
        const Who& user = users[dice() % users.size()];
        const Amf before = data(user);
        const std::string command = dice() % 2 ? commands[dice() % commands.size()] : nextStep(before);
        Record request = result(1, user, dice() % 2);
        request["inviteId"] = before.at("coopInvite").at("inviteId");
        request["boosters"] = List(dice() % 4 == 0, 1);
        for (const char* key : {"pointId", "boosterId", "count", "perkId", "heroId", "abilityId", "resurrectNumber"}) {
            request[key] = 1;
        }
        // ask adds rc and sq later, so the command itself always arrives whole.
        for (auto& [key, value] : request) value = damaged(value, 10, dice);
        SCOPED_TRACE(std::to_string(round) + " " + command + Amf(request).dump());

        const int pause = dice() % 8 == 0 ? dice() % 60 : 0;
        now += pause;
        const std::string error = errorOf(user, command, request);
        // Whatever ran out during the pause is ended now, so that the users have been told before
        // their belief is compared.
        sessions->tick();

        for (const Who& one : users) {
            // Read before status(), whose own answer would correct the belief and hide a mistake.
            const int believed = one->status;
            ASSERT_EQ(believed, status(one)) << "user " << one->id;
            statusesMet.insert(believed);
        }
        // A helper whose confirmation is refused is let go.
        if (!error.empty() && error != "ERROR_BAD_FIGHTID" && pause == 0) {
            // With no time passed, a refused request must leave the record as it was; a pause
            // could change it by itself.
            ASSERT_EQ(data(user).dump(), before.dump());
        }
    }
    // Shows that the walk did reach each stage, from free (0) over searching (1) and preparing (2)
    // to fighting (3).
    EXPECT_EQ(statusesMet, (std::set{0, 1, 2, 3}));
}

}  // namespace
