/*
 * Plays a finger on scroll views and keeps the clock by hand. The time that inertial values read
 * comes from a counter, which a touch advances by 16 ms before it goes to the GL view, so speeds
 * depend on the touches and not on the machine. The views' buttons get this object as their
 * manager, which is why the views must leave the scene before it dies.
 */
#pragma once

#include "UIExtensions/UiScrollView2/UiScrollView2.h"
#include "support/WidgetTest.h"

// A finger whose steps are 16 ms apart, and scroll views that somebody manages.
class ScrollingTest : public WidgetTest, private ButtonsControllerStateManagerProtocol {
protected:
    ScrollingTest() {
        InertialSoftBoundedValue::timerMs = [] { return nowMs; };
    }
    ~ScrollingTest() override { scene->removeAllChildren(), step(); }  // while their manager lives

    // With its lower-left corner at (100, 100).
    template <class View>
    View* show(View* view) {
        manage(view->buttons);
        view->setPosition(engine::Vec2(100 + view->getViewSize().width / 2, 100 + view->getViewSize().height / 2));
        scene->addChild(view);
        return view;
    }
    void manage(ButtonsController* buttons) { buttons->setManaged(this); }

    void press(engine::Vec2 place, int id = 0) { touch(engine::EventTouch::began, finger = place, id); }
    void moveBy(engine::Vec2 way, int id = 0) { touch(engine::EventTouch::moved, finger += way, id); }
    void release(int id = 0) { touch(engine::EventTouch::ended, finger, id); }
    // The second at rest keeps the drag from passing its speed on to a fling.
    void releaseAtRest() {
        nowMs += 1000;
        release();
    }

    inline static int64_t nowMs = 0;

private:
    void touch(engine::EventTouch::Code code, engine::Vec2 place, int id) {
        nowMs += 16;
        const engine::Vec2 inView = director->convertToUI(place);
        director->getGLView()->handleTouches(code, 1, &id, &inView.x, &inView.y);
    }
    void detouchButtonsController(ButtonsController*) override {}

    engine::Vec2 finger;
};
