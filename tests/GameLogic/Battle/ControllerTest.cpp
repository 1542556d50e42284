// The battles controller between a scripted server and the screens. The test reports in the place of a battle.

#include <climits>
#include <cstdlib>
#include <set>

#include "GameLogic/Battle/Battles.h"
#include "GameLogic/Damaged.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "Network/ServerConnection/ServerConnection.h"

namespace {

const std::string kNotRequired = "Your help is no longer required.";

// Builds the report a battle would give. With an empty map it names no players.
BattleResult resultOf(int battleId, const std::map<int, bool>& alive) {
    BattleResult result{battleId, BattleStopReason::Finished, {}};
    for (const auto& [id, isAlive] : alive) result.modelResult.players[id] = {id, isAlive};
    return result;
}

class Controller : public Battles {
protected:
    // Nothing is waited for, and both kinds of battle are open to him.
    void expectFreeToPlay() {
        EXPECT_FALSE(battles().isWaitingForCoopAnswer());
        EXPECT_EQ(battles().getActiveInvite().inviteId, 0);
        EXPECT_EQ(battles().getBattleInProgress().id, 0);
        // Asking is the real check: a match or a wait left over would make the controller report a
        // wrong state instead of sending, and asserts.take() below would show it.
        battles().requestCoopStart({});
        server.answer(server.takeRequest());
        battles().requestSoloCampaignStart({});
        server.answer(server.takeRequest());
        // Without this the solo battle would stay in progress and disturb what the calling test
        // does next. Each call of this helper uses up one battle id.
        battles().battleClosed(resultOf(created.back().battleId, {}));
        EXPECT_EQ(asserts.take(), Texts{});
        // The solo battle took 3 energy, so the purse is filled again; otherwise repeated calls in
        // a loop would run out.
        given(withPurse(100, 10));
        screens.take();
    }

    void invite(int cooldown = 95) {
        server.push("inviteCoop", data({{"inviteData", invitation(cooldown)}}));
        EXPECT_EQ(screens.take(), Texts{"invite 5"});
    }
    // Leaves the user as the helper of a match in preparation, with nothing pending and the
    // screens' lines already taken.
    void acceptInvitation() {
        invite();
        battles().requestCoopAnswerInvite(true);
        EXPECT_EQ(sent(), Texts{"coopAcceptInvite {inviteId=5}"});
        server.answer(request, fightData(helping(2)));
        EXPECT_EQ(screens.take(), (Texts{"waiting", "invite 0", "invite 0", "state 2", "done"}));
    }
    // Expects a state in which the fight has started, status 3. The lines heard on the way are
    // dropped, and the battle is found in created.back().
    void launch(const Record& state) {
        given({{"coopFight", state}});
        battles().launchCoopBattle();
        screens.take();
    }
};

}  // namespace

// --- alone

