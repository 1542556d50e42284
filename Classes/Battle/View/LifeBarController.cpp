/*
 * Shows health, a fresh loss, a shield and rage by changing which part of each picture is visible.
 * init remembers the full pictures, from which later cuts are measured, so it has to come first.
 * setHp cuts the bar, then sets or starts the trail, and lays the shield out again, since its
 * place depends on the health. The last two ratios are kept so that a change of either one can use
 * the other.
 */
#include "Battle/View/LifeBarController.h"

#include <algorithm>
#include <cmath>

#include "Battle/View/HealthBars.h"
#include "QK/Screen/QKDefine.h"
#include "UI/CommonHelpers/TextureRectWidthTo/TextureRectWidthTo.h"

using namespace engine;

namespace {

Rect pictureOf(const Sprite* sprite) { return sprite ? sprite->getTextureRect() : Rect(); }
float rightEnd(const Sprite& sprite) { return sprite.getPositionX() + sprite.getContentSize().width; }

// Shows so much of the full picture. Skipped: of that picture, in its texture.
void cut(Sprite* sprite, const Rect& full, float width, Vec2 skipped = {}) {
    if (!sprite) return;
    const Rect rect(full.origin + skipped, {width, full.size.height});
    // The size is passed along as well, so the sprite's content shrinks with the cut. rightEnd
    // relies on that.
    sprite->setTextureRect(rect, sprite->isTextureRectRotated(), rect.size);
}

void swapFrame(Sprite* sprite, Rect& full, SpriteFrame* frame) {
    if (!sprite || !frame || sprite->isFrameDisplayed(frame)) return;
    // Read before the frame changes, as the new frame brings its full width. That becomes the new
    // full picture, and the old length is cut from it.
    const float shown = sprite->getTextureRect().size.width;
    sprite->setSpriteFrame(frame);
    full = sprite->getTextureRect();
    cut(sprite, full, shown);
}

}  // namespace

void LifeBarController::init(Sprite* damage, Sprite* absorb, Sprite* health, Sprite* rage) {
    damageSprite = damage;
    absorbSprite = absorb;
    hpSprite = health;
    rageSprite = rage;
    damageRect = pictureOf(damage);
    absorbRect = pictureOf(absorb);
    hpRect = pictureOf(health);
    rageRect = pictureOf(rage);
    if (absorb) absorbWidth = absorb->getContentSize().width;
}

void LifeBarController::setHp(int newHp, int newMaxHp, bool instant) {
    if (newHp == hp && newMaxHp == maxHp) return;  // a trail that is under way goes on
    hp = newHp;
    maxHp = newMaxHp;

    const int left = std::max(hp, 0);
    const float fraction = HealthBars::fraction(left, maxHp);
    // Rounded up, so the least health keeps a visible piece: 1 of 1000 on a width of 120 gives 1,
    // not 0.12.
    cut(hpSprite, hpRect, std::ceil(hpRect.size.width * fraction));
    if (instant) {
        setDamage(left, maxHp);
    } else {
        // The trail begins where the bar ends, so the bar must have been cut by now.
        expandDamageTo(left, maxHp);
    }
    updateAbsorb(absorbRatio, fraction);
}

void LifeBarController::setDamage(int value, int maximum) {
    // A shrinking that went on would take the empty trail below no width at all.
    if (damageSprite) damageSprite->stopAllActions();
    cut(damageSprite, damageRect, 0, {HealthBars::fraction(std::max(value, 0), maximum) * damageRect.size.width, 0});
}

void LifeBarController::expandDamageTo(int /*value*/, int /*maximum*/) {
    if (!damageSprite || !hpSprite) return;
    damageSprite->stopAllActions();

    // Its right end stays, so what is left of an earlier loss joins this one.
    const float edge = std::floor(rightEnd(*hpSprite));
    // If the trail still reaches from 70 to 85 when the bar falls to 40, the new one is 45 wide
    // and ends at 85 again. After healing, the bar may end beyond the trail, and the width is 0.
    const float width = std::max(rightEnd(*damageSprite) - edge, 0.f);
    // The trail shows the part of its picture that lies at this edge. A rotated frame lies turned
    // in its texture, so there the way along the bar is y.
    cut(damageSprite, damageRect, width, damageSprite->isTextureRectRotated() ? Vec2(0, edge) : Vec2(edge, 0));
    damageSprite->setPositionX(edge);
    damageSprite->runAction(TextureRectWidthTo::create(0.7, 0));
}

void LifeBarController::setAbsorb(int absorb, int maxAbsorb) {
    // More than the maximum counts as the maximum, and a negative amount as none.
    const int amount = std::max(std::min(absorb, maxAbsorb), 0);
    if (absorbSprite) absorbSprite->setVisible(amount != 0);
    updateAbsorb(HealthBars::fraction(amount, maxAbsorb), hpRatio);
}

void LifeBarController::updateAbsorb(float absorbFraction, float hpFraction) {
    absorbRatio = absorbFraction;
    hpRatio = hpFraction;
    if (!absorbSprite) return;
    cut(absorbSprite, absorbRect, absorbRect.size.width * absorbRatio);

    // Right after the health where there is room, otherwise against the bar's end and over the health.
    const bool fits = 1 - hpRatio > absorbRatio;
    // On a bar of 100, health 0.5 and shield 0.3 give a start at 50. With health 0.9 the shield
    // doesn't fit behind it and covers 70 to 100.
    const float start = fits ? std::floor(absorbWidth * hpRatio) : (1 - absorbRatio) * absorbWidth;
    absorbSprite->setPositionX(start + QKDefine::forDevice(1.2592308f, 1.49f, 2.0284615f));
}

void LifeBarController::setRage(float fraction) {
    // A negative fraction or NaN gives no width; one above 1 is not capped.
    cut(rageSprite, rageRect, fraction > 0 ? rageRect.size.width * fraction : 0);
}

void LifeBarController::updateHpSpriteFrame(SpriteFrame* frame) { swapFrame(hpSprite, hpRect, frame); }
void LifeBarController::updateDmgSpriteFrame(SpriteFrame* frame) { swapFrame(damageSprite, damageRect, frame); }

// A trail that is shrinking stops where it is, and resume lets it go on.
void LifeBarController::pause() {
    for (Sprite* sprite : {damageSprite, absorbSprite, hpSprite, rageSprite}) {
        if (sprite) sprite->pause();
    }
}

void LifeBarController::resume() {
    for (Sprite* sprite : {damageSprite, absorbSprite, hpSprite, rageSprite}) {
        if (sprite) sprite->resume();
    }
}
