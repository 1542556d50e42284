/*
 * Tests how mobs and cells look on the field while the model changes: health numbers and bars,
 * animations, sounds, hiding, and the removal of views. A test puts mobs or cells into an empty
 * battle, changes them through the model or sends a notification directly, and advances the time
 * in small frames. It then compares the animations that are playing, each written as its z order
 * and name, with the expected ones. Views are held by reference where a test has to look at them
 * after their removal.
 */
#include <set>

#include "Battle/Model/Protocols/BattleMobProtocol.h"
#include "UI/CommonWidgets/ScissorBox/ScissorBox.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "ViewTest.h"
#include "support/Sections.h"

using namespace engine;

namespace {

class FieldViews : public ViewTest {
protected:
    // The values are the article numbers handed to addCell, so the order matters. Loops run from
    // the first to the last, and one of them also derives the column from the number.
    enum CellArticle { BULLETS = 1, POWER, POISON, AIM, FREEZE, BOMB, CROSS_BOMB };

    FieldViews() { startEmpty(); }

    // One of each look.
    static std::vector<BattleMob*> addAllMobs() {
        // The order is part of the contract: one test lists the expected animations by index and
        // takes the third mob for the spitter.
        return {&addMob(BONELET, {0, 4}),    &addMob(GRAVEDIGGER, {1, 4}), &addMob(SPITTER, {2, 4}),
                &addMob(NUN, {4, 4}),        &addMob(DRUMMER, {6, 4}),     &addMob(GOLEM, {0, 8}),
                &addMob(TIDE_MOTHER, {3, 9})};
    }
    // Only notifies the views. The model stays as it was, so the effect can be seen without any
    // loss of health.
    static void affect(const BattleMob& mob, const std::string& effect) {
        model().context.notifier.notify(&BattleMobProtocol::mobAffected, mob.id, effect);
    }
    static void cast(const BattleMob& mob) { model().context.notifier.notify(&BattleMobProtocol::mobAbilCast, mob.id); }
    static Label* numberOf(const BattleMob& mob) { return childrenOf<Label>(mobView(mob.id)).at(0); }
    static Node* barOf(const BattleMob& mob) { return childrenOf<Scale9Sprite>(mobView(mob.id)).at(0); }
    // The fill is the topmost child of the bar. Sorting comes first because the last child is the
    // topmost one only in sorted order.
    static float fillOf(const BattleMob& mob) {
        barOf(mob)->sortAllChildren();
        const RefVector<Node>& children = barOf(mob)->getChildren();
        return children.at(children.size() - 1)->getContentSize().width;
    }
    // Rounds to whole frames of 0.02 seconds. Plain truncation could lose a frame when the
    // quotient falls just short, as 0.3 / 0.02 may do instead of giving 15.
    void pass(float seconds) { step(static_cast<int>(std::lround(seconds / 0.02f)), 0.02f); }
};

TEST_F(FieldViews, EveryMobShowsItsHealthFlinchesAndGoesBackToIdling) {
    const std::vector<BattleMob*> mobs = addAllMobs();
    // Places the seven cells side by side in row 2, in columns 0 to 6.
    for (int article = BULLETS; article <= CROSS_BOMB; ++article) addCell(article, {article - 1, 2});
    for (int x = 0; x < 7; ++x) addMob(x % 2 ? GRAVEDIGGER : RATTLER, {x, 5});
    addMob(NUN, {6, 11});
    step(2);
    savePicture("field-idle");

    std::vector<float> full;
    for (BattleMob* mob : mobs) {
        EXPECT_EQ(numberOf(*mob)->getString(), std::to_string(mob->article.stats.maxHp));
        const Rect number = numberOf(*mob)->getBoundingBox();
        EXPECT_GE(number.getMinX(), 0) << mob->article.name;
        EXPECT_LE(number.getMaxX(), mobView(mob->id)->getContentSize().width) << mob->article.name;
        full.push_back(fillOf(*mob));
        // Takes half of the health rounded down, while the number expected below is half of the
        // maximum rounded down. They agree only for an even maximum: 7 would lose 3 and show 4,
        // not 3.
        mob->damage(mob->stats.hp / 2, Side::NONE);
    }
    step(3);
    savePicture("field-hurt");
    for (size_t i = 0; i < mobs.size(); ++i) {
        EXPECT_EQ(playing(mobView(mobs[i]->id)), Texts{"30 wound"});
        EXPECT_EQ(numberOf(*mobs[i])->getString(), std::to_string(mobs[i]->article.stats.maxHp / 2));
        EXPECT_NEAR(fillOf(*mobs[i]), full[i] / 2, 0.5);
    }
    pass(0.3f);
    // The idle animation depends on the skin, so its name is taken from the article.
    for (BattleMob* mob : mobs) EXPECT_EQ(playing(mobView(mob->id)), Texts{"30 " + mob->article.getSkin().animIdle});
}

TEST_F(FieldViews, WhatBefallsAMobShowsOnItAloneAndPassesAgain) {
    const Texts hit{"zombie_damage_v2_shorter_quieter"};
    // For each effect, the animations on the mob right after it and the sounds it makes. The plain
    // "damage" effect adds neither a figure nor a sound.
    const struct {
        std::string effect;
        Texts figures, sounds;
    } cases[] = {
        {"bullet", {"30 idle", "60 damage"}, hit},  {"electrobullet", {"30 idle", "60 damage"}, hit},
        {"poison", {"30 idle", "60 damage"}, {}},   {"heal", {"20 heal_down", "30 idle", "60 heal_up"}, {}},
        {"inspire", {"20 ability", "30 idle"}, {}}, {"damage", {"30 idle"}, {}},
    };
    BattleMob& mob = addMob(GRAVEDIGGER, {3, 5});
    const BattleMob& neighbour = addMob(GRAVEDIGGER, {4, 5});
    for (const auto& c : cases) {
        SCOPED_TRACE(c.effect);
        affect(mob, c.effect);
        EXPECT_EQ(playing(mobView(mob.id)), c.figures);
        // A second mob of the same kind shows that the effect reaches only the id it was sent for.
        EXPECT_EQ(playing(mobView(neighbour.id)), Texts{"30 idle"});
        EXPECT_EQ(takeSounds(), c.sounds);
        // Only chooses the moment for the picture; the second that follows is what lets the effect
        // run out.
        pass(c.sounds.empty() ? 0.4f : 0.1f);
        savePicture("mob-" + c.effect);
        step(10, 0.1f);
        EXPECT_EQ(playing(mobView(mob.id)), Texts{"30 idle"});
    }

    // The offset counts in cells from the middle of the mob's cell: 3.5 + 0.25 and 5.5 - 0.5 give
    // the point (3.75, 5).
    mob.hitOffset = {0.25, -0.5};
    affect(mob, "bullet");
    const Figure* spark = figureAt(mobView(mob.id), 60);
    EXPECT_LT(spark->convertToWorldSpace({}).distance(onScreen({3.75f, 5})), 0.01f);
    EXPECT_FLOAT_EQ(spark->getScale(), 0.325f);
}

TEST_F(FieldViews, AnAbilityShowsByTheMobsKindAndThrownBonesFallToTheHeroes) {
    const std::vector<BattleMob*> mobs = addAllMobs();
    // In the order of addAllMobs. The first two kinds have nothing to show for an ability and go
    // on idling.
    const Texts wanted[] = {{"30 idle"},     {"30 idle"},
                            {"30 spit"},     {"10 ability", "30 cast"},
                            {"30 drumroll"}, {"10 efx_ability_down", "30 cast", "50 efx_ability_up"},
                            {"30 spit"}};
    for (size_t i = 0; i < mobs.size(); ++i) {
        cast(*mobs[i]);
        EXPECT_EQ(playing(mobView(mobs[i]->id)), wanted[i]);
    }

    const Node* arena = window().getArena();
    // The bone appears some time after the cast, so the clock for its fall starts when it is first
    // seen in the arena.
    ASSERT_TRUE(playUntil([&] { return figureAt(arena, 30); }, 0.02f));
    const RefPtr<Figure> bone = figureAt(arena, 30);  // the spitter's, from 4.5 cells up
    pass(0.06f);
    savePicture("field-abilities");
    // The bone hangs in the arena and not in the spitter's view, so it has to go on falling after
    // the spitter is removed. It is still there 0.3 seconds after it was first seen and gone after
    // 0.44.
    mobs[2]->remove();
    pass(0.24f);
    EXPECT_TRUE(bone->isVisibleInTree());
    pass(0.14f);
    EXPECT_FALSE(bone->getParent());
    // The position can still be read because the test holds the bone.
    EXPECT_LT(bone->getPosition().distance(Vec2(2.2f, 0) * CELL), 0.01f);
}

TEST_F(FieldViews, ADeadMobShowsUntilItsSmokeHasGoneAndItsViewGoesWithIt) {
    const std::vector<BattleMob*> mobs = addAllMobs();
    for (BattleMob* mob : mobs) mob->damage(mob->stats.hp, Side::NONE);
    // Seven mobs die at the same moment, but the sound is expected once.
    EXPECT_EQ(takeSounds(), Texts{"zombie_death_v2"});
    for (const BattleMob* mob : mobs) {
        EXPECT_EQ(playing(mobView(mob->id)), (Texts{"30 death", "40 idle"}));
        // The smoke grows with the mob's width in cells: 0.65 for one cell, 1.3 for two.
        EXPECT_FLOAT_EQ(figureAt(mobView(mob->id), 40)->getScale(), 0.65f * static_cast<float>(mob->article.width));
        EXPECT_FALSE(numberOf(*mob)->isVisible() || barOf(*mob)->isVisible());
    }
    // Held so that it can be checked after the arena has let it go. By 0.48 seconds only the smoke
    // is left, by 0.94 the view is hidden, and by 1.14 it is removed.
    const RefPtr<BattleMobView> view = mobView(mobs[0]->id);
    pass(0.24f);
    savePicture("field-dying");
    pass(0.24f);
    savePicture("field-smoke");
    EXPECT_TRUE(view->isVisibleInTree());
    EXPECT_EQ(playing(view), Texts{"40 idle"});
    pass(0.46f);
    EXPECT_FALSE(view->isVisible());
    pass(0.2f);
    EXPECT_EQ(view->getReferenceCount(), 1u);
    EXPECT_TRUE(childrenOf<BattleMobView>(window().getArena()).empty());
}

TEST_F(FieldViews, LowerRowsStandInFrontAndNothingShowsBeyondTheField) {
    BattleMob& mob = addMob(BONELET, {2, 5});
    BattleActivator& cell = addCell(POWER, {3, 6});
    // Row 5 is lower than row 6, so the mob must be drawn over the cell.
    EXPECT_GT(mobView(mob.id)->getLocalZOrder(), cellView(cell.id)->getLocalZOrder());

    // Row 0 lies just below the field and the row equal to the arena's height just above it; both
    // have to hide what stands there.
    mob.setAnchorCell({2, 0});
    cell.setAnchorCell({3, model().arenaCellsSize().y});
    // The first round checks the places outside. The second checks that moving back to row 3 has
    // not shown them again.
    for (int move = 0; move < 2; ++move) {
        EXPECT_FALSE(mobView(mob.id)->isVisible() || cellView(cell.id)->isVisible());
        mob.setAnchorCell({2, 3});  // only the model's word shows them again
        cell.setAnchorCell({3, 3});
    }
    mob.setHidden(false);
    cell.setHidden(false);
    EXPECT_TRUE(showsTheModel());
}

TEST_F(FieldViews, ABossThatWasPushedOutStaysHiddenInANewView) {
    // The boss stands in the last row, so a single step back pushes it out of the field.
    const BattleMob& boss = addMob(TIDE_MOTHER, {2, model().arenaCellsSize().y - 1});
    rules().stepBack();
    // Builds the views anew, so the hidden state has to come from the model and not from the old
    // view. The view is looked up again for the same reason.
    window().recreateMobs();
    EXPECT_FALSE(mobView(boss.id)->isVisible());
    rules().stepFront_DEBUG();
    EXPECT_TRUE(mobView(boss.id)->isVisible());
}

TEST_F(FieldViews, EachKindOfCellVanishesWithASoundOfItsOwn) {
    std::map<ActivatorKind, std::string> sounds;
    for (int article = BULLETS; article <= CROSS_BOMB; ++article) {
        BattleActivator& cell = addCell(article, {3, 5});
        SCOPED_TRACE(cell.article.techName);
        // Holds the view so that its reference count can be read after the arena has dropped it.
        const RefPtr<BattleActivatorView> view = cellView(cell.id);
        EXPECT_EQ(playing(view), Texts{"70 idle"});
        cell.activate();
        EXPECT_EQ(takeSounds(), Texts{cell.article.sound});
        sounds[cell.kind] = cell.article.sound;
        pass(0.2f);
        savePicture("cell-" + std::to_string(article));
        EXPECT_TRUE(view->isVisible());
        // The two bombs play their vanishing at a z order of their own, the other cells at the one
        // where they idled.
        EXPECT_EQ(animationOf(figureAt(view, article == BOMB ? 86 : article == CROSS_BOMB ? 83 : 70)), "disappear");
        step(6, 0.1f);
        EXPECT_FALSE(view->isVisible());
        step(9, 0.5f);
        EXPECT_EQ(view->getReferenceCount(), 1u);
    }
    // The set drops repeated sounds: the seven articles have to leave six different ones.
    std::set<std::string> different;
    for (const auto& [kind, sound] : sounds) different.insert(sound);
    EXPECT_EQ(different.size(), 6u);
}

TEST_F(FieldViews, ABombsRaysComeAtOnceAndItsExplosionsInWaves) {
    ActivatorArticle article = ActivatorDataHolder::instance()->getActivator(BOMB);
    // Changes a copy of the article, so other bombs keep their radius and directions.
    article.params["bombRadius"] = 3;
    article.params["direction"] = std::vector<Amf>{"left", "top", "bottom_right", "round"};
    BattleActivator& bomb = addCell(article, {2, 5});
    BattleActivatorView* view = cellView(bomb.id);
    bomb.activate();
    // The radius is cut off at the edge of the field: left of column 2 there are only two cells,
    // hence left-2, while upwards there is room for all 3. The four directions give three ray
    // pictures.
    EXPECT_EQ(playing(view), (Texts{"82 damage_up-3", "84 damage_left-2", "84 damage_right-3", "86 disappear"}));

    // Each entry is a frame's length and the explosions on show after it. The times add up to
    // 0.06, 0.08, 0.11, 0.13, 0.17 and 0.21 seconds.
    const std::pair<float, size_t> waves[] = {{0.06f, 0},  {0.02f, 4},  {0.03f, 8},
                                              {0.02f, 12}, {0.04f, 20}, {0.04f, 24}};
    for (const auto& [seconds, explosions] : waves) {
        step(1, seconds);
        // The four figures from the start are still playing and are counted in.
        EXPECT_EQ(playing(view).size(), 4 + explosions);
    }
    const Figure* first = figureAt(view, 87);
    // The middle of the cell right below the bomb. The negative horizontal scale mirrors the
    // picture.
    EXPECT_LT(first->convertToWorldSpace({}).distance(onScreen({2.5f, 4.5f})), 0.01f);
    EXPECT_EQ(first->getScaleX(), -0.65f);
    EXPECT_EQ(first->getScaleY(), 0.65f);
}

TEST_F(FieldViews, TheCrossBombHasAPictureForEveryRay) {
    const int top = model().arenaCellsSize().y - 1;
    for (int y = 1; y <= top; ++y) {
        // Walks through the columns while the row rises, so bombs at the edges and inside the
        // field are both tried.
        const int x = y % 7;
        BattleActivator& bomb = addCell(CROSS_BOMB, {x, y});
        bomb.activate();
        // The bomb itself and one ray for each side that still has a cell. In row 1 there is none
        // below, so a bomb at (1, 1) shows 1 + 3 figures.
        EXPECT_EQ(playing(cellView(bomb.id)).size(), 1u + (x > 0) + (x < 6) + (y > 1) + (y < top)) << y;
    }
}

TEST_F(FieldViews, TheClippingBoxIsMadeOnceAsLargeAsTheArena) {
    BattleActivatorView* view = cellView(addCell(POWER, {1, 1}).id);
    // The second call must find the box that is there instead of adding another.
    view->makeArenaScissor();
    view->makeArenaScissor();
    ASSERT_EQ(childrenOf<ScissorBox>(view).size(), 1u);
    EXPECT_NEAR(childrenOf<ScissorBox>(view)[0]->getContentSize().width, 536.9f, 0.001f);
}

TEST_F(FieldViews, WhatTheCatalogueGetsWrongIsReportedAndWhatItLosesIsKept) {
    // Made before the catalogue is changed, so it has to keep the animations it was created with.
    BattleMob& veteran = addMob(BONELET, {0, 5});
    Amf skins = sections.at("mobSkins");
    skins[0]["animWound"] = skins[0]["animDeath"] = skins[0]["animAbil"] = "nonsense";
    deliver("mobSkins", skins);
    veteran.damage(1, Side::NONE);
    EXPECT_EQ(playing(mobView(veteran.id)), Texts{"30 wound"});

    // Collects the asserts from here on; each take returns those since the previous one. The
    // veteran's part lies before it because it should raise none.
    ExpectedAsserts asserts;
    MobArticle article = MobsDataHolder::instance()->getMob(NUN);
    article.skin = 1;
    BattleMob& mob = addMob(article, {1, 5});
    cast(mob);
    mob.damage(1, Side::NONE);
    mob.death();
    // Without usable animations the mob keeps idling, and the smoke of its death still appears.
    EXPECT_EQ(playing(mobView(mob.id)), (Texts{"30 idle", "40 idle"}));
    EXPECT_EQ(asserts.take(), (Texts{"animation not found", "animation not found", "no animation named nonsense"}));

    article.skin = 404;
    // An unknown skin or id yields no view but a report, in the order of these three calls.
    EXPECT_FALSE(BattleMobView::create(battle(), model().mobsManager->addMob(article)->id, nullptr));
    EXPECT_FALSE(BattleMobView::create(battle(), 404, nullptr));
    EXPECT_FALSE(BattleActivatorView::create(battle(), 404, nullptr));
    EXPECT_EQ(asserts.take(), (Texts{"no skin", "no mob for id 404", "no activator for id 404"}));
}

TEST_F(FieldViews, ViewsThatSomebodyHoldsOutliveTheBattleHarmlessly) {
    BattleMob& mob = addMob(SPITTER, {1, 8});
    BattleActivator& bomb = addCell(BOMB, {4, 4});
    const RefPtr<Node> views[] = {mobView(mob.id), cellView(bomb.id), window().getSelfPlayerView()};
    // Leaves a death and an explosion under way, so the battle ends in the middle of both.
    mob.death();
    bomb.activate();

    battle()->leaveBattle();
    step(10, 0.1f);  // their timers still run
    // One reference each, the test's own: nothing that is still running holds on to a view.
    for (const Node* view : views) EXPECT_EQ(view->getReferenceCount(), 1u);
}

}  // namespace
