/*
 * Tests the hero's health bar, the life bar controller and an actor's bars by setting numbers and
 * reading back the size, position and picture of the sprites. The controller's tests run on four
 * bare sprites that their fixture makes, the others on complete widgets. Whatever moves over time
 * is advanced by hand with frames of a given length, so widths in the middle of a movement can be
 * worked out beforehand.
 */
#include "Battle/View/BattleActorGUI.h"
#include "Battle/View/HeroBar.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "ViewTest.h"

using namespace engine;

namespace {

float widthOf(const Node* node) { return node->getContentSize().width; }

class Bars : public ViewTest {
protected:
    // Compares only where the picture starts in the atlas, so a bar that is cut to a shorter width
    // still counts as showing its frame.
    static bool shows(const Sprite* sprite, const std::string& frame) {
        return sprite->getTextureRect().origin ==
               SpriteFactory::crSprite(Screens::atlas, frame)->getTextureRect().origin;
    }
    template <class T>
    T* shown(T* node) {
        scene->addChild(node);
        return node;
    }
    static Node* backOf(const BattleActorGUI* gui) { return gui->getChildren().at(1); }
    // The z order alone doesn't pick out a bar: sprites at x 0 or further left are passed over.
    static std::vector<Sprite*> barsAt(const BattleActorGUI* gui, int z) {
        std::vector<Sprite*> bars;
        for (Sprite* bar : childrenOf<Sprite>(backOf(gui))) {
            if (bar->getLocalZOrder() == z && bar->getPositionX() > 0) bars.push_back(bar);
        }
        return bars;
    }
};

TEST_F(Bars, TheHeroesBarTakesOneColourAndNeverLooksEmptyWhileHeLives) {
    HeroBar* bar = shown(HeroBar::create());
    // The width is the share of 140 rounded up: 26 of 100 is 36.4 and gives 37. A living hero
    // keeps at least 2 points, though 1 of 1000 is only 0.14. Green begins at 60 percent, and 25
    // percent is already red. Too much health fills the bar but is still written in full. With a
    // maximum of 0, health of 5 counts as full and 0 as empty.
    const struct {
        int hp, maxHp;
        std::string color;
        float width;  // of 140
        std::string number;
    } cases[] = {
        {150, 100, "green", 140, "150"},    {60, 100, "green", 84, "60"}, {59, 100, "yellow", 83, "59"},
        {26, 100, "yellow", 37, "26"},      {25, 100, "red", 35, "25"},   {1, 1000, "red", 2, "1"},
        {-7, 100, "red", 0, "0"},           {5, 0, "green", 140, "5"},    {0, 0, "red", 0, "0"},
        {2500, 2500, "green", 140, "2500"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.hp << " of " << c.maxHp);
        bar->setHp(c.hp, c.maxHp);
        std::vector<Sprite*> fills;
        for (Sprite* sprite : visibleSpritesOf(bar)) {
            // A fill is told from the other sprites by its child, which has to sit at the fill's
            // right end for every width.
            if (!sprite->getChildren().empty()) fills.push_back(sprite);
        }
        ASSERT_EQ(fills.size(), 1u);
        EXPECT_TRUE(shows(fills[0], "health-bar-fill-" + c.color + ".png"));
        EXPECT_EQ(widthOf(fills[0]), c.width);
        EXPECT_EQ(fills[0]->getChildren().at(0)->getPositionX(), c.width);
        const Label* number = childrenOf<Label>(bar).at(0);
        EXPECT_EQ(number->getString(), c.number);
        EXPECT_LT(number->getBoundingBox().getMaxX(), fills[0]->getPositionX());
    }
}

// Four sprites of 200 points.
class LifeBars : public WidgetTest {
protected:
    LifeBars() {
        writeAtlas(folder, "bars", {{"a.png", 200, 8}, {"b.png", 200, 8}});
        // With the anchor in the lower left corner a sprite's x is its left edge, which the
        // position checks rely on.
        for (Sprite** sprite : {&trail, &absorb, &health, &rage}) {
            *sprite = SpriteFactory::crSprite("bars", "a.png");
            (*sprite)->setAnchorPoint({0, 0});
            scene->addChild(*sprite);
        }
        bars.init(trail, absorb, health, rage);
    }
    // Splits the time into ten frames, so 0.175 seconds are ten frames of 0.0175.
    void pass(float seconds) { step(10, seconds / 10); }

