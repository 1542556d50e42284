/*
 * Checks sprites from the numbers in their quads to the pixels they leave on the screen, first
 * alone and then inside a SpriteBatchNode. Layout tests read texture coordinates and corner
 * positions directly; picture tests build a scene, draw a frame and compare colours, often with a
 * four-colour texture whose corners reveal a flip or a turn. Two tests compare whole pictures made
 * in two ways: a change made before or after the first frame, and a tree inside or beside a batch.
 */
#include "engine/Sprite.h"

#include "EngineTest.h"
#include "support/Folder.h"
#include "support/Screen.h"

using namespace engine;

namespace {

const Color4 red{255, 0, 0, 255}, green{0, 255, 0, 255}, blue{0, 0, 255, 255}, white{255, 255, 255, 255};
const Color4 black{0, 0, 0, 255};

Vec2 placeOf(const Vertex& corner) { return {corner.x, corner.y}; }
Vec2 uvOf(const Vertex& corner) { return {corner.u, corner.v}; }

// White leaves the sprite's colour as it is when the two are multiplied, so the screen shows the
// colour that was set.
RefPtr<Texture> blank(int width, int height) {
    return makeTexture(width, std::vector<Color4>(static_cast<size_t>(width * height), white));
}

// Four colours, from the top left: red, green, blue, white.
RefPtr<Texture> fourColors() { return makeTexture(2, {red, green, blue, white}); }

// The colours in the corners of a picture whose lower left corner lies at this point, in the same order.
std::vector<Color4> cornersAt(int x, int y, int width, int height) {
    // The screen counts y from the bottom, so the top row is y + height - 1.
    return {colorAt(x, y + height - 1), colorAt(x + width - 1, y + height - 1), colorAt(x, y),
            colorAt(x + width - 1, y)};
}

}  // namespace

TEST(Sprite, RotatedFramesLieOnTheirSide) {
    const auto texture = blank(64, 64);
    // The frame is 12 by 30 upright but lies on its side in the texture, so it takes 30 by 12
    // texels from (8, 16): u runs from 8 / 64 = 0.125 to 38 / 64 = 0.59375, v from 16 / 64 = 0.25
    // to 28 / 64 = 0.4375. The picture's top left corner is found at the largest u and the
    // smallest v.
    SpriteFrame* frame = SpriteFrame::create(texture, {8, 16, 12, 30}, true, {}, {12, 30});
    Sprite* sprite = Sprite::createWithSpriteFrame(frame);
    EXPECT_EQ(sprite->getContentSize(), Size(12, 30));
    // A reference into the sprite, so the check after setTextureRect sees the new coordinates.
    const Quad& quad = sprite->getQuad();
    EXPECT_EQ(uvOf(quad.tl), Vec2(0.59375f, 0.25f));
    EXPECT_EQ(uvOf(quad.tr), Vec2(0.59375f, 0.4375f));
    EXPECT_EQ(uvOf(quad.bl), Vec2(0.125f, 0.25f));
    EXPECT_EQ(uvOf(quad.br), Vec2(0.125f, 0.4375f));
    EXPECT_TRUE(sprite->isTextureRectRotated());

    // Without the rotated flag the rectangle counts as upright again, and its far corner is (20 /
    // 64, 46 / 64).
    sprite->setTextureRect({8, 16, 12, 30});
    EXPECT_EQ(uvOf(quad.br), Vec2(0.3125f, 0.71875f));
    EXPECT_FALSE(sprite->isTextureRectRotated());
}

