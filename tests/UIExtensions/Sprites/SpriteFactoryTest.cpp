/*
 * Checks how SpriteFactory finds the packs of an atlas, reads their frames and polygons, caches
 * them and falls back on a placeholder. The tests write atlas files and pictures to the test
 * folder, ask the factory for frames or sprites, and compare their geometry, their identity or the
 * drawn pixels. As failures are reported through asserts, the tests also take the exact list of
 * reports. The factory is a singleton that remembers what it has read, so files changed during a
 * test take effect only after the cache was cleared or the atlas loaded again.
 */
#include "UIExtensions/SpriteFactory/SpriteFactory.h"

#include "UIExtensions/SpriteSeparateAlpha/SpriteSeparateAlpha.h"
#include "support/Screen.h"
#include "support/WidgetTest.h"

using namespace engine;

namespace {

const Color3 red(255, 0, 0), green(0, 255, 0), blue(0, 0, 255), black(0, 0, 0);
const Size placeholderSize(6, 6);

class SpriteFactoryTest : public WidgetTest {
protected:
    // The atlas "a", of one pack with a white texture of 200 x 100.
    void writePack(const std::map<std::string, Dictionary>& frames, Dictionary metadata = {}) {
        // Entries that the caller passed stay, since insert does not overwrite. A test can thus
        // set another format or an unreadable size.
        metadata.insert({{"format", "3"}, {"realTextureFileName", "a.png"}, {"size", "{200,100}"}});
        folder.write("a.xml", packFile(metadata, frames));
        folder.write("a.png", picture(200, 100));
        // Lets a test write the same atlas several times in a loop and have it read anew.
        factory.clearAllCaches();
    }
    void writeSeparateAlpha(const std::string& path, uint8_t alpha = 128) {
        // A single grey pixel serves as the alpha of the whole sprite, here 128 of 255.
        folder.write("alpha.png", picture(1, 1, {alpha, alpha, alpha}));
        writeAtlas(folder, path, {{"f", 20, 20, blue}},
                   {{"custom_batch_format", "separate_alpha"}, {"alpha_atlas_name", "alpha.png"}});
    }
    Texts packsOf(const std::string& atlas) {
        Texts names;
        for (const auto& pack : factory.getAtlas(atlas).packs) names.push_back(pack.fileName);
        return names;
    }
    Sprite* show(Sprite* sprite, float x, float y) {
        sprite->setAnchorPoint({0, 0});
        sprite->setPosition(x, y);
        scene->addChild(sprite);
        return sprite;
    }
    // The changes win over the entry, because insert skips keys that are already there.
    static Dictionary with(Dictionary changes, const Dictionary& entry) {
        changes.insert(entry.begin(), entry.end());
        return changes;
    }
    // A triangle over half of a 40 x 20 frame at 100, 50 in the texture, with y pointing down.
    static Dictionary triangle(const Dictionary& changes = {}) {
        return with(
            changes,
            with({{"vertices", "0 0 40 0 40 20"}, {"verticesUV", "100 50 140 50 140 70"}, {"triangles", "0 1 2"}},
                 frameEntry(100, 50, 40, 20)));
    }