TEST_F(Controller, ASoloBattleIsPaidAtOnceAndRewardedWithTheAnswer) {
    // Fixes the battle's seed: 89400484 below is the first number lrand48() yields after
    // srand48(1), so no other draw may come in between.
    srand48(1);
    battles().requestSoloCampaignStart({4, 4});
    EXPECT_EQ(sent(), Texts{"startFightCampaignSingle {boosters=[4 4] fightData={pointId=12}}"});
    // Paid before the server has answered: 10 - 3 energy and 2 - 2 boosters.
    EXPECT_EQ(purse(), (Purse{100, 7, 0}));
    ASSERT_EQ(created.size(), 1u);
    const BattlePlayerInfo& player = created[0].player1;
    EXPECT_EQ(std::tie(player.id, player.name, player.gender, player.hero.article.id, player.stats.hp, player.busters),
              std::tuple(7, "Ada", 2, 1, 30, std::vector{4, 4}));
    EXPECT_EQ(created[0].seed, 89400484);
    EXPECT_EQ(created[0].encounter.waves.size(), 1u);
    EXPECT_EQ(battles().getBattleInProgress().id, 1);
    server.answer(request);
    EXPECT_EQ(screens.take(), Texts{});

    battles().battleFinished(resultOf(1, {{7, true}}));
    // Closing follows finishing with the opposite outcome, to show that the first report counts
    // and that closing sends no second one.
    battles().battleClosed(resultOf(1, {{7, false}}));
    EXPECT_EQ(sent(), Texts{"finishFightCampaignSingle {fightData={owner=7 players={7={alive=true}} pointId=12}}"});
    EXPECT_EQ(screens.take(), Texts{"finished 1"});
    // The victory has been sent but not answered, so the map has not moved on yet.
    EXPECT_EQ(nextPoint(), 12);

    // Rewards may be nested: 10 caps and, in the list, 5 more make the 15 below, next to one
    // booster.
    const Record award{{"a", moneyReward(10, 1)}, {"b", List{moneyReward(5, 1), boosterReward(4, 1)}}};
    server.answer(request, data({{"award", award}}));
    // Were this answer taken again, there would be a second "awarded 1" and 130 caps instead of
    // 115.
    server.answer(request, data({{"award", award}}));  // as after a reconnect
    EXPECT_EQ(screens.take(), Texts{"awarded 1"});
    EXPECT_EQ(screens.battle.award.moneySet.getMoney(1).getCount(), 15);
    EXPECT_EQ(purse(), (Purse{115, 7, 1}));
    EXPECT_EQ(nextPoint(), 13);
}

TEST_F(Controller, EachAnswerFindsItsOwnBattleAndNamesTheNextPointInRotation) {
    // With the last point of the map won, the next one comes from nextRotationPoint, here 10.
    given({{"map", mapAt(13) + Record{{"nextRotationPoint", 10}}}});
    for (const int id : {1, 2}) {
        battles().requestSoloCampaignStart({});
        // Battle 1 is won and battle 2 lost, and neither has been answered when the next begins.
        battles().battleFinished(resultOf(id, {{7, id == 1}}));
    }
    const std::vector<Amf> requests = server.takeRequests();
    // The requests lie in the order start 1, finish 1, start 2, finish 2, so the finishing ones
    // are at 1 and 3.
    server.answer(requests.at(1), data({{"nextRotationPoint", 12}}));
    EXPECT_EQ(screens.take(), (Texts{"finished 1", "finished 2", "awarded 1"}));
    EXPECT_EQ(nextPoint(), 12);
    server.answer(requests.at(3), data({{"nextRotationPoint", 11}}));
    EXPECT_EQ(screens.take(), Texts{"awarded 2"});
    EXPECT_EQ(nextPoint(), 11);
    EXPECT_EQ(user.mapController->getNumCapturedPoints(), 3);  // 11, 13, and 10 now
}

TEST_F(Controller, TheTutorialsPartnerIsTheUsersTwin) {
    // The twin has the other gender, 1 for 2 and 2 for 1, while 0 stays 0. His id is the user's
    // plus one, 7 + 1 = 8.
    for (const auto& [gender, twinsGender] : {std::pair{1, 2}, {2, 1}, {0, 0}}) {
        given(withPurse(0, 3) + Record{{"gender", gender}});
        battles().requestTutorCoopStart({4});
        EXPECT_EQ(sent(), Texts{"startFightCampaignSingle {boosters=[4] fightData={pointId=12}}"});
        EXPECT_EQ(purse(), (Purse{0, 0, 1}));
        const BattlePlayerInfo& twin = created.back().player2;
        EXPECT_EQ(std::tie(twin.id, twin.name, twin.gender, twin.stats.hp, twin.busters),
                  std::tuple(8, "player 8", twinsGender, 30, std::vector{4}));
        // A second player takes part, yet the battle is started and recorded as a solo one.
        EXPECT_EQ(battles().getBattleData(created.back().battleId)->type, "solo");
    }
}