TEST(Sprite, TrimmedFramesKeepTheirPlace) {
    const auto texture = blank(64, 64);
    // An 8 by 4 picture trimmed from a 20 by 10 original, its centre moved by (3, -1). The left
    // edge is (20 - 8) / 2 + 3 = 9, the lower one (10 - 4) / 2 - 1 = 2. Size and anchor follow the
    // original.
    SpriteFrame* frame = SpriteFrame::create(texture, {0, 0, 8, 4}, false, {3, -1}, {20, 10});
    Sprite* sprite = Sprite::createWithSpriteFrame(frame);
    EXPECT_EQ(sprite->getContentSize(), Size(20, 10));
    EXPECT_EQ(sprite->getAnchorPointInPoints(), Vec2(10, 5));
    EXPECT_EQ(placeOf(sprite->getQuad().bl), Vec2(9, 2));
    EXPECT_EQ(placeOf(sprite->getQuad().tr), Vec2(17, 6));
    // Flipping mirrors the offset too: 6 - 3 = 3 and 3 + 1 = 4. The corner bl stays the lower left
    // one.
    sprite->setFlippedX(true);
    sprite->setFlippedY(true);
    EXPECT_EQ(placeOf(sprite->getQuad().bl), Vec2(3, 4));
    EXPECT_EQ(placeOf(sprite->getQuad().tr), Vec2(11, 8));

    EXPECT_TRUE(sprite->isFrameDisplayed(frame));
    EXPECT_EQ(sprite->getSpriteFrame(), frame);
    SpriteFrame* anchored = SpriteFrame::create(texture, {8, 0, 8, 4}, false, {}, {8, 4});
    // A frame with an anchor of its own passes it to the sprite; going back to a frame without one
    // keeps (1, 0).
    anchored->setAnchorPoint({1, 0});
    sprite->setPosition(5, 6);
    sprite->setSpriteFrame(anchored);
    EXPECT_FALSE(sprite->isFrameDisplayed(frame));
    EXPECT_EQ(sprite->getAnchorPoint(), Vec2(1, 0));
    sprite->setSpriteFrame(frame);
    EXPECT_EQ(sprite->getAnchorPoint(), Vec2(1, 0));
    EXPECT_EQ(sprite->getPosition(), Vec2(5, 6));
    // Null is refused with an assert, and the frame shown before stays.
    sprite->setSpriteFrame(nullptr);
    EXPECT_EQ(takeAsserts().size(), 1u);
    EXPECT_TRUE(sprite->isFrameDisplayed(frame));
}

TEST(Sprite, ShowsPicturesUpright) {
    openScreen();
    Scene* scene = runNewScene();
    const auto texture = fourColors();
    const auto turned = makeTexture(2, {blue, red, white, green});  // a quarter clockwise
    Sprite* sprite = Sprite::createWithTexture(texture);
    // Two texels times 10 around (20, 20) cover the pixels 10 to 29 on both axes, so 9 and 30 stay
    // black.
    sprite->setScale(10);
    sprite->setPosition(20, 20);
    scene->addChild(sprite);
    drawFrame();
    EXPECT_EQ(cornersAt(10, 10, 20, 20), (std::vector<Color4>{red, green, blue, white}));
    EXPECT_EQ(colorAt(9, 10), black);
    EXPECT_EQ(colorAt(30, 29), black);
    sprite->setFlippedX(true);
    drawFrame();
    EXPECT_EQ(cornersAt(10, 10, 20, 20), (std::vector<Color4>{green, red, white, blue}));
    sprite->setFlippedY(true);
    drawFrame();
    EXPECT_EQ(cornersAt(10, 10, 20, 20), (std::vector<Color4>{white, blue, green, red}));

    sprite->setFlippedX(false);
    sprite->setFlippedY(false);
    // The texture holds the picture turned by a quarter and the rotated flag turns it back, so the
    // corners match those of the first texture.
    sprite->setSpriteFrame(SpriteFrame::create(turned, {0, 0, 2, 2}, true, {}, {2, 2}));
    drawFrame();
    EXPECT_EQ(cornersAt(10, 10, 20, 20), (std::vector<Color4>{red, green, blue, white}));
    // The flip has to act along the screen's x, although the picture's width runs along v in this
    // texture.
    sprite->setFlippedX(true);
    drawFrame();
    EXPECT_EQ(cornersAt(10, 10, 20, 20), (std::vector<Color4>{green, red, white, blue}));
    sprite->setFlippedX(false);
    // Positive angles turn clockwise: blue goes from the lower left to the upper left.
    sprite->setRotation(90);
    drawFrame();
    EXPECT_EQ(cornersAt(10, 10, 20, 20), (std::vector<Color4>{blue, red, white, green}));
}

