/*
 * Plays a hero's view in a battle on an empty field and checks what it shows: barrel, muzzle
 * flash, animations, reload ring, health bar, death and rise. Each test calls startEmpty, then
 * acts through touches, the model or the view itself, and reads the figures back by their z-order.
 * A second view made from the same battle by freshView tells whether one that begins in the middle
 * looks right too.
 */
#include "Battle/View/BattleViewMath.h"
#include "Battle/View/HeroBar.h"
#include "ViewTest.h"
#include "engine/Shapes.h"

using namespace engine;

namespace {

class PlayerView : public ViewTest {
protected:
    static BattlePlayerView* hero() { return window().getSelfPlayerView(); }
    static Figure* bodyOf(const BattlePlayerView* view) { return figureAt(view, 0); }
    // The flash is a child of the arena, not of the hero. It is null while there is none, so it
    // also serves as the condition for playUntil.
    static Figure* flash() { return figureAt(window().getArena(), 60); }
    static Vec2 barrelOf(const BattlePlayerView* view) {
        Vec2 muzzle, direction;
        view->getArenaAim(muzzle, direction);
        return direction;
    }
    // Shows the battle as it is at this moment. The view gets no parent here, so the RefPtr is
    // what holds it.
    static RefPtr<BattlePlayerView> freshView() {
        return RefPtr<BattlePlayerView>::adopt(BattlePlayerView::create(battle(), userId));
    }
};

TEST_F(PlayerView, TheWeaponPointsAlongEveryAimFromWithinTheArena) {
    startEmpty();
    for (const Fix16 place : {Fix16(0.75), Fix16(6.25)}) {  // as near to the walls as he dashes
        self().setPosition(place);
        for (int degrees = 0; degrees <= 180; degrees += 15) {
            SCOPED_TRACE(testing::Message() << degrees << " degrees at " << place);
            const float angle = static_cast<float>(degrees) * 0.0174532f;
            const Vec2 aim(std::cos(angle), std::sin(angle));
            // The length of 40 must not matter: getArenaAim has to give back a direction of length
            // one, or the distance to aim would be too great.
            hero()->setLocalRotation(aim * 40);
            Vec2 muzzle, direction;
            hero()->getArenaAim(muzzle, direction);
            EXPECT_LT(direction.distance(aim), 0.002f);
            EXPECT_TRUE(Rect(0, 0, 7, 1).containsPoint(muzzle)) << muzzle.x << ", " << muzzle.y;
            EXPECT_LT(muzzle.distance({self().position.toFloat(), 0}), 0.65f);
        }
    }
}

TEST_F(PlayerView, AnAttackIsShotsThenReloadingWithADashInIt) {
    startEmpty();
    // Holding the finger down only aims; lifting it at the same point shoots.
    press(onScreen({0.3f, 6}));
    step();
    savePicture("hero-aiming");
    const Vec2 aim = barrelOf(hero());
    lift(onScreen({0.3f, 6}));

    ASSERT_TRUE(playUntil(flash, 0.016f));
    EXPECT_EQ(animationOf(bodyOf(hero())), "shoot");
    EXPECT_EQ(takeSounds(), Texts{"zombie_shoot_v1"});
    EXPECT_LT(barrelOf(hero()).distance(aim), 0.001f);
    EXPECT_LT(flash()->getPosition().distance(BattleViewMath::toPoints(self().getBulletLaunchPos())), 0.1f);
    // The difference of two converted points drops the flash's position, and normalizing drops its
    // scale, so that its rotation alone is compared with the aim.
    const Vec2 flashAxis = flash()->convertToWorldSpace({1, 0}) - flash()->convertToWorldSpace({0, 0});
    EXPECT_LT(flashAxis.getNormalized().distance(aim), 0.001f);
    step(2);
    savePicture("hero-shooting");

    ASSERT_TRUE(playUntil([] { return animationOf(bodyOf(hero())) == "recharge"; }));
    EXPECT_EQ(self().getPerformedBullets(), 0);
    const ProgressTimer* ring = childrenOf<ProgressTimer>(hero()).at(0);
    const float before = ring->getPercentage();
    // 11 frames of 0.02 s are 0.22 s, a tenth of the reloading, so the ring gains 10 percent.
    step(11, 0.02f);
    EXPECT_TRUE(ring->isVisible());
    EXPECT_NEAR(ring->getPercentage() - before, 10, 1);  // of 2.2 s
    savePicture("hero-reloading");

    ASSERT_TRUE(playUntil([] { return self().isDashing(); }, 0.016f));
    step(3);
    savePicture("hero-dashing");
    const float facing = self().getDashTo() > self().getDashFrom() ? 0.65f : -0.65f;
    // The view that saw the dash begin and one made in the middle of it must both run and face the
    // same way.
    for (const auto& view : {RefPtr(hero()), freshView()}) {
        EXPECT_EQ(animationOf(bodyOf(view)), "run");
        EXPECT_EQ(bodyOf(view)->getScaleX(), facing);
    }

    ASSERT_TRUE(playUntil([] { return animationOf(bodyOf(hero())) == "idle"; }));
    EXPECT_FALSE(ring->isVisible());
    EXPECT_FALSE(flash());
}

TEST_F(PlayerView, AStepTakesTheMuzzleFlashAway) {
    startEmpty();
    hero()->bulletLaunched(1, userId);
    // A move to the place where he already stands is no step, so the flash has to outlast it. Only
    // the new place further down takes it away.
    self().setPosition(self().position);
    hero()->playerMoved(userId);
    EXPECT_TRUE(flash());
    self().setPosition(5);
    EXPECT_FALSE(flash());
}

TEST_F(PlayerView, ThePartnerHasNoBarsAndTakesHisAimFromTheModel) {
    startEmpty([](BattleInitParams& made) {
        addPartner(made);
        made.player2.gender = static_cast<int>(Gender::Girl);
    });
    BattlePlayerView* partner = window().getPlayerView(partnerId);
    EXPECT_TRUE(childrenOf<HeroBar>(partner).empty());
    EXPECT_TRUE(childrenOf<ProgressTimer>(partner).empty());
    // The same damage would add "22 wound_1" to the player's own hero; the partner goes on with "0
    // idle" alone.
    model().getPlayer(partnerId)->damage(1);
    EXPECT_EQ(playing(partner), Texts{"0 idle"});

    // The direction has length one (0.36 + 0.64), so it can be compared with the barrel as it is.
    // Nobody turns the partner's view by hand here.
    battle()->attack(partnerId, {4, 0.5}, {-0.6, 0.8});
    ASSERT_TRUE(playUntil(flash, 0.016f));
    EXPECT_LT(barrelOf(partner).distance({-0.6f, 0.8f}), 0.002f);
    EXPECT_EQ(playing(hero()), Texts{"0 idle"});
    step(2);
    savePicture("hero-partner");
    ASSERT_TRUE(playUntil([&] { return animationOf(bodyOf(partner)) == "recharge_girl"; }));
}

TEST_F(PlayerView, ABeginnerLooksAsHeHasJustChosen) {
    given({{"gender", static_cast<int>(Gender::Girl)}});
    startEmpty([](BattleInitParams& made) { made.player1.gender = static_cast<int>(Gender::Boy); });
    shootAt({3, 6});
    ASSERT_TRUE(playUntil([] { return animationOf(bodyOf(hero())) == "recharge"; }));
    // Until now the view went by the Boy of the battle's parameters. At this step a new view goes
    // by the user's own gender, the Girl given above.
    givenTutorialStep(102);
    EXPECT_EQ(animationOf(bodyOf(freshView())), "recharge_girl");
}

TEST_F(PlayerView, AWoundShowsToItsEndAndHealingIsNone) {
    startEmpty();
    const Label* number = childrenOf<Label>(childrenOf<HeroBar>(hero()).at(0)).at(0);
    EXPECT_EQ(number->getString(), std::to_string(self().getMaxHealth()));
    const auto woundTime = [] { return figureAt(hero(), 22)->getCurrent(0)->trackTime; };

    self().damage(20);
    step(2, 0.06f);
    savePicture("hero-wounded");
    // The first wound has played for about 0.12 s. A second one in that time must not start it
    // again, or the time would be back at 0.
    self().damage(20);
    EXPECT_EQ(playing(hero()), (Texts{"0 idle", "22 wound_1"}));
    EXPECT_GT(woundTime(), 0.05f);
    step(5, 0.1f);
    // Healing leaves the wound's time alone, while the damage of 1 after it starts the animation
    // anew at 0.
    self().heal(10);
    EXPECT_GT(woundTime(), 0.5f);
    self().damage(1);
    EXPECT_EQ(woundTime(), 0);
    // 20 + 20 - 10 + 1 leave him 31 short of the maximum.
    EXPECT_EQ(number->getString(), std::to_string(self().getMaxHealth() - 31));
}

TEST_F(PlayerView, TheDeadHeroLeavesHisGraveUntilHeRises) {
    startEmpty();
    const HeroBar* bar = childrenOf<HeroBar>(hero()).at(0);
    self().damage(self().hp);
    // The body at 0 is missing from the list because playing skips hidden figures. It is back
    // after rise.
    EXPECT_EQ(playing(hero()), (Texts{"21 die", "22 wound_1"}));
    EXPECT_FALSE(bar->isVisible());
    step(6, 0.1f);
    savePicture("hero-dying");

    const RefPtr<BattlePlayerView> late = freshView();
    EXPECT_EQ(playing(late), Texts{"21 die"});
    // A track time past the duration means that the late view shows the end of "die" at once and
    // doesn't let him die a second time.
    EXPECT_GT(figureAt(late, 21)->getCurrent(0)->trackTime, figureAt(late, 21)->getCurrent(0)->duration);

    self().rise();
    EXPECT_EQ(playing(hero()), (Texts{"0 idle", "21 resurrect", "22 wound_1"}));
    EXPECT_TRUE(bar->isVisible());
    step(3, 0.1f);
    savePicture("hero-rising");
}

TEST_F(PlayerView, AFigureWithoutAWeaponIsReportedAndAimsNowhere) {
    folder.write("heroes/character_boy.json", "");
    ExpectedAsserts asserts;
    startEmpty();
    // Drops what the start itself has reported, so that the list at the end holds only what the
    // calls below cause.
    asserts.take();

    Vec2 muzzle, direction;
    hero()->setLocalRotation({1, 1});
    hero()->getArenaAim(muzzle, direction);
    hero()->bulletLaunched(1, userId);
    step();
    EXPECT_EQ(direction, Vec2());
    EXPECT_EQ(takeSounds(), Texts{});
    // No player has this id, so create gives null and adds the last of the three reports.
    EXPECT_FALSE(BattlePlayerView::create(battle(), 404));
    EXPECT_EQ(asserts.take(), (Texts{"startBone not found", "animation not found", "player not found"}));
}

}  // namespace
