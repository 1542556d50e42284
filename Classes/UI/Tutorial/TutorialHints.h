#pragma once

#include "GameLogic/Tutorial/TutorialProtocol.h"

// The one tutorial: its steps, and the lobby's hints. The battle's screen shows its own.
namespace BeginnerTutorial {

constexpr TutorialGroup group{1};
constexpr TutorialStep choosingHero{101};
constexpr TutorialStep heroChosen{102};  // and the first battle goes on
constexpr TutorialStep endingFirstBattle{103};
constexpr TutorialStep firstBattleAwarded{104};
constexpr TutorialStep fightingTogether{107};  // with a partner whom this device plays
constexpr TutorialStep secondBattleAwarded{109};

constexpr const char* nextFightLayout = "layout/beginnerTutor9.amf";  // the last hint, and the one for idle players

TutorialStep step();            // the user's
void reach(TutorialStep next);  // the server hears of it

enum class Place { Hub, PreBattle, TwoPlayersChosen, House };

// Shows the hint that the user's step has for this place, if any, and takes the next step: also when the hint couldn't
// be shown.
void advance(Place place);

}  // namespace BeginnerTutorial