TEST_F(Controller, WhatTheUserCannotDoIsReportedAndChangesNothing) {
    using Do = std::function<void()>;
    const Do solo = [&] { battles().requestSoloCampaignStart({4}); };
    const Do tutorial = [&] { battles().requestTutorCoopStart({4}); };
    const Do queue = [&] { battles().requestCoopStart({4}); };
    const Do cancel = [&] { battles().requestCoopCancel(); };
    const Do confirm = [&] { battles().requestCoopFight({4}); };
    const Do launch = [&] { battles().launchCoopBattle(); };
    // One energy is too little for the owner's 3 and for the helper's 2.
    const Record poor = withPurse(0, 1, 0);
    // Three energy pays for the point, so that only the missing booster can be the reason.
    const Record noBoosters = withPurse(0, 3, 0);
    // All of the map is won and the rotation names a point that the settings do not have.
    const Record noPoint{{"map", mapAt(13) + Record{{"nextRotationPoint", 99}}}};
    const auto in = [](const Record& state) { return Record{{"coopFight", state}}; };

    // Cases with two faults fix the order of the checks: the point comes before the state, and
    // both before the money. The times rest on the clock standing at 80: a preparation or an
    // invitation that ends at 80 is already over, which is why the helper's stored status 2 is
    // reported as 0.
    const std::vector<std::tuple<Record, Do, std::string>> cases{
        {poor, solo, "not enough money"},
        {noBoosters, tutorial, "not enough boosters"},
        {poor, queue, "not enough money"},
        {noBoosters, queue, "not enough boosters"},
        {poor + in(owning(1)), queue, "wrong owner state: 1 expect: (0, 4)"},
        {in(helping(2)), queue, "wrong owner state: 2 expect: (0, 4)"},
        {in(owning(3)), cancel, "wrong owner state: 3 expect: (1, 2)"},
        {in(helping(3)), cancel, "wrong owner state: 3 expect: 2"},
        {in(owning(2)), confirm, "wrong state, not helper"},
        {in(helping(2) + Record{{"fightStartCooldown", 80}}), confirm, "wrong owner state: 0 expect: 2"},
        {poor + in(helping(2)), confirm, "not enough money"},
        {noBoosters + in(helping(2)), confirm, "not enough boosters"},
        {in(owning(2)), launch, "wrong state"},
        {in(owning(3) + Record{{"pointId", 99}}), launch, "no point to fight"},
        {in(match(3, 7, 7)), launch, "matching with self"},
        {{{"coopInvite", invitation(80)}}, [&] { battles().requestCoopAnswerInvite(true); }, "no invite"},
        {{}, [&] { battles().requestResurrect(); }, "no battle in proress"},
        {{}, [&] { EXPECT_EQ(battles().getResurrectionsNum(), 0); }, "no battle in proress"},
        {{}, [&] { battles().battleFinished(resultOf(7, {})); }, "battle data not found for id 7"},
        {{}, [&] { battles().battleClosed(resultOf(7, {})); }, "battle data not found for id 7"},
        {{}, [&] { battles().requestLeaveFight(resultOf(7, {})); }, "battle data not found for id 7"},
        {poor + noPoint, solo, "no point to fight"},
        {noPoint + in(owning(1)), queue, "no point to fight"},
    };
    for (const auto& [userData, attempt, report] : cases) {
        SCOPED_TRACE(report + " with " + brief(userData));
        // Later members win, so each case starts from a full purse and no match and then spoils
        // its own part. The map is not put back, so the cases with noPoint have to stay at the
        // end.
        given(withPurse(100, 10) + in({}) + userData);
        const Purse before = purse();
        attempt();
        EXPECT_EQ(asserts.take(), Texts{report});
        EXPECT_EQ(sent(), Texts{});
        EXPECT_EQ(screens.take(), Texts{});
        EXPECT_EQ(purse(), before);
        // Ids start at 1, so this shows that no attempt so far has created a battle.
        EXPECT_EQ(battles().getBattleData(1), nullptr);
    }
}

