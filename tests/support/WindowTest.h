#pragma once

#include <cmath>
#include <map>

#include "UIExtensions/ScreenLock/LockScreenController.h"
#include "UIExtensions/UiScrollView2/InertialSoftBoundedValue.h"
#include "UIExtensions/Windows/WindowManager/WindowManager.h"
#include "Utils/TimeUtils.h"
#include "support/WidgetTest.h"

// What every screen stands on: the window manager in the centre of a phone's screen of 702 x 1248 points (window scale
// 1), the pictures that windows and buttons take for themselves, a wall clock that goes with the frames, and a player.
// His touches and keys are the engine's own events, at points of the world.
//
//     auto* window = Window::show<ExitWindow>();
//     wait(0.4f);  // until it has opened
//     tap(window->findByName("yes"));
class WindowTest : public WidgetTest {
protected:
    WindowTest() {
        director->getGLView()->setDesignResolutionSize(2 * centre.x, 2 * centre.y, 0);
        manager->setPosition(centre);
        scene->addChild(manager);
        writeInterfaceAtlas();

        TimeUtils::wallClock = [] { return wallTime; };
        InertialSoftBoundedValue::timerMs = [] { return static_cast<int64_t>(wallTime * 1000); };
        director->getScheduler()->scheduleUpdate([](float dt) { wallTime += dt; }, &wallTime, -1, false);
    }
    ~WindowTest() override {
        manager->safeRemoveAllWindowsAfter(nullptr);
        manager->removeOverlays();
        LockScreenController::instance()->reset();
        manager->removeFromParent();
        director->getScheduler()->unscheduleUpdate(&wallTime);
        TimeUtils::wallClock = nullptr;
        InertialSoftBoundedValue::timerMs = TimeUtils::getTimerMS;
    }

    // Anew, with more frames; before the first of them is used.
    void writeInterfaceAtlas(std::vector<MadeUpFrame> frames = {}) {
        frames.insert(frames.end(), {{"white_2x2.png", 2, 2},
                                     {"gray_pixel.png", 2, 2},
                                     {"skull.png", 20, 20},
                                     {"switch_back_on.png", 60, 30},
                                     {"switch_back_off.png", 60, 30},
                                     {"switch_pip.png", 24, 24},
                                     {"checkbox_tick.png", 30, 30},
                                     {"group_box_gray.png", 40, 40}});
        writeAtlas(folder, "gui/MainInterface/MainInterface", frames);
    }

    void wait(float seconds) { step(static_cast<int>(std::ceil(seconds * 60))); }

    // Single events, without a frame. Of the fingers that come down within one frame, only the first counts.
    void press(const engine::Vec2& point, int finger = 0) { sendTouch(engine::EventTouch::began, point, finger); }
    void moveTo(const engine::Vec2& point, int finger = 0) { sendTouch(engine::EventTouch::moved, point, finger); }
    void lift(const engine::Vec2& point, int finger = 0) { sendTouch(engine::EventTouch::ended, point, finger); }
    void sendKey(int key, bool pressed) { director->getGLView()->handleKey(key, pressed); }
    void sendTouch(engine::EventTouch::Code code, const engine::Vec2& point, int finger) {
        engine::RefPtr<engine::Touch>& touch = fingers[finger];
        if (!touch || code == engine::EventTouch::began) touch = engine::Touch::create();
        const engine::Vec2 inView = director->convertToUI(point);
        touch->setTouchInfo(finger, inView.x, inView.y);
        const auto event = engine::RefPtr<engine::EventTouch>::adopt(new engine::EventTouch);
        event->setEventCode(code);
        event->setTouches({touch});
        director->getEventDispatcher()->dispatchEvent(event);
    }

    // Whole gestures, with a frame after each event.
    void tap(const engine::Vec2& point) { drag(point, point, 0); }
    void tap(const engine::Node* node) {
        ASSERT_TRUE(node);
        tap(centreOf(node));
    }
    void drag(const engine::Vec2& from, const engine::Vec2& to, int moves = 10) {
        press(from);
        step();
        for (int move = 1; move <= moves; ++move) {
            moveTo(from.lerp(to, static_cast<float>(move) / static_cast<float>(moves)));
            step();
        }
        lift(to);
        step();
    }
    void pressBack() {
        sendKey(engine::EventDispatcher::keyBack, true);
        sendKey(engine::EventDispatcher::keyBack, false);
        step();
    }

    static engine::Vec2 centreOf(const engine::Node* node) {
        return node->convertToWorldSpace({node->getContentSize().width / 2, node->getContentSize().height / 2});
    }
    template <class T>
    T* topWindow() const {  // null unless it is a T
        return dynamic_cast<T*>(manager->lastStackWindow());
    }

    static constexpr engine::Vec2 centre{351, 624};
    inline static double wallTime = 1.7e9;  // what TimeUtils::getTime answers
    WindowManager* const manager = WindowManager::instance();

private:
    std::map<int, engine::RefPtr<engine::Touch>> fingers;
};
