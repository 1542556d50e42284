/*
 * Checks what plugIntoEngine connects: touches to the TouchesHandler observers, picture lookup,
 * reports and log lines to the game's own, and the engine's math to the stable functions. Each
 * test plugs in first and then works from the engine's side, through the dispatcher, Sprite or
 * hooks().
 */
#include "QK/Screen/EnginePlug.h"

#include <gtest/gtest.h>

#include "QK/Observer/Observer.h"
#include "QK/Observer/TouchesHandler.h"
#include "QK/StableMath.h"
#include "engine/Director.h"
#include "engine/Sprite.h"
#include "support/Asserts.h"
#include "support/Atlases.h"
#include "support/ConsoleLog.h"

using namespace engine;
using Texts = std::vector<std::string>;

namespace {

TEST(EnginePlug, HandlersHearOfEachTouchBeforeAndAfterItsListeners) {
    struct Handler : TouchesHandler {
        void beginTouchesHandling() override { heard += "("; }
        void allTouchesHandled() override { heard += ")"; }
        std::string heard;
    } handler;
    plugIntoEngine();
    EventDispatcher* dispatcher = Director::getInstance()->getEventDispatcher();
    Observer<TouchesHandler>::add(&handler, dispatcher);
    TouchListener* listener = TouchListener::create();
    listener->onTouchBegan = [&](Touch* touch, Event*) {
        handler.heard += std::to_string(touch->getID());
        return false;
    };
    dispatcher->addFixedListener(listener, -1);

    GLView* view = GLView::create("test");
    const int fingers[] = {1, 2};
    const float places[] = {0, 0};
    view->handleTouches(EventTouch::began, 2, fingers, places, places);
    view->handleKey(EventDispatcher::keyBack, false);
    view->handleTouches(EventTouch::ended, 1, fingers, places, places);
    // Two beginning fingers make two rounds, (1) and (2). The listener refused both touches, so
    // the end of finger 1 reaches the handlers alone and adds (). The back key adds nothing.
    EXPECT_EQ(handler.heard, "(1)(2)()");
    // The listener's lambda refers to the local handler, so it must not stay behind in the shared
    // dispatcher.
    dispatcher->removeListener(listener);
}

TEST(EnginePlug, TheEngineFindsPicturesReportsAndLogsAsTheGameDoes) {
    Folder folder;
    folder.write("gui/a.png", picture(3, 2));
    plugIntoEngine();
    // The name asks for a .pvr, yet the .png in gui/ is found, as the size of 3 by 2 shows.
    EXPECT_EQ(Sprite::create("a.pvr", "gui/")->getContentSize(), Size(3, 2));

    ExpectedAsserts asserts;
    Sprite::create("b.pvr", "gui/");
    EXPECT_EQ(asserts.take(), Texts{"Image b.pvr not found!"});

    ConsoleLog log;
    // The %s must come out unchanged; read as a format, it would want an argument that nobody
    // passed.
    hooks().log("100%s");
    EXPECT_EQ(log.takeLines("100"), Texts{"VEXEL2D: 100%s"});
}

TEST(EnginePlug, TheEngineComputesWithTheGamesMath) {
    plugIntoEngine();
    const Hooks::Math& math = hooks().math;
    EXPECT_EQ(math.sqrt(0.3), stable_sqrt(0.3));
    EXPECT_EQ(math.sin(0.3), stable_sin(0.3));
    EXPECT_EQ(math.cos(0.3), stable_cos(0.3));
    EXPECT_EQ(math.sinf(0.3f), stable_sinf(0.3f));
    EXPECT_EQ(math.cosf(0.3f), stable_cosf(0.3f));
    EXPECT_EQ(math.tan(0.3f), stable_tan(0.3f));
    EXPECT_EQ(math.acos(0.3f), stable_acos(0.3f));
    EXPECT_NEAR(Vec2(0, 2).getAngle(), 1.5708, 1e-3) << "y comes first";
}

}  // namespace
