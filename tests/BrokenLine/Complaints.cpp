/*
 * Decides whether a complaint fails the running test or is only printed with a reason. The test's
 * name and the complaint are held against the table of exemptions, and the first row that fits
 * excuses it.
 */
#include "BrokenLine/Complaints.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <set>

namespace {

// What stays as it is. Nothing else is exempt.
struct Exemption {
    // Compared with what follows a slash in the test's name, so "CoopRise" also covers
    // CoopRiseOfOne and CoopRiseWithBothDown.
    const char* tests;  // how their names begin
    // Found anywhere in the complaint's text, whereas the cause must equal an earlier complaint as
    // a whole.
    const char* complaint;
    const char* reason;
    const char* cause = nullptr;  // another complaint, without which this one stands
};

constexpr const char* lateRise = "applyResurrectAnswer: no active ClientBattle";
constexpr const char* lostRise = "a rise that is paid for is lost when the battle ends before the answer comes";
constexpr const char* unheardRise = "both are down, and the battle ends before the room hears of the rise";
constexpr const char* lostCall = "the call is over before the line is back";
constexpr const char* lateHelp = "the game explains that a call, or the time to prepare, has run out";

const Exemption exemptions[] = {
    {"CoopRise", lateRise, lostRise},
    {"CoopRise", "a battle is lost", lostRise, lateRise},
    {"CoopRiseWithBothDown_RoomDownFor4s", "a battle is lost", unheardRise},
    {"CoopRiseWithBothDown_RoomSilentlyDead", "a battle is lost", unheardRise},
    {"SoloRise", lateRise, "he has won before the answer came, and didn't need it"},
    {"CoopAsHelper_DownFor24s", "a call for help runs out", lostCall},
    {"CoopAsHelper_SilentlyDead", "a call for help runs out", lostCall},
    {"CoopAsHelper", "ERROR_NO_INVITE", lateHelp},
    {"CoopAsHelper", "ERROR_BAD_FIGHTID", lateHelp},
    {"ShopAndFight", "requestSoloCampaignStart: not enough boosters",
     "a reconnect's first user data undo a newer purchase for one round trip"},
    {"Coop", "sendCommand: wrong connection state", "a shot is lost in the frame in which the room's line ends"},
};

}  // namespace

void complain(const std::string& what) {
    static std::set<std::string> earlier;
    // Remembered before the search, so that an excused complaint can still be the cause of a later
    // one: a lost battle in CoopRise is excused only after lateRise. The set lasts as long as the
    // process, and each game is played in its own.
    earlier.insert(what);
    const std::string test = testing::UnitTest::GetInstance()->current_test_info()->name();
    for (const Exemption& exemption : exemptions) {
        const bool isMeant = test.find(std::string("/") + exemption.tests) != test.npos;
        if (!isMeant || what.find(exemption.complaint) == what.npos) continue;
        if (exemption.cause && earlier.count(exemption.cause) == 0) continue;
        std::printf("       %s: %s\n", what.c_str(), exemption.reason);
        return;
    }
    ADD_FAILURE() << what;
}
