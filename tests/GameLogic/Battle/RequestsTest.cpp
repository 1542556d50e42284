// What the battles controller stands on: tagged requests, and calls at server times.

#include "GameLogic/Battle/Battles.h"

using Requests = Battles;

// The numbers run through both managers: coop sends 1 and 3, battle sends 2, so a tag is unique
// across them. The waiting callback tells of changes rather than of requests, which is why two
// open coop requests leave a single "waiting" in the log.
TEST_F(Requests, AreTaggedAndWaitedForUntilTheLastIsSettled) {
    Texts log;
    NetworkRequestManager coop, battle;
    coop.waitingCallback = [&](bool waiting) { log.push_back(waiting ? "waiting" : "done"); };
    const auto note = [&](const NetworkRequestManager::Request& settled) { log.push_back(settled.sq); };
    const auto taken = [&] { return std::exchange(log, {}); };

    EXPECT_EQ(brief(coop.sendRequest("rc", "coopQueueIn", "pointId", 12, "boosters", std::vector<int>{}).data),
              "{pointId=12 rc='coopQueueIn' sq='coopQueueIn_1'}");
    EXPECT_EQ(battle.sendRequest("rc", "resurrectFight").sq, "resurrectFight_2");
    // The expected errors are set on the request after it has been sent, so sendRequest must hand
    // back the stored request itself and not a copy.
    coop.sendRequest("rc", "coopQueueOut").handledErrors = {"X"};
    EXPECT_EQ(server.takeRequests().at(2).getString("sq", ""), "coopQueueOut_3");
    EXPECT_EQ(taken(), Texts{"waiting"});

    bool handled = false;
    // The error settles request 1 without calling note, so the later answer to it finds nothing.
    // No "done" follows either, because request 3 is still open.
    coop.processError("coopQueueIn_1", "X", &handled, note);     // which only the other request expects
    coop.processError("resurrectFight_2", "X", &handled, note);  // not ours
    coop.processAnswer("coopQueueIn_1", {}, note);               // not any more
    EXPECT_FALSE(handled);
    EXPECT_EQ(taken(), Texts{});

    // Here a new request is sent from within the settling of the last one. "waiting" is told again
    // with no "done" before it, so a listener must bear two in a row.
    coop.processAnswer("coopQueueOut_3", {},
                       [&](const auto&) { coop.sendRequest("rc", "next").handledErrors = {"X"}; });
    EXPECT_EQ(taken(), Texts{"waiting"});
    coop.processError("next_4", "X", &handled, note);
    EXPECT_TRUE(handled);
    // The request's own callback comes first, and only then the end of the waiting.
    EXPECT_EQ(taken(), (Texts{"next_4", "done"}));
}

namespace {

struct Caller : QKCallableProtocol {
    explicit Caller(std::string& log) : log(log) {}
    void say(char letter) { log += letter; }
    // Time 0 is long past, so the call is due at once. Were it run in the same update that asked
    // for it, that update would never end.
    void sayAndRepeat() {
        say('r');
        GameLogicPerformer::instance()->perform(0, repeat);
    }

    std::string& log;
    QKFunctorT<void> repeat = QKFuncCreate(this, &Caller::sayAndRepeat);
};

}  // namespace

using Performer = Battles;

TEST_F(Performer, CallsEachFunctorOnceAtItsLatestTime) {
    std::string log;
    Caller caller(log);
    auto mortal = std::make_unique<Caller>(log);
    const auto a = QKFuncCreate(&caller, &Caller::say, 'a');
    const auto b = QKFuncCreate(&caller, &Caller::say, 'b');
    const auto c = QKFuncCreate(&caller, &Caller::say, 'c');
    GameLogicPerformer& performer = *GameLogicPerformer::instance();
    // Asking again for an equal functor moves the call instead of adding one: c goes from 83 to 81
    // and so comes before a and b.
    performer.perform(83, c);
    performer.perform(82, a);
    // Its target is gone before 82, so the call must lapse: no x may show up in the log.
    performer.perform(82, QKFuncCreate(mortal.get(), &Caller::say, 'x'));
    performer.perform(82, b);
    performer.perform(82, a);  // keeps its turn
    performer.perform(81, c);
    mortal.reset();

    // The log is never cleared, so it also shows what was not repeated: at 90 c would have come a
    // second time had its old time of 83 been kept.
    for (const auto& [time, calls] : {std::pair{80.99, ""}, {81.0, "c"}, {82.0, "cab"}, {90.0, "cab"}}) {
        server.setTime(time);
        performer.update(0);
        EXPECT_EQ(log, calls) << time;
    }

    caller.sayAndRepeat();
    performer.update(0);
    EXPECT_EQ(log, "cabrr");  // once a frame
}
