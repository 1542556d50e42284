#pragma once

#include "engine/Geometry.h"

class AButton;

// The owner of a buttons controller: a window, a scroll view, a layer.
class ButtonsProtocol {
public:
    virtual ~ButtonsProtocol() = default;

    virtual void ButtonPushed(AButton*) {}
    virtual void ButtonReleased(AButton*) {}  // not when the finger ends beside the button
    virtual void ButtonClicked(AButton*) {}   // only for a button without a handler of its own

    // The owner sets and clears its bit of the controller's disable mask.
    virtual void disableButtons() {}
    virtual void enableButtons() {}

    // Whether the point of the world lies where the owner shows its content. It clips all buttons below the owner's
    // node.
    virtual bool isTouchAtRegion(const engine::Vec2&) { return true; }
};
