/*
 * Checks which of two stacked windows scrolls its list. Both hold the same long list, and the
 * tests drag at the screen centre, where the two overlap.
 */
#include "UIExtensions/UiScrollView2/UiScrollView2.h"
#include "UIExtensions/Windows/Window/Window.h"
#include "support/WindowTest.h"

using namespace engine;

namespace {

class ListWindow : public Window {
public:
    bool init() override {
        if (!Window::init()) return false;
        list = UiScrollView2::create({300, 400}, ScrollingDirection::VERTICAL);
        list->setContentSize({300, 5000});
        addChild(list);
        // Connects the list's buttons to the window's button state. This needs the list to exist,
        // so it comes after create.
        addButtonStateObserver(list->buttons);
        return true;
    }

    UiScrollView2* list = nullptr;
};

using ScrollViewInWindow = WindowTest;

TEST_F(ScrollViewInWindow, ACoveredListStaysStillAndAWindowMayCloseUnderTheFinger) {
    const ListWindow* covered = Window::show<ListWindow>();
    wait(1);
    ListWindow* top = Window::show<ListWindow>();
    wait(1);
    drag(centre, centre + Vec2(0, 100));
    // The finger alone brings the offset from -5000 to -4900, so anything above that is coasting.
    EXPECT_GT(top->list->getContentOffset().y, -4900);  // it coasts
    EXPECT_EQ(covered->list->getContentOffset().y, -5000);

    press(centre);
    // Closes the window during a touch. The finger's remaining moves must not reach the list
    // below, which has to respond again to a new press.
    top->clcClose(nullptr);
    for (float y = 0; y < 60; ++y) {
        step();
        moveTo(centre + Vec2(0, y));
    }
    lift(centre);
    step();
    ASSERT_EQ(topWindow<ListWindow>(), covered);
    EXPECT_EQ(covered->list->getContentOffset().y, -5000);
    drag(centre, centre + Vec2(0, 100));
    EXPECT_GT(covered->list->getContentOffset().y, -4900);
}

}  // namespace
