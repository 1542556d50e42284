/*
 * A button that holds a check box and, to its right, an HTML label, so that a click on either
 * toggles it. init() builds the box, then the label, then the size of the whole. After that,
 * changes of state, text or colours go through recolorLabel(), which writes the label anew, and
 * toggle() tells the listener.
 */
#include "UI/CommonWidgets/LabeledCheckBox/LabeledCheckBox.h"

#include <algorithm>

#include "QK/Screen/QKDefine.h"
#include "UIExtensions/GameButtons/InterfaceSprite.h"
#include "Utils/StrUtils.h"

using namespace engine;

namespace {

double gapBeforeLabel() { return QKDefine::forDevice(5 / 1.3, 5.0, 10 / 1.3); }

// Fills in defaults by calling itself. An empty mark name drops the caller's box and both scales
// as well; an empty box name replaces only the box and its scale.
CheckBox* createBox(const std::string& markFrame, float markScale, const std::string& boxFrame, float boxScale) {
    if (markFrame.empty()) return createBox("checkbox_tick.png", 1, "", 0);
    if (boxFrame.empty()) return createBox(markFrame, markScale, "group_box_gray.png", 0.75f);
    return CheckBox::create(markFrame, markScale, boxFrame, boxScale);
}

}  // namespace

LabeledCheckBox* LabeledCheckBox::create(const std::string& text, const char* fontFile, const Callback& callback,
                                         const std::string& markFrame, float markScale, const std::string& boxFrame,
                                         float boxScale) {
    return createAutoreleased<LabeledCheckBox>([&](LabeledCheckBox* box) {
        box->setCallback(callback);
        return box->init(text, fontFile, markFrame, markScale, boxFrame, boxScale);
    });
}

bool LabeledCheckBox::init(const std::string& labelText, const char* fontFile, const std::string& markFrame,
                           float markScale, const std::string& boxFrame, float boxScale) {
    initWithSprite(interfaceSprite("blank.png"));
    text = labelText;
    setAnchorPoint({0, 0.5f});

    checkBox = createBox(markFrame, markScale, boxFrame, boxScale);
    checkBox->setAnchorPoint({0, 0});
    addChild(checkBox);
    // The box must exist by now, because setLabel() places the label by the box's size.
    setLabel(UiHtmlLabel::create(text, fontFile));
    if (!label) return false;

    const Size boxSize = checkBox->getContentSize(), labelSize = label->getContentSize();
    // Box, gap and label side by side, as high as the taller one: a box of 30 by 30, a gap of 5
    // and a label of 100 by 20 make 135 by 30.
    setContentSize({static_cast<float>(labelSize.width + boxSize.width + gapBeforeLabel()),
                    std::max(labelSize.height, boxSize.height)});
    // The base class's callback is used up by toggle(), which calls the user's listener itself.
    AButton::setCallback([this](RefCounted*) { toggle(); });

    isChecked = true;  // as the box is made
    // Goes through only because isChecked was set to true just before; with equal values
    // setChecked() returns early, and the tick would stay and the label get no colour.
    setChecked(false);
    return true;
}

void LabeledCheckBox::setChecked(bool checked) {
    if (checked == isChecked) return;
    isChecked = checked;
    checkBox->setChecked(checked);
    recolorLabel();
}

void LabeledCheckBox::toggle() {
    const RefPtr<LabeledCheckBox> alive = this;  // the listener may close the window
    // The state changes before the listener runs, so the listener sees the new one.
    setChecked(!isChecked);
    if (const Callback listener = userCallback) listener(this);  // a copy: it may set another one
}

void LabeledCheckBox::setString(const std::string& value) {
    if (!label) return;
    text = value;
    recolorLabel();
}

void LabeledCheckBox::setLabelColors(const std::string& checked, const std::string& unchecked) {
    checkedColor = checked;
    uncheckedColor = unchecked;
    recolorLabel();
}

// Replaces the label; null just removes it. The left middle of the label is put at half the box's
// height, so text of any height is centred on the box.
void LabeledCheckBox::setLabel(UiHtmlLabel* value) {
    if (label) label->removeFromParent();
    label = value;
    if (!label) return;

    const Size boxSize = checkBox->getContentSize();
    label->setAnchorPoint({0, 0.5f});
    label->setPosition(Vec2(static_cast<float>(boxSize.width + gapBeforeLabel()), boxSize.height * 0.5f));
    label->setName("Label");
    addChild(label);
}

void LabeledCheckBox::recolorLabel() {
    // Starts from the plain text each time, so colour marks don't pile up in the string.
    if (label) label->setString(StrUtils::coloredString(text, isChecked ? checkedColor : uncheckedColor));
}
