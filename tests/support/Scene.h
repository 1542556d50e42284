#pragma once

#include "engine/Director.h"

// A new running scene. What ran before is gone.
inline engine::Scene* runNewScene() {
    engine::Scene* scene = engine::Scene::create();
    engine::Director::getInstance()->runWithScene(scene);
    return scene;
}
