/*
 * Gives tests one offscreen view for the whole process, draws the running scene to it on demand
 * and reads single pixels back. openScreen must come first, because colorAt uses the shared view
 * unchecked.
 */
#include "support/Screen.h"

#include <cstdlib>

using namespace engine;

namespace {
host::SdlView* screen = nullptr;  // of the whole process, like the textures in it
}  // namespace

host::SdlView* openScreen() {
    if (!screen) {
        setenv("SDL_VIDEODRIVER", "offscreen", 1);
        screen = host::SdlView::create("test", 96, 64);
        if (!screen) std::abort();
        screen->retain();
    }
    // Set on each call, also when the view exists already, as the director may have been given
    // another since.
    Director::getInstance()->setGLView(screen);
    return screen;
}

void drawFrame() {
    Director* director = Director::getInstance();
    director->getRenderer()->clear();
    director->getRunningScene()->render(director->getRenderer());
}

Color4 colorAt(int x, int y) {
    const std::vector<uint8_t> pixels = screen->readPixels();
    // Rows are stored from the top down with four bytes a pixel: point (2, 1) is in row 62, pixel
    // 5954, byte 23816.
    const uint8_t* pixel = &pixels[static_cast<size_t>((63 - y) * 96 + x) * 4];
    return {pixel[0], pixel[1], pixel[2], pixel[3]};
}

RefPtr<Texture> makeTexture(int width, const std::vector<Color4>& pixels, bool premultiplied) {
    std::vector<uint8_t> bytes;
    for (const Color4& pixel : pixels) bytes.insert(bytes.end(), {pixel.r, pixel.g, pixel.b, pixel.a});
    auto texture = RefPtr<Texture>::adopt(new Texture);
    texture->initWithPixels(bytes.data(), width, static_cast<int>(pixels.size()) / width, premultiplied);
    texture->setFilter(false);
    return texture;
}
