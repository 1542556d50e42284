// The finger, the aim line and the requests that come of them.

#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/Network/TestSession.h"
#include "Battle/Screen/BattleScreenTest.h"
#include "Battle/View/BattlePlayerView.h"

using namespace engine;

namespace {

class BattleAim : public BattleScreenTest {
protected:
    void begin(const Change& change = {}) {
        // A single mob keeps the arena nearly empty. The frames are needed because start leaves
        // even the first one to the caller.
        start({wave({{GRAVEDIGGER, 1}})}, change);
        step(2);
    }
    static void aimFar(BattleInitParams& params) { params.player1.stats.aimDist = 200; }
    static size_t commands() { return battle()->getCommandLog().size(); }
    static Vec2 lastShotDir() {
        // Reads the newest entry of the command log, so there must be one, and it must be an
        // attack.
        const QKVec2<Fix16> dir = battle()->getCommandLog().rbegin()->attack.aimDir;
        return {dir.x.toFloat(), dir.y.toFloat()};
    }
};

TEST_F(BattleAim, TheLineFollowsTheFingerAndTheBulletsFollowTheLine) {
    begin(aimFar);
    EXPECT_FALSE(aimLine().isVisible());

    press(onScreen({0, 1.5f}));  // the border counts
    EXPECT_TRUE(aimLine().isVisible());
    const size_t flatBounces = visibleSpritesOf(&aimLine()).size();
    step();
    moveTo(onScreen({5, 4}));
    const auto dots = visibleSpritesOf(&aimLine());
    ASSERT_FALSE(dots.empty());
    // A flat line crosses the narrow arena more often than a steep one and so needs more sprites.
    EXPECT_LT(dots.size(), flatBounces);
    const Vec2 firstBounce = dots.back()->getPosition() / CELL;
    // The numbers fit a hero at x = 2 on the floor. The finger is 3 to the right and 4 up, which
    // gives the direction (0.6, 0.8) checked below. The right wall at x = 7 is 5 away, so the line
    // meets it near 5 * 4 / 3 = 6.7.
    EXPECT_NEAR(firstBounce.x, 7, 0.15);
    EXPECT_NEAR(firstBounce.y, 6.5, 0.4);
    savePicture("aim");

    lift(onScreen({5, 4}));
    EXPECT_FALSE(aimLine().isVisible());
    EXPECT_NEAR(lastShotDir().x, 0.6, 0.01);
    EXPECT_NEAR(lastShotDir().y, 0.8, 0.01);
    float nearest = 100;
    // The condition doubles as a probe: it runs before every frame and keeps the smallest distance
    // of any bullet so far. Frames of 16 ms are short enough that a bullet does not leap past the
    // bounce unseen.
    playUntil(
        [&] {
            for (const Sprite* bullet : visibleSpritesOf(window().getArena())) {
                nearest = std::min(nearest, (bullet->getPosition() / CELL).distance(firstBounce));
            }
            return model().time > 1000;
        },
        0.016f);
    EXPECT_LT(nearest, 0.2f);
}

TEST_F(BattleAim, AnyPointOfTheArenaShootsAndNoOtherDoes) {
    begin();
    // Each point lies 0.1 beyond another of the four edges of the 7 by 12 arena. Lifting there
    // neither shoots nor ends the aim.
    for (const Vec2 outside : {Vec2(-0.1f, 5), Vec2(7.1f, 8), Vec2(3, -0.1f), Vec2(3, 12.1f)}) {
        press(onScreen({3, 5}));
        lift(onScreen(outside));
        step();
        EXPECT_TRUE(aimLine().isVisible());
    }
    EXPECT_EQ(commands(), 0u);

    shootAt(window().getSelfPlayerView()->getPosition() / CELL + Vec2(0, 0.0001f));  // at his own feet
    EXPECT_EQ(commands(), 1u);
    step(10);
    shootAt({3, 5});  // he is still firing
    EXPECT_FALSE(aimLine().isVisible());
    EXPECT_EQ(commands(), 1u);
}

TEST_F(BattleAim, ARequestThatIsNotPlayedLocksOthersOutForAWhile) {
    begin();
    // A paused model does not play the request, so it stays pending and only the passing of time
    // can lift the lock.
    battle()->setPaused(true);
    shootAt({1, 5});
    // After 2.4 s the lock still holds, and after the two further frames below, at 2.6 s, it is
    // gone.
    step(24, 0.1f);

    press(onScreen({6, 5}));
    EXPECT_TRUE(aimLine().isVisible());
    lift(onScreen({6, 5}));
    EXPECT_TRUE(aimLine().isVisible()) << "a shot would have ended the aim";
    step(2, 0.1f);
    ExpectedAsserts asserts;
    shootAt({6, 5});
    EXPECT_FALSE(aimLine().isVisible());
    EXPECT_EQ(asserts.take(), Texts{"action already performed"}) << "the paused model has got both for one moment";
}

TEST_F(BattleAim, ShotAndAbilityWaitForEachOtherOnlyUntilTheyArePlayed) {
    begin();
    self().addRage(60);
    step();
    const Vec2 button = centreOf(find("firstAbilIcon"));
    press(button);
    lift(button);
    shootAt({3, 5});
    // The ability has been requested but not played, so the shot is refused and the line stays.
    EXPECT_TRUE(aimLine().isVisible());
    step(2);
    // At least 60 was there before, so less than 30 means that the ability has been played and
    // paid for.
    EXPECT_LT(self().rage, 30);
    self().addRage(30);

    shootAt({3, 5});
    EXPECT_EQ(commands(), 2u);
    // Waiting first for the shot to begin matters: he may be able to use the ability before that,
    // and the second wait would then end too early.
    ASSERT_TRUE(playUntil([] { return !self().canAttack(); }));
    ASSERT_TRUE(playUntil([] { return self().canAbil(); }));
    tap(button);
    EXPECT_EQ(commands(), 3u);
}

TEST_F(BattleAim, ARebuildInMidAimGivesFreshViewsAndTheSameLine) {
    begin(aimFar);
    press(onScreen({5, 4}));
    const Vec2 bounce = visibleSpritesOf(&aimLine()).at(0)->getPosition();
    // The reference keeps the old view alive after the rebuild, so that it can still be asked for
    // its parent.
    const RefPtr<Node> oldHero(window().getSelfPlayerView());
    // Hidden by hand, so that only the rebuild itself can make it visible again.
    aimLine().setVisible(false);

    battle()->recreateModel_DEBUG();
    EXPECT_FALSE(oldHero->getParent());
    EXPECT_TRUE(showsTheModel());
    EXPECT_TRUE(aimLine().isVisible());
    EXPECT_EQ(visibleSpritesOf(&aimLine()).at(0)->getPosition(), bounce);

    lift(onScreen({5, 4}));
    // With the finger lifted, a rebuild must not bring the line back.
    battle()->recreateModel_DEBUG();
    EXPECT_FALSE(aimLine().isVisible());
    step(10);
    EXPECT_TRUE(showsTheModel());
}

TEST_F(BattleAim, APartnersLateCommandRebuildsTheBattleUnderTheFinger) {
    begin([](BattleInitParams& params) {
        aimFar(params);
        addPartner(params);
        params.roomName = "match";
    });
    BattleInitParams partnersParams = params;
    partnersParams.selfPlayerId = partnerId;
    const TestSession partner(partnersParams);
    for (int frame = 0; frame < 200 && partner.model().time < 100; ++frame) playOnline();
    ASSERT_TRUE(window().isOpen());

    press(onScreen({5, 4}));
    const RefPtr<Node> oldHero(window().getSelfPlayerView());
    // The 30 frames below last 1500 ms, longer than this delay of 900, so the command arrives
    // while the finger is still down, well after the partner gave it.
    hub.setDelay(std::to_string(partnerId), 900, 0);
    partner.battle->attack(partnerId, {partner.player(partnerId).position, 0.5}, {0, 1});
    for (int frame = 0; frame < 30; ++frame) {
        playOnline();
        ASSERT_TRUE(showsTheModel());
        ASSERT_TRUE(aimLine().isVisible());
    }
    // The old view has lost its parent, which proves that a rebuild took place and the loop did
    // not pass for want of one.
    EXPECT_FALSE(oldHero->getParent());
    EXPECT_FALSE(visibleSpritesOf(window().getArena()).empty());

    // Their clocks differ a little.
    const int time = std::max(model().time, partner.model().time);
    // Hashes can only be compared at equal times, so the model that lags is brought up to the
    // other.
    model().updateTo(time);
    partner.model().updateTo(time);
    EXPECT_EQ(model().stateHash(), partner.model().stateHash());
}

TEST_F(BattleAim, ThePartnerShootsAtAMobAndLeavesOurLineAlone) {
    begin(addPartner);
    shootAt({0, 1});
    ASSERT_TRUE(playUntil([] { return commands() == 2; }));

    const BattlePlayerCommand& shot = *battle()->getCommandLog().rbegin();
    EXPECT_EQ(shot.playerId, partnerId);
    const QKVec2<Fix16> mob = model().mobsManager->getMobs().begin()->second->body->getCenter();
    // A shot's position is only an x, as players stand at y = 0. The mob's own y is therefore the
    // full height of the direction.
    const Vec2 towardsMob = Vec2((mob.x - shot.attack.position).toFloat(), mob.y.toFloat()).getNormalized();
    EXPECT_LT(lastShotDir().distance(towardsMob), 0.01f);
    EXPECT_FALSE(aimLine().isVisible());
}

}  // namespace
