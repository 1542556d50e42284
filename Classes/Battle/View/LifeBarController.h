#pragma once

#include "engine/Sprite.h"

// Shows one quantity of an actor with up to four sprites: the bar, a trail of what was just lost, an overlay for what a
// shield absorbs, and rage. It cuts their pictures and never scales them. The widget that made the sprites keeps it by
// value; they have their anchors on their left edges, and any of them may be null.
class LifeBarController {
public:
    // What they show now is "full". They must outlive us.
    void init(engine::Sprite* damage, engine::Sprite* absorb, engine::Sprite* health, engine::Sprite* rage);

    void setHp(int newHp, int newMaxHp, bool instant);  // instant: without a trail
    void setDamage(int value, int maximum);             // no trail, at that health
    void expandDamageTo(int value, int maximum);        // from the bar's end as it is, whatever the numbers

    void setAbsorb(int absorb, int maxAbsorb);
    void updateAbsorb(float absorbFraction, float hpFraction);
    void setRage(float fraction);  // may be above 1

    // Another picture at the same length.
    void updateHpSpriteFrame(engine::SpriteFrame* frame);
    void updateDmgSpriteFrame(engine::SpriteFrame* frame);

    void pause();
    void resume();

private:
    engine::Sprite* damageSprite = nullptr;
    engine::Sprite* absorbSprite = nullptr;
    engine::Sprite* hpSprite = nullptr;
    engine::Sprite* rageSprite = nullptr;
    engine::Rect damageRect, absorbRect, hpRect, rageRect;  // their whole pictures
    float absorbWidth = 0;                                  // points, when it is full
    // As last shown.
    int hp = 0;
    int maxHp = 0;
    float hpRatio = 0;
    float absorbRatio = 0;
};
