#pragma once

#include "GameLogic/Battle/CoopProtocol.h"
#include "UI/CommonHelpers/TextureRectProgressBarHelper/TextureRectProgressBarHelper.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"

// Another user asks for help: who, on which level, at what price and for how much longer. An answer leaves the window
// open; CoopUIController closes it once the invitation is gone.
class CoopInviteWindow : public FarmWindow, public CoopProtocol {
public:
    static void showUnlessOpen();

    bool init() override;  // false without the layout, or without an invitation

    void onAccept();
    void onDecline();
    void onBackClick() override { onDecline(); }
    void coopInviteCanceled() override;

private:
    void updateCountdown(float);

    engine::Node* countdownLabel = nullptr;  // in our tree; null when the layout lacks it
    TextureRectProgressBarHelper countdownBar;
};