TEST_F(Controller, ARequestThatExpiresResetsTheGameIfItsAnswerIsAwaitedOrATutorialRuns) {
    deliver("settings", Record{{"serverMaxRequestTrustTime", 12}});
    ServerConnection& session = *ServerConnection::instance();
    // The first case is the contrast: nobody waits for its answer, so its expiry leaves the
    // session alone. The others have changed the game ahead of the answer or run in a tutorial.
    const std::pair<std::function<void()>, ConnectionState> cases[] = {
        {[&] { session.requestTemplate("rc", "buyEnergy"); }, ConnectionState::AUTORISED},
        {[&] { battles().requestSoloCampaignStart({}); }, ConnectionState::FULL_DISCONNECTED},
        {[&] { battles().requestCoopStart({}); }, ConnectionState::FULL_DISCONNECTED},
        {[&] { user.tutorialController->switchStep(TutorialGroup{1}, TutorialStep{102}, false); },
         ConnectionState::FULL_DISCONNECTED},
    };
    for (const auto& [request, state] : cases) {
        // Every case gets a session of its own, since the one before may have ended in a reset.
        session.fullDisconnect();
        server.logIn(withPurse(100, 10) + Record{{"uid", kUser}});
        request();
        server.setLine(ScriptedServer::Line::Hanging);
        server.cut();
        // Long enough for the request to expire under the trust time of 12 set above; the next
        // test shows that 10 seconds are not.
        server.pass(11);
        server.setLine(ScriptedServer::Line::Accepting);
        server.answer(server.takeRequest());
        EXPECT_EQ(session.getState(), ConnectionState::AUTORISED);
        // The reset does not happen while the answer is handled but with the next stretch of time,
        // hence the state is checked before and after.
        server.pass(0.25);
        EXPECT_EQ(session.getState(), state);
        EXPECT_FALSE(battles().isWaitingForCoopAnswer());
    }
}

TEST_F(Controller, AFinishedTutorialGoesOnIfTheServerNeverHearsOfItsEnd) {
    deliver("settings", Record{{"serverMaxRequestTrustTime", 12}});
    const TutorialGroup first{1};
    const Record saved{{"uid", kUser}, {"tutorialGroupSteps", Record{{"1", 112}}}};
    // After 11 seconds the request has expired and the saved step holds again; after 10 it is
    // still good, and the finished tutorial stays finished.
    for (const auto& [secondsWithoutLine, isFinished] : {std::pair{11, false}, std::pair{10, true}}) {
        ServerConnection::instance()->fullDisconnect();
        server.logIn(saved);
        server.setLine(ScriptedServer::Line::Hanging);
        server.cut();
        user.tutorialController->switchStep(first, kTutorialFinished, false);
        server.pass(secondsWithoutLine);
        server.setLine(ScriptedServer::Line::Accepting);
        // The server sends the user as he was before the end, at step 112, so the two outcomes can
        // differ only by what the client makes of its own request.
        server.answer(server.takeRequest(), {{"ev", ScriptedServer::events("userInfo", saved)}});
        EXPECT_EQ(user.tutorialController->isGroupFinished(first), isFinished);
        server.pass(0.25);
        // Unlike a step inside a tutorial, the end of one does not reset the game when its request
        // expires.
        EXPECT_EQ(ServerConnection::instance()->getState(), ConnectionState::AUTORISED);
    }
}

// --- co-op

TEST_F(Controller, TheOwnerPaysOnceWhenTheMatchStartsAndWinsThePoint) {
    battles().requestCoopStart({4});
    EXPECT_EQ(sent(), Texts{"coopQueueIn {boosters=[4] pointId=12}"});
    server.answer(request, fightData(owning(1)));
    server.push("coopMatchPreparing", fightData(owning(2)));
    // Neither queueing nor preparing costs anything; the owner pays when the fight starts.
    EXPECT_EQ(purse(), (Purse{100, 10, 2}));
    server.push("coopMatchStarted", fightData(owning(3)));
    // A repeated event is passed on to the screens, hence "state 3" twice below, but the 3 energy
    // and the booster are taken once.
    server.push("coopMatchStarted", fightData(owning(3)));
    EXPECT_EQ(purse(), (Purse{100, 7, 1}));

    battles().launchCoopBattle();
    EXPECT_EQ(screens.take(), (Texts{"waiting", "state 1", "done", "state 2", "state 3", "state 3", "started 1"}));
    const BattleInitParams& params = created.at(0);
    // The room is named after fightId, and start time and seed come from the server's record, so
    // both players get the same ones.
    EXPECT_EQ(std::tie(params.player1.id, params.player2.id, params.roomName, params.coopStartTime, params.seed),
              std::tuple(7, 9, "match", 80, 77));

    battles().battleFinished(resultOf(1, {{7, true}, {9, false}}));
    EXPECT_EQ(sent(),
              Texts{"coopFinishFight {fightData={owner=7 players={7={alive=true} 9={alive=false}} pointId=12}}"});
    server.answer(request, awardOf(10));
    // The state moves to 4 before the award is told, and waiting ends last, after everything the
    // answer brings.
    EXPECT_EQ(screens.take(), (Texts{"waiting", "finished 1", "state 4", "awarded 1", "done"}));
    EXPECT_EQ(purse(), (Purse{110, 7, 1}));
    EXPECT_EQ(nextPoint(), 13);
    expectFreeToPlay();
}

