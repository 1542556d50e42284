/*
 * Follows a picture from the bytes of a file to the screen: decoding into RGBA pixels, sharing
 * through the cache, then wrapping and binding in OpenGL. The image and cache tests write small
 * files into a Folder and compare pixels, pointers and reference counts. The last two draw sprites
 * and read pixels back, to catch state that belongs to one texture showing up in another.
 */
#include "engine/Texture.h"

#include "EngineTest.h"
#include "engine/Sprite.h"
#include "support/Folder.h"
#include "support/Screen.h"

using namespace engine;

namespace {

// Three pixels: (200, 100, 0, 128), (255, 255, 255, 0), (10, 20, 30, 255).
const std::string png(
    "\x89\x50\x4e\x47\x0d\x0a\x1a\x0a\x00\x00\x00\x0d\x49\x48\x44\x52\x00\x00\x00\x03\x00\x00\x00\x01\x08\x06\x00\x00"
    "\x00\x1b\xe0\x14\xb4\x00\x00\x00\x15\x49\x44\x41\x54\x78\xda\x63\x38\x91\xc2\xd0\xf0\xff\xff\x7f\x06\x2e\x11\xb9"
    "\xff\x00\x28\xc3\x05\xe5\x90\x88\x75\x01\x00\x00\x00\x00\x49\x45\x4e\x44\xae\x42\x60\x82",
    78);
// Two RGB pixels, which load as RGBA with alpha 255. There is no zero byte in it, so unlike the
// string above it needs no length.
const std::string ppm = "P6 2 1 255 \xff\x01\x02\x03\x04\x05";

}  // namespace

TEST(Image, IsRecognisedByItsContent) {
    const Folder folder;
    using Pixels = std::vector<uint8_t>;
    const Pixels plain{200, 100, 0, 128, 255, 255, 255, 0, 10, 20, 30, 255};
    const auto image = RefPtr<Image>::adopt(new Image);
    ASSERT_TRUE(image->initWithFile(folder.write("white.pvr", png)));
    EXPECT_EQ(image->pixels, plain);
    EXPECT_FALSE(image->premultipliedAlpha);

    // Shared by the whole class, so it is set back to false below for the tests that follow.
    Image::premultiplyPng = true;
    ASSERT_TRUE(image->initWithFile(folder.write("font.png", png)));
    // 200 * 128 / 255 = 100 and 100 * 128 / 255 = 50. The fully transparent white turns to 0 and
    // the opaque pixel stays.
    EXPECT_EQ(image->pixels, (Pixels{100, 50, 0, 128, 0, 0, 0, 0, 10, 20, 30, 255}));
    EXPECT_TRUE(image->premultipliedAlpha);
    ASSERT_TRUE(image->initWithFile(folder.write("photo.png", ppm)));
    EXPECT_EQ(image->pixels, (Pixels{255, 1, 2, 255, 3, 4, 5, 255}));
    // The same object held a premultiplied picture just before, so each load has to set this flag
    // anew.
    EXPECT_FALSE(image->premultipliedAlpha);
    Image::premultiplyPng = false;

    // Nothing, a single byte, and the 78 bytes of the picture cut off at 40 and at 60.
    for (const std::string& broken : {std::string(), std::string("x"), png.substr(0, 40), png.substr(0, 60)}) {
        EXPECT_FALSE(image->initWithFile(folder.write("broken.png", broken))) << broken.size();
    }
}

