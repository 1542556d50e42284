#pragma once

#include "UIExtensions/GameButtons/ScaleButton.h"

// A switch that each click turns on or off: its back changes, and its pip stands right when on, left when off. It is
// made on, and does not shrink when pressed.
class SwitchButton : public ScaleButton {
public:
    static SwitchButton* create(std::function<void()> callback);  // called after a click; getValue has the new value
    virtual bool initWithCallback(std::function<void()> callback);

    void setValue(bool on);
    bool getValue() const { return value; }

protected:
    std::vector<engine::Node*> getParts() const override { return {pipSprite}; }

private:
    bool value = true;
    engine::RefPtr<engine::Node> onSprite, offSprite, pipSprite;
};