TEST_F(Controller, TheHelperPaysOnceWhenHeConfirmsAndLeavesHisMapAlone) {
    acceptInvitation();
    battles().requestCoopFight({4});
    // The first confirmation is still unanswered, so this one is dropped without a request or a
    // second payment.
    battles().requestCoopFight({4});
    EXPECT_EQ(sent(), Texts{"coopStartFight {boosters=[4]}"});
    server.answer(request, fightData(helping(2)));  // the start is yet to come
    // The answer still says status 2, so the state alone would permit another confirmation; the
    // controller has to remember that it was given.
    battles().requestCoopFight({4});
    EXPECT_EQ(sent(), Texts{});
    server.push("coopMatchStarted", fightData(helping(3)));
    // A helper pays 2 energy, not the owner's 3, and one booster.
    EXPECT_EQ(purse(), (Purse{100, 8, 1}));

    battles().launchCoopBattle();
    battles().battleFinished(resultOf(1, {{7, true}, {9, true}}));
    server.answer(server.takeRequest(), awardOf(10));
    EXPECT_EQ(purse(), (Purse{110, 8, 1}));
    // A won fight on point 12 captures it for the owner only.
    EXPECT_EQ(nextPoint(), 12);

    // The record has the same fightId as the match before, so this also shows that the
    // confirmation is forgotten once the battle is over.
    given({{"coopFight", helping(2)}});  // the next match
    battles().requestCoopFight({});
    EXPECT_EQ(sent(), Texts{"coopStartFight {}"});
}

TEST_F(Controller, TheServersWordHoldsWhereTheDeviceDisagrees) {
    // The point costs 3 energy, and the server will start the match although he has 2 and no
    // booster.
    given(withPurse(0, 2, 0) + Record{{"coopFight", owning(2)}});
    server.push("coopMatchStarted",
                fightData(owning(3) + Record{{"ownerParams", Record{{"skills", Record{{"hp", 99}}}}}}));
    EXPECT_EQ(asserts.take(),
              (Texts{"not enough money", "Not enough money and this not captured!", "not enough boosters",
                     "not enough boosters"}));  // ours, and those of wallet and boosters
    // What is missing is reported but never owed: the purse stops at 0 and does not go negative.
    EXPECT_EQ(purse(), (Purse{0, 0, 0}));

    battles().launchCoopBattle();
    EXPECT_EQ(asserts.take(),
              Texts{"server battle stats not client battle stats:\n"
                    "server:hp: 99\nhpMult: 0\nbulletsNum: 0\nbulletPower: 0\nbulletPowerMult: 0\naimDist: 0\n\n"
                    "client:hp: 30\nhpMult: 1\nbulletsNum: 5\nbulletPower: 10\nbulletPowerMult: 2\naimDist: 6\n"});
    // After the report the server's numbers are used, not the client's.
    EXPECT_EQ(created.at(0).player1.stats.hp, 99);
}

