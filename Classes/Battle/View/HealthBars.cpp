/*
 * Works out how full a health bar is, and makes and updates the number beside it, which is fitted
 * to its room whenever the text changes.
 */
#include "Battle/View/HealthBars.h"

#include <algorithm>

#include "Utils/Screen/NodeUtils.h"
#include "Utils/StrUtils.h"

using namespace engine;

namespace HealthBars {

float fraction(int value, int maximum) {
    // Nothing can be divided by a maximum of 0, so a positive value counts as full and the rest as
    // empty.
    if (maximum == 0) return value > 0 ? 1 : 0;
    return std::clamp(static_cast<float>(value) / static_cast<float>(maximum), 0.f, 1.f);
}

Label* createNumber(const TTFConfig& font, const std::string& outlineColor) {
    Label* label = Label::create(font, "");
    if (!label) return nullptr;
    label->enableOutline(Color4(StrUtils::colorFromString(outlineColor)), 1);
    label->setTextColor(Color4(StrUtils::colorFromString("EBF3F4")));
    return label;
}

void showNumber(Label* label, int number, float room) {
    label->setString(std::to_string(number));
    GameUtils::shrinkToWidth(label, room);
}

}  // namespace HealthBars
