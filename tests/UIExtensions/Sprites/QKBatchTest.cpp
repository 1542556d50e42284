/*
 * Checks where a batch puts its sprites and what that costs in draw calls. Sprites are asked for
 * by name from a set of atlases; with batching on they go under a batch node for their texture,
 * with it off under the batch's parent, and switching moves them across. Colours are read back
 * from the drawn frame to show what lies on top. Lazy sprites come into being when they are shown,
 * and have to find or make their batch node again when they return.
 */
#include "UIExtensions/QKBatch/QKBatch.h"

#include "Battle/LogReader.h"
#include "engine/Actions.h"
#include "support/Screen.h"
#include "support/WidgetTest.h"

using namespace engine;

namespace {

const Color3 red(255, 0, 0), green(0, 255, 0), blue(0, 0, 255);

class QKBatchTest : public WidgetTest {
protected:
    QKBatchTest() {
        openScreen();
        writeAtlas(folder, "a0", {{"red", 20, 20, red}, {"green", 20, 20, green}});
        writeAtlas(folder, "a1", {{"blue", 20, 20, blue}});
        scene->addChild(parent);
        batch = QKBatch::create(parent, "a", 2);
    }

    unsigned drawCalls() {
        drawFrame();
        return director->getRenderer()->getDrawnBatches();
    }
    static Sprite* spriteIn(const Node* node) {  // the first, at any depth
        for (Node* child : node->getChildren()) {
            auto* sprite = dynamic_cast<Sprite*>(child);
            if (sprite || (sprite = spriteIn(child))) return sprite;
        }
        return nullptr;
    }

