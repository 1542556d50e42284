/*
 * Checks a text field from outside: taps and keys go through the screen and the GL view, and
 * results are read from its string, label, cursor, callbacks and drawn pixels. Keys go to
 * whichever field is attached, not to a chosen one, so a test first taps a field or calls
 * openIME(). The expected positions follow from glyphs 11 wide, a side margin of 13 and a cursor
 * 5.2 wide that stands 3.9 after the text.
 */
#include "UIExtensions/EditField/EditField.h"

#include "Owner.h"
#include "support/BitmapFont.h"
#include "support/Screen.h"
#include "support/WindowTest.h"

using namespace engine;

namespace {

class EditFieldTest : public WindowTest {
protected:
    EditFieldTest() {
        writeInterfaceAtlas(
            {{"WhitePixel.png", 3, 3}, {"blue.png", 9, 9, {0, 0, 255}}, {"red.png", 9, 9, {255, 0, 0}}});
        writeBitmapFont(folder, "m.fnt", glyphLine('W', 0) + glyphLine('w', 0));
    }

    EditField* add(const Vec2& place = centre, const Size& size = {200, 40}) {
        EditField* field = EditField::create(size, atlas, "blue.png", "m.fnt");
        field->setPosition(place);
        scene->addChild(field);
        return field;
    }
    void type(const std::string& text) { director->getGLView()->handleText(text); }
    void backspace() { director->getGLView()->handleBackspace(); }
    // The cursor sits in a holder node that is visible only during editing, so the holder tells
    // both the state and the place.
    static bool isEdited(const EditField* field) { return field->getKursor()->getParent()->isVisible(); }
    static float kursorX(const EditField* field) { return field->getKursor()->getParent()->getPositionX(); }

