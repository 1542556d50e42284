#pragma once

#include "UI/Screens/Screens.h"

// What the icons of awards and the buttons of boosters have in common.
namespace IconParts {

// Writes "x5" into the layout's label "cnt" and fits the width of its plate, "cntBg". Hidden ones stay hidden.
void showCount(const Screens::Layout& layout, int count);

// Gives the icon the size of its background, with the layout's origin in the middle.
void fitToBackground(engine::Node& icon, const Screens::Layout& layout, const engine::Sprite& background);

}  // namespace IconParts
