// A game for the tests of the desktop program. It writes down what the program does with it; a red square follows the
// finger, a text field takes the keyboard, and Back closes it.

#include <jni.h>

#include <cmath>
#include <iostream>

#include "engine/Director.h"
#include "engine/Files.h"
#include "engine/TextField.h"
#include "java/JniHelper.h"

using namespace engine;

namespace {

// Flushes after each line, so a test that waits at the other end of the pipe sees it at once.
void say(const std::string& text) { std::cout << text << std::endl; }

void listen(ColorLayer* square) {
    TouchListener* touches = TouchListener::create();
    // Makes the callback for one kind of touch. The word is captured by value, because the
    // callback is used long after this call has returned.
    const auto hear = [=](const std::string& what) {
        return [=](Touch* touch, Event*) {
            square->setPosition(touch->getLocation());
            say(what + " " + std::to_string(std::lround(touch->getLocation().x)) + " " +
                std::to_string(std::lround(touch->getLocation().y)));
        };
    };
    // Only a listener that returns true here gets the rest of the touch, so the shared callback is
    // wrapped.
    touches->onTouchBegan = [=](Touch* touch, Event* event) {
        hear("began")(touch, event);
        return true;
    };
    touches->onTouchMoved = hear("moved");
    touches->onTouchEnded = hear("ended");
    touches->onTouchCancelled = hear("cancelled");
    KeyListener* keys = KeyListener::create();
    keys->onKeyReleased = [](int key, Event*) {
        say("key " + std::to_string(key));
        java::JniMethodInfo method;
        // On success the method info holds a local reference to the class, which is deleted after
        // the call. If the method is not found, there is nothing to delete.
        if (!java::JniHelper::getStaticMethodInfo(method, "com/kq/gravetide/Gravetide", "closeApplication", "()V")) {
            return;
        }
        method.env->CallStaticVoidMethod(method.classID, method.methodID);
        method.env->DeleteLocalRef(method.classID);
    };
    // Both listeners belong to the square, which is also what their callbacks move, so they are
    // tied to its place in the scene.
    square->getEventDispatcher()->addSceneListener(touches, square);
    square->getEventDispatcher()->addSceneListener(keys, square);
}

void addTextField(Node* parent) {
    TextField* field = TextField::create();
    parent->addChild(field);
    // A tap must neither open nor close the field. It has the keyboard from the start and loses it
    // through Enter.
    field->setTouchEnabled(false);
    field->attach();
    // Set after attach(), so attaching is not reported. A detached field writes its final text as
    // "entered", and every other change is written as "text".
    field->setListener([=](TextField::Change change) {
        say((change == TextField::Change::detached ? "entered " : "text ") + field->getString());
    });
}

class Game : public Application {
    void initContextAttributes() override { say("attributes"); }
    bool applicationDidFinishLaunching() override {
        Director* director = Director::getInstance();
        const Size size = director->getGLView()->getFrameSize();
        say("launched " + std::to_string(std::lround(size.width)) + " " + std::to_string(std::lround(size.height)) +
            " " + FileUtils::getInstance()->getStringFromFile("assets/greeting.txt"));
        // Asking for a view again must give the one the program has already set. Otherwise the
        // extra line upsets the output that the tests compare.
        if (GLView::create("Title") != director->getGLView()) say("a second view");
        director->getGLView()->setDesignResolutionSize(size.width, size.height, 2);
        director->runWithScene(Scene::create());
        ColorLayer* square = ColorLayer::create({255, 0, 0, 255}, 10, 10);
        director->getRunningScene()->addChild(square);
        listen(square);
        addTextField(square);
        // Repeats once a second of game time without end. Its lines show how much time the game
        // was given and that none passed in the background.
        director->getScheduler()->schedule([](float) { say("second"); }, this, "second", 1, Scheduler::forever, 0,
                                           false);
        return true;
    }
    void startGame() override { say("start"); }
    void stopGame() override { say("stop"); }
    // Stops the frames as well, so the schedule above rests until the foreground returns.
    void applicationDidEnterBackground() override {
        say("background");
        Director::getInstance()->stopAnimation();
    }
    void applicationWillEnterForeground() override {
        say("foreground");
        Director::getInstance()->startAnimation();
    }
};

}  // namespace

extern "C" {
// The pointer is not kept. The functions below reach the object through
// Application::getInstance(), so it must be created before them.
JNIEXPORT void applicationEntry() { new Game; }
// The program finds these functions by their exported names, so the names must stay exactly as
// they are.
JNIEXPORT void Java_org_vexel_lib_VexelRenderer_nativeSurfaceCreated(JNIEnv*, jclass) { say("surface"); }
JNIEXPORT void Java_org_vexel_lib_VexelRenderer_nativeStartGame(JNIEnv*, jclass) {
    Application::getInstance()->startGame();
}
JNIEXPORT void Java_org_vexel_lib_VexelRenderer_nativeStopGame(JNIEnv*, jclass) {
    Application::getInstance()->stopGame();
}
}
