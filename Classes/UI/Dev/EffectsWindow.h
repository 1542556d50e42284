#pragma once

#include "UI/Dev/TestWindowBase.h"

class SkeletAnimation;

namespace engine {
class ParticleSystem;
}

// A hundred death effects at once, to see what they cost. They stand in the same places every time.
class EffectsWindow : public TestWindowBase {
public:
    explicit EffectsWindow(engine::Vec2 size = {0, 0}) : TestWindowBase(size) {}

    static SkeletAnimation* createEffect();  // playing, without a parent; null when its file is missing
    void restart(engine::ParticleSystem* particles, float dt);

private:
    void addButtons() override;
};
