#pragma once

#include "UIExtensions/Windows/Window/FarmWindow.h"

// Asks whether to leave the game; the back key in the hub opens it.
class ExitWindow : public FarmWindow {
public:
    bool init() override;

private:
    void exitClick();  // we stay until the device has closed the application
};
