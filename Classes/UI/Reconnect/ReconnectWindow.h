#pragma once

#include "UIExtensions/Windows/Window/FarmWindow.h"
#include "engine/Sprite.h"

class QKButton;

// Shown after a full reset; its button starts the game again. The button is locked for a few random seconds, so that
// the players of a server that has failed don't all come back at once.
class ReconnectWindow : public FarmWindow {
public:
    inline static void (*relaunch)() = nullptr;  // the launcher sets it; unset: nobody is there

    bool init() override;
    void update(float dt) override;  // twice a second

private:
    void onConnect();

    double endTime = 0;  // of the lock: whole seconds of the wall clock
    // In our tree; null for what the layout lacks.
    engine::Sprite* retrySprite = nullptr;  // the look of retryButton
    QKButton* retryButton = nullptr;
    engine::Node* timerLabel = nullptr;
};