TEST(Sprite, ColorsFollowTheTextureAndTheParents) {
    openScreen();
    Scene* scene = runNewScene();
    // An opaque ground makes visible how much the blending lets through.
    ColorLayer* back = ColorLayer::create(blue, 96, 64);
    scene->addChild(back);
    Node* parent = Node::create();
    parent->setCascadeOpacityEnabled(true);
    parent->setCascadeColorEnabled(true);
    parent->setOpacity(128);
    parent->setColor({255, 255, 0});
    scene->addChild(parent);
    const auto plain = makeTexture(1, {white}), premultiplied = makeTexture(1, {white}, true);
    float x = 5;
    for (const auto& texture : {plain, premultiplied}) {
        Sprite* sprite = Sprite::createWithTexture(texture, {0, 0, 10, 10});
        // The parent's colour is multiplied in: (100, 200, 200) by (255, 255, 0) gives (100, 200,
        // 0), drawn at opacity 128.
        sprite->setColor({100, 200, 200});
        sprite->setPosition(x, 5);
        parent->addChild(sprite);
        // The texture decides on the way of blending; the premultiplied one is the second, at x
        // 25.
        EXPECT_EQ(sprite->isOpacityModifyRGB(), x > 5);
        EXPECT_EQ(sprite->getBlendFunc(), x > 5 ? BlendFunc::premultiplied() : BlendFunc::plain());
        x += 20;
    }
    drawFrame();
    // 100 * 128 / 255 = 50, 200 * 128 / 255 = 100, and 127 of the blue ground remains. Alpha is
    // weighted by itself as well: 64 + 127 = 191.
    EXPECT_EQ(colorAt(5, 5), Color4(50, 100, 127, 191));
    // Here the colour is scaled by the opacity before blending and added unweighted. The colour
    // comes out the same, but alpha is 128 + 127 = 255.
    EXPECT_EQ(colorAt(25, 5), Color4(50, 100, 127, 255));
}

TEST(Sprite, ComesFromFilesWithAPlaceholder) {
    const Folder folder;
    const std::string picture = "P6 1 1 255 \1\1\1";
    // With one argument a missing file quietly gives null. With two it is reported and a
    // placeholder is tried, which is missing too at this point.
    EXPECT_EQ(Sprite::create("a.png"), nullptr);
    EXPECT_EQ(Sprite::create("a.png", ""), nullptr);
    EXPECT_EQ(takeAsserts(), std::vector<std::string>{"Image a.png not found!"});
    EXPECT_EQ(Sprite::create("not_found/no.png", ""), nullptr);
    // The placeholder appears only after failed attempts to load it, so a failure must not be
    // remembered.
    folder.write("not_found/no.png", picture);
    folder.write("pics/a.png", picture);
    // The second argument is put before the picture's name but not before the placeholder's.
    EXPECT_EQ(Sprite::create("b.png", "pics/")->getTexture()->getPath(), folder.path + "not_found/no.png");
    EXPECT_EQ(takeAsserts(), std::vector<std::string>{"Image b.png not found!"});
    Sprite* sprite = Sprite::create("a.png", "pics/");
    ASSERT_TRUE(sprite);
    EXPECT_EQ(sprite->getTexture()->getPath(), folder.path + "pics/a.png");
    // A sprite made from a file has a frame too, as large as the whole picture.
    SpriteFrame* frame = sprite->getSpriteFrame();
    ASSERT_TRUE(frame);
    EXPECT_TRUE(sprite->isFrameDisplayed(frame));
    EXPECT_EQ(frame->getOriginalSize(), Size(1, 1));
    EXPECT_EQ(Sprite::createWithSpriteFrame(nullptr), nullptr);
    EXPECT_EQ(Sprite::createWithTexture(nullptr), nullptr);
}

