/*
 * Tests the debug layer of a running battle: whom its buttons obey, what the cheats do to the
 * model, how the speed buttons change the scheduler and what gets drawn over the field. A test
 * starts a battle through the fixture, finds buttons by their text, taps them and then looks at
 * the model, the labels or the number of vertices. The fixture holds a reference to the layer, so
 * it can still be examined once its battle is over.
 */
#include "UI/CommonWidgets/QKButton/QKButton.h"
#include "UI/Dev/BattleDebugLayer.h"
#include "UI/Dev/Box2dDebugDraw.h"
#include "ViewTest.h"
#include "engine/Scheduler.h"

using namespace engine;

namespace {

class DebugLayer : public ViewTest {
protected:
    void openFor(bool developer) {
        // The flag is static, so it is set only for the start of the battle and cleared before the
        // test goes on. Its value during the start has to decide how the layer behaves later.
        QKLog::enableUserAsserts = developer;
        startEmpty();
        QKLog::enableUserAsserts = false;
        layer = childrenOf<BattleDebugLayer>(window().getArena()->getParent()).at(0);
    }
    void open() {
        openFor(true);
        tap(button("DBG 0"));
    }

    std::vector<QKButton*> buttons() const {
        // The buttons are in the first child of the layer that holds any; hidden ones are returned
        // too.
        for (const Node* child : layer->getChildren()) {
            if (!childrenOf<QKButton>(child).empty()) return childrenOf<QKButton>(child);
        }
        return {};
    }
    // Joins the texts of all labels below the node, however deep they are.
    static std::string textOn(const Node* node) {
        if (const auto* label = dynamic_cast<const Label*>(node)) return label->getString();
        std::string text;
        for (const Node* child : node->getChildren()) text += textOn(child);
        return text;
    }
    // Returns null when no button has exactly this text. The counter is part of the text, so "DBG
    // 0" is no longer found after a recreation.
    QKButton* button(const std::string& text) const {
        for (QKButton* one : buttons()) {
            if (textOn(one) == text) return one;
        }
        return nullptr;
    }
    Texts shownButtons() const {
        Texts texts;
        for (const QKButton* one : buttons()) {
            if (one->isVisible()) texts.push_back(textOn(one));
        }
        return texts;
    }

    Box2dDebugDraw* canvas() const { return childrenOf<Box2dDebugDraw>(layer).at(0); }
    Texts shownLabels() const {
        Texts texts;
        for (const Label* label : childrenOf<Label>(canvas())) {
            if (label->isVisible()) texts.push_back(label->getString());
        }
        return texts;
    }
    size_t drawnVertices() const { return canvas()->getVertexCount(); }

