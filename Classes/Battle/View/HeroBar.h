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
    // The bar in one of its colours.
    struct Fill {
        engine::Sprite* sprite = nullptr;
        engine::Sprite* end = nullptr;  // its child, which rounds the cut off
        TextureRectProgressBarHelper cutter;
    };

    engine::Sprite* addFillSprite(const std::string& color);
    Fill addFill(const std::string& color);
    void show(Fill& fill, float fraction, bool visible);

    // All nodes belong to our tree. One that the package lacks stays null.
    engine::Sprite* greyFill = nullptr;  // the empty track
    Fill greenFill, redFill, yellowFill;
    engine::Label* hpLabel = nullptr;
};
