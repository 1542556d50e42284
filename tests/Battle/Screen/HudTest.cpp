// What lies around the arena, and what the screen opens above itself.

#include "Battle/View/ViewTest.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "skeleton/SkeletonNode.h"

using namespace engine;
using skeleton::SkeletonNode;

namespace {

class BattleHud : public ViewTest {
protected:
    void begin(const Change& change = {}) {
        // The second of the four waves is empty, which is why the counter is expected to show
        // three.
        start({wave({{GRAVEDIGGER, 2}}), wave({}), wave({{GRAVEDIGGER, 1}}), wave({{GRAVEDIGGER, 1}})}, change);
        step(2);
    }
    Size sizeOf(const char* name) const { return find(name)->getContentSize(); }
    // Joins the two labels as they are, so the slash in "1/3" has to come from one of them.
    std::string waves() const { return textOf("curWaveNum") + textOf("maxWaveNum"); }
    // The battle itself takes one place on the stack, and whatever lies above it is an offer.
    int offers() const { return manager->stack.count() - 1; }
};

TEST_F(BattleHud, TheBarFillsWithTheTurnAndTheCounterSkipsEmptyWaves) {
    begin();
    step(10, 0.1f);
    EXPECT_EQ(sizeOf("waveTimerProgress").width, 0) << "the fight begins with the first shot";
    EXPECT_EQ(waves(), "1/3");

    shootAt({0, 1});
    // Time is given in seconds per step: 3.5 seconds after the shot the bar is 192 wide and the
    // head has reached the middle of the screen. At 7.2 seconds the bar is short again, so a new
    // turn has begun, yet the counter stays because the wave that came is empty. By 14.2 seconds
    // the next one with mobs counts as the second.
    step(35, 0.1f);
    EXPECT_NEAR(sizeOf("waveTimerProgress").width, 192, 4);
    EXPECT_NEAR(centreOf(find("head")).x, centre.x, 4);
    step(37, 0.1f);
    EXPECT_LT(sizeOf("waveTimerProgress").width, 20);
    EXPECT_EQ(waves(), "1/3");
    step(70, 0.1f);
    EXPECT_EQ(waves(), "2/3");
}

TEST_F(BattleHud, TheAbilityComesAliveWhenRagePaysForIt) {
    begin();
    const SkeletonNode* picture = childrenOf<SkeletonNode>(find("firstAbilIcon")->getParent()).at(0);
    // One point short of the 30 that the ability costs: the tap must leave no command, and the
    // picture's animation must stand still at time 0. The single point added later wakes both.
    self().addRage(29);
    tap("firstAbilIcon");
    EXPECT_TRUE(battle()->getCommandLog().empty());
    EXPECT_TRUE(isShown("firstAbilBgInactive") && !isShown("firstAbilBgActive"));
    EXPECT_EQ(picture->getCurrent(0)->trackTime, 0);
    EXPECT_EQ(sizeOf("rageProgress").height, 92);

    self().addRage(1);
    step(3);
    EXPECT_TRUE(isShown("firstAbilBgActive") && !isShown("firstAbilBgInactive"));
    EXPECT_GT(picture->getCurrent(0)->trackTime, 0);
    EXPECT_EQ(sizeOf("rageProgress").height, 160);
}

TEST_F(BattleHud, TheAbilitysEffectCrossesTheLowestMobAndMovesWithTheField) {
    begin();
    // Nine turns bring the mobs down the field, so that the effect starts just a few cells above
    // the ground.
    for (int turn = 0; turn < 9; ++turn) rules().switchTurn();
    const Node* layer = nullptr;
    for (const Node* child : window().getArena()->getChildren()) {
        // The layer for effects is recognised by its z-order alone. If the arena gives it another
        // number, layer stays null.
        if (child->getLocalZOrder() == 50) layer = child;
    }
    self().addRage(30);
    self().castAbil(AbilSlot::Primary);
    EXPECT_EQ(takeSounds(), Texts{"zombie_special_fire_v2"});
    const SkeletonNode* effect = childrenOf<SkeletonNode>(layer).at(0);
    EXPECT_LT(effect->getPosition().distance(Vec2(3.5f, 2.5f) * CELL), 0.01f);

    // Each turn takes the effect one cell down with the field: from 2.5 to 1.5, where it is still
    // seen, and then out of sight. Stepping back has to bring the same node into view at 1.5
    // again, so the effect may be hidden but not removed when it leaves the field.
    rules().switchTurn();
    EXPECT_TRUE(effect->isVisible());
    rules().switchTurn();
    EXPECT_FALSE(effect->isVisible());
    rules().stepBack();
    EXPECT_TRUE(effect->isVisible());
    EXPECT_NEAR(effect->getPositionY(), 1.5f * CELL, 0.01f);
    step(15, 0.1f);
    EXPECT_TRUE(layer->getChildren().empty());

    // With all mobs hidden there is no lowest one to cross. The effect is still created, but so
    // far up that it cannot be seen.
    for (const auto& [id, mob] : model().mobsManager->getMobs()) mob->setHidden(true);
    window().playerAbilCasted(userId, 1);
    EXPECT_GT(childrenOf<SkeletonNode>(layer).at(0)->getPositionY(), 1e9f);
}

TEST_F(BattleHud, IceLiesOnTheBarUntilHalfASecondBeforeTheFreezeEnds) {
    begin();
    const SkeletonNode* ice = childrenOf<SkeletonNode>(find("freese")).at(0);
    shootAt({0, 1});
    step(3);
    EXPECT_FALSE(ice->isVisible());

    // The ice starts to go when less than 500 ms remain. After ten steps of 100 ms 550 are left
    // and it is idle, and after the eleventh 450 are left and it disappears.
    rules().freezeWaveTimer(1550);
    step(1, 0.1f);
    EXPECT_TRUE(ice->isVisible());
    EXPECT_EQ(ice->getCurrent(0)->name, "appear");
    step(9, 0.1f);
    const Texts sounds = takeSounds();
    EXPECT_EQ(std::count(sounds.begin(), sounds.end(), "zombie_bonus_ice"), 1);
    EXPECT_EQ(ice->getCurrent(0)->name, "idle");
    step(1, 0.1f);
    EXPECT_EQ(ice->getCurrent(0)->name, "disappear");

    // A new freeze arrives while the ice is still going. The running animation is played out
    // first, so two steps later it is still "disappear", and only then does the ice appear anew.
    rules().freezeWaveTimer(3000);
    step(2, 0.1f);
    EXPECT_EQ(ice->getCurrent(0)->name, "disappear");
    step(6, 0.1f);
    EXPECT_TRUE(ice->isVisible());
    EXPECT_EQ(ice->getCurrent(0)->name, "appear");
}

TEST_F(BattleHud, OneOfferToRiseStandsWhileWeAreDead) {
    begin(addPartner);
    // The partner's death and return must neither open an offer nor close ours: the count follows
    // our own player alone.
    model().getPlayer(partnerId)->damage(1000);
    EXPECT_EQ(offers(), 0);
    self().damage(1000);
    EXPECT_EQ(offers(), 1);
    model().getPlayer(partnerId)->rise();
    EXPECT_EQ(offers(), 1);

    settle();
    tap("acceptBtn");
    settle();
    EXPECT_FALSE(self().dead);
    EXPECT_EQ(offers(), 0);
    shootAt({3, 5});
    // The accepted rise is a command as well, so together with the shot the log holds two.
    EXPECT_EQ(battle()->getCommandLog().size(), 2u);
}

TEST_F(BattleHud, TheFirstBattleTeachesAimingAndThenTheAbility) {
    givenTutorialStep(101);
    begin();
    // At step 101 the window has no view of our player yet. Moving on to 102 brings it, opens the
    // lesson on aiming and advances the step to 103 without any request being sent.
    EXPECT_FALSE(window().getSelfPlayerView());
    user.tutorialController->switchStep(TutorialGroup{1}, TutorialStep{102}, true);
    step();
    EXPECT_TRUE(showsTheModel());
    EXPECT_EQ(tutorialStep(), 103);
    EXPECT_EQ(takeRequests(), Texts{});
    ASSERT_TRUE(TutorialOverlay::anyExist());
    savePicture("lesson-aim");

    drag(onScreen({3, 5}), onScreen({0, 1}));
    EXPECT_FALSE(TutorialOverlay::anyExist());
    EXPECT_EQ(battle()->getCommandLog().size(), 1u);

    self().addRage(30);
    ASSERT_TRUE(playUntil(TutorialOverlay::anyExist));
    // The lesson on the ability has to stop the model, not just cover it: ten more steps must
    // leave its time unchanged.
    const int pausedAt = model().time;
    step(10);
    EXPECT_EQ(model().time, pausedAt);
    savePicture("lesson-ability");

    givenTutorialStep(102);  // as after a reconnect
    tap("tapZone");
    step(3);
    EXPECT_LT(self().rage, 30);
    EXPECT_FALSE(TutorialOverlay::anyExist());
}

TEST_F(BattleHud, ABrokenLayoutIsReportedAndTheBattleRunsOn) {
    // Pairs a node's name in the layout with the complaint expected when it is missing. The two do
    // not always match, as with firstAbilBgActive and firstAbilActiveBg, so the texts are compared
    // literally.
    const std::pair<const char*, const char*> cases[] = {{"waveTimerProgress", "no waveTimerProgress"},
                                                         {"rageProgress", "no rageProgress"},
                                                         {"firstAbilBgActive", "no firstAbilActiveBg"},
                                                         {"firstAbilBgInactive", "no firstAbilInActiveBg"},
                                                         {"firstAbilIcon", "no firstAbilIcon"},
                                                         {"timerProgress", "no timerProgress"},
                                                         {"timerProgressLabel", "no timerProgressLabel"},
                                                         {"curWaveNum", "no curWaveNumLabel"},
                                                         {"maxWaveNum", "no maxWaveNumLabel"}};
    ExpectedAsserts asserts;
    // Goes through the moments that touch these nodes: the start, a rebuilt model, a shot and a
    // freeze. A missing node must be reported just once in all of that, not once per use.
    const auto playAWhile = [&] {
        begin();
        battle()->recreateModel_DEBUG();
        shootAt({3, 5});
        step(3);
        rules().freezeWaveTimer(2000);
        step(3);
        EXPECT_TRUE(showsTheModel());
        battle()->leaveBattle();
    };
    for (const auto& [name, complaint] : cases) {
        // One complaint per case also means that a removal must not add to those of earlier
        // rounds.
        removeFromLayout("layout/battle.amf", {name});
        playAWhile();
        EXPECT_EQ(asserts.take(), Texts{complaint});
    }
    removeFromLayout("layout/battle.amf", {"close", "head", "freese"});
    playAWhile();
    EXPECT_EQ(asserts.take().size(), 3u);
    removeLayout("layout/battle.amf");
    playAWhile();
    // Without any layout other complaints may come first, so only the last one is compared.
    EXPECT_EQ(asserts.take().back(), "fail load layout");
}

}  // namespace
