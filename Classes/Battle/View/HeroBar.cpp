/*
 * Builds the hero's health bar from layered sprites and shows one of three coloured fills at a
 * time. init puts the fills under the frame and the number on top, gives each fill an end piece as
 * its child and a helper that cuts it. setHp then turns the health into one fraction, which
 * decides the colour, the cut and the place of the end piece.
 */
#include "Battle/View/HeroBar.h"

#include <algorithm>
#include <cmath>

#include "Battle/View/BattleViewMath.h"
#include "Battle/View/HealthBars.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Fonts.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"

using namespace engine;
using BattleViewMath::deviceScale;

namespace {

constexpr float badgeWidth = 80;  // the room for the number, left of the fills

Sprite* addEnd(Sprite* fill, const char* frameName) {
    Sprite* end = fill ? SpriteFactory::crSprite(Screens::atlas, frameName) : nullptr;
    if (!end) return nullptr;
    // Anchored at its right edge, so that setHp can place it by the point where the fill is cut.
    end->setAnchorPoint({1, 0});
    fill->addChild(end);
    return end;
}

TextureRectProgressBarHelper cutterOf(Sprite* fill) {
    if (!fill) return {};
    return {fill, TextureRectProgressBarHelper::Orientation::Horizontal};
}

}  // namespace

HeroBar* HeroBar::create() {
    return createAutoreleased<HeroBar>([](HeroBar* bar) { return bar->init(); });
}

bool HeroBar::init() {
    Node::init();
    setAnchorPoint({0.5f, 0.5f});

    // Our size comes from the frame, and the anchor point in points from that size, so the size is
    // set first.
    if (Sprite* background = SpriteFactory::crSprite(Screens::atlas, "health-bar-bg.png")) {
        setContentSize(background->getContentSize());
        background->setPosition(getAnchorPointInPoints());
        addChild(background, 100);  // a frame: the fills show through it
    }

    greyFill = addFill("health-bar-fill-grey.png");
    greenFill = addFill("health-bar-fill-green.png");
    redFill = addFill("health-bar-fill-red.png");
    yellowFill = addFill("health-bar-fill-yellow.png");
    // The end pieces and the helpers need their fills, so these are made before them.
    greenEnd = addEnd(greenFill, "health-bar-fill-green_end.png");
    redEnd = addEnd(redFill, "health-bar-fill-red_end.png");
    yellowEnd = addEnd(yellowFill, "health-bar-fill-yellow_end.png");
    greenBar = cutterOf(greenFill);
    redBar = cutterOf(redFill);
    yellowBar = cutterOf(yellowFill);

    hpLabel = HealthBars::createNumber(FONT_RUBCB_58, "032226");
    if (hpLabel) {
        hpLabel->setPosition(Vec2(48, 28) * deviceScale());
        addChild(hpLabel, 1000);
    }
    return true;
}

Sprite* HeroBar::addFill(const char* frameName) {
    Sprite* sprite = SpriteFactory::crSprite(Screens::atlas, frameName);
    if (!sprite) return nullptr;
    sprite->setAnchorPoint({0, 0});
    sprite->setPosition(Vec2(90, 10) * deviceScale());
    addChild(sprite);
    return sprite;
}

void HeroBar::setHp(int hp, int maxHp) {
    float fraction = HealthBars::fraction(hp, maxHp);
    // 1 of 1000 is shown as a hundredth, but 0 stays empty.
    if (fraction > 0) fraction = std::max(fraction, 0.01f);

    const bool healthy = static_cast<double>(fraction) > 0.6;  // 60 of 100 is: as a float, that is a little more
    // The limit belongs to red: 25 of 100 is red, 26 to 59 are yellow, and 60 is green.
    const bool critical = fraction <= 0.25f;
    const auto show = [&](Sprite* fill, TextureRectProgressBarHelper& bar, Sprite* end, bool visible) {
        // An end piece exists only on a fill that exists, so this test covers the fill too. The
        // grey track gives the full width.
        if (!end || !greyFill) return;
        bar.setProgress(fraction);
        fill->setVisible(visible);
        // With a track of 200 points, a fraction of 0.3 puts the right edge at 60.
        end->setPositionX(std::ceil(fraction * greyFill->getContentSize().width));
    };
    show(greenFill, greenBar, greenEnd, healthy);
    show(yellowFill, yellowBar, yellowEnd, !healthy && !critical);
    show(redFill, redBar, redEnd, critical);
    if (hpLabel) HealthBars::showNumber(hpLabel, std::max(hp, 0), badgeWidth * deviceScale());
}
