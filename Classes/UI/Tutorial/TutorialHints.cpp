/*
 * The lobby's hints are rows of a table, each tying a place and a step to a layout and to the step
 * that follows. A screen calls advance with its place, and the row that fits the user's current
 * step is shown. The step itself lives in TutorialController, so a hint in one place opens the way
 * for the next one elsewhere.
 */
#include "UI/Tutorial/TutorialHints.h"

#include "GameLogic/Tutorial/TutorialController.h"
#include "GameLogic/UserController/UserController.h"
#include "UI/Tutorial/TutorialOverlay.h"

namespace BeginnerTutorial {

namespace {

using Mode = TutorialOverlay::PassTouchMode;

// The server hears only of steps from which a new start, which begins in the hub, can go on.
enum class Kept { OnDevice, OnServer };

struct Hint {
    Place place;
    TutorialStep step;
    const char* layout;
    Mode mode;
    TutorialStep nextStep;
    Kept kept;
};

// The rows form two chains, 104 to 107 and 109 to the end. The steps between them are not taken
// here. No two rows share both place and step.
constexpr Hint hints[] = {
    {Place::Hub, firstBattleAwarded, "layout/beginnerTutor2.amf", Mode::Swallow, TutorialStep{105}, Kept::OnDevice},
    {Place::PreBattle, TutorialStep{105}, "layout/beginnerTutor3.amf", Mode::Swallow, TutorialStep{106},
     Kept::OnDevice},
    {Place::TwoPlayersChosen, TutorialStep{106}, "layout/beginnerTutor4.amf", Mode::Swallow, fightingTogether,
     Kept::OnDevice},
    {Place::Hub, secondBattleAwarded, "layout/beginnerTutor6.amf", Mode::Swallow, TutorialStep{110}, Kept::OnDevice},
    {Place::House, TutorialStep{110}, "layout/beginnerTutor7.amf", Mode::Swallow, TutorialStep{111}, Kept::OnDevice},
    {Place::House, TutorialStep{111}, "layout/beginnerTutor8.amf", Mode::Swallow, TutorialStep{112}, Kept::OnServer},
    {Place::Hub, TutorialStep{112}, nextFightLayout, Mode::PassAll, kTutorialFinished, Kept::OnServer},
};

TutorialController& tutorial() { return *UserController::instance()->tutorialController; }

}  // namespace

TutorialStep step() { return tutorial().getStep(group); }

// False sends the step on to the server, as for the rows with Kept::OnServer.
void reach(TutorialStep next) { tutorial().switchStep(group, next, false); }

void advance(Place place) {
    for (const Hint& hint : hints) {
        if (hint.place != place || hint.step != step()) continue;
        TutorialOverlay::show(hint.layout, hint.mode);
        tutorial().switchStep(group, hint.nextStep, hint.kept == Kept::OnDevice);
        // The loop asks for the step anew on each row. Without this return, the House row for 110
        // could move the user to 111 and the next row would match at once.
        return;
    }
}

}  // namespace BeginnerTutorial