TEST(Sprite, DrawsPolygons) {
    openScreen();
    Scene* scene = runNewScene();
    const auto texture = blank(1, 1);
    SpriteFrame* frame = SpriteFrame::create(texture, {0, 0, 20, 20}, false, {}, {20, 20});
    PolygonInfo polygon;
    // The slanted edge is x + y = 21. The centres of the pixels (0, 19) and (19, 0) add up to 20
    // and lie inside; with 20 in place of 21 they would fall right on the edge.
    polygon.verts = {{0, 0}, {21, 0}, {0, 21}};
    polygon.indices = {0, 1, 2};
    frame->setPolygon(polygon);
    Sprite* sprite = Sprite::createWithSpriteFrame(frame);
    sprite->setAnchorPoint({});
    sprite->setColor({255, 0, 0});
    scene->addChild(sprite);
    drawFrame();
    EXPECT_EQ(cornersAt(0, 0, 20, 20), (std::vector<Color4>{red, black, red, red}));
    sprite->setFlippedX(true);
    drawFrame();
    EXPECT_EQ(cornersAt(0, 0, 20, 20), (std::vector<Color4>{black, red, red, red}));
    sprite->setSpriteFrame(frame);  // still flipped
    drawFrame();
    EXPECT_EQ(cornersAt(0, 0, 20, 20), (std::vector<Color4>{black, red, red, red}));

    // It shares a call with its neighbours, whatever their shape.
    Sprite* square = Sprite::createWithTexture(texture, {0, 0, 10, 10});
    square->setPosition(10, 10);
    scene->addChild(square);
    // Added last but drawn first because of its z of -1: the pixel (19, 19), which the polygon
    // covers too, stays red. The square has the polygon's z and comes after it, so it wins at (10,
    // 10).
    Sprite* below = Sprite::createWithTexture(texture, {0, 0, 10, 10});
    below->setPosition(20, 20);
    scene->addChild(below, -1);
    drawFrame();
    EXPECT_EQ(Director::getInstance()->getRenderer()->getDrawnBatches(), 1u);
    EXPECT_EQ(cornersAt(0, 0, 20, 20), (std::vector<Color4>{black, red, red, red}));
    EXPECT_EQ(colorAt(10, 10), white);
    EXPECT_EQ(colorAt(22, 22), white);

    // A new rectangle drops the polygon, so the corner that was cut off is filled.
    sprite->setTextureRect({0, 0, 20, 20});
    drawFrame();
    EXPECT_EQ(cornersAt(0, 0, 20, 20), (std::vector<Color4>{red, red, red, red}));
}