TEST_F(Controller, AnInvitationThatComesToNothingLeavesHimFree) {
    invite();
    battles().requestCoopAnswerInvite(false);
    EXPECT_EQ(sent(), Texts{"coopRejectInvite {inviteId=5}"});
    server.answer(request);
    EXPECT_EQ(screens.take(), (Texts{"waiting", "invite 0", "invite 0", "done"}));
    expectFreeToPlay();

    invite();
    server.push("coopInviteCanceled");
    EXPECT_EQ(screens.take(), (Texts{"invite canceled", "invite 0"}));
    expectFreeToPlay();

    // Accepting and rejecting can both come too late. The error is expected here, so it becomes a
    // message to the user and not a report.
    for (const bool accept : {true, false}) {
        invite();
        battles().requestCoopAnswerInvite(accept);
        server.refuse(server.takeRequest(), "ERROR_NO_INVITE");
        EXPECT_EQ(screens.take(), (Texts{"waiting", "invite 0", kNotRequired, "done"}));
        expectFreeToPlay();
    }

    // The clock stands at 80. At 84.75 the invitation is still active, at 85.25 it is over.
    invite(85);
    server.pass(4.75);
    EXPECT_EQ(battles().getActiveInvite().inviteId, 5);
    server.pass(0.5);
    // The screens are told the stored id 5 even though getActiveInvite() no longer gives it; the
    // announcement is a cue to look again.
    EXPECT_EQ(screens.take(), (Texts{"state 0", "invite 5"}));
    expectFreeToPlay();
}

TEST_F(Controller, AMatchThatComesToNothingLeavesHimFree) {
    acceptInvitation();
    server.push("coopMatchCanceled", fightData({}));
    EXPECT_EQ(screens.take(), (Texts{kNotRequired, "state 0"}));
    expectFreeToPlay();

    // Cancelling is allowed while searching, on either side of a preparation, and with no match at
    // all.
    for (const Record& state : {owning(1), owning(2), helping(2), Record{}}) {
        given({{"coopFight", state}});
        battles().requestCoopCancel();
        EXPECT_EQ(sent(), Texts{"coopQueueOut {}"});
        server.answer(request, fightData({}));
        EXPECT_EQ(screens.take(), (Texts{"waiting", "state 0", "done"}));
        expectFreeToPlay();
    }

    given({{"coopFight", owning(2)}});
    // The helper is gone but the owner's search goes on, so he returns to status 1 and gets no
    // message.
    server.push("coopMatchCanceled", fightData(owning(1)));
    // The record still says 1, yet the end of the search clears the match, whatever state comes
    // along.
    server.push("coopSearchEnded", fightData(owning(1)));
    EXPECT_EQ(screens.take(), (Texts{"state 1", "state 0"}));
    EXPECT_EQ(purse(), (Purse{100, 10, 2}));
    expectFreeToPlay();

    // Too late, and invited to the same fight again
    for (int round = 0; round < 2; ++round) {
        acceptInvitation();
        battles().requestCoopFight({});
        server.refuse(server.takeRequest(), "ERROR_BAD_FIGHTID");
        EXPECT_EQ(screens.take(), (Texts{"waiting", kNotRequired, "done"}));
    }
    // The refusal leaves the match at status 2, so he is free only when the preparation ends at
    // 90.
    server.setTime(90);
    expectFreeToPlay();
}

TEST_F(Controller, OnlyAnExpectedErrorSparesTheSession) {
    given({{"coopFight", owning(2)}});
    battles().requestCoopCancel();
    server.refuse(server.takeRequest(), "FIGHT_ALREADY_STARTED");
    EXPECT_EQ(screens.take(), (Texts{"waiting", "The battle is already beginning.", "done"}));
    // A refused cancellation changes nothing: the match is still being prepared.
    EXPECT_EQ(battles().getActualCoopStatus(), 2);

    battles().requestSoloCampaignStart({});
    // The same error is not expected for a solo start, so the session reports it and has to be
    // opened anew.
    server.refuse(server.takeRequest(), "FIGHT_ALREADY_STARTED");
    EXPECT_EQ(asserts.take().size(), 1u);  // the session's
    server.logIn(withPurse(100, 10) + Record{{"uid", kUser}});
    // From 80 to 110, past 90 and 100, where the old controller would still have told the screens
    // about its match.
    server.pass(30);  // over the deadlines of the controller that is gone
    EXPECT_EQ(screens.take(), Texts{});
    expectFreeToPlay();
    // Ids run on across the login: battle 1 was the refused one.
    EXPECT_EQ(created.back().battleId, 2);
}

