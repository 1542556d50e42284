/*
 * Exercises a check box with a text beside it inside a real window: touches, colours, layout and
 * ownership. The fixture writes a small atlas and a bitmap font, so sizes are known to the pixel.
 * Rows are made through add(), which also hands them to the window's buttons controller. The
 * helpers labelOf and boxOf reach into the row for the parts to check.
 */
#include "UI/CommonWidgets/LabeledCheckBox/LabeledCheckBox.h"

#include "support/BitmapFont.h"
#include "support/WindowTest.h"

using namespace engine;

namespace {

class LabeledCheckBoxes : public WindowTest {
protected:
    LabeledCheckBoxes() {
        writeInterfaceAtlas({{"blank.png", 4, 4}, {"own_box.png", 16, 16}});
        writeBitmapFont(folder);
        window = Window::show<Window>();
        wait(0.5f);
    }

    LabeledCheckBox* add(const AButton::Callback& callback, const char* mark = "", const char* box = "") {
        LabeledCheckBox* made = LabeledCheckBox::create("AA", "m.fnt", callback, mark, 1, box, 2);
        window->getButtonsController()->addButton(made);
        return made;
    }
    static UiHtmlLabel* labelOf(const Node* box) { return static_cast<UiHtmlLabel*>(box->findByName("Label")); }
    static CheckBox* boxOf(const ScaleButton* row) {
        // Relies on the box being the first child of the button sprite; anything else there gives
        // null.
        return dynamic_cast<CheckBox*>(row->getButtonSprite()->getChildren().at(0));
    }

    Window* window = nullptr;
};

TEST_F(LabeledCheckBoxes, ATapOnBoxOrTextTogglesMarkAndColour) {
    std::vector<bool> told;
    LabeledCheckBox* row =
        add([&](RefCounted* sender) { told.push_back(static_cast<LabeledCheckBox*>(sender)->getIsChecked()); });
    EXPECT_FALSE(boxOf(row)->isChecked());
    EXPECT_EQ(labelOf(row)->getString(), R"(<font color="#82634c">AA</font>)");

    // In the row's own coordinates x = 60 lies on the text, which spans 45 to 67, and not on the
    // box.
    press(row->convertToWorldSpace({60, 20}));
    EXPECT_EQ(row->getButtonSprite()->getScale(), 1);
    lift(row->convertToWorldSpace({60, 20}));
    step();
    EXPECT_TRUE(boxOf(row)->isChecked());
    EXPECT_EQ(labelOf(row)->getString(), R"(<font color="#563e27">AA</font>)");

    tap(boxOf(row));
    row->setChecked(true);  // nobody is told
    // The callback runs after the change, so it reads the new state: true for the first tap, false
    // for the second.
    EXPECT_EQ(told, (std::vector{true, false}));
    row->setLabelColors("00ff00", "ff0000");
    row->setString("V");
    // The first of the two colours is the one for a checked row, and a new text keeps it.
    EXPECT_EQ(labelOf(row)->getString(), R"(<font color="#00ff00">V</font>)");
}

TEST_F(LabeledCheckBoxes, TheRowCoversBoxGapAndText) {
    struct Case {
        const char *mark, *box;
        float boxScale;
        Vec2 label;
        Size size;
    };
    // Width is box, gap and text: 40 + 5 + 22 = 67, or 16 + 5 + 22 = 43 with the custom box. That
    // box and its scale of 2 apply only if both images are named; otherwise the 0.75 box is used.
    for (const Case& c :
         {Case{"", "own_box.png", 0.75f, {45, 20}, {67, 40}}, Case{"skull.png", "", 0.75f, {45, 20}, {67, 40}},
          Case{"skull.png", "own_box.png", 2, {21, 8}, {43, 20}}}) {
        LabeledCheckBox* row = add(nullptr, c.mark, c.box);
        row->setLabel(labelOf(row));  // its own, which nobody else holds after a frame
        step();
        // The row now holds the only reference, so releasing the old label before retaining the
        // new one would free the very label being set.
        row->setLabel(labelOf(row));
        EXPECT_EQ(boxOf(row)->getScale(), c.boxScale);
        EXPECT_EQ(labelOf(row)->getPosition(), c.label);
        EXPECT_EQ(row->getContentSize(), c.size);
    }
}

TEST_F(LabeledCheckBoxes, TheCallbackMayReplaceItselfAndFreeTheRow) {
    LabeledCheckBox* row = add(nullptr);
    std::string heard;
    // The callback drops itself and its row while it runs, then still reads word. Forty characters
    // normally live on the heap, so a function destroyed too early would show up as a use of freed
    // memory.
    row->setCallback([&, word = std::string(40, 'x')](RefCounted*) {
        row->setCallback(nullptr);
        row->removeFromParent();
        heard = word;
    });
    step();
    tap(row);
    EXPECT_EQ(heard.size(), 40u);
}

}  // namespace