// Sprites that only move are drawn from what the frame before made ready; all else must be seen at once.
TEST(Sprite, ShowsEveryChangeInTheNextFrame) {
    openScreen();
    const auto texture = fourColors(), other = makeTexture(2, {white, blue, red, green});
    const auto frame = RefPtr<SpriteFrame>(SpriteFrame::create(other, {0, 0, 2, 1}, false, {}, {2, 2}));
    const AffineTransform additional{1, 0, 0.5f, 1, 3, 0};
    // Paints plain red whatever the texture or colour. In this test the name hides the colour
    // constant.
    GLProgram* red = GLProgram::create(
        "attribute vec4 a_position; uniform mat4 u_matrix; void main() { gl_Position = u_matrix * a_position; }",
        "void main() { gl_FragColor = vec4(1, 0, 0, 1); }");
    // Each entry must alter the picture. Where one setter alone would not show, a second goes with
    // it: modifying the colour by opacity needs an opacity below 255, and a faded parent needs
    // cascading.
    const std::vector<std::pair<std::string, std::function<void(Sprite*)>>> changes = {
        {"position", [](Sprite* s) { s->setPosition(40, 40); }},
        {"position x", [](Sprite* s) { s->setPositionX(40); }},
        {"scale", [](Sprite* s) { s->setScale(5); }},
        {"two scales", [](Sprite* s) { s->setScale(5, 7); }},
        {"scale x", [](Sprite* s) { s->setScaleX(5); }},
        {"scale y", [](Sprite* s) { s->setScaleY(5); }},
        {"rotation", [](Sprite* s) { s->setRotation(30); }},
        {"skew x", [](Sprite* s) { s->setRotationSkewX(30); }},
        {"skew y", [](Sprite* s) { s->setRotationSkewY(30); }},
        {"rotation in space",
         [](Sprite* s) {
             s->setRotationQuat(Quaternion({0, 1, 0}, 1));
         }},
        {"additional transform", [&](Sprite* s) { s->setAdditionalTransform(&additional); }},
        {"anchor",
         [](Sprite* s) {
             s->setAnchorPoint({0, 0});
         }},
        {"anchor in points",
         [](Sprite* s) {
             s->setAnchorPointInPoints({0, 0});
         }},
        {"content size",
         [](Sprite* s) {
             s->setContentSize({4, 4});
         }},
        {"visible", [](Sprite* s) { s->setVisible(false); }},
        {"opacity", [](Sprite* s) { s->setOpacity(100); }},
        {"colour",
         [](Sprite* s) {
             s->setColor({255, 100, 100});
         }},
        {"colour modified by opacity", [](Sprite* s) { s->setOpacity(100), s->setOpacityModifyRGB(true); }},
        {"blend",
         [](Sprite* s) {
             s->setBlendFunc({0, 1});
         }},
        {"flipped", [](Sprite* s) { s->setFlippedX(true); }},
        {"texture", [&](Sprite* s) { s->setTexture(other); }},
        {"rectangle",
         [](Sprite* s) {
             s->setTextureRect({0, 0, 1, 2});
         }},
        {"frame", [&](Sprite* s) { s->setSpriteFrame(frame); }},
        {"program", [&](Sprite* s) { s->setGLProgram(red); }},
        {"global z", [](Sprite* s) { s->setGlobalZOrder(-1); }},
        {"child", [&](Sprite* s) { s->addChild(Sprite::createWithTexture(other)); }},
        {"moved parent", [](Sprite* s) { s->getParent()->setScale(1, 2); }},
        {"hidden parent", [](Sprite* s) { s->getParent()->setVisible(false); }},
        {"faded parent",
         [](Sprite* s) { s->getParent()->setCascadeOpacityEnabled(true), s->getParent()->setOpacity(9); }},
    };
    const auto build = [&] {
        Node* parent = Node::create();
        runNewScene()->addChild(parent);
        // The layer lies behind the whole sprite, which covers 10 to 29 on both axes. Without it,
        // a global z order that moves the sprite to the back would leave the picture as it was.
        parent->addChild(ColorLayer::create({9, 9, 9, 255}, 30, 30));
        Sprite* sprite = Sprite::createWithTexture(texture);
        sprite->setScale(10);
        sprite->setPosition(20, 20);
        parent->addChild(sprite);
        return sprite;
    };
    const auto picture = [] {
        drawFrame();
        return openScreen()->readPixels();
    };
    for (const auto& [name, change] : changes) {
        // The expected picture comes from a scene that had the change before its first frame, when
        // nothing could have been made ready for the sprite.
        change(build());
        const auto expected = picture();
        Sprite* sprite = build();
        // This frame is needed twice: the renderer can prepare the unchanged sprite, and the
        // result is the picture the change has to differ from.
        const auto before = picture();
        change(sprite);
        EXPECT_EQ(picture(), expected) << name;
        // Nothing changes between these two frames, so the second may use what the first made
        // ready and is checked as well.
        EXPECT_EQ(picture(), expected) << name;
        EXPECT_NE(before, expected) << name;
    }
}

