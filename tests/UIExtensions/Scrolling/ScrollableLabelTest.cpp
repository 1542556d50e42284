/*
 * Checks a text box that scrolls its label when the text is too tall. The tests set texts of known
 * line counts and drag the inner scroll view. They then compare its content size and offset, where
 * a relative offset of 1 is the beginning of the text.
 */
#include "UI/CommonWidgets/ScrollableLabel/ScrollableLabel.h"

#include "ScrollingTest.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"
#include "support/BitmapFont.h"

using namespace engine;

namespace {

class ScrollableText : public ScrollingTest {
protected:
    // The font has to be written before the box is created, since create already names it.
    ScrollableLabel* showBox() {  // its centre at (200, 200)
        writeBitmapFont(folder);
        ScrollableLabel* box = ScrollableLabel::create("m.fnt", {51, 60});
        manage(box->getButtonsController());
        box->setPosition(200, 200);
        scene->addChild(box);
        return box;
    }
};

TEST_F(ScrollableText, ItScrollsOnlyWhileItDoesNotFit) {
    ScrollableLabel* box = showBox();
    auto* view = static_cast<UiScrollView2*>(box->getChildren().at(0));
    // Returns how far a drag of 40 moves the content. Releasing at rest keeps a fling from adding
    // to it.
    const auto draggedBy = [&] {
        const float before = view->getContentOffset().y;
        press({200, 180});
        moveBy({0, 40});
        releaseAtRest();
        return view->getContentOffset().y - before;
    };

    box->setString("AA AA");  // 49 wide, in 48
    EXPECT_EQ(box->getLabelHeight(), 40);
    EXPECT_EQ(view->getContentSize(), Size(51, 60));
    EXPECT_EQ(view->getItems().at(0)->getBoundingBox(), Rect(2.5f, -41, 22, 40));
    EXPECT_EQ(draggedBy(), 0);
    // The border takes 3 of the 51. Without it the 49 fit again, and two lines of 20 become one.
    box->setBorder(0);
    EXPECT_EQ(box->getLabelHeight(), 20);

    box->setString("A<br>A<br>A<br>A<br>A<br>A<br>A");
    EXPECT_EQ(view->getContentSize(), Size(51, 140));
    EXPECT_EQ(draggedBy(), 40);
    // Seven lines of 20 in a height of 60 leave 80 to scroll, and 40 of that is half.
    EXPECT_EQ(box->getContentOffsetRelative(true), 0.5f);
    box->setScrollEnabled(false);
    // Changing the border lays the text out again, which must not turn scrolling back on.
    box->setBorder(1);
    EXPECT_EQ(draggedBy(), 0);

    box->setString("");
    EXPECT_EQ(view->getContentSize(), Size(51, 60));
}

TEST_F(ScrollableText, ANewTextStartsAtItsBeginningEvenDuringAFling) {
    ScrollableLabel* box = showBox();
    const std::string lines = "A<br>A<br>A<br>A<br>A<br>A<br>A";
    // The second round sets the very same text again, which must also go back to the beginning.
    for (const std::string& next : {lines + "<br>A", lines}) {
        box->setString(lines);
        press({200, 180});
        for (int i = 0; i < 3; ++i) moveBy({0, 12});
        release();
        step();
        ASSERT_LT(box->getContentOffsetRelative(true), 1);
        box->setString(next);
        // Enough frames for a fling that was not stopped to carry the new text away from its
        // start.
        step(30);
        EXPECT_EQ(box->getContentOffsetRelative(true), 1);
    }
}

TEST_F(ScrollableText, WithoutItsFontItIsAnEmptyBox) {
    ExpectedAsserts asserts;
    ScrollableLabel* box = ScrollableLabel::create("A", "none.fnt", {50, 60});
    EXPECT_EQ(asserts.take().back(), "Error creating config for LabelBMFont");
    scene->addChild(box);
    // There is no working label behind these calls, so they must do nothing harmful and leave the
    // box at its given size.
    box->setString("AA");
    box->setColor({1, 2, 3});
    step();
    EXPECT_EQ(box->getContentSize(), Size(50, 60));
    EXPECT_EQ(box->getLabelHeight(), 0);
}

}  // namespace
