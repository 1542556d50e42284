/*
 * Plays a user's campaign with a headless client against a server in the same process, and checks
 * what he owns after battles, purchases and broken connections. A test edits the sections first,
 * because open() publishes them, and then sends requests through the user's controllers. settle()
 * waits for the answers, and HeadlessBattle::manner, which is shared static state, says how the
 * user behaves in battle. expectSameAfterFreshLogin() then compares the client's own reckoning
 * with what a new login brings. The later tests cut the link, hold answers back or add faults, to
 * see that charges and rewards count once.
 */
#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Hero/HeroController.h"
#include "GameLogic/Map/MapController.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/Skill/PerksController.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "client/HeadlessUser.h"
#include "demo/client/World.h"
#include "support/Asserts.h"
#include "world/HeadlessBattle.h"

namespace {

constexpr TutorialGroup tutorial{1};
HeadlessBattle::Manner& manner = HeadlessBattle::manner;

int capsOf(const BattleData& battle) { return battle.award.moneySet.getMoney(Money::kCaps).getCount(); }

class Campaign : public World {
protected:
    using World::World;

    // Each point has only two waves, and who looks on is soon dead.
    void shortenBattles() {
        // Call this before open(), which publishes the sections as they are at that moment.
        for (int i = 0; i < sections["mapPoints"].size(); ++i) sections["mapPoints"][i]["encounter"].resize(2, {});
        sections["battleSettings"]["arenaHeight"] = 5;
        for (int i = 0; i < sections["mobs"].size(); ++i) {
            sections["mobs"][i]["baseHP"] = 10;
            sections["mobs"][i]["baseAttack"] = 1000;
        }
    }

    // False has two meanings: the user did not survive, or the client was stopped before
    // everything was answered. Where the second can happen, the caller has to ask
    // launcher->isStarted(), as BadLine does.
    bool fight(const std::vector<int>& boosters = {}) {
        battles().requestSoloCampaignStart(boosters);
        fightToTheEnd();
        return settle() && finished.back().hasSurvived(user().uid);
    }