TEST(SpriteBatchNode, DrawsAllInOneCallWhereTheyWouldBe) {
    openScreen();
    Scene* scene = runNewScene();
    const auto texture = fourColors();
    // There is room for no quads at first, so the batch has to grow for its first child. While it
    // is empty it makes no draw call.
    SpriteBatchNode* batch = SpriteBatchNode::createWithTexture(texture, 0);
    batch->setPosition(10, 5);
    batch->setScale(2);
    scene->addChild(batch);
    drawFrame();
    EXPECT_EQ(Director::getInstance()->getRenderer()->getDrawnBatches(), 0u);

    // The same tree beside the batch must give the same picture.
    const auto build = [&](Node* parent) {
        // big is added first but has z 1, so back, added last with z 0, is drawn behind it. Within
        // big, below goes before its parent because of z -1, and child after it.
        Sprite* big = Sprite::createWithTexture(texture);
        big->setScale(5);
        big->setPosition(10, 10);
        big->setRotation(90);
        parent->addChild(big, 1);
        Sprite* child = Sprite::createWithTexture(texture, {1, 0, 1, 1});
        child->setPosition(0.5f, 0.5f);
        big->addChild(child);
        Sprite* below = Sprite::createWithTexture(texture, {0, 1, 1, 1});
        below->setScale(4);
        below->setPosition(2, 2);
        big->addChild(below, -1);
        Sprite* hidden = Sprite::createWithTexture(texture);
        hidden->setVisible(false);
        // Large enough to spoil the picture if it were drawn.
        hidden->setScale(20);
        parent->addChild(hidden, 2);
        Sprite* back = Sprite::createWithTexture(texture);
        back->setScale(6);
        back->setPosition(14, 10);
        back->setFlippedX(true);
        parent->addChild(back);
        return big;
    };
    Sprite* first = build(batch);
    drawFrame();
    EXPECT_EQ(Director::getInstance()->getRenderer()->getDrawnBatches(), 1u);
    // These are big, child, below and back; the hidden sprite gets no quad.
    EXPECT_EQ(batch->getTextureAtlas()->getTotalQuads(), 4);
    const std::vector<uint8_t> batched = openScreen()->readPixels();
    EXPECT_EQ(first->getBatchNode(), batch);
    // Sprites deeper in the tree belong to the batch as well.
    EXPECT_EQ(dynamic_cast<Sprite*>(first->getChildren().at(0))->getBatchNode(), batch);

    batch->removeAllChildren();
    Node* node = Node::create();
    // Position and scale repeat those of the batch, which is empty by now.
    node->setPosition(10, 5);
    node->setScale(2);
    scene->addChild(node);
    build(node);
    drawFrame();
    EXPECT_EQ(openScreen()->readPixels(), batched);
    // Two black pictures would be equal too, so this looks at the centre of big: 10 + 2 * 10 = 30
    // and 5 + 2 * 10 = 25.
    EXPECT_NE(colorAt(30, 25), black);
}

TEST(SpriteBatchNode, GrowsAndShowsWhatChanged) {
    openScreen();
    Scene* scene = runNewScene();
    SpriteBatchNode* batch = SpriteBatchNode::createWithTexture(blank(1, 1), 2);
    scene->addChild(batch);
    std::vector<Sprite*> sprites;
    for (int i = 0; i < 90; ++i) {
        Sprite* sprite = Sprite::createWithTexture(batch->getTexture());
        // Sprite i covers just the pixel i of the lowest row.
        sprite->setPosition(static_cast<float>(i) + 0.5f, 0.5f);
        batch->addChild(sprite);
        sprites.push_back(sprite);
        // Draws after the sprites 1, 31 and 61 are added, so the atlas also has to grow between
        // frames. At the first of these its two places are just filled.
        if (i % 30 == 1) drawFrame();
    }
    drawFrame();
    EXPECT_EQ(colorAt(89, 0), white);
    // The number of sprites stays the same from here on, so the changes themselves must bring the
    // quads up to date.
    sprites[89]->setColor({255, 0, 0});
    sprites[0]->setPosition(92.5f, 0.5f);
    drawFrame();
    EXPECT_EQ(colorAt(89, 0), red);
    EXPECT_EQ(colorAt(0, 0), black);
    EXPECT_EQ(colorAt(92, 0), white);
}