TEST(TextureCache, HoldsEachFileOnce) {
    const Folder folder;
    TextureCache* cache = Director::getInstance()->getTextureCache();
    const std::string path = folder.write("a.png", png);
    Texture* texture = cache->addImage("a.png");
    ASSERT_TRUE(texture);
    EXPECT_EQ(texture->getContentSize(), Size(3, 1));
    // Without OpenGL the cache still hands out textures, with 0 as their name.
    EXPECT_EQ(texture->getName() != 0, GLState::available());
    EXPECT_EQ(texture->getPath(), path);
    // The short name and the full path lead to one entry.
    EXPECT_EQ(cache->addImage(path), texture);
    EXPECT_EQ(cache->getTextureForKey("a.png"), texture);
    EXPECT_EQ(cache->addImage("missing.png"), nullptr);
    folder.write("broken.png", "no picture");
    EXPECT_EQ(cache->addImage("broken.png"), nullptr);

    RefPtr<Sprite> sprite(Sprite::create("a.png"));
    // Empties the pool, so the RefPtr alone holds the sprite. Clearing it ends the sprite, and
    // only then does the texture count as unused.
    AutoreleasePool::drain();
    cache->removeUnusedTextures();
    EXPECT_EQ(cache->getTextureForKey("a.png"), texture);
    sprite = nullptr;
    cache->removeUnusedTextures();
    EXPECT_EQ(cache->getTextureForKey("a.png"), nullptr);

    RefPtr<Texture> old(cache->addImage("a.png"));
    std::remove(path.c_str());
    EXPECT_EQ(cache->getTextureForKey(path), old);  // the file is gone, the picture not
    cache->removeTextureForKey(path);
    EXPECT_EQ(cache->getTextureForKey(path), nullptr);
    // The cache has given up its share, and old holds the last one.
    EXPECT_EQ(old->getReferenceCount(), 1u);
}

TEST(Texture, RepeatsAtOddSizes) {
    openScreen();
    const auto texture = makeTexture(3, {{255, 0, 0, 255}, {0, 255, 0, 255}, {0, 0, 255, 255}});
    // Nine texels from a picture of 3 by 1, so the coordinates run past 1 on both axes. Plain
    // OpenGL ES 2 does not repeat a side that is no power of two, such as 3.
    Sprite* sprite = Sprite::createWithTexture(texture, {0, 0, 9, 9});
    sprite->setPosition(4.5f, 4.5f);
    runNewScene()->addChild(sprite);
    drawFrame();
    EXPECT_EQ(colorAt(0, 0), Color4(255, 0, 0, 255));
    EXPECT_EQ(colorAt(3, 0), Color4(0, 0, 255, 255));  // clamped at first
    const auto alpha = makeTexture(1, {{}});
    drawFrame();
    GLState::bindTexture(1, alpha->getName());  // as after a sprite with separate alpha: another unit is active
    // Has to reach its own texture whatever is bound at the moment, or the setting would land on
    // alpha.
    texture->setWrap(true, true);
    drawFrame();
    for (int x = 0; x < 9; x += 3) {
        EXPECT_EQ(colorAt(x, 8), Color4(255, 0, 0, 255)) << x;
        EXPECT_EQ(colorAt(x + 1, 8), Color4(0, 255, 0, 255)) << x;
    }
    // One pixel wider than the limit, in a buffer large enough for it, so the width alone is the
    // reason to refuse.
    const std::vector<uint8_t> wide(static_cast<size_t>(GLState::maxTextureSize() + 1) * 4);
    EXPECT_FALSE(texture->initWithPixels(wide.data(), GLState::maxTextureSize() + 1, 1, false));
}

TEST(Texture, ANewOneMayGetAnOldName) {
    openScreen();
    Scene* scene = runNewScene();
    for (const uint8_t red : {100, 200}) {
        const auto texture = makeTexture(1, {{red, 0, 0, 255}});
        Sprite* sprite = Sprite::createWithTexture(texture, {0, 0, 96, 64});
        sprite->setPosition(48, 32);
        scene->addChild(sprite);
        drawFrame();
        EXPECT_EQ(colorAt(5, 5), Color4(red, 0, 0, 255));
        scene->removeAllChildren();
        // The sprite goes here and the texture at the end of the loop body, after which OpenGL may
        // give its name to the next one. What was remembered for that name must not bring back the
        // red of 100 in the second round.
        AutoreleasePool::drain();
    }
}
