#pragma once

#include <string>

#include "UIExtensions/GameButtons/CheckBox.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"

// A check box with a text to its right, whose colour follows the state. The whole row is one button; it keeps the size
// that its first text gave it, and does not shrink when pressed. It is made unchecked.
class LabeledCheckBox : public ScaleButton {
public:
    // The frames are the main interface's. Without a name the box is the usual one; without a name of the mark, both
    // are. Null when the font is missing.
    static LabeledCheckBox* create(const std::string& text, const char* fontFile, const Callback& callback,
                                   const std::string& markFrame, float markScale, const std::string& boxFrame,
                                   float boxScale);
    using ScaleButton::init;
    virtual bool init(const std::string& labelText, const char* fontFile, const std::string& markFrame, float markScale,
                      const std::string& boxFrame, float boxScale);

    bool getIsChecked() const { return isChecked; }
    void setChecked(bool checked);
    void setCallback(Callback value) override { userCallback = std::move(value); }  // after a click has toggled it

    void setString(const std::string& value);
    void setLabelColors(const std::string& checked, const std::string& unchecked);  // RRGGBB
    void setLabel(UiHtmlLabel* value);  // it keeps its own text until the next change; null: none

    void pushButton() override {}
    void releaseButton() override {}

protected:
    std::vector<engine::Node*> getParts() const override { return {checkBox, label}; }

private:
    void toggle();
    void recolorLabel();

    Callback userCallback;
    bool isChecked = false;
    engine::RefPtr<CheckBox> checkBox;  // only for its looks: it gets no touches
    engine::RefPtr<UiHtmlLabel> label;
    std::string text;  // without its colour
    std::string checkedColor = "563e27";
    std::string uncheckedColor = "82634c";
};
