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

}  // namespace

HeroBar* HeroBar::create() {
    return createAutoreleased<HeroBar>([](HeroBar* bar) { return bar->init(); });
}

bool HeroBar::init() {
    Node::init();
    setAnchorPoint({0.5f, 0.5f});

    if (Sprite* background = SpriteFactory::crSprite(Screens::atlas, "health-bar-bg.png")) {
        setContentSize(background->getContentSize());
        background->setPosition(getAnchorPointInPoints());
        addChild(background, 100);  // a frame: the fills show through it
    }

    greyFill = addFillSprite("grey");
    greenFill = addFill("green");
    redFill = addFill("red");
    yellowFill = addFill("yellow");

    hpLabel = HealthBars::createNumber(FONT_RUBCB_58, "032226");
    if (hpLabel) {
        hpLabel->setPosition(Vec2(48, 28) * deviceScale());
        addChild(hpLabel, 1000);
    }
    return true;
}

Sprite* HeroBar::addFillSprite(const std::string& color) {
    Sprite* sprite = SpriteFactory::crSprite(Screens::atlas, "health-bar-fill-" + color + ".png");
    if (!sprite) return nullptr;
    sprite->setAnchorPoint({0, 0});
    sprite->setPosition(Vec2(90, 10) * deviceScale());
    addChild(sprite);
    return sprite;
}

HeroBar::Fill HeroBar::addFill(const std::string& color) {
    Sprite* sprite = addFillSprite(color);
    Sprite* end = SpriteFactory::crSprite(Screens::atlas, "health-bar-fill-" + color + "_end.png");
    if (!sprite || !end) return {};
    end->setAnchorPoint({1, 0});
    sprite->addChild(end);
    return {sprite, end, {sprite, TextureRectProgressBarHelper::Orientation::Horizontal}};
}

void HeroBar::setHp(int hp, int maxHp) {
    float fraction = HealthBars::fraction(hp, maxHp);
    if (fraction > 0) fraction = std::max(fraction, 0.01f);

    const bool healthy = static_cast<double>(fraction) > 0.6;  // 60 of 100 is: as a float, that is a little more
    const bool critical = fraction <= 0.25f;
    show(greenFill, fraction, healthy);
    show(yellowFill, fraction, !healthy && !critical);
    show(redFill, fraction, critical);
    if (hpLabel) HealthBars::showNumber(hpLabel, std::max(hp, 0), badgeWidth * deviceScale());
}

void HeroBar::show(Fill& fill, float fraction, bool visible) {
    if (!fill.sprite || !greyFill) return;
    fill.cutter.setProgress(fraction);
    fill.sprite->setVisible(visible);
    fill.end->setPositionX(std::ceil(fraction * greyFill->getContentSize().width));
}
