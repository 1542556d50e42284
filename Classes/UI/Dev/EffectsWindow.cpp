/*
 * Scatters looping effects over the area from a generator with a fixed seed, which gives an area
 * of the same size the same places.
 */
#include "UI/Dev/EffectsWindow.h"

#include "Common/Numbers.h"
#include "QK/QKRandom.h"
#include "UIExtensions/SkeletAnimation/SkeletAnimation.h"
#include "engine/ParticleSystem.h"

SkeletAnimation* EffectsWindow::createEffect() {
    SkeletAnimation* effect = SkeletAnimation::create("effects/efx_death_", true, nullptr);
    if (effect) effect->playAnimation("img", /*once=*/false, {});
    return effect;
}

void EffectsWindow::restart(engine::ParticleSystem* particles, float) { particles->restart(); }

void EffectsWindow::addButtons() {
    const int halfWidth = toInt(areaSize.x / 2);
    const int halfHeight = toInt(areaSize.y / 2);
    QKRandom random;
    random.setSeed(100);
    for (int i = 0; i < 100; ++i) {
        SkeletAnimation* effect = createEffect();
        // Both numbers are drawn before the null check, so an effect that failed to load doesn't
        // shift the places of those after it.
        const int x = random.randomInt(-halfWidth, halfWidth);
        const int y = random.randomInt(-halfHeight, halfHeight);
        if (!effect) continue;
        effect->setPosition(engine::Vec2(x, y));
        addChild(effect);
    }
}