TEST_F(Controller, TheScreensHearOfEveryDeadline) {
    // Sets the clock and updates with no time elapsed, so that the deadlines depend on the
    // server's time alone.
    const auto heardAt = [&](double time) {
        server.setTime(time);
        GameLogicPerformer::instance()->update(0);
        return screens.take();
    };
    const Texts check{"state 2", "invite 0"};
    given({{"coopFight", owning(2)}});
    EXPECT_EQ(heardAt(89.9), Texts{});
    // While the game is not started a deadline is not announced, but it is not lost either: the
    // same time is heard of once updates resume.
    started = false;
    EXPECT_EQ(heardAt(90), Texts{});
    started = true;
    EXPECT_EQ(heardAt(90), check);
    // The preparation is over but the search runs until 100, so the owner is searching again.
    EXPECT_EQ(battles().getActualCoopStatus(), 1);
    EXPECT_EQ(heardAt(99.9), Texts{});
    EXPECT_EQ(heardAt(100), check);
    EXPECT_EQ(heardAt(101), Texts{});
    // Coming back from the background announces the state again without any deadline in between.
    server.passInBackground(1);
    EXPECT_EQ(screens.take(), check);

    given({{"coopFight", helping(3)}, {"coopInvite", invitation(200)}});
    EXPECT_EQ(heardAt(200), (Texts{"state 3", "invite 5"}));
    EXPECT_EQ(heardAt(979), Texts{});
    // The fight started at 80 and may last 900, so it ends at 980; the invitation ended at 200.
    EXPECT_EQ(heardAt(980), (Texts{"state 3", "invite 5"}));
    expectFreeToPlay();
}

TEST_F(Controller, ACancelledFightIsLostOnlyForAnOwnerWhoWasFighting) {
    given({{"map", mapAt(13) + Record{{"nextRotationPoint", 12}}}});
    // The last case moves the next point to 10, so those that must leave it at 12 come first.
    for (const auto& [state, next] : {std::pair{owning(2), 12}, {helping(3), 12}, {owning(3), 10}}) {
        given({{"coopFight", state}});
        // The new point stands beside the data, not inside, and is ignored unless he owned a fight
        // that had started.
        server.push("coopFightCanceled", fightData({}) + Record{{"nextRotationPoint", 10}});
        EXPECT_EQ(screens.take(), Texts{"state 0"});
        EXPECT_EQ(nextPoint(), next);
        EXPECT_FALSE(user.mapController->isPointCaptured(12));
    }
}

// --- rising and leaving

TEST_F(Controller, ResurrectionsCountOnFromTheServersNumber) {
    launch(owning(3) + Record{{"resurrections", 1}});
    // One resurrection is used, so the second is due at 50 caps, and 49 will not do.
    given(withPurse(49, 0));
    battles().requestResurrect();
    EXPECT_EQ(asserts.take(), Texts{"not enough money"});

    given(withPurse(120, 0));
    battles().requestResurrect();
    battles().requestResurrect();
    // The second call finds both prices used up; only one purchase is paid, 120 - 50 = 70.
    EXPECT_EQ(asserts.take(), Texts{"no more resurrections"});
    EXPECT_EQ(sent(), Texts{"resurrectFight {isCoopFight=true resurrectNumber=2}"});
    EXPECT_EQ(battles().getResurrectionsNum(), 2);
    EXPECT_EQ(purse(), (Purse{70, 0, 2}));
    server.answer(request);
    // The answer would revive a player in a running battle, and the test has none.
    EXPECT_EQ(asserts.take(), Texts{"no active ClientBattle"});

    // The line has broken, and user data bring the count from before the purchase.
    battles().battleClosed(resultOf(created.back().battleId, {}));
    launch(owning(3) + Record{{"resurrections", 1}});
    // For the same fightId the higher count holds, 2 against the server's 1; otherwise the second
    // resurrection could be bought twice.
    EXPECT_EQ(battles().getResurrectionsNum(), 2);

    battles().battleClosed(resultOf(created.back().battleId, {}));
    launch(owning(3) + Record{{"fightId", "next match"}});
    EXPECT_EQ(battles().getResurrectionsNum(), 0);
}