    RefPtr<BattleDebugLayer> layer;
};

TEST_F(DebugLayer, OneButtonShowsAndHidesTheOthers) {
    openFor(true);
    EXPECT_EQ(shownButtons(), Texts{"DBG 0"});
    tap(button("DBG 0"));
    EXPECT_EQ(shownButtons(), (Texts{"recreate", "debug", "rage", "dmg slf", "dmg mob", "up", "down", "DBG 0", "0",
                                     "0.001", "0.01", "0.05", "0.1", "0.25", "0.5", "1", "3", "6"}));
    const float top = layer->getContentSize().height;
    EXPECT_LT(button("recreate")->getPosition().distance({58.5f, top - 97.5f}), 0.001f);
    EXPECT_FLOAT_EQ(button("recreate")->getContentSize().width, 104);
    EXPECT_LT(button("down")->getPosition().distance({585, top - 149.5f}), 0.001f);
    EXPECT_FLOAT_EQ(button("1")->getBoundingBox().getMinX(), 509.6f);
    tap(button("DBG 0"));
    EXPECT_EQ(shownButtons(), Texts{"DBG 0"});
}

TEST_F(DebugLayer, ItsButtonsLeaveTheCloseButtonFree) {
    open();
    tap("close");
    step(2);
    EXPECT_FALSE(battle());
}

TEST_F(DebugLayer, APlayersTouchesNeverReachIt) {
    openFor(false);
    tap(button("DBG 0"));
    // The button is found although it is hidden, so this touches the place where it would be.
    tap(button("rage"));
    EXPECT_EQ(shownButtons(), Texts{"DBG 0"});
    EXPECT_EQ(self().rage, 0);
}

TEST_F(DebugLayer, TheCheatsChangeTheBattle) {
    open();
    MobArticle giant = MobsDataHolder::instance()->getMob(BONELET);
    // Changes a copy of the article, not the catalogue. The hit takes 32767, the largest signed
    // 16-bit number, and leaves 167233 of the 200000.
    giant.stats.maxHp = 200000;
    const BattleMob& big = addMob(giant, {1, 5});
    const BattleMob& small = addMob(RATTLER, {2, 5});

    tap(button("rage"));
    EXPECT_GT(self().rage, 0);
    EXPECT_EQ(self().rage, self().rageCap);
    tap(button("dmg slf"));
    // Written with the same whole-number division as the loss: a maximum of 50 would lose 17.
    EXPECT_EQ(self().hp, self().getMaxHealth() - self().getMaxHealth() * 34 / 100);
    tap(button("dmg mob"));
    EXPECT_EQ(small.stats.hp, 13);
    EXPECT_EQ(big.stats.hp, 200000 - 32767);

    tap(button("up"));
    EXPECT_EQ(small.body->getAnchorCell().y, 6);
    tap(button("down"));
    EXPECT_EQ(small.body->getAnchorCell().y, 5);
    // Moving the rows by hand must not count as a turn.
    EXPECT_EQ(rules().turnNum, 1);
    EXPECT_TRUE(showsTheModel());

    tap(button("recreate"));  // from the commands alone, so the cheats are undone
    tap(button("recreate"));
    // The counter shows how often the model was recreated. The references to the two mobs belong
    // to the earlier model and must not be used from here on.
    EXPECT_TRUE(button("DBG 2"));
    EXPECT_EQ(self().hp, self().getMaxHealth());
    EXPECT_TRUE(showsTheModel());
}

TEST_F(DebugLayer, TheNumbersSetTheSpeedOfTheGame) {
    open();
    for (const char* text : {"0", "0.001", "0.01", "0.05", "0.1", "0.25", "0.5", "1", "3", "6"}) {
        tap(button(text));
        EXPECT_EQ(director->getScheduler()->getTimeScale(), std::stof(text));
    }
    // Neither number may change the speed, which stays at 6 from the last button: ten frames of 16
    // ms make 960 ms in the model.
    layer->onSetGlobalTimeScale(10499);
    layer->onSetGlobalTimeScale(10510);
    const int before = model().time;
    step(10, 0.016f);
    EXPECT_NEAR(model().time - before, 960, 16);
}

TEST_F(DebugLayer, TheDrawingLiesOverTheFieldAndNamesTheMobsThatAreThere) {
    open();
    BattleMob& first = addMob(NUN, {1, 5});
    BattleMob& second = addMob(GOLEM, {4, 8});
    // Neither a hidden mob nor a cell gets a label, so only two ids are expected below.
    addMob(SPITTER, {2, 5}).setHidden(true);
    addCell(2, {3, 5});
    first.inspire({100, 0, 0, 0});
    step();
    EXPECT_EQ(drawnVertices(), 0u);

    tap(button("debug"));
    // The finger stays down until the lift near the end, so an aim is held while the field changes
    // beneath it.
    press(onScreen({2, 3}));
    step();
    savePicture("debug");
    // One unit of the canvas is one cell; two distant points prove both its origin and its scale.
    EXPECT_LT(canvas()->convertToWorldSpace({0, 0}).distance(onScreen({0, 0})), 0.01f);
    EXPECT_LT(canvas()->convertToWorldSpace({7, 12}).distance(onScreen({7, 12})), 0.01f);
    EXPECT_EQ(shownLabels(), (Texts{std::to_string(first.id), std::to_string(second.id)}));
    EXPECT_EQ(childrenOf<Label>(canvas())[1]->getPosition(), Vec2(5, 8));

    first.death();
    step();
    EXPECT_EQ(shownLabels(), Texts{std::to_string(second.id)});
    // A label that isn't needed is hidden and not removed, so there are still two.
    EXPECT_EQ(canvas()->getChildren().size(), 2u);

    battle()->recreateModel_DEBUG();
    step();
    EXPECT_EQ(shownLabels(), Texts{});
    // The mobs were added by hand and are gone with the old model, but the field itself is still
    // drawn.
    EXPECT_GT(drawnVertices(), 0u);
    lift({0, 0});
    tap(button("debug"));
    EXPECT_EQ(drawnVertices(), 0u);
}

TEST_F(DebugLayer, TheAimsPathIsDrawnOnceAFrameAlsoInAPause) {
    open();
    tap(button("debug"));
    // Counted before the press, so that any growth comes from the aim.
    const size_t withoutPath = drawnVertices();
    press(onScreen({0, 1}));
    battle()->setPaused(true);
    const uint64_t state = model().stateHash();
    step();
    const size_t withPath = drawnVertices();
    EXPECT_GT(withPath, withoutPath);
    step(20);
    // If a frame added its path to the previous one's, the count would have grown over these
    // twenty frames.
    EXPECT_EQ(drawnVertices(), withPath);
    EXPECT_EQ(model().stateHash(), state);
}

TEST_F(DebugLayer, WithoutItsBattleItDoesNothingEvenWhenTheNextOneRuns) {
    open();
    tap(button("debug"));
    battle()->leaveBattle();
    step(2);
    startEmpty();
    // The old layer can't be tapped any more, so its buttons are clicked directly, hidden ones
    // included.
    for (QKButton* one : buttons()) one->onClick(one);
    step(2);
    EXPECT_EQ(self().hp, self().getMaxHealth());
    EXPECT_EQ(director->getScheduler()->getTimeScale(), 1);
    EXPECT_EQ(layer->getArenaSize(), Size());
    // Only the fixture's own reference is left, so the battle that ended doesn't keep the layer
    // alive.
    EXPECT_EQ(layer->getReferenceCount(), 1u);
}

}  // namespace
