/*
 * Opens and closes popups above a screen called "hub" and compares their scale, opacity, shade and
 * place on the stack after frames of chosen length. Time moves only through the step and wait
 * calls, so each expectation belongs to a known moment of an animation. The tests read the stack
 * as one string from the bottom up, in which a star marks the window that has the input. The later
 * tests send touches and check which window, if any, answers them.
 */
#include "TestWindows.h"

using namespace engine;

namespace {

class FarmWindowTest : public WindowStoryTest {
protected:
    // Each test starts with the hub at the bottom, which is why the expected stacks begin with it
    // and it has the window number 1.
    FarmWindowTest() { Window::show<Screen>("hub"); }

    Popup* opened(const std::string& name, int traits = 0) {
        Popup* popup = Window::show<Popup>(name, traits);
        // Longer than the opening, which is over after 0.326 seconds, so the popup is returned
        // fully open unless it was asked to skip the animation.
        wait(0.4f);
        return popup;
    }
};

TEST_F(FarmWindowTest, GrowsAndFadesInThenShrinksAndFadesOut) {
    // The reference keeps the popup alive after the manager has dropped it, so its flags can still
    // be read. The count of 1 at the end shows that nobody else holds it.
    const RefPtr<Popup> popup = Window::show<Popup>("p");
    step(1, 0);
    step(1, 0.07f);
    EXPECT_EQ(popup->getScale(), 0);
    EXPECT_EQ(popup->getOpacity(), 0);
    step(1, 0.13f);
    EXPECT_NEAR(popup->getScale(), 0.9741, 1e-4);
    EXPECT_EQ(popup->getOpacity(), 221);
    // The steps add up to 0.07, 0.20, 0.32 and 0.326 seconds, so the opening must end between the
    // last two.
    step(1, 0.12f);
    EXPECT_TRUE(popup->getIsOpening() && !popup->getIsOpened());
    step(1, 0.006f);
    EXPECT_TRUE(!popup->getIsOpening() && popup->getIsOpened());
    EXPECT_EQ(popup->getScale(), 1);

    popup->clcClose(nullptr);
    EXPECT_FALSE(popup->isOpen());
    step(1, 0);
    step(1, 0.075f);
    EXPECT_NEAR(popup->getScale(), 0.8259, 1e-4);
    EXPECT_NEAR(popup->getOpacity(), 33, 1);
    // Closing is timed in the same way: at 0.149 seconds the popup is still on the stack, though
    // without the star, and at 0.151 it is gone.
    step(1, 0.074f);
    EXPECT_EQ(stack(), "hub p");
    step(1, 0.002f);
    EXPECT_EQ(stack(), "hub*");
    EXPECT_TRUE(popup->getIsClosed() && !popup->getIsClosing());
    EXPECT_EQ(popup->getReferenceCount(), 1u);
}

TEST_F(FarmWindowTest, AllItShowsFadesWithItAndEndsUpAsItWasMade) {
    Popup* popup = Window::show<Popup>("p");
    Node *root = Node::create(), *glass = Node::create(), *caption = Node::create();  // as a layout's: no cascade
    popup->addChild(root);
    root->addChild(glass);
    glass->addChild(caption);
    glass->setOpacity(100);
    const auto shown = [&] {
        return std::pair<int, int>(glass->getDisplayedOpacity(), caption->getDisplayedOpacity());
    };

    step(1, 0);
    step(1, 0.2f);
    // The popup is at 221 here, so the glass shows 100 * 221 / 255 = 86 after rounding down. The
    // caption below it shows 221 and not 86, because the glass does not pass its own opacity on.
    EXPECT_EQ(shown(), std::pair(86, 221));
    wait(0.2f);
    EXPECT_EQ(shown(), std::pair(100, 255));
    popup->clcClose(nullptr);
    step(1, 0);
    step(1, 0.075f);
    EXPECT_NEAR(caption->getDisplayedOpacity(), 33, 1);
}

TEST_F(FarmWindowTest, WithoutAnimationItOpensAndClosesAtOnce) {
    Popup* popup = Window::show<Popup>("p", NoAnimation);
    EXPECT_TRUE(popup->getIsOpened());
    EXPECT_EQ(popup->shade()->getOpacity(), 178);
    popup->closeFunctor();
    EXPECT_EQ(stack(), "hub*");
}

TEST_F(FarmWindowTest, OnlyTheTopShadeShowsAndOnlyTheFirstFadesIn) {
    Popup* first = Window::show<Popup>("first");
    Node* shade = first->shade();
    EXPECT_EQ(shade->getOpacity(), 0);
    wait(0.3f);
    EXPECT_EQ(shade->getOpacity(), 178);
    EXPECT_EQ(shade->getColor(), Color3(0, 0, 0));
    EXPECT_EQ(shade->getBoundingBox(), Rect(-702, -1248, 1404, 2496));

    // A popup without a shade leaves the one below it in view, while the next popup that has a
    // shade hides it.
    EXPECT_FALSE(opened("bare", NoShade)->shade());
    EXPECT_TRUE(shade->isVisibleInTree());
    Popup* second = Window::show<Popup>("second");
    EXPECT_EQ(second->shade()->getOpacity(), 178);
    EXPECT_FALSE(shade->isVisible());

    // Numbers are given in the order of showing: hub 1, first 2, bare 3. With both upper popups
    // gone the first one must show the very same shade node again.
    manager->closeWindowById(3);
    second->clcClose(nullptr);
    wait(0.2f);
    EXPECT_EQ(stack(), "hub first*");
    EXPECT_EQ(first->shade(), shade);
    EXPECT_TRUE(shade->isVisibleInTree());
    Window::show<Screen>("battle", Covers);
    EXPECT_FALSE(shade->isVisibleInTree());
}

TEST_F(FarmWindowTest, ANewWindowCutsTheClosingShort) {
    const RefPtr<Popup> popup = opened("p");
    popup->clcClose(nullptr);
    story.take();
    Window::show<Screen>("new");
    wait(0.2f);  // the close that was queued still comes
    // The popup's close and the hub's return come before the new window opens, and "closed 2"
    // stands there once: the queued close adds nothing when its time comes.
    EXPECT_EQ(story.take(),
              "new init; p close; hub open; hub activated; closed 2; "
              "new open; new activated; new seen; opened 3; ");
    EXPECT_EQ(stack(), "hub new*");
}

TEST_F(FarmWindowTest, APopupThatFadesOutTakesNoSecondTap) {
    int purchases = 0;
    Popup* shop = opened("shop");
    shop->addButton({0, 0}, [&] { ++purchases; });
    Popup* note = opened("note", NoAnimation);
    // The shop begins to fade while the note still covers it, and the note then goes at once. The
    // tap therefore falls on the button of a topmost window that is already closing.
    shop->clcClose(nullptr);
    note->clcClose(nullptr);
    tap(centre);
    EXPECT_EQ(purchases, 0);
    wait(0.2f);
    EXPECT_EQ(stack(), "hub*");
}

TEST_F(FarmWindowTest, AClickBesideItClosesItByTheRuleThatIsOn) {
    // The rectangle reaches 150 to the sides of the centre, and the button stands beside it.
    const Vec2 inside = centre + Vec2(-150, 75), outside = centre + Vec2(-151, 0), button = centre + Vec2(300, 0);
    // The scale of 1.5 turns the corner (-100, -50) into (-150, 75) from the centre, which still
    // counts as inside, and the button at 200 into 300. The rectangle rule wants both ends outside
    // and no press on the button; the button rule wants neither end on it.
    const struct {
        Vec2 from, to;
        bool closesByRect, closesByButtons;
    } cases[] = {{outside, outside, true, true}, {inside, inside, false, true},  {outside, inside, false, true},
                 {inside, outside, false, true}, {button, button, false, false}, {button, outside, false, false},
                 {outside, button, true, false}};
    for (const auto& [from, to, closesByRect, closesByButtons] : cases) {
        for (const char rule : {'r', 'b', '-'}) {
            SCOPED_TRACE(testing::Message() << rule << " from " << from.x << " to " << to.x);
            Popup* popup = Window::show<Popup>("p", NoAnimation);
            popup->setLocalWindowScale(1.5f);
            popup->setWindowRect({-100, -50, 200, 100});
            popup->addButton({200, 0}, [] {});
            popup->setCloseByOutsideWindowRectClick(rule == 'r');
            popup->setCloseByClickOutsideAnyButton(rule == 'b');
            press(from);
            lift(to);
            EXPECT_EQ(stack(), "hub p*") << "not before the next frame";
            step();
            EXPECT_EQ(stack() == "hub*", (rule == 'r' && closesByRect) || (rule == 'b' && closesByButtons));
            // Clears away a popup that stayed open, so the next round starts with the hub alone.
            manager->closeAllOnTop(manager->stack.objectAtIndex(0));
        }
    }
}

TEST_F(FarmWindowTest, NeitherASecondFingerNorAClickOnAWindowAboveClosesIt) {
    Popup* popup = opened("p", NoAnimation);
    popup->setCloseByClickOutsideAnyButton(true);
    popup->addButton({0, 0}, [] {});
    // The first finger stays on the button while a second one taps beside it, which by itself
    // would close the popup.
    press(centre, 0);
    press({10, 10}, 1);
    lift({10, 10}, 1);
    step();

    Screen* above = Window::show<Screen>("above");
    above->addButton({0, 300}, above->closeFunctor);
    // Neither the tap beside the upper window's button nor the one that closes that window may
    // count as a click beside the popup's button.
    tap({10, 10});
    tap(centre + Vec2(0, 300));
    step();
    EXPECT_EQ(stack(), "hub p*");
}

}  // namespace
