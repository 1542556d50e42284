#pragma once

#include <string>

#include "UIExtensions/GameButtons/ScaleButton.h"

// A box whose check mark each click shows or hides. It is made checked, and does not shrink when pressed.
class CheckBox : public ScaleButton {
public:
    // Frames of the main interface's atlas, each with the scale in which it is to be seen.
    static CheckBox* create(const std::string& checkFrame, float checkScale, const std::string& boxFrame,
                            float boxScale);
    using ScaleButton::init;
    virtual bool init(const std::string& checkFrame, float markScale, const std::string& boxFrame, float boxScale);

    bool isChecked() const { return checkMark->isVisible(); }
    void setChecked(bool checked);              // the mark pops as it appears
    void setCallback(Callback value) override;  // called after a click has toggled the box

    void pushButton() override {}
    void releaseButton() override {}

protected:
    std::vector<engine::Node*> getParts() const override { return {checkMark}; }

private:
    void toggle();

    Callback checkCallback;
    engine::RefPtr<engine::Node> checkMark;
    float checkScale = 1;  // whatever the scale of the box
};