TEST(SpriteBatchNode, TakesOnlySprites) {
    EXPECT_EQ(SpriteBatchNode::createWithTexture(nullptr, 5), nullptr);
    EXPECT_EQ(SpriteBatchNode::create("missing.png", 5), nullptr);
    const auto texture = blank(1, 1);
    const RefPtr<Sprite> sprite(Sprite::createWithTexture(texture)), below(Sprite::createWithTexture(texture));
    {
        const RefPtr<SpriteBatchNode> batch(SpriteBatchNode::createWithTexture(texture, 5));
        // Both ways of adding refuse a node that is no sprite, with one assert each, and keep
        // nothing.
        batch->addChild(Node::create());
        batch->addChild(Node::create(), 1);
        EXPECT_EQ(takeAsserts().size(), 2u);
        EXPECT_TRUE(batch->getChildren().empty());
        batch->addChild(sprite);
        // A sprite below another gets the batch from its parent when it is added and loses it when
        // it is removed.
        sprite->addChild(below);
        EXPECT_EQ(below->getBatchNode(), batch);
        below->removeFromParent();
        EXPECT_EQ(below->getBatchNode(), nullptr);
        sprite->addChild(below);
        // Lets go of what the pool still holds, so that the batch ends with this block while the
        // RefPtrs outside keep both sprites alive.
        AutoreleasePool::drain();
    }
    EXPECT_EQ(sprite->getBatchNode(), nullptr);  // it outlives the batch
    // The pointer has to be cleared down the whole tree, not just in the batch's direct children.
    EXPECT_EQ(below->getBatchNode(), nullptr);
}

TEST(TextureAtlas, MayDrawItselfAnotherWay) {
    // Notes each request and then has the base class draw the quads one at a time, which gives the
    // same picture with more calls.
    struct Atlas : TextureAtlas {
        void drawNumberOfQuads(unsigned count, unsigned start) override {
            drawn.push_back({count, start});
            for (unsigned i = 0; i < count; ++i) TextureAtlas::drawNumberOfQuads(1, start + i);
        }
        std::vector<std::pair<unsigned, unsigned>> drawn;
    };
    struct Batch : SpriteBatchNode {
        // Putting the atlas in here, before any child is added, makes the batch draw through the
        // override.
        bool initWithTexture(Texture* texture, int capacity) override {
            textureAtlas = new Atlas;
            return textureAtlas->initWithTexture(texture, capacity);
        }
    };
    openScreen();
    const auto batch = RefPtr<Batch>::adopt(new Batch);
    const auto texture = blank(1, 1);
    // Called directly, since createWithTexture would make a plain SpriteBatchNode.
    ASSERT_TRUE(batch->initWithTexture(texture, 50));
    for (int i = 0; i < 3; ++i) {
        Sprite* sprite = Sprite::createWithTexture(texture);
        sprite->setPosition(static_cast<float>(i) + 0.5f, 0.5f);
        batch->addChild(sprite);
    }
    runNewScene()->addChild(batch);
    drawFrame();
    // A single request for three quads from 0 on shows that the batch goes through the virtual
    // function once. The cast holds because initWithTexture made an Atlas.
    EXPECT_EQ(static_cast<Atlas*>(batch->getTextureAtlas())->drawn,
              (std::vector<std::pair<unsigned, unsigned>>{{3, 0}}));
    for (int x = 0; x < 3; ++x) EXPECT_EQ(colorAt(x, 0), white);
}