    static constexpr char atlas[] = "gui/MainInterface/MainInterface";
    Owner owner;
};

TEST_F(EditFieldTest, TakesKeysFromATouchInsideUntilTheEditingEnds) {
    EditField* field = add();
    EditField* other = add(centre + Vec2(0, 100));
    std::string heard;
    field->setAttachCallback(owner.calls([&] { heard += "<"; }));
    field->setOnChangeCallback(owner.calls([&] { heard += field->getString() + ","; }));
    field->setDetachCallback(owner.calls([&] { heard += ">"; }));
    // Disabling the field has to stay the last of these endings, because no later tap could start
    // the editing again.
    const std::function<void()> ends[] = {[&] {
                                              tap({10, 10});
                                          },
                                          [&] { type("\n"); }, [&] { field->closeIME(); }, [&] { tap(other); },
                                          [&] { field->setIsEnabled(false); }};
    for (const auto& end : ends) {
        SCOPED_TRACE(&end - ends);
        heard.clear();
        tap(field);
        EXPECT_TRUE(isEdited(field));
        EXPECT_FALSE(isEdited(other));
        EXPECT_FALSE(field->getPlaceHolder()->isVisible());
        type("Aé");
        // The first backspace removes both bytes of é, the second the A, and the third finds
        // nothing and reports no change. So the next round starts with an empty text again.
        for (int i = 0; i < 3; ++i) backspace();
        EXPECT_FALSE(field->getPlaceHolder()->isVisible());
        end();
        type("V");
        EXPECT_EQ(heard, "<Aé,A,,>");
        EXPECT_FALSE(isEdited(field));
        EXPECT_TRUE(field->getPlaceHolder()->isVisible());
    }
    tap(field);  // disabled
    EXPECT_FALSE(isEdited(field));
    field->setString("A");
    EXPECT_FALSE(field->getPlaceHolder()->isVisible());
}

TEST_F(EditFieldTest, ThePatternAndTheCapitalsAreForInsertionsOnly) {
    EditField* field = add();
    int changes = 0;
    field->setOnChangeCallback(owner.calls([&] { ++changes; }));
    field->setRegex("(A|a|v|é)+");
    ExpectedAsserts asserts;
    field->setRegex("(");
    EXPECT_EQ(asserts.take(), Texts{"invalid pattern ("});
    field->setUppercase(true);
    field->openIME();
    // The pattern has v but no V, and V ends up in the text, so typed text is matched before it is
    // turned into capitals. The refused "-" still calls the change callback: four keys, four
    // calls, three characters.
    for (const char* key : {"a", "-", "é", "v"}) type(key);
    EXPECT_EQ(field->getString(), "AéV");
    EXPECT_EQ(changes, 4);

    // Neither the pattern nor the capitals touch a text that is set, or what a backspace leaves of
    // it.
    field->setString("-w-");
    backspace();
    EXPECT_EQ(field->getString(), "-w");
}

TEST_F(EditFieldTest, TheEndOfALongTextStaysInView) {
    EditField* field = add();
    const UiHtmlLabel* label = field->getLabel();
    field->openIME();
    EXPECT_FLOAT_EQ(kursorX(field), 16.9f);
    EXPECT_EQ(field->getKursor()->getContentSize(), Size(5.2f, 20));
    type(std::string(14, 'A'));
    EXPECT_EQ(label->getBoundingBox().getMinX(), 13);
    EXPECT_FLOAT_EQ(kursorX(field), 170.9f);
    type("A");  // 165 wide, where 164.9 fit
    // The 200 wide field loses 13 at each side and 9.1 to the cursor with its gap, which leaves
    // 164.9. The label therefore moves left until its right end is at 200 - 13 - 9.1 = 177.9, and
    // one backspace brings it back to 13.
    EXPECT_FLOAT_EQ(label->getBoundingBox().getMaxX(), 177.9f);
    EXPECT_FLOAT_EQ(kursorX(field), 181.8f);
    EXPECT_EQ(field->getAlignment(), Alignment::Left);
    backspace();
    EXPECT_EQ(label->getBoundingBox().getMinX(), 13);
}

TEST_F(EditFieldTest, AlignsTextAndPlaceholder) {
    EditField* field = add();
    field->setString("AA");
    // At the right the text ends at 200 - 20 - 9.1 = 170.9, so two glyphs begin at 148.9, while
    // the placeholder leaves no room for a cursor and goes to 180. An unknown alignment is
    // reported and gives the same positions as the case before; setting the same value again
    // reports nothing.
    const struct {
        Alignment alignment;
        float textLeft, placeHolderX;
        size_t reports;
    } cases[] = {{Alignment::Right, 148.9f, 180, 0},
                 {Alignment::Center, 89, 100, 0},
                 {Alignment{0}, 89, 100, 2},
                 {Alignment{0}, 89, 100, 0},
                 {Alignment::Left, 20, 20, 0}};
    ExpectedAsserts asserts;
    for (const auto& c : cases) {
        field->setAlignment(c.alignment, 20);
        EXPECT_FLOAT_EQ(field->getLabel()->getBoundingBox().getMinX(), c.textLeft);
        EXPECT_FLOAT_EQ(kursorX(field), c.textLeft + 25.9f);
        EXPECT_EQ(field->getPlaceHolder()->getPositionX(), c.placeHolderX);
        EXPECT_EQ(asserts.take(), Texts(c.reports, "Unknown edit field alignment!"));
    }
}

TEST_F(EditFieldTest, TheMarginsCutTheTextAtEverySize) {
    openScreen()->setDesignResolutionSize(96, 64, 0);
    const Color3 white(255, 255, 255), blue(0, 0, 255), red(255, 0, 0);
    EditField* field = add({48, 32}, {60, 40});
    field->setString(std::string(10, 'A'));
    scene->addChild(ColorLayer::create({255, 0, 0, 255}, 4, 4));  // drawn later, and not cut
    drawFrame();
    // The field covers x from 18 to 78 and shows text from 31 to 65, so 60 is text and 70 is
    // background.
    EXPECT_EQ(rgbAt(60, 32), white);
    EXPECT_EQ(rgbAt(70, 32), blue);
    EXPECT_EQ(rgbAt(1, 1), red);

    // Now the field covers 0 to 96 and text may show from 13 to 83; the margin of 30 further down
    // narrows that to 30 to 66.
    field->setContentSize({96, 64});
    field->setBackground(atlas, "red.png");
    drawFrame();
    EXPECT_EQ(rgbAt(74, 32), white);
    EXPECT_EQ(rgbAt(86, 32), red);
    field->setAlignment(Alignment::Center, 30);
    drawFrame();
    EXPECT_EQ(rgbAt(20, 32), red);
    EXPECT_EQ(rgbAt(42, 32), white);
    EXPECT_EQ(rgbAt(74, 32), red);
}

TEST_F(EditFieldTest, EveryCallbackMayFreeTheField) {
    for (const auto setCallback :
         {&EditField::setAttachCallback, &EditField::setOnChangeCallback, &EditField::setDetachCallback}) {
        const size_t children = scene->getChildren().size();
        EditField* field = add();
        (field->*setCallback)(owner.calls([&] { field->removeFromParent(); }));
        tap(centre);
        type("A\n");
        step();
        EXPECT_EQ(scene->getChildren().size(), children);
        EXPECT_FALSE(TextField::getAttached());
    }
}

TEST_F(EditFieldTest, LeavingTheSceneEndsTheEditingWhateverTheCallbackRemovesThen) {
    for (const bool withItsParent : {false, true}) {
        Node* panel = Node::create();
        scene->addChild(panel);
        EditField* field = EditField::create({200, 40}, atlas, "blue.png", "m.fnt");
        panel->addChild(field);
        int ends = 0;
        // The callback runs while the field or its panel is already being removed, and removes
        // both once more. It must still run just once.
        field->setDetachCallback(owner.calls([&] {
            ++ends;
            field->removeFromParent();
            panel->removeFromParent();
        }));
        field->openIME();
        step();
        (withItsParent ? panel : field)->removeFromParent();
        EXPECT_EQ(ends, 1);
        EXPECT_FALSE(TextField::getAttached());
    }
}

TEST_F(EditFieldTest, ACallbackThatEndsOrResumesTheEditingHasTheLastWord) {
    EditField* field = add();
    field->setAttachCallback(owner.calls([&] { field->closeIME(); }));
    tap(field);
    EXPECT_FALSE(isEdited(field));
    field->setAttachCallback({});
    field->setDetachCallback(owner.calls([&] { field->openIME(); }));
    tap(field);
    type("\n");
    EXPECT_TRUE(isEdited(field));
    // The lambda refers to the local variable field, so it must not be left on a field that
    // outlives the body.
    field->setDetachCallback({});
}

TEST_F(EditFieldTest, WithoutItsFontThereIsNone) {
    ExpectedAsserts asserts;
    EXPECT_FALSE(EditField::create({200, 40}, atlas, "blue.png", "missing.fnt"));
    EXPECT_FALSE(asserts.take().empty());
}

}  // namespace
