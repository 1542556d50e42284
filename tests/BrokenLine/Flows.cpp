/*
 * Holds the scripts that the robot player follows while his line breaks, and the table that joins
 * each script with the charges it should cause and the partner who plays along. The scripts are
 * built from the shared steps and from small helpers such as findBattle and win. As a break can
 * throw him back to an earlier window, the searches for a battle go by the window that is open now
 * and not by a fixed sequence.
 */
#include "BrokenLine/Flows.h"

#include "Battle/View/BattleWindow.h"
#include "BrokenLine/Complaints.h"
#include "UI/Buy/BuyWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/OverBattle/BattleSearchWindow.h"
#include "UI/OverBattle/CoopInviteWindow.h"
#include "UI/OverBattle/PreBattleHelpWindow.h"
#include "UI/OverBattle/PreBattleWindow.h"
#include "robot/Steps.h"

namespace {

using namespace steps;

constexpr size_t blackPowder = 2;  // a row of the house
constexpr int grapeshot = 3;       // a slot before the battle

void startFight(Robot& player) {
    openPreBattle(player);
    player.tap("fightBtn");
}

void win(Robot& player) {
    const bool hasWon = fightToTheEnd(player);
    // The result is closed after a defeat too. A defeat doesn't end the flow by itself; complain
    // decides whether it counts.
    closeResult(player);
    if (hasWon) return;
    player.waitForServer();  // its last answer may tell why
    complain("a battle is lost that is there to be won");
}

// He takes one step after another until the battle is there. When a search or a call runs out, he begins again.
void findBattle(Robot& player, const std::function<void()>& takeStep) {
    player.waitUntil("a battle", [&] {
        // Runs again at each look until the battle is there, so takeStep has to check the open
        // window itself and do nothing when none fits. The battle is looked for once more
        // afterwards, since the step may have opened it.
        if (!Robot::sees<BattleWindow>()) takeStep();
        return Robot::sees<BattleWindow>();
    });
}

// --- alone

void winAlone(Robot& player) {
    startFight(player);
    win(player);
}

void loseAndStartAnew(Robot& player) {
    startFight(player);
    waitToDie(player);
    player.tap("declineBtn");
    // Uses closeResult and not win, because this defeat is intended and must not be complained of.
    // The second start is charged as well, so the flow lists soloStart twice.
    closeResult(player);
    winAlone(player);
}

void riseAlone(Robot& player) {
    startFight(player);
    waitToDie(player);
    rise(player);
    win(player);
}

void upgradeAgainAndAgain(Robot& player) {
    player.waitFor<HubWindow>();
    player.tap("houseLbl");
    // Three rounds, to match the three "upgradePerk" charges of the flow House.
    for (int times = 3; times > 0; --times) {
        upgrade(player, blackPowder);
        player.wait(1);
    }
}

void lookForPurchase(Robot& player) {
    openPreBattle(player);
    buyBooster(player, grapeshot);
    player.back();
    // The window stays open at the end of the flow, so that expectAllWell can compare it with one
    // opened anew.
    openPreBattle(player);
}

void shopAndFight(Robot& player) {
    upgradeInHouse(player, blackPowder);
    openPreBattle(player);
    buyBooster(player, grapeshot);
    findBattle(player, [&] {
        if (Robot::sees<HubWindow>()) openPreBattle(player);
        if (Robot::sees<BuyWindow>()) player.back();  // the slot is empty: the purchase is undone for a moment
        if (Robot::sees<PreBattleWindow>()) selectBooster(player, grapeshot);
        // Asked again because choosing an empty slot leads to BuyWindow, and then there is no
        // fight to begin. The next round goes back from there and tries the slot once more.
        if (Robot::sees<PreBattleWindow>()) player.tap("fightBtn");
    });
    win(player);
}

void learn(Robot& player) {
    chooseHero(player, Gender::Girl);
    playTutorial(player);
}

// --- with the partner

void callPartner(Robot& player) {
    findBattle(player, [&] {
        if (Robot::sees<HubWindow>()) openPreBattle(player);
        // The window may not be there yet after openPreBattle, or another one may be open; the
        // next round looks again.
        if (!Robot::sees<PreBattleWindow>()) return;
        player.tap("twoPlayersBtn");
        player.tap("fightBtn");
    });
}

void helpPartner(Robot& player) {
    findBattle(player, [&] {
        if (const HubWindow* hub = Robot::sees<HubWindow>()) {
            const engine::Node& call = *hub->findByName("coopInvite")->getParent();  // it rings around its picture
            // The call's node is in the hub even when nobody calls, so its visibility is what
            // tells.
            if (call.isVisible()) player.tap(call);
        }
        if (Robot::sees<CoopInviteWindow>()) player.tap("acceptBtn");
        if (Robot::sees<PreBattleHelpWindow>()) player.tap("fightBtn");
    });
}

void winAsOwner(Robot& player) {
    callPartner(player);
    win(player);
}

void winAsHelper(Robot& player) {
    helpPartner(player);
    win(player);
}

// The partner decides which case this plays: with immortalWatcher only the player goes down, with
// mortalWatcher both can.
void riseTogether(Robot& player) {
    callPartner(player);
    waitToDie(player);
    rise(player);
    win(player);
}

void leavePartner(Robot& player) {
    callPartner(player);
    waitToDie(player);
    player.tap("declineBtn");
    closeResult(player);
}

// This flow has no partner, so no battle can come of the search before he cancels it, and nothing
// may be charged.
void cancelSearch(Robot& player) {
    openPreBattle(player);
    player.tap("twoPlayersBtn");
    player.tap("fightBtn");
    player.waitFor<BattleSearchWindow>();
    player.tap("cancelBtn");
    player.waitFor<PreBattleWindow>();
    player.back();
}

constexpr auto beginner = demo::NewUsers::Beginners;
constexpr auto veteran = demo::NewUsers::Veterans;

// Must equal the names under which the server records its charges, since the two collections are
// compared as they are.
const std::string soloStart = "startFightCampaignSingle";
const std::string rising = "resurrectFight";

// The other player
using Role = Partner::Role;
const Partner::Manner nobody;
const Partner::Manner helper{Role::Helper};
const Partner::Manner owner{Role::Owner};
// A partner who shoots could win the battle before the player is down, which waitToDie waits for.
const Partner::Manner mortalWatcher{Role::Helper, /*holdsFire*/ true};
const Partner::Manner immortalWatcher{Role::Helper, /*holdsFire*/ true, /*isImmortal*/ true};

constexpr bool slow = true;

}  // namespace

