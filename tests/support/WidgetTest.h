#pragma once

#include <gtest/gtest.h>

#include "QK/QKCallManager/QKCallManager.h"
#include "QK/Screen/EnginePlug.h"
#include "UIExtensions/QKBatch/QKBatch.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "support/Asserts.h"
#include "support/Atlases.h"
#include "support/Folder.h"
#include "support/Scene.h"

// What every widget stands on: the game plugged into the engine, a running scene of 960 x 640 points that is also the
// base game node, and a folder with the placeholder picture (6 x 6, magenta).
//
//     writeAtlas(folder, "gui/a", {{"button.png", 60, 30}, {"red.png", 8, 8, {255, 0, 0}}});
//     scene->addChild(SpriteFactory::crSprite("gui/a", "button.png"));
//     step();
//
// For pixels, call openScreen() (support/Screen.h, library test_screen) before the first picture is loaded.
class WidgetTest : public testing::Test {
protected:
    using Texts = std::vector<std::string>;

    WidgetTest() {
        plugIntoEngine();
        director->setGLView(engine::GLView::create("test"));
        scene = runNewScene();
        QKBatch::guiNode = []() -> engine::Node* { return engine::Director::getInstance()->getRunningScene(); };
        director->getScheduler()->scheduleUpdate([](float dt) { QKSingleton<QKCallManager>::instance()->tick(dt); },
                                                 this, 0, false);
        folder.write(SpriteFactory::noImageFile, picture(6, 6, {255, 0, 255}));
    }
    ~WidgetTest() override {
        director->getScheduler()->unscheduleUpdate(this);
        director->runWithScene(nullptr);
        engine::AutoreleasePool::drain();
        SpriteFactory::instance()->clearAllCaches();
        director->getTextureCache()->removeAllTextures();
    }

    // Turns of the main loop, with the game's deferred calls. What is only autoreleased dies.
    void step(int frames = 1, float dt = 1.f / 60) {
        while (frames-- > 0) director->mainLoop(dt);
    }

    Folder folder;
    engine::Director* const director = engine::Director::getInstance();
    engine::Scene* scene = nullptr;
};
