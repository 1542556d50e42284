/*
 * Kills the server and disturbs the links, then checks that requests are applied once at most and
 * that the fixture's books agree with the server's file. KilledServer plays one fixed loss of
 * three notes and varies what follows: a quick return, a return after the trust time, or none
 * until the client gives up. SeededLine draws faults, kills and restarts from a seed, then
 * restores a good line and expects the session to recover.
 */
#include <cstdlib>
#include <iostream>
#include <random>

#include "Network/BadLine/BadLine.h"

namespace {

using Numbers = std::vector<int>;
using Resets = std::map<std::string, int>;
using Way = BadLine::Way;

class KilledServer : public BadLine, public testing::WithParamInterface<Way> {
protected:
    // Note 0 is applied and its answer lost, 1 goes to a server that is dead, and 2 is made when the client knows it.
    void loseThreeNotes() {
        // Requests still pass while answers are held, so the server can apply note 0 without the
        // client hearing of it.
        socketLink->holdsAnswers = httpLink->holdsAnswers = true;
        note();
        while (appliedNotes().empty()) step();
        killServer();
        for (FaultyLink* link : {&*socketLink, &*httpLink}) {
            link->cut();
            // Left on, this would hold back the answers of the next server too.
            link->holdsAnswers = false;
        }
        note();
        while (reconnects == 0) frame();
        note();
    }
};

// Note 0 reaches a server twice, before the kill and again after the return, yet it may stand in
// the list only once.
TEST_P(KilledServer, ThatIsBackInTimeAppliesEachRequestOnce) {
    open({GetParam()});
    loseThreeNotes();
    startServer();
    ASSERT_TRUE(recoversWithin(60));
    EXPECT_EQ(resets, Resets());
    EXPECT_EQ(count(Fate::Answered), 3);
    EXPECT_EQ(appliedNotes(), (Numbers{0, 1, 2}));
}

TEST_P(KilledServer, GetsNoRequestThatHasExpiredMeanwhile) {
    open({GetParam(), false, 4});
    loseThreeNotes();
    // Six frames are three seconds, more than the two that a trust time of 4 allows a waiting
    // note. Notes 1 and 2 therefore never arrive, while 0 was applied before the kill.
    for (int i = 0; i < 6; ++i) frame();
    startServer();
    ASSERT_TRUE(recoversWithin(60));
    note();
    ASSERT_TRUE(recoversWithin(60));
    EXPECT_EQ(resets, Resets());
    EXPECT_EQ(appliedNotes(), (Numbers{0, 3}));
}

TEST_P(KilledServer, ThatStaysAwayEndsInAResetAndGetsNothingOldAfterwards) {
    open({GetParam()});
    loseThreeNotes();
    while (resets.empty()) frame();
    EXPECT_EQ(resets, (Resets{{"too_much_reconnect_tries", 1}}));
    startServer();
    // The game must have started again before the next line, since note() does nothing until then
    // and number 3 would not exist.
    ASSERT_TRUE(recoversWithin(60));
    note();
    ASSERT_TRUE(recoversWithin(60));
    EXPECT_EQ(appliedNotes(), (Numbers{0, 3}));
}

INSTANTIATE_TEST_SUITE_P(Over, KilledServer, testing::Values(Way::Socket, Way::Http));

// Any other seed: GRAVETIDE_FIRST_SEED=N bad_line_test --gtest_filter='*LosesNothing/0'
// The seed fixes the plan; where its faults fall among the client's doings also depends on the threads.
class SeededLine : public BadLine, public testing::WithParamInterface<unsigned> {};

TEST_P(SeededLine, LosesNothing) {
    const char* first = std::getenv("GRAVETIDE_FIRST_SEED");
    const unsigned seed = GetParam() + (first ? std::atoi(first) : 0);
    // Seed 3 gives Way(0), which is Socket, with compression (3 / 2 = 1, odd) and a trust time of
    // 10. Seeds 0 to 5 try each way once with a trust time and once without.
    open({Way(seed % 3), seed / 2 % 2 == 1, seed % 2 == 1 ? 10 : 0, seed});

    std::mt19937 dice(seed);
    const int meanBytes = 500 + dice() % 4000;
    socketLink->faults = httpLink->faults = {meanBytes, 1.0 + dice() % 25};
    int kills = 0;
    for (int frames = 0, turn = dice() % 120; frames < 240; ++frames) {
        // Draws of 0 to 2 make no note, 3 makes one and 4 makes two.
        for (int more = dice() % 5; more > 2; --more) note();
        if (frames == turn && server) {
            for (int more = dice() % 6; more > 0; --more) step();  // somewhere in its work on those notes
            killServer();
            ++kills;
            // Down for 1 to 20 frames, or in about a quarter of the draws for up to 100. The added
            // 1 matters: a turn that stayed at the current frame would never be met again, and the
            // switching would stop.
            turn += 1 + dice() % (dice() % 4 == 0 ? 100 : 20);
        } else if (frames == turn) {
            startServer();
            turn += 1 + dice() % 240;
        }
        frame();
    }

    // From here on nothing new goes wrong, so a failure to recover is the client's or the
    // server's.
    socketLink->faults = httpLink->faults = {};
    if (!server) startServer();
    ASSERT_TRUE(recoversWithin(120));
    // An idle client may not know yet that its connection is dead, and this note may expire, or fall with a reset.
    note();
    ASSERT_TRUE(recoversWithin(120));
    const int answered = count(Fate::Answered);
    note();
    ASSERT_TRUE(recoversWithin(120));
    EXPECT_EQ(count(Fate::Answered), answered + 1);
    expectBooksToBalance();
    EXPECT_LT(longestFrame.count(), 3) << "as long as the shortest time-out of a transfer";

    std::cout << "seed=" << seed << " answered=" << count(Fate::Answered) << " expired=" << count(Fate::Expired)
              << " lostInReset=" << count(Fate::LostInReset) << " applied=" << appliedNotes().size()
              << " cuts=" << socketLink->cuts + httpLink->cuts << " stalls=" << socketLink->stalls + httpLink->stalls
              << " splits=" << socketLink->splits + httpLink->splits << " kills=" << kills
              << " reconnects=" << reconnects << " longestFrame=" << longestFrame.count();
    // Cuts the text at its first colon; one without a colon is printed whole.
    for (const auto& [text, times] : resets) std::cout << ' ' << text.substr(0, text.find(':')) << '=' << times;
    std::cout << '\n';
}

INSTANTIATE_TEST_SUITE_P(Seed, SeededLine, testing::Range(0u, 6u));

}  // namespace