// An empty list of charges demands that nothing is paid, and a repeated entry that it is paid as
// often; their order doesn't matter. The names are more than labels: the exemptions in
// Complaints.cpp match their beginnings, so a renamed flow loses its own. The strings and partners
// above are copied into the table when it is built and therefore have to be defined before it.
const std::vector<Flow> flows{
    {"SoloWin", veteran, winAlone, {soloStart}},
    {"SoloLossAndNewStart", veteran, loseAndStartAnew, {soloStart, soloStart}},
    {"SoloRise", veteran, riseAlone, {soloStart, rising}, nobody, slow},
    {"House", veteran, upgradeAgainAndAgain, {"upgradePerk", "upgradePerk", "upgradePerk"}},
    {"BoosterPurchase", veteran, lookForPurchase, {"purchaseBooster"}},
    {"ShopAndFight", veteran, shopAndFight, {"upgradePerk", "purchaseBooster", soloStart}},
    {"Tutorial", beginner, learn, {soloStart, soloStart, "upgradeAbility"}},
    {"CoopAsOwner", veteran, winAsOwner, {}, helper},
    {"CoopAsHelper", veteran, winAsHelper, {"coopStartFight"}, owner},
    {"CoopRiseOfOne", veteran, riseTogether, {rising}, immortalWatcher, slow},
    {"CoopRiseWithBothDown", veteran, riseTogether, {rising}, mortalWatcher, slow},
    {"CoopLeaving", veteran, leavePartner, {}, immortalWatcher, slow},
    {"CoopCancelledSearch", veteran, cancelSearch, {}},
};
