#pragma once

#include "engine/Label.h"

// The game's TrueType font in the sizes that screens use, each named after its size on a big device.
extern engine::TTFConfig FONT_RUBCB_42;
extern engine::TTFConfig FONT_RUBCB_52;
extern engine::TTFConfig FONT_RUBCB_58;
extern engine::TTFConfig FONT_RUBCB_68;
extern engine::TTFConfig FONT_RUBCB_82;
extern engine::TTFConfig FONT_RUBCB_100;

// Fits the sizes to the class of this device; at launch, before any label is made. A second call changes nothing.
void scaleFonts();
