#include "BrokenLine/Complaints.h"

#include <gtest/gtest.h>

#include <cstdio>

namespace {

// What stays as it is. Nothing else is exempt.
struct Exemption {
    const char* flows;  // how their names begin
    const char* complaint;
    const char* reason;
};

constexpr const char* lostRise = "a rise that is paid for is lost when the battle ends before the answer comes";
constexpr const char* lateHelp = "the game explains that a call, or the time to prepare, has run out";

const Exemption exemptions[] = {
    {"CoopRise", "a battle is lost", lostRise},
    {"CoopRise", "applyResurrectAnswer: no active ClientBattle", lostRise},
    {"SoloRise", "applyResurrectAnswer: no active ClientBattle",
     "he has won before the answer came, and didn't need it"},
    {"CoopAsHelper", "ERROR_NO_INVITE", lateHelp},
    {"CoopAsHelper", "ERROR_BAD_FIGHTID", lateHelp},
    {"ShopAndFight", "requestSoloCampaignStart: not enough boosters",
     "a reconnect's first user data undo a newer purchase for one round trip"},
    {"Coop", "sendCommand: wrong connection state", "a shot is lost in the frame in which the room's line ends"},
};

}  // namespace

void complain(const std::string& what) {
    const std::string test = testing::UnitTest::GetInstance()->current_test_info()->name();
    for (const Exemption& exemption : exemptions) {
        const bool isMeant = test.find(std::string("/") + exemption.flows) != test.npos;
        if (!isMeant || what.find(exemption.complaint) == what.npos) continue;
        std::printf("       %s: %s\n", what.c_str(), exemption.reason);
        return;
    }
    ADD_FAILURE() << what;
}