    SpriteFactory& factory = *SpriteFactory::instance();
    ExpectedAsserts asserts;
};

TEST_F(SpriteFactoryTest, ReadsNumberedPacksUpToTheFirstGapOrElseTheSingleFile) {
    for (const char* path : {"gui/a0", "gui/a1", "gui/a3", "gui/a", "b", "c", "c1"}) writeAtlas(folder, path, {{"f"}});
    folder.write("c0.xml", "<plist><dict/></plist>");

    // Number 2 is the gap, so "a3" is not read, and the plain "a" counts only when there are no
    // numbered packs.
    EXPECT_EQ(packsOf("gui/a"), (Texts{"gui/a0.xml", "gui/a1.xml"}));
    EXPECT_EQ(factory.getAtlas("gui/a").packs[1].index, 1);
    // Both packs have an "f"; the earlier one wins.
    EXPECT_EQ(factory.getSpriteFrameData("gui/a", "f").pack->textureFileName, "gui/a0.png");
    EXPECT_EQ(packsOf("b"), Texts{"b.xml"});
    // "c0" exists but holds nothing usable. That stops the numbered search before "c1" and leaves
    // the single file.
    EXPECT_EQ(packsOf("c"), Texts{"c.xml"});
}

TEST_F(SpriteFactoryTest, DropsPacksThatCannotBeDrawnLikeTheFirstGoodOne) {
    writeAtlas(folder, "gui/a0", {{"f"}}, {{"realTextureFileName", "gone.png"}});
    writeSeparateAlpha("gui/a1");
    writeAtlas(folder, "gui/a2", {{"f"}}, {{"custom_batch_format", "separate_alpha"}, {"alpha_atlas_name", "a2.png"}});
    writeAtlas(folder, "gui/a3", {{"f"}});
    writeSeparateAlpha("gui/a4");

    // "a1" is the first pack that loads and so sets the format. "a0" and "a2" lack a texture, and
    // the plain "a3" does not match, but "a4" after it is still taken.
    EXPECT_EQ(packsOf("gui/a"), (Texts{"gui/a1.xml", "gui/a4.xml"}));
    EXPECT_EQ(asserts.take(),
              (Texts{"fail to load texture gui/gone.png", "fail to load texture a2.png", "different packs format"}));
    // The failures purged the textures that were loaded before them.
    const auto* sprite = dynamic_cast<SpriteSeparateAlpha*>(factory.createSprite("gui/a", "f"));
    ASSERT_TRUE(sprite);
    EXPECT_TRUE(sprite->getTexture() && sprite->getAlphaTexture());
}

TEST_F(SpriteFactoryTest, ReadsFramesOfEveryFormat) {
    const Dictionary strings = {
        {"frame", "{{10,20},{30,40}}"}, {"offset", "{1,-2.5}"}, {"sourceSize", "{50,60}"}, {"rotated", "<true/>"}};
    // The same numbers are written in the four notations. Format 0 may hold a negative original
    // size, which is read as 50; format 1 ignores the rotation that format 2 obeys; format 3 takes
    // the size from spriteSize and not from the 99 x 99 of textureRect. Without an anchor the
    // sprite is centred.
    const struct {
        const char* format;
        Dictionary entry;
        bool rotated;
    } cases[] = {
        {"0",
         {{"x", "10"},
          {"y", "20"},
          {"width", "30"},
          {"height", "40"},
          {"offsetX", "1"},
          {"offsetY", "-2.5"},
          {"originalWidth", "-50"},
          {"originalHeight", "60"}},
         false},
        {"1", strings, false},
        {"2", strings, true},
        {"3",
         {{"textureRect", "{{10,20},{99,99}}"},
          {"spriteSize", "{30,40}"},
          {"spriteOffset", "{1,-2.5}"},
          {"spriteSourceSize", "{50,60}"},
          {"textureRotated", "<true/>"},
          {"anchor", "{0.25,1}"}},
         true},
    };
    for (const auto& [format, entry, rotated] : cases) {
        SCOPED_TRACE(format);
        writePack({{"f", entry}}, {{"format", format}});
        const SpriteFrame* frame = factory.getSpriteFrame("a", "f");
        EXPECT_EQ(frame->getRect(), Rect(10, 20, 30, 40));
        EXPECT_EQ(frame->getOffset(), Vec2(1, -2.5f));
        EXPECT_EQ(frame->getOriginalSize(), Size(50, 60));
        EXPECT_EQ(frame->isRotated(), rotated);
        EXPECT_EQ(factory.createSprite("a", "f")->getAnchorPoint(),
                  entry.count("anchor") ? Vec2(0.25f, 1) : Vec2(0.5f, 0.5f));
    }
}

TEST_F(SpriteFactoryTest, BrokenPacksAndEntriesShowThePlaceholder) {
    const std::string noFrame = "Fail to create SpriteFrame a : f";
    // The values next to the known range of 0 to 3, on both sides.
    for (const char* format : {"4", "-1"}) {
        writePack({{"f", frameEntry(0, 0, 9, 9)}}, {{"format", format}});
        EXPECT_EQ(factory.createSprite("a", "f")->getContentSize(), placeholderSize);
        EXPECT_EQ(asserts.take(), (Texts{"unknown atlas format", noFrame}));
    }
    // Here the pack is sound and only the entry lacks its rectangle, so the report names the
    // frame.
    writePack({{"f", {{"spriteSize", "{9,9}"}}}});
    EXPECT_EQ(factory.createSprite("a", "f")->getContentSize(), placeholderSize);
    EXPECT_EQ(asserts.take(), (Texts{"no textureRect for f in a.xml", noFrame}));
}

TEST_F(SpriteFactoryTest, ReportsWhatIsMissing) {
    const std::string noFrame = "Fail to create SpriteFrame a : f";
    EXPECT_EQ(SpriteFactory::crSprite("a", "f")->getContentSize(), placeholderSize);
    EXPECT_EQ(asserts.take(), (Texts{"no .xml for atlas a not found", noFrame}));
    writeAtlas(folder, "a", {{"f"}});  // too late: the atlas is known to be empty
    EXPECT_EQ(factory.getSpriteFrame("a", "f"), factory.getNoImageSpriteFrame());
    // Only the frame is reported this time; the search for the atlas is not repeated.
    EXPECT_EQ(asserts.take(), Texts{noFrame});

    EXPECT_EQ(SpriteFactory::crSprite("a.pvr")->getContentSize(), Size(32, 30));
    EXPECT_EQ(SpriteFactory::crSprite("b.png")->getContentSize(), placeholderSize);
    EXPECT_EQ(asserts.take(), Texts{"Image b.png not found!"});
}

TEST_F(SpriteFactoryTest, WithoutThePlaceholderThereIsNoSpriteUntilItComes) {
    writeAtlas(folder, "a", {{"f"}});
    std::filesystem::remove(folder.path + SpriteFactory::noImageFile);
    EXPECT_FALSE(factory.createSprite("a", "g"));
    EXPECT_EQ(asserts.take(), (Texts{"Fail to create SpriteFrame a : g", "Error during creation Sprite for a : g"}));

    folder.write(SpriteFactory::noImageFile, picture(2, 2));
    // The missing placeholder is not remembered, so the file is found as soon as it exists.
    EXPECT_TRUE(factory.getNoImageSpriteFrame());
}

TEST_F(SpriteFactoryTest, AMadeFrameComesBeforeOneThatAnEarlierPackCouldMake) {
    writeAtlas(folder, "a0", {{"b.png"}});
    const auto aliases = "<array><string>b.png</string><string>d.png</string></array>";
    folder.write("a1.xml", packFile({{"format", "3"}, {"realTextureFileName", "a0.png"}},
                                    {{"c.png", with({{"aliases", aliases}}, frameEntry(0, 0, 9, 9))}}));

    const auto byAlias = factory.getSpriteFrameData("a", "d.png");  // before its frame was ever asked for
    // Stops here if there is no pack, since the lines below dereference it.
    ASSERT_TRUE(byAlias.pack);
    EXPECT_EQ(factory.getSpriteFrame("a", "c.png"), byAlias.frame);
    // "a0" has a "b.png" of its own, but the frame made for "d.png" is already known under all
    // names of its entry, and made frames are searched first.
    EXPECT_EQ(factory.getSpriteFrame("a", "b.png"), byAlias.frame);
    // Three names, one frame.
    EXPECT_EQ(byAlias.pack->spriteFrames.size(), 1u);

    step(7);
    // By now the unowned frame has been dropped, so the search goes through the packs in order
    // again and finds "b.png" in the first.
    EXPECT_EQ(factory.getSpriteFrameData("a", "b.png").pack->index, 0);
}

TEST_F(SpriteFactoryTest, FramesStayWhileTheAtlasHasAnOwner) {
    writeAtlas(folder, "a", {{"f"}});
    // Only the addresses matter: they stand for the owners.
    const int first = 0, second = 0, stranger = 0;
    // The reference keeps the old frame alive, so a new one cannot get the same address and pass
    // for it. It does not keep the frame in the factory's cache.
    RefPtr<SpriteFrame> frame = factory.getSpriteFrame("a", "f");
    const auto isKept = [&] {
        const RefPtr<SpriteFrame> before = std::exchange(frame, factory.getSpriteFrame("a", "f"));
        return before == frame;
    };
    step(5);
    EXPECT_TRUE(isKept());
    step(2);
    // Asking for the frame after five steps did not prolong its stay.
    EXPECT_FALSE(isKept());

    // An owner that is entered twice counts once: a single release of "first" is enough below.
    for (const int* owner : {&first, &first, &second}) factory.retainAtlas("a", owner);
    step(20);
    factory.releaseAtlas("a", &second);
    factory.releaseAtlas("a", &stranger);
    EXPECT_TRUE(isKept());
    factory.releaseAtlas("a", &first);
    // Without owners the frames go at once, with no step in between.
    EXPECT_FALSE(isKept());
    factory.releaseAtlas("unknown", &first);  // loading it would be reported
}

TEST_F(SpriteFactoryTest, ClearingAndReloadingReadTheFilesAgain) {
    // The width tells which version of the file was read: the old number means that the cache
    // answered.
    const auto widthAfterDownload = [&](int width, const std::function<void()>& clear) {
        writeAtlas(folder, "a", {{"f", width}});
        clear();
        return factory.getSpriteFrame("a", "f")->getRect().size.width;
    };
    // The owner entered here is what the reload two lines below must have forgotten.
    EXPECT_EQ(widthAfterDownload(1, [&] { factory.retainAtlas("a", this); }), 1);
    EXPECT_EQ(widthAfterDownload(2, [&] { factory.clearCacheForAtlas("b"); }), 1);
    EXPECT_EQ(widthAfterDownload(3, [&] { EXPECT_TRUE(factory.loadAtlas("a").owners.empty()); }), 3);
    EXPECT_EQ(asserts.take(), Texts{"atlas a already exists"});
    EXPECT_EQ(widthAfterDownload(4, [&] { factory.clearCacheForAtlas("a"); }), 4);
    // Held so that the new placeholder cannot reuse the address of the old one, which would spoil
    // the comparison.
    const RefPtr<SpriteFrame> placeholder = factory.getNoImageSpriteFrame();
    EXPECT_EQ(widthAfterDownload(5, [&] { factory.clearAllCaches(); }), 5);
    EXPECT_NE(factory.getNoImageSpriteFrame(), placeholder);
}

TEST_F(SpriteFactoryTest, IntegerListsAreCutAtEveryBlank) {
    // A blank ends a number, even an empty one, which counts as 0: the double blank in "1 2  3 "
    // gives the 0 in the middle and the trailing blank the last one. Trailing letters are cut off,
    // text without digits is 0, and too large a number stops at the limit.
    const std::pair<const char*, std::vector<int>> cases[] = {
        {"1 2  3 ", {1, 2, 0, 3, 0}}, {"", {0}}, {"-3 7px x", {-3, 7, 0}}, {"99999999999", {INT32_MAX}}};
    // Shared by the cases on purpose, as the parser must replace the old content and not append to
    // it.
    std::vector<int> numbers;
    for (const auto& [text, expected] : cases) {
        SpriteFactory::parseIntegerList(text, numbers);
        EXPECT_EQ(numbers, expected) << text;
    }
}

TEST_F(SpriteFactoryTest, PolygonsAreTurnedUprightAndMappedToTheTexture) {
    writePack({{"f", triangle()}});
    const PolygonInfo& polygon = factory.getSpriteFrame("a", "f")->getPolygon();
    std::vector<Vec4> corners;
    for (const Vertex& corner : polygon.verts) corners.emplace_back(corner.x, corner.y, corner.u, corner.v);
    // y is turned over within the height of 20, so 0 becomes 20 and 20 becomes 0. The texture
    // position is divided by the 200 x 100 of the texture: 140 / 200 = 0.7 and 70 / 100 = 0.7.
    EXPECT_EQ(corners, (std::vector<Vec4>{{0, 20, 0.5f, 0.5f}, {40, 20, 0.7f, 0.5f}, {40, 0, 0.7f, 0.7f}}));
    EXPECT_EQ(polygon.rect, Rect(0, 0, 40, 20));
}

TEST_F(SpriteFactoryTest, ABrokenPolygonLeavesThePlainFrame) {
    // In order: five texture numbers where three corners need six, an index past the last corner,
    // a negative index, a triangle of two indexes, and a texture size that cannot be read for the
    // division.
    const std::pair<Dictionary, Dictionary> cases[] = {
        {{{"verticesUV", "1 2 3 4 5"}}, {}}, {{{"triangles", "0 1 3"}}, {}}, {{{"triangles", "0 1 -1"}}, {}},
        {{{"triangles", "0 1"}}, {}},        {{}, {{"size", "none"}}},
    };
    for (const auto& [entry, metadata] : cases) {
        writePack({{"f", triangle(entry)}}, metadata);
        const SpriteFrame* frame = factory.getSpriteFrame("a", "f");
        EXPECT_EQ(frame->getRect(), Rect(100, 50, 40, 20));
        EXPECT_TRUE(frame->getPolygon().verts.empty());
        EXPECT_EQ(asserts.take(), Texts{"broken polygon of a sprite frame"});
    }
}

TEST_F(SpriteFactoryTest, AStrayIndexOfOnePolygonDoesNotSpoilTheNext) {
    openScreen();
    // The blank at the end of "0 1 2 " is parsed as a fourth index. If it were drawn, it would
    // shift the triangles of the sprite that follows.
    writePack({{"stray", triangle({{"triangles", "0 1 2 "}})}, {"good", triangle()}});
    show(factory.createSprite("a", "stray"), 0, 0);
    show(factory.createSprite("a", "good"), 50, 0);
    drawFrame();
    for (const int left : {0, 50}) {
        // The slanted edge runs from the top left to the bottom right, at y = 20 - x / 2. At x =
        // 37 that is 1.5, so y = 5 lies inside; at x = 5 it is 17.5, so the same height lies
        // outside.
        EXPECT_EQ(rgbAt(left + 37, 5), Color3(255, 255, 255));
        EXPECT_EQ(rgbAt(left + 5, 5), black);
    }
}

TEST_F(SpriteFactoryTest, SeparateAlphaIsDrawnInItsTurn) {
    openScreen();
    writeSeparateAlpha("a");
    scene->addChild(ColorLayer::create(Color4(red), 40, 40));
    show(factory.createSprite("a", "f"), 10, 10);
    scene->addChild(ColorLayer::create(Color4(green), 14, 14));
    drawFrame();
    // Blue with alpha 128 over red: 255 - 128 = 127 of the red remains.
    EXPECT_EQ(rgbAt(20, 20), Color3(127, 0, 128));
    EXPECT_EQ(rgbAt(35, 35), red);
    EXPECT_EQ(rgbAt(12, 12), green);
    // One for each layer and one for the sprite, which must not be moved before or behind the two.
    EXPECT_EQ(director->getRenderer()->getDrawnBatches(), 3u);
}

TEST_F(SpriteFactoryTest, ASeparateAlphaSpriteHoldsItsAlphaAndNeedsAProgram) {
    writeSeparateAlpha("a");
    SpriteFrame* frame = factory.getSpriteFrame("a", "f");
    EXPECT_FALSE(SpriteSeparateAlpha::create(nullptr, "alpha.png"));
    EXPECT_FALSE(SpriteSeparateAlpha::create(frame, "gone.png")->getAlphaTexture());

    const Texture* alpha = SpriteFactory::getTexture("alpha.png");
    Sprite* sprite = show(SpriteSeparateAlpha::create(frame, "alpha.png"), 0, 0);
    step();
    // A sprite made directly, not through the factory, has no program; it is reported and skipped.
    EXPECT_EQ(asserts.take(), Texts{"No shader program set for this node"});
    EXPECT_EQ(director->getRenderer()->getDrawnBatches(), 0u);
    // One reference is the cache's and one the sprite's. The second has to go with the sprite.
    EXPECT_EQ(alpha->getReferenceCount(), 2u);
    sprite->removeFromParent();
    EXPECT_EQ(alpha->getReferenceCount(), 1u);
}

TEST_F(SpriteFactoryTest, AlphaShiftReadsTheMaskInAnotherTexture) {
    openScreen();
    writeAtlas(folder, "a0", {{"other", 50, 40}, {"image", 20, 20, green}});
    folder.write("a1.xml", packFile({{"format", "3"}, {"realTextureFileName", "masks.png"}},
                                    {{"corner", frameEntry(4, 12, 20, 20)}, {"clear", frameEntry(24, 12, 20, 20)}}));
    // The mask lies at another place in another texture than the image, so using the image's
    // coordinates for it would show the wrong part.
    folder.write("masks.png", picture(48, 32, [](int x, int y) {  // the top-left quarter of "corner"
                     return x >= 4 && x < 14 && y >= 12 && y < 22 ? Color3(255, 255, 255) : black;
                 }));
    show(factory.createSpriteAlphaShift("a", "image", "corner", SpriteFactory::NORMAL), 0, 0);
    show(factory.createSpriteAlphaShift("a", "image", "clear", SpriteFactory::NORMAL), 30, 0);
    show(factory.createSpriteAlphaShift("a", "image", "corner", SpriteFactory::SEPIA), 60, 0);
    drawFrame();
    // The top-left quarter of the mask is white, which on screen, with y pointing up, is x from 0
    // to 9 and y from 10 to 19. The points sit on both sides of that border.
    for (const auto& [x, y] : {std::pair(0, 19), {9, 10}}) EXPECT_EQ(rgbAt(x, y), green);
    for (const auto& [x, y] : {std::pair(10, 10), {9, 9}, {35, 15}, {75, 5}}) EXPECT_EQ(rgbAt(x, y), black);
    const Color3 sepia = rgbAt(65, 15);
    // The picture is pure green, so red and blue can only come from the sepia program.
    EXPECT_TRUE(sepia.r > sepia.g && sepia.g > sepia.b && sepia.b > 0);
}

TEST_F(SpriteFactoryTest, AlphaShiftFallsBackOnPlainSprites) {
    writeAtlas(folder, "a", {{"f", 40, 40}, {"taller", 40, 41}});
    writeSeparateAlpha("b");
    // A missing mask still gives the whole image, while a missing image or a size that differs by
    // one pixel gives the placeholder. The separate alpha atlas is refused before the mask is
    // looked up, hence one report although "gone" does not exist there either.
    const struct {
        const char *atlas, *image, *mask, *report;
        Size size;
    } cases[] = {
        {"a", "gone", "f", "Fail to create SpriteFrame a : gone", placeholderSize},
        {"a", "f", "gone", "Fail to create SpriteFrame a : gone", {40, 40}},
        {"a", "f", "taller", "image and alpha image should have same fragment size", placeholderSize},
        {"b", "f", "gone", "no way to create SpriteAlphaShift from SeparatedAlpha atlas", placeholderSize},
    };
    for (const auto& [atlas, image, mask, report, size] : cases) {
        const Sprite* sprite = factory.createSpriteAlphaShift(atlas, image, mask, SpriteFactory::NORMAL);
        EXPECT_EQ(asserts.take(), Texts{report});
        EXPECT_EQ(sprite->getContentSize(), size);
        // The fallback must not carry the mask program, as it has no mask to go with it.
        EXPECT_FALSE(sprite->getGLProgram());
    }
}

}  // namespace