    Sprite *trail, *absorb, *health, *rage;
    LifeBarController bars;
};

TEST_F(LifeBars, ATrailShowsWhatWasLostAndASecondLossJoinsIt) {
    const float left = trail->getTextureRect().origin.x;
    bars.setHp(50, 100, false);
    EXPECT_EQ(widthOf(health), 100);
    EXPECT_EQ(trail->getPositionX(), 100);
    // The trail shows the very part of the picture that the health has lost, so its cut starts 100
    // points further right as well.
    EXPECT_EQ(trail->getTextureRect().origin.x, left + 100);
    EXPECT_EQ(widthOf(trail), 100);

    // A frame of no length goes first, so that the time below is measured from a trail that is
    // already set up.
    step(1, 0);
    pass(0.175f);
    bars.setHp(50, 100, false);  // no news: it doesn't start again
    pass(0.175f);
    // The second spent in the pause must not count: 0.35 seconds took the trail from 100 to 50,
    // and it is still at 50 after it.
    bars.pause();
    pass(1);
    bars.resume();
    EXPECT_NEAR(widthOf(trail), 50, 0.01);

    // The new loss is worth 50 points and joins the 50 still left, so the trail is 100 wide again,
    // now from the new end of the health.
    bars.setHp(25, 100, false);
    EXPECT_EQ(widthOf(health), 50);
    EXPECT_EQ(trail->getPositionX(), 50);
    EXPECT_NEAR(widthOf(trail), 100, 0.01);
    pass(0.8f);
    EXPECT_NEAR(widthOf(trail), 0, 0.01);

    bars.setHp(90, 100, false);  // a gain leaves none
    EXPECT_EQ(widthOf(trail), 0);
}

TEST_F(LifeBars, AnInstantChangeEndsATrailThatIsUnderWay) {
    bars.setHp(50, 100, false);
    pass(0.2f);
    bars.setHp(10, 100, true);
    // Long enough for the first trail to show up again if the instant change had only hidden it.
    pass(1);
    EXPECT_EQ(widthOf(health), 20);
    EXPECT_EQ(widthOf(trail), 0);
}

TEST_F(LifeBars, AnyNumbersGiveABarBetweenEmptyAndFull) {
    // Widths are out of 200: a third is 66.7 and gives 67. When the maximum is 0 or less, the sign
    // of the health decides, so -5 of -10 is empty although the quotient would be a half.
    const int cases[][3] = {{1, 3, 67}, {-5, 100, 0}, {300, 100, 200}, {0, 0, 0}, {5, 0, 200}, {-5, -10, 0}};
    for (const auto& [hp, maxHp, width] : cases) {
        bars.setHp(hp, maxHp, true);
        EXPECT_EQ(widthOf(health), width) << hp << " of " << maxHp;
    }
    // Rage comes as a ratio and is held only at its lower end: 1.5 times 200 gives 300.
    bars.setRage(1.5f);
    EXPECT_EQ(widthOf(rage), 300);
    bars.setRage(-1);
    EXPECT_EQ(widthOf(rage), 0);
}

TEST_F(LifeBars, TheShieldFollowsTheHealthUntilItMeetsTheBarsEnd) {
    bars.setHp(75, 100, true);
    // The shield starts 1.49 beyond the health, at 150 + 1.49. When it is 60 wide it would end at
    // 211.49, so it is moved back to end at 201.49, which puts its start at 141.49.
    bars.setAbsorb(10, 100);
    EXPECT_FLOAT_EQ(widthOf(absorb), 20);
    EXPECT_FLOAT_EQ(absorb->getPositionX(), 151.49f);
    bars.setAbsorb(30, 100);
    EXPECT_FLOAT_EQ(absorb->getPositionX(), 141.49f);
    bars.setHp(25, 100, true);
    EXPECT_FLOAT_EQ(absorb->getPositionX(), 51.49f);
    bars.setAbsorb(5, 0);
    EXPECT_FALSE(absorb->isVisible());
}

TEST_F(LifeBars, AnotherPictureKeepsTheLength) {
    SpriteFrame* frame = SpriteFactory::instance()->getSpriteFrame("bars", "b.png");
    // Both pictures are equally large, so only the place in the atlas tells them apart.
    bars.setHp(50, 100, true);
    bars.updateHpSpriteFrame(frame);
    EXPECT_EQ(widthOf(health), 100);
    bars.setHp(100, 100, true);
    EXPECT_EQ(health->getTextureRect(), frame->getRect());
}

TEST_F(Bars, AnActorsShieldHasItsBarOnlyWhileItHolds) {
    BattleActorGUI* gui = shown(BattleActorGUI::createForAlly(nullptr));
    const Sprite* health = barsAt(gui, 2).at(0);
    const Sprite* shield = barsAt(gui, 3).at(0);
    EXPECT_TRUE(shows(health, "bar_health.png"));
    EXPECT_TRUE(shows(barsAt(BattleActorGUI::createForEnemy(nullptr), 2).at(0), "bar_xp.png"));
    EXPECT_EQ(backOf(gui)->getContentSize(), Size(52, 19));
    EXPECT_EQ(health->getBoundingBox(), Rect(1, 11, 50, 7));
    EXPECT_EQ(widthOf(shield), 0);

    gui->setHp(50, 100, false);
    // The shield is 10 percent of 50 points wide. Its row lies below the health and takes 5
    // points: with it the health sits at y 6 and the back is 14 high, without it they are 1 and 9.
    gui->setAbsorb(10, 100);
    EXPECT_EQ(backOf(gui)->getContentSize(), Size(51, 14));
    EXPECT_EQ(health->getBoundingBox(), Rect(1, 6, 25, 7));
    EXPECT_EQ(shield->getBoundingBox(), Rect(1, 1, 5, 4));

    gui->setAbsorb(0, 100);
    EXPECT_EQ(backOf(gui)->getContentSize(), Size(51, 9));
    EXPECT_EQ(health->getBoundingBox(), Rect(1, 1, 25, 7));
    EXPECT_FALSE(shield->isVisible());
}

TEST_F(Bars, AnActorsBarsFadeWithHimButNotTheLabelLayer) {
    for (auto create : {BattleActorGUI::createForEnemy, BattleActorGUI::createForBoss}) {
        BattleActorGUI* gui = shown(create(nullptr));
        gui->setHp(5, 10, false);  // a boss has no bars for these
        gui->setAbsorb(5, 10);
        Node* own = Node::create();
        Node* layered = Node::create();
        // Both labels have the tag that is counted, but the one sent to the layer is neither
        // counted nor faded.
        for (Node* label : {own, layered}) {
            label->setTag(4);
            gui->addDamageLabel(label, label == layered);
        }
        EXPECT_EQ(gui->getLabelNum(4), 1);

        gui->onDead();
        step(8, 0.1f);
        for (const Sprite* picture : childrenOf<Sprite>(backOf(gui))) EXPECT_EQ(picture->getDisplayedOpacity(), 0);
        EXPECT_EQ(own->getDisplayedOpacity(), 0);
        EXPECT_EQ(layered->getDisplayedOpacity(), 255);
        gui->onRise();
        step(30, 0.1f);
        EXPECT_TRUE(gui->isVisible());
        EXPECT_EQ(own->getDisplayedOpacity(), 255);
        // The fade is over within 0.8 seconds; the actor as a whole must be hidden after 2.7.
        gui->onDead();
        step(27, 0.1f);
        EXPECT_FALSE(gui->isVisible());
    }
}

TEST_F(Bars, TheHitchDrawsABosssFrameOntoTheScreenOverASecond) {
    BattleActorGUI* gui = shown(BattleActorGUI::createForBoss(nullptr));
    gui->setPosition(300, -600);
    // Sets the same shift before each reading, so a result differs from it only by what the hitch
    // has added.
    const auto shifted = [&] {
        gui->setHealthBarShift({19, -4});  // 40 beyond the right margin, 20 below the lower one
        return backOf(gui)->getPosition();
    };
    EXPECT_EQ(shifted(), Vec2(19, -4));

    gui->enableLifeBarBorterHitch();
    step(2, 0.125f);
    gui->enableLifeBarBorterHitch();  // under way already
    step(2, 0.125f);
    // Half of the way after half a second: 19 - 20 and -4 + 10. The second call must not start the
    // way again. Frames of 0.125 are exact in binary, which allows comparing without a tolerance.
    EXPECT_EQ(shifted(), Vec2(-1, 6));
    step(10, 0.125f);
    EXPECT_EQ(shifted(), Vec2(-21, 16));

    // The first reset takes back a finished hitch, the second one stops a hitch that has just
    // begun.
    gui->resetLifeBarBorterHitch();
    gui->enableLifeBarBorterHitch();
    gui->resetLifeBarBorterHitch();
    step(2, 0.125f);
    EXPECT_EQ(shifted(), Vec2(19, -4));
}

}  // namespace
