#pragma once

#include "GameLogic/UserController/UserProtocol.h"
#include "robot/Robot.h"

// The things that a player does, each from one screen to the next. They begin by waiting for their first screen, and
// throw Robot::Stuck when the game doesn't go along.
namespace steps {

// --- in a battle

bool canShoot();
void shoot(Robot& robot);          // once, where most is hit
void waitToDie(Robot& robot);      // with one poor shot, until the offer to rise
void rise(Robot& robot);           // takes that offer
bool fightToTheEnd(Robot& robot);  // shoots, casts, and rises while he can pay; whether the result shows a victory
void closeResult(Robot& robot);    // to the hub

// --- a new player

void chooseHero(Robot& robot, Gender gender);
void followHint(Robot& robot, const std::string& pictureName);  // taps where the tutorial points
void playTutorial(Robot& robot);                                // from the choice of a hero on, to the free hub

// --- in the house

void upgrade(Robot& robot, size_t row);  // one that is in view: 0 is the ability, then come the perks

// --- in the hub, where each of them ends, but for the last three

void upgradeInHouse(Robot& robot, size_t row);  // the same, after a look at what it is
void switchMusicOff(Robot& robot);
void openPreBattle(Robot& robot);
void buyBooster(Robot& robot, int slot);     // before a battle; slots count from 1, and this one is empty
void selectBooster(Robot& robot, int slot);  // likewise; he has one
void exitGame(Robot& robot);

// All of it in a row, from the loading screen of a new player to the exit.
void playFirstMinutes(Robot& robot);

}  // namespace steps