TEST_F(Controller, WhoLeavesACoopBattleReportsNoResult) {
    // The helper goes first, since the owner's leaving changes the map: his next point falls from
    // 12 to 11, with loosePointCnt set to 1.
    for (const auto& [state, next] : {std::pair{helping(3), 12}, {owning(3), 11}}) {
        launch(state);
        const int id = created.back().battleId;
        battles().requestLeaveFight(resultOf(id, {{7, false}, {9, false}}));
        // The battle still closes after he has left, and this must not send the result after all.
        battles().battleClosed(resultOf(id, {{7, false}, {9, false}}));
        EXPECT_EQ(sent(), Texts{"cancelResurrectFight {}"});
        server.answer(request);
        EXPECT_EQ(screens.take(), (Texts{"waiting", "finished " + std::to_string(id), "state 4", "done"}));
        EXPECT_EQ(nextPoint(), next);
        expectFreeToPlay();
    }
}

// The sanitizers are the judges here, and the time limit.
TEST_F(Controller, DamagedAnswersAndEventsLeaveNothingWaiting) {
    const Texts events{"coopMatchStarted",   "coopMatchPreparing", "coopMatchCanceled", "inviteCoop",
                       "coopInviteCanceled", "coopSearchEnded",    "coopFightCanceled", "userInfoUpdate"};
    // A fixed seed makes each run take the same steps, so a failing step number can be found
    // again.
    std::mt19937 dice(1);
    const auto message = [&] {
        const int status = 1 + dice() % 3;
        const Record state = (dice() % 2 ? owning(status) : helping(status)) + Record{{"resurrections", 0}};
        // Amounts at the limit of int, so that adding them to what he already has would overflow
        // if done carelessly.
        const Record award{{"a", moneyReward(INT_MAX, 1)}, {"b", boosterReward(4, INT_MAX)}};
        // One payload has the members of every event and answer, so any message can go with any
        // command.
        const Amf payload =
            Record{{"fightData", state}, {"inviteData", invitation()}, {"award", award}, {"nextRotationPoint", 11}};
        return Record{{"data", damaged(payload, 10, dice)},
                      {"coopFight", damaged(state, 5, dice)},
                      {"coopInvite", damaged(invitation(), 3, dice)}};
    };
    // With no battle in progress the id is 0, and the controller has to cope with that too.
    const auto result = [&] { return resultOf(battles().getBattleInProgress().id, {{7, dice() % 2 == 0}}); };
    const std::vector<std::function<void()>> actions{
        [&] { battles().requestSoloCampaignStart({4}); },
        [&] { battles().requestCoopStart({4}); },
        [&] { battles().requestCoopCancel(); },
        [&] { battles().requestCoopAnswerInvite(dice() % 2); },
        [&] { battles().requestCoopFight({4}); },
        [&] { battles().launchCoopBattle(); },
        [&] { battles().requestResurrect(); },
        [&] { battles().battleFinished(result()); },
        [&] { battles().requestLeaveFight(result()); },
    };

    std::set<std::string> commands;
    for (int step = 0; step < 300; ++step) {
        const Record event = message();
        server.push(events[dice() % events.size()], event);
        // Fills the purse at every step; otherwise he would soon be too poor for most actions to
        // send anything.
        user.updateUserData(withPurse(100, 10));
        actions[dice() % actions.size()]();
        for (const Amf& one : server.takeRequests()) {
            commands.insert(one.getString("rc", ""));
            server.answer(one, message());
        }
        // Even a damaged answer has to end the wait, or the user would be stuck.
        ASSERT_FALSE(battles().isWaitingForCoopAnswer()) << step;
    }
    // Nine actions give ten commands: launching sends none, answering an invitation has two, and
    // finishing has one for solo and one for co-op.
    EXPECT_EQ(commands.size(), 10u) << "some answers were never tried";
    // Reports are expected here in any number, so they are dropped unread.
    asserts.take();
}
