/*
 * Lets the player pick a gender with two pairs of buttons, one picture for the chosen and one for
 * the unchosen state of each hero. init() makes all of them and hides the chosen pictures and the
 * continue button; onChoice() swaps the pictures as often as the player likes, and onContinue()
 * sends the last choice.
 */
#include "UI/ChoiceHero/ChoiceHeroWindow.h"

#include "GameLogic/UserController/UserController.h"
#include "UI/Screens/Screens.h"
#include "UI/Tutorial/TutorialHints.h"

bool ChoiceHeroWindow::init() {
    Window::init();
    withBackground = false;
    withAnimation = false;
    // The back button must not close the window, or the player would get past it without a gender.
    SetCloseByBackBtnAllowed(false);
    const Screens::Layout layout = Screens::loadLayout("layout/choiceHero.amf", this, this, {__FILE__, __LINE__});
    if (!layout.root) return false;

    const auto makeChoice = [&](const char* name, Gender choice) {
        return Screens::makeButton(layout, name, QKFuncCreate(this, &ChoiceHeroWindow::onChoice, choice));
    };
    girlButton = makeChoice("girlInactive", Gender::Girl);
    boyButton = makeChoice("boyInactive", Gender::Boy);
    chosenGirlButton = makeChoice("girlActive", Gender::Girl);
    chosenBoyButton = makeChoice("boyActive", Gender::Boy);
    continueButton = Screens::makeButton(layout, "continueBtn", QKFuncCreate(this, &ChoiceHeroWindow::onContinue));
    for (QKButton* button : {chosenGirlButton, chosenBoyButton, continueButton}) Screens::setVisible(button, false);

    continuePlaceholder = layout.getNode<engine::Sprite>("continueInactive");
    if (continuePlaceholder) continuePlaceholder->setLocalZOrder(10);
    return true;
}

void ChoiceHeroWindow::onChoice(Gender chosen) {
    gender = chosen;
    // In each pair just one button is visible: after Girl these are the chosen girl and the
    // unchosen boy, which can still be clicked to change the choice.
    Screens::setVisible(chosenGirlButton, gender == Gender::Girl);
    Screens::setVisible(chosenBoyButton, gender == Gender::Boy);
    Screens::setVisible(girlButton, gender != Gender::Girl);
    Screens::setVisible(boyButton, gender != Gender::Boy);
    Screens::setVisible(continueButton, true);
    Screens::setVisible(continuePlaceholder, false);
}

void ChoiceHeroWindow::onContinue() {
    // The continue button appears only in onChoice(), so gender is set by now.
    Screens::user().requestChangeGender(gender);
    BeginnerTutorial::reach(BeginnerTutorial::heroChosen);
    closeFunctor();  // may be our end
}
