#include "engine/Render.h"

#include "EngineTest.h"
#include "Screen.h"

using namespace engine;

TEST(Render, DrawsPlainAreas) {
    openScreen();
    Scene* scene = runNewScene();
    ColorLayer* back = ColorLayer::create({255, 0, 0, 255}, 96, 32);
    ColorLayer* front = ColorLayer::create({0, 0, 255, 128}, 10, 10);
    scene->addChild(back);
    front->setPosition(20, 25);
    scene->addChild(front);
    drawFrame();
    EXPECT_EQ(colorAt(0, 0), Color4(255, 0, 0, 255));
    EXPECT_EQ(colorAt(95, 31), Color4(255, 0, 0, 255));
    EXPECT_EQ(colorAt(0, 32), Color4(0, 0, 0, 255));
    EXPECT_EQ(colorAt(19, 30), Color4(255, 0, 0, 255));
    EXPECT_EQ(colorAt(20, 30), Color4(127, 0, 128, 191));
    EXPECT_EQ(colorAt(29, 34), Color4(0, 0, 128, 191));
    EXPECT_EQ(colorAt(30, 34), Color4(0, 0, 0, 255));
    EXPECT_EQ(Director::getInstance()->getRenderer()->getDrawnBatches(), 1u);
}
