#pragma once

#include "UI/UIEditor/NodesFactory.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"
#include "engine/Label.h"
#include "engine/Shapes.h"

class Money;
class QKButton;

// Asks the player whose hero has died whether he pays to rise or gives up, and counts his time down. The answer goes to
// the active battle. The battle screen opens and closes it; it never closes itself.
class ResurrectionWindow : public FarmWindow {
public:
    bool init() override;            // may run inside a step of the model, so it only reads the battle
    void update(float dt) override;  // twice a second

private:
    void addAcceptButton(const NodesFactory::ResultStruct& layout, const Money& price);
    void addTimer(const NodesFactory::ResultStruct& layout);
    void showSpinner();
    void onAccept();
    void onNoMoney() {}
    void onDecline();

    // In our tree; null for what the layout lacks.
    QKButton* acceptButton = nullptr;  // the open or the locked one, by the wallet at init
    QKButton* declineButton = nullptr;
    engine::Sprite* acceptSprite = nullptr;  // the look of acceptButton
    engine::ProgressTimer* timerProgress = nullptr;
    engine::Label* timerProgressLabel = nullptr;
};