    Node* parent = Node::create();
    QKBatch* batch = nullptr;
    ExpectedAsserts asserts;
};

TEST_F(QKBatchTest, SpritesOfOneTextureAreOneDrawCall) {
    for (int i = 0; i < 300; ++i) batch->addSprite(i % 2 ? "red" : "green", -i)->setPosition(10, 10);
    EXPECT_EQ(drawCalls(), 1u);
    EXPECT_EQ(rgbAt(5, 5), green);

    for (int i = 0; i < 300; ++i) batch->addSprite("blue", -1000 - i)->setPosition(20, 10);
    EXPECT_EQ(drawCalls(), 2u);
    EXPECT_EQ(rgbAt(15, 5), blue);  // the later texture lies on top, whatever the z

    batch->switchBatching(false);
    drawFrame();
    // Without batch nodes z decides under the common parent, and the green sprite at 0 beats the
    // blue ones from -1000 down.
    EXPECT_EQ(rgbAt(15, 5), green);
}

TEST_F(QKBatchTest, SpritesWithSeparateAlphaAreOneDrawCallToo) {
    folder.write("alpha.png", picture(1, 1, {128, 128, 128}));
    writeAtlas(folder, "b", {{"blue", 20, 20, blue}},
               {{"custom_batch_format", "separate_alpha"}, {"alpha_atlas_name", "alpha.png"}});
    batch->addSprite("red", 0)->setPosition(10, 10);
    QKBatch* glass = QKBatch::create(parent, "b", 0);
    for (const float x : {10.f, 40.f, 70.f}) glass->addSprite("blue", 0)->setPosition(x, 10);
    EXPECT_EQ(drawCalls(), 2u);
    // Alpha 128 of 255 leaves 127 of the red beneath and adds 128 of the blue; at 70 there is
    // nothing but black beneath.
    EXPECT_EQ(rgbAt(10, 10), Color3(127, 0, 128));
    EXPECT_EQ(rgbAt(70, 10), Color3(0, 0, 128));
}

TEST_F(QKBatchTest, HoldsItsAtlasWhileItLives) {
    const SpriteFactory::Pack* pack = SpriteFactory::instance()->getSpriteFrameData("a", "red").pack;
    // No sprite was added, so through these ten frames it is the batch that holds on to the sprite
    // frame; the pack empties as soon as the batch goes.
    step(10);
    EXPECT_EQ(pack->spriteFrames.size(), 1u);
    batch->removeFromParent();
    EXPECT_TRUE(pack->spriteFrames.empty());
}

TEST_F(QKBatchTest, SwitchingMovesSpritesAndStopsActionsOnlyOnTheWayIn) {
    Sprite* sprite = batch->addSprite("red", 7);
    sprite->setTag(5);
    sprite->runAction(Delay::create(1))->setTag(1);
    // Switching off hands the sprite to the parent with its action running. Switching on again
    // stops the action but keeps z 7 and tag 5.
    batch->switchBatching(false);
    EXPECT_EQ(sprite->getParent(), parent);
    EXPECT_TRUE(sprite->getActionByTag(1));
    EXPECT_EQ(batch->getChildByTag(5), sprite);

    Sprite *stranger = SpriteFactory::crSprite("not_found/no.png"), *blank = Sprite::create();
    for (Sprite* child : {stranger, blank}) batch->addChild(child);
    // The stranger's texture belongs to neither atlas of the batch, and the blank sprite has none.
    // One report comes for the two, and the blank one stays under the parent.
    batch->switchBatching(true);
    EXPECT_EQ(asserts.take(), Texts{"Can't find batch node for sprite"});
    EXPECT_EQ(blank->getParent(), parent);
    EXPECT_EQ(QKBatch::realSpriteNameForSprite(stranger), "-; batch = " + folder.path + "not_found/no.png");
    EXPECT_FALSE(sprite->getActionByTag(1));
    EXPECT_EQ(sprite->getLocalZOrder(), 7);
    EXPECT_EQ(batch->getChildByTag(5), sprite);
    EXPECT_FALSE(batch->getChildByTag(0));  // the tag of the batch nodes
}

TEST_F(QKBatchTest, ColourAndProgramReachTheSprites) {
    GLProgram* program = GLProgramCache::getInstance()->getGLProgram("SpriteSeparateAlpha");
    Sprite* sprite = batch->addSprite("red", 0);
    batch->setOpacity(128);
    batch->setColor(green);
    EXPECT_EQ(sprite->getOpacity(), 128);
    EXPECT_EQ(sprite->getColor(), green);

    batch->switchBatching(false);
    const Sprite* ofAnotherTexture = batch->addSprite("blue", 0);
    batch->setShaderProgram(program);
    EXPECT_EQ(sprite->getGLProgram(), program);
    // The program reaches the sprite on the red one's texture and leaves blue, which lies on the
    // other atlas, as it was.
    EXPECT_FALSE(ofAnotherTexture->getGLProgram());
}

TEST_F(QKBatchTest, RefusesWhatItCannotPlace) {
    LogReader log;
    // No sprite has been placed yet, and addChild alone does not start a batch.
    batch->addChild(batch->getSprite("red"));
    EXPECT_FALSE(batch->placeSprite(nullptr, "x", 0));
    Sprite* placed = batch->addSprite("red", 0);
    // A second batch node for the same texture is reported, and the existing one is handed back.
    EXPECT_EQ(batch->createBatchNode(placed->getTexture(), nullptr)->getBatchNode(), placed->getParent());
    EXPECT_EQ(asserts.take(), (Texts{"QKBatch data is empty! Sprite hasn't been added",
                                     "Can't add null sprite to batch!", "batch node already exists"}));

    EXPECT_FALSE(batch->placeSprite(placed, "x", 0));
    EXPECT_NE(log.take().find("Sprite x at batch a is already added on some parent"), std::string::npos);
    EXPECT_FALSE(batch->placeSprite(Sprite::create(), "x", 0));
    EXPECT_NE(log.take().find("Sprite x at batch a has no texture"), std::string::npos);
}

TEST_F(QKBatchTest, WithoutBatchingAndParentSpritesGoToTheBaseNodeIfThereIsOne) {
    QKBatch* loose = QKBatch::create(nullptr, "a", 1);
    loose->switchBatching(false);
    EXPECT_FALSE(loose->addLazySprite("red", 0));
    EXPECT_EQ(loose->addSprite("red", 0)->getParent(), scene);
    // The base node is the static guiNode, which was the scene until here; without it the sprite
    // is still made but hangs nowhere.
    QKBatch::guiNode = nullptr;
    EXPECT_FALSE(loose->addSprite("red", 0)->getParent());
    EXPECT_EQ(asserts.take().size(), 3u);
}

TEST_F(QKBatchTest, ALazySpriteKeepsItsPlaceButNotItsLook) {
    QKLazySprite* lazy = batch->addLazySprite("red", 3);
    lazy->setAnchorPoint({1, 0});
    lazy->setScaleX(2);
    EXPECT_FALSE(spriteIn(parent));
    lazy->setVisible(true);
    // The right edge lies at x 0 because the anchor (1, 0) was kept, while the scale set before
    // the sprite existed is gone: the width is 20, not 40.
    EXPECT_EQ(spriteIn(batch)->getBoundingBox(), Rect(-20, 0, 20, 20));

    lazy->setPosition(50, 5);
    lazy->setZOrder(4);
    lazy->setScaleY(2);
    lazy->setVisible(false);
    EXPECT_TRUE(batch->getChildren().empty());
    lazy->setVisible(true);
    EXPECT_EQ(spriteIn(batch)->getBoundingBox(), Rect(30, 5, 20, 20));
    EXPECT_EQ(spriteIn(batch)->getLocalZOrder(), 4);

    // From here on hiding keeps the sprite instead of destroying it, so the scale of 2 lasts and
    // the box is 40 high.
    batch->setAllowToDestroyLazySpites(false);
    lazy->setScaleY(2);
    lazy->setVisible(false);
    EXPECT_EQ(drawCalls(), 0u);
    lazy->setVisible(true);
    EXPECT_EQ(spriteIn(batch)->getBoundingBox(), Rect(30, 5, 20, 40));
}

TEST_F(QKBatchTest, ABatchNodeThatWentWithItsLastLazySpriteComesBackOnTop) {
    QKLazySprite* lazy = batch->addLazySprite("red", 0);
    batch->addSprite("blue", 0);
    lazy->setVisible(true);
    drawFrame();
    EXPECT_EQ(rgbAt(5, 5), blue);
    lazy->setVisible(false);
    // Hiding red took its batch node away. Green needs one for the same texture, and the new node
    // comes after that of blue, so green is on top where red was not.
    EXPECT_TRUE(batch->addSprite("green", 0)->getBatchNode());
    drawFrame();
    EXPECT_EQ(rgbAt(5, 5), green);
}

TEST_F(QKBatchTest, ALazySpriteComesBackAfterOthersRemovedIt) {
    QKLazySprite* lazy = batch->addLazySprite("red", 0);
    const std::function<void()> removals[] = {[&] { batch->removeAllChildren(); },
                                              [&] { batch->getChildren().at(0)->removeFromParent(); }};
    float x = 0;
    for (const auto& remove : removals) {
        lazy->setVisible(true);
        remove();
        step();
        lazy->setPosition(x += 30, 0);
        lazy->setVisible(true);
        EXPECT_EQ(drawCalls(), 1u);
        EXPECT_EQ(rgbAt(static_cast<int>(x) + 5, 5), red);
    }
}

TEST_F(QKBatchTest, LazySpritesFollowABatchThatOutlivesItsParent) {
    batch->switchBatching(false);
    QKLazySprite* lazy = batch->addLazySprite("red", 0);
    lazy->setVisible(true);
    const RefPtr<QKBatch> kept(batch);
    parent->removeFromParent();
    step();
    // The batch lives on without a parent, so there is nowhere to put the sprite. Joining the
    // scene does not bring it back either; that takes another setVisible(true), which then uses
    // the new parent.
    lazy->setVisible(true);

    scene->addChild(batch);
    EXPECT_FALSE(spriteIn(scene));
    lazy->setVisible(true);
    EXPECT_EQ(spriteIn(scene)->getParent(), scene);
}

}  // namespace