    // Reads the record inside the server, past the link, so it shows what is stored there even
    // while the client's answers are held back.
    Amf storedUser() {
        Amf record;
        server->play([&](demo::Turn& turn) { record = turn.user(user().uid); });
        return record;
    }
};

TEST_F(Campaign, ANewUserWinsTheTutorialsBattlesAndSpendsHisRewards) {
    open(demo::NewUsers::Beginners);
    EXPECT_EQ(belongings(),
              "Maren, gender 0, tutorial 0\nmoney 50 0 0 10\nabilities 1 1\nperks 0 0 0 0 0\nboosters 0 0 0\n"
              "wins 0, furthest 0, next 1\n");

    user().tutorialController->switchStep(tutorial, TutorialStep{101}, false);
    user().requestChangeGender(Gender{2});
    ASSERT_TRUE(fight());
    // The first win at point 1 brings 60 caps, 50 + 60, and the battle has cost one of the 10
    // energy. The second point brings 80, which makes 190 below.
    EXPECT_EQ(caps(), 110);
    EXPECT_EQ(energy(), 9);
    user().tutorialController->switchStep(tutorial, TutorialStep{104}, false);
    expectSameAfterFreshLogin();

    battles().requestTutorCoopStart(HeadlessUser::pickBoosters());
    fightToTheEnd();
    ASSERT_TRUE(settle());
    EXPECT_EQ(caps(), 190);
    EXPECT_EQ(pointToFight(), 3);

    user().perksController->requestUpgradePerk(5);  // raises the energy's cap while it is coming back
    user().heroController->requestUpgradeAbil(1, 1);
    user().busterController->requestBuy(2);
    user().tutorialController->switchStep(tutorial, kTutorialFinished, false);
    // The perk, the ability and the booster cost 120 together, 190 - 120. Nothing has waited for
    // the server yet, so this is the client's own reckoning, which the fresh login then checks.
    EXPECT_EQ(caps(), 70);
    expectSameAfterFreshLogin();
    EXPECT_EQ(reconnects, 0);
}

TEST_F(Campaign, HeLosesRisesRunsOutOfEnergyAndGetsItBack) {
    shortenBattles();
    sections["userSettings"]["skills"]["energyCap"] = 3;
    // One energy takes longer to come back than these battles last, so three fights bring the cap
    // of 3 down to 0, and pass(1000) below brings back exactly one.
    sections["userSettings"]["skills"]["energySeconds"] = 1000;
    open(demo::NewUsers::Beginners);
    ASSERT_TRUE(fight());
    ASSERT_TRUE(fight());
    ASSERT_EQ(caps(), 190);

    manner.fights = false;
    EXPECT_FALSE(fight());
    EXPECT_EQ(finished.back().resurrections, 1);
    // Rising once has cost 20 caps, and the lost battle has paid nothing: 190 - 20.
    EXPECT_EQ(caps(), 170);
    EXPECT_EQ(energy(), 0);
    EXPECT_EQ(pointToFight(), 2);  // set back
    expectSameAfterFreshLogin();

    pass(1000);
    EXPECT_EQ(energy(), 1);
    manner.fights = true;
    ASSERT_TRUE(fight());
    EXPECT_EQ(capsOf(awarded.back()), 30);  // no first win any more
    EXPECT_EQ(energy(), 0);

    user().moneyController->requestExchange();
    EXPECT_EQ(energy(), 5);  // beyond where it comes back by itself
    ASSERT_TRUE(fight());
    expectSameAfterFreshLogin();
    EXPECT_EQ(launcher->getResetCount(), 2);  // those logins
}

TEST_F(Campaign, AfterTheLastPointHeGoesRoundTheMap) {
    shortenBattles();
    sections["mapPoints"].resize(2, {});
    open(demo::NewUsers::Beginners);
    manner.rises = false;
    std::vector<int> points;
    // With two points, a win at 2 leads on to 1, and a loss at 1 leads back to 2. So the wins and
    // losses here give 1, 2, 1, 2, 1.
    for (const bool wins : {true, true, false, true, true}) {
        points.push_back(pointToFight());
        manner.fights = wins;
        ASSERT_EQ(fight(), wins);
    }
    EXPECT_EQ(points, (std::vector{1, 2, 1, 2, 1}));
    expectSameAfterFreshLogin();
}

TEST_F(Campaign, AnUpgradeOutlastsABrokenConnectionWhereverItBreaks) {
    enum Break { BeforeTheRequest, BeforeTheAnswer, AfterTheAnswer };
    open(demo::NewUsers::Veterans);
    for (const auto& [perkId, moment] : {std::pair{1, BeforeTheRequest}, {2, BeforeTheAnswer}, {3, AfterTheAnswer}}) {
        SCOPED_TRACE(moment);
        const int reconnectsBefore = reconnects;
        // The price has to be read before the request, since the next level is a different one
        // afterwards.
        const int capsLeft = caps() - user().perksController->getNextLevel(perkId).price.getCount();
        user().perksController->requestUpgradePerk(perkId);
        // In the first case the cut follows the request without a step() between them, so the link
        // gets no turn to carry it.
        if (moment == BeforeTheAnswer) {
            link.holdsAnswers = true;
            // The server has stored the perk, but the client does not know it. Whatever it sends
            // after the reconnect must not be charged again. The copy id is there because C++17
            // lambdas cannot capture a structured binding.
            waitUntil([&, id = perkId] { return storedUser().at("perks").isSet(std::to_string(id)); });
        } else if (moment == AfterTheAnswer) {
            ASSERT_TRUE(settle());
        }
        link.cut();
        // Only after the cut, or the held answer could still get through on the old connection.
        link.holdsAnswers = false;

        ASSERT_TRUE(settle());
        EXPECT_EQ(reconnects, reconnectsBefore + 1);
        EXPECT_EQ(user().perksController->getLevelNum(perkId), 1);
        EXPECT_EQ(caps(), capsLeft);
    }
    expectSameAfterFreshLogin();
}

// The client applies the stored answer on top of user data that has the award in it already.
TEST_F(Campaign, AnAwardWhoseAnswerWasLostCountsOnce) {
    shortenBattles();
    open(demo::NewUsers::Beginners);
    battles().requestSoloCampaignStart({});
    ASSERT_TRUE(settle());
    while (finished.empty()) HeadlessLauncher::frame(0.25f);
    // The loop above runs the launcher's own frames, which do not step the link as World::frame()
    // does. So answers are held before the link is stepped with the battle's result.
    link.holdsAnswers = true;
    waitUntil([&] { return !storedUser().isSet("fight"); });
    link.cut();
    link.holdsAnswers = false;

    ASSERT_TRUE(settle());
    EXPECT_EQ(reconnects, 1);
    EXPECT_EQ(awarded.size(), 1u);
    // 50 + 60. An award applied twice would make it 170.
    EXPECT_EQ(caps(), 110);
    EXPECT_EQ(user().mapController->getNumCapturedPoints(), 1);
    expectSameAfterFreshLogin();
}

TEST_F(Campaign, WhatTheServerRefusesIsUndone) {
    open(demo::NewUsers::Beginners);
    // By its own reckoning the client can now pay for the perk, so it is left to the server to
    // refuse.
    user().moneyController->addMoney(MoneySet(Money(1000, Money::kCaps), true),
                                     false);  // the server knows nothing of it
    user().perksController->requestUpgradePerk(3);
    ASSERT_TRUE(settle());
    // The server's balance replaces the client's, so the 1000 caps are gone along with the perk.
    EXPECT_EQ(caps(), 50);
    EXPECT_EQ(user().perksController->getLevelNum(3), 0);
}

class BadLine : public Campaign, public testing::WithParamInterface<unsigned> {
protected:
    // The parameter seeds both the link and srand48, so each instance has its own course of
    // faults.
    BadLine() : Campaign(GetParam()) {}

