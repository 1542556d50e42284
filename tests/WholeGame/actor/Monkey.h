#pragma once

#include <random>

#include "robot/Robot.h"

// A player without a plan. Some of what he does is blind; the rest is aimed at buttons and monsters, or he would never
// get far from the hub.
class Monkey {
public:
    Monkey(Robot& robot, unsigned seed) : robot(robot), dice(seed) {}

    void doSomething();  // takes a frame at least
    // By the buttons that lead there. Throws Robot::Stuck when there is no way, or the hub is dead.
    void goToHub();

private:
    int below(int limit) { return static_cast<int>(dice() % static_cast<unsigned>(limit)); }
    engine::Vec2 anywhere();
    engine::Vec2 someButton();  // anywhere, when there is none

    void tapBlindly() { robot.tap(anywhere()); }
    void tapButton() { robot.tap(someButton()); }
    void tapTwiceInOneFrame();
    void holdButton();
    void drag();
    void pressBack() { robot.back(); }
    void lookAway();
    void idle();
    void fight();
    void letMonstersCome();
    void seekCompany();
    void answerCall();

    bool tapFirstOf(std::initializer_list<const char*> names);  // false: none of them is to be seen
    void stepTowardsHub();

    Robot& robot;
    std::mt19937 dice;
};
