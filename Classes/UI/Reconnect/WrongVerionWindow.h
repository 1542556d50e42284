#pragma once

#include <string>

#include "UIExtensions/Windows/Window/FarmWindow.h"

// Tells the player that the server wants a newer game, and leads him to it. He can't close it.
class WrongVerionWindow : public FarmWindow {
public:
    using FarmWindow::init;
    bool init(std::string url);

private:
    void onConnect();

    std::string updateUrl;  // as the server gave it
};
