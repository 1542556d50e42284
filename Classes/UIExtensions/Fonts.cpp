/*
 * Sets up the font configurations that labels are made with: each starts at its full size when the
 * program loads, and scaleFonts later overwrites the sizes in place. It works from the literals,
 * not from the current values.
 */
#include "UIExtensions/Fonts.h"

#include "QK/Screen/QKDefine.h"

namespace {

engine::TTFConfig gameFont(int size) {
    engine::TTFConfig config;
    config.fontFile = "fonts/rub_cb.ttf";
    config.fontSize = size;
    return config;
}

int sizeOnThisDevice(int size) {
    // The product is cut, not rounded: 58 becomes 37 on a medium device, from 37.7.
    const double factor = QKDefine::isBigDevice() ? 1 : QKDefine::isMediumDevice() ? 0.65 : 0.5;
    return static_cast<int>(size * factor);
}

}  // namespace

engine::TTFConfig FONT_RUBCB_42 = gameFont(42);
engine::TTFConfig FONT_RUBCB_52 = gameFont(52);
engine::TTFConfig FONT_RUBCB_58 = gameFont(58);
engine::TTFConfig FONT_RUBCB_68 = gameFont(68);
engine::TTFConfig FONT_RUBCB_82 = gameFont(82);
engine::TTFConfig FONT_RUBCB_100 = gameFont(100);

void scaleFonts() {
    FONT_RUBCB_42.fontSize = sizeOnThisDevice(42);
    FONT_RUBCB_52.fontSize = sizeOnThisDevice(52);
    FONT_RUBCB_58.fontSize = sizeOnThisDevice(58);
    FONT_RUBCB_68.fontSize = sizeOnThisDevice(68);
    FONT_RUBCB_82.fontSize = sizeOnThisDevice(82);
    FONT_RUBCB_100.fontSize = sizeOnThisDevice(100);
}