    // settle() fails when the client has been stopped, and start() logs it in again. This repeats
    // until a login lasts long enough for everything to be answered.
    void recover() {
        while (!settle()) start();
    }
};

TEST_P(BadLine, ChargesAndRewardsEachRequestOnceOrResets) {
    shortenBattles();
    open(demo::NewUsers::Veterans);
    ExpectedAsserts asserts;
    // Set after open(), so the first login runs undisturbed.
    link.faults = {1500, 24};

    for (int round = 0; round < 10; ++round) {
        SCOPED_TRACE(round);
        recover();
        const int winsBefore = user().mapController->getNumCapturedPoints();
        const size_t awardsBefore = awarded.size();
        if (caps() >= 20) user().busterController->requestBuy(2);
        if (round % 3 == 2) HeadlessUser::buyUpgrades();
        if (!HeadlessUser::findEnergy(user().mapController->getPointToFight().energy)) continue;
        // Read after the purchases, which the client has already deducted. What the battle awards
        // is then the whole difference.
        const int capsLeft = caps();

        manner.fights = round % 4 != 3;
        manner.rises = false;
        const bool won = fight(HeadlessUser::pickBoosters());
        if (launcher->isStarted()) {
            ASSERT_EQ(awarded.size(), awardsBefore + 1);
            EXPECT_EQ(won, manner.fights);
            EXPECT_EQ(capsOf(awarded.back()) > 0, won);
            EXPECT_EQ(caps(), capsLeft + capsOf(awarded.back()));
            EXPECT_EQ(user().mapController->getNumCapturedPoints(), winsBefore + won);
            if (round % 3 == 0) expectSameAfterFreshLogin();
        } else {
            // The client gave up. The server may or may not have counted the battle by then, so
            // the points may have grown by one at most.
            const std::string& cause = launcher->getResetCause();
            EXPECT_TRUE(cause == "too_much_reconnect_tries" || cause == "error_authorisation_timeout_failed") << cause;
            recover();
            EXPECT_LE(user().mapController->getNumCapturedPoints(), winsBefore + 1);
        }
    }
    // Without a single reconnect the faults would have tested nothing.
    EXPECT_GT(reconnects, 0);

    link.faults = {};
    recover();
    expectSameAfterFreshLogin();
    // The game reports a message that breaks off half way, and a connect that ends when nobody waits for it any more.
    for (const std::string& message : asserts.take()) {
        const auto has = [&](const char* text) { return message.find(text) != message.npos; };
        EXPECT_TRUE(has("Socket reading broken") || has("Too much read iterations") || has("(awaiting 3 or 2)"))
            << message;
    }
}

// The end of the range is excluded, so the seeds are 1 to 4.
INSTANTIATE_TEST_SUITE_P(Seeds, BadLine, testing::Range(1u, 5u));

}  // namespace
