#pragma once

#include "engine/Label.h"

// What the health bars of a battle have in common.
namespace HealthBars {

float fraction(int value, int maximum);  // from 0 to 1, whatever the numbers

// The light number beside a bar, still empty. Null without the font.
engine::Label* createNumber(const engine::TTFConfig& font, const std::string& outlineColor);
void showNumber(engine::Label* label, int number, float room);  // a long one shrinks to these points

}  // namespace HealthBars
