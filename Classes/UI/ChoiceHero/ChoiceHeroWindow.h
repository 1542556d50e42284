#pragma once

#include "GameLogic/UserController/UserProtocol.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"

class QKButton;

// A new player picks his hero, a boy or a girl. It hides the first battle, which has begun below it, and the only way
// out is to choose and continue.
class ChoiceHeroWindow : public FarmWindow {
public:
    bool init() override;

private:
    void onChoice(Gender chosen);
    void onContinue();

    // In our tree; null for what the layout lacks.
    QKButton* girlButton = nullptr;
    QKButton* boyButton = nullptr;
    QKButton* chosenGirlButton = nullptr;
    QKButton* chosenBoyButton = nullptr;
    QKButton* continueButton = nullptr;
    engine::Node* continuePlaceholder = nullptr;  // stands in the button's place until there is a choice

    Gender gender = Gender::NotChosen;
};
