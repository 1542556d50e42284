#include "Battle/View/LifeBarController.h"

#include <algorithm>
#include <cmath>

#include "Battle/View/HealthBars.h"
#include "QK/Screen/QKDefine.h"
#include "UI/CommonHelpers/TextureRectWidthTo/TextureRectWidthTo.h"

using namespace engine;

LifeBarController::Bar::Bar(Sprite* sprite) : sprite(sprite), full(sprite ? sprite->getTextureRect() : Rect()) {}

void LifeBarController::Bar::cut(float width, Vec2 skipped) const {
    if (!sprite) return;
    const Rect rect(full.origin + skipped, {width, full.size.height});
    sprite->setTextureRect(rect, sprite->isTextureRectRotated(), rect.size);
}

void LifeBarController::Bar::swapFrame(SpriteFrame* frame) {
    if (!sprite || !frame || sprite->isFrameDisplayed(frame)) return;
    const float shown = sprite->getTextureRect().size.width;
    sprite->setSpriteFrame(frame);
    full = sprite->getTextureRect();
    cut(shown);
}

void LifeBarController::init(Sprite* damage, Sprite* absorb, Sprite* health, Sprite* rage) {
    damageBar = Bar(damage);
    absorbBar = Bar(absorb);
    hpBar = Bar(health);
    rageBar = Bar(rage);
    if (absorb) absorbWidth = absorb->getContentSize().width;
}

void LifeBarController::setHp(int newHp, int newMaxHp, bool instant) {
    if (newHp == hp && newMaxHp == maxHp) return;  // a trail that is under way goes on
    hp = newHp;
    maxHp = newMaxHp;

    const int left = std::max(hp, 0);
    const float fraction = HealthBars::fraction(left, maxHp);
    hpBar.cut(std::ceil(hpBar.full.size.width * fraction));
    if (instant) {
        setDamage(left, maxHp);
    } else {
        expandDamageTo(left, maxHp);
    }
    updateAbsorb(absorbRatio, fraction);
}

void LifeBarController::setDamage(int value, int maximum) {
    // A shrinking that went on would take the empty trail below no width at all.
    if (damageBar.sprite) damageBar.sprite->stopAllActions();
    damageBar.cut(0, {HealthBars::fraction(std::max(value, 0), maximum) * damageBar.full.size.width, 0});
}

void LifeBarController::expandDamageTo(int /*value*/, int /*maximum*/) {
    Sprite* trail = damageBar.sprite;
    if (!trail || !hpBar.sprite) return;
    trail->stopAllActions();

    // Its right end stays, so what is left of an earlier loss joins this one.
    const float edge = std::floor(hpBar.rightEnd());
    const float width = std::max(damageBar.rightEnd() - edge, 0.f);
    damageBar.cut(width, trail->isTextureRectRotated() ? Vec2(0, edge) : Vec2(edge, 0));
    trail->setPositionX(edge);
    trail->runAction(TextureRectWidthTo::create(0.7, 0));
}

void LifeBarController::setAbsorb(int absorb, int maxAbsorb) {
    const int amount = std::max(std::min(absorb, maxAbsorb), 0);
    if (absorbBar.sprite) absorbBar.sprite->setVisible(amount != 0);
    updateAbsorb(HealthBars::fraction(amount, maxAbsorb), hpRatio);
}

void LifeBarController::updateAbsorb(float absorbFraction, float hpFraction) {
    absorbRatio = absorbFraction;
    hpRatio = hpFraction;
    if (!absorbBar.sprite) return;
    absorbBar.cut(absorbBar.full.size.width * absorbRatio);

    // Right after the health where there is room, otherwise against the bar's end and over the health.
    const bool fits = 1 - hpRatio > absorbRatio;
    const float start = fits ? std::floor(absorbWidth * hpRatio) : (1 - absorbRatio) * absorbWidth;
    absorbBar.sprite->setPositionX(start + QKDefine::forDevice(1.2592308f, 1.49f, 2.0284615f));
}

void LifeBarController::setRage(float fraction) { rageBar.cut(fraction > 0 ? rageBar.full.size.width * fraction : 0); }

void LifeBarController::pause() {
    for (const Bar* bar : {&damageBar, &absorbBar, &hpBar, &rageBar}) {
        if (bar->sprite) bar->sprite->pause();
    }
}

void LifeBarController::resume() {
    for (const Bar* bar : {&damageBar, &absorbBar, &hpBar, &rageBar}) {
        if (bar->sprite) bar->sprite->resume();
    }
}
