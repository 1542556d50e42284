#pragma once

#include "UI/CommonHelpers/TextureRectProgressBarHelper/TextureRectProgressBarHelper.h"
#include "engine/Label.h"

// The health of the local player's hero: a framed bar that turns from green over yellow to red, and the number.
class HeroBar final : public engine::Node {
public:
    static HeroBar* create();
    bool init() override;

    void setHp(int hp, int maxHp);  // any numbers; the least health still shows a sliver

private:
    engine::Sprite* addFill(const char* frameName);

    // All nodes belong to our tree. One that the package lacks stays null.
    engine::Sprite* greyFill = nullptr;  // the empty track
    engine::Sprite* greenFill = nullptr;
    engine::Sprite* redFill = nullptr;
    engine::Sprite* yellowFill = nullptr;
    TextureRectProgressBarHelper greenBar, redBar, yellowBar;  // they cut the fills
    // A child of each fill rounds its cut off.
    engine::Sprite* greenEnd = nullptr;
    engine::Sprite* redEnd = nullptr;
    engine::Sprite* yellowEnd = nullptr;
    engine::Label* hpLabel = nullptr;
};
