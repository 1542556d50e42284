/*
 * Shows short messages on plates above the windows and checks how long they stay, how they leave
 * and which touches and keys they take. The tests move two clocks separately: frame steps drive
 * the animation of a plate, while wallTime decides when the same text may be shown again. Plates
 * are not on the window stack, so they are counted from what else the manager holds.
 */
#include "UIExtensions/Windows/PopupMessage.h"

#include "TestWindows.h"

using namespace engine;
using GameUtils::addPopupMessage;

namespace {

class PopupMessageTest : public WindowStoryTest {
protected:
    PopupMessageTest() {
        folder.write("gui/OneByOne/plate.png", picture(12, 12));
        std::filesystem::create_directory(folder.path + "fonts");
        std::filesystem::copy("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", folder.path + "fonts/rub_cb.ttf");
        // The clock is a global that outlives the test, so the destructor has to set it back.
        TimeUtils::serverClock = TimeUtils::getTime;
    }
    ~PopupMessageTest() override { TimeUtils::serverClock = nullptr; }

    static Node* showBlock(float width, float seconds) {
        Node* content = Node::create();
        content->setContentSize({width, 50});
        addPopupMessage(content, seconds);
        // The content is now a child of its plate, so callers reach the plate through getParent.
        return content;
    }
    // Besides windows and plates the manager has one fixed child, its first, which the 1 takes
    // off.
    int plates() const { return static_cast<int>(manager->getChildren().size()) - manager->stack.count() - 1; }
};

TEST_F(PopupMessageTest, StandsInTheCentreThenFloatsAwayAndFades) {
    // The plate adds 100 to the width and 30 to the height of its content, but is at least 350
    // wide: a block of 100 gives 350, not 200.
    EXPECT_EQ(showBlock(400, 0)->getParent()->getContentSize(), Size(500, 80));
    const Node* content = showBlock(100, 1);
    EXPECT_EQ(content->getParent()->getContentSize(), Size(350, 80));
    step(1, 0);
    step(1, 1);
    EXPECT_EQ(centreOf(content), centre);
    // Leaving takes half a second after the standing time, so this is the middle of the flight.
    step(1, 0.25f);
    EXPECT_EQ(centreOf(content), centre + Vec2(0, 39));
    EXPECT_NEAR(content->getDisplayedOpacity(), 212, 1);
    step(1, 0.25f);
    EXPECT_EQ(plates(), 0);
}

TEST_F(PopupMessageTest, ATextStaysForItsCharactersAndIsHeldBackUntilThatTimeRoundedUp) {
    std::string cyrillic;
    for (int i = 0; i < 100; ++i) cyrillic += "ж";
    // The time is about 0.02347 seconds a character and at least 1.5: 64 characters give 1.502 and
    // 100 give 2.347. The Cyrillic text has 200 bytes but counts as 100, and the tags around the
    // 63 letters are not counted.
    const struct {
        std::string text;
        float seconds;
        int heldBack;
    } cases[] = {{"", 1.5f, 2},
                 {"<b>" + std::string(63, 'a') + "</b>", 1.5f, 2},
                 {std::string(64, 'a'), 1.50204f, 2},
                 {cyrillic, 2.34694f, 3}};
    for (const auto& [text, seconds, heldBack] : cases) {
        SCOPED_TRACE(text);
        // Starting on a whole second makes the rounding up exact, and the jump of at least 9
        // seconds outlasts the longest hold of 3.
        const double start = wallTime = std::floor(wallTime) + 10;
        addPopupMessage(text);
        step(1, 0);
        step(1, seconds + 0.499f);
        EXPECT_EQ(plates(), 1);
        step(1, 0.002f);
        wallTime = start + heldBack - 0.1;
        addPopupMessage(text);
        EXPECT_EQ(plates(), 0);
        wallTime = start + heldBack;
        addPopupMessage(text);
        EXPECT_EQ(plates(), 1);
        pressBack();
    }
}

TEST_F(PopupMessageTest, ALongTextIsWrapped) {
    addPopupMessage("Your help is no longer required, for the battle is already beginning.");
    const Node* plate = manager->getChildren().at(1);
    EXPECT_LE(plate->getContentSize().width, 510);
    EXPECT_GT(plate->getContentSize().height, 100);
}

TEST_F(PopupMessageTest, ThePlateKeepsTouchesAndBackFromTheWindowsBelow) {
    // The two buttons add 1 and 10, so the total tells which of them was hit.
    int clicks = 0;
    Screen* hub = Window::show<Screen>("hub");
    hub->addButton({0, 0}, [&] { ++clicks; });
    hub->addButton({0, 300}, [&] { clicks += 10; });
    showBlock(100, 9);
    showBlock(100, 9);
    tap(centre);
    sendKey(EventDispatcher::keyBack, true);
    sendKey(7, false);
    EXPECT_EQ(plates(), 2);
    pressBack();
    EXPECT_EQ(plates(), 1);
    // Beside the plate a tap does two things: it removes the plate and still reaches the button
    // below.
    tap(centre + Vec2(0, 300));
    EXPECT_EQ(plates(), 0);
    EXPECT_EQ(clicks, 10);
    EXPECT_EQ(stack(), "hub*");

    // Here the plate is taken away from outside, and its hold on the touches must go with it.
    showBlock(100, 9)->getParent()->removeFromParent();
    step();
    tap(centre);
    EXPECT_EQ(clicks, 11);
}

TEST_F(PopupMessageTest, RefusesContentThatIsMissingOrTaken) {
    ExpectedAsserts asserts;
    addPopupMessage(nullptr, 1);
    addPopupMessage(manager, 1);
    EXPECT_EQ(asserts.take(), (Texts{"Content node is null.", "Content node already has parent."}));
    EXPECT_EQ(plates(), 0);
}

}  // namespace
