#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>

#include "BrokenLine/GameLine.h"
#include "BrokenLine/GameServer.h"
#include "BrokenLine/Partner.h"
#include "BrokenLine/RoomLine.h"
#include "robot/Robot.h"

// A whole game with its servers in one process, and a robot who plays it. Once, the line breaks: right before a message
// on it, or before a touch of the player. Time is that of the frames, so the same run always goes the same way. One to
// a process.
class Playthrough {
public:
    struct Options {
        demo::NewUsers player;
        Partner::Manner partner;
        int place;                        // how many messages and touches the line outlasts
        void (*breakLine)(Playthrough&);  // what happens to it then
        bool tapsOn;                      // otherwise he waits in the lobby until it is good again
    };
    Playthrough(const World& world, Options options);

    void putPhoneAway(double seconds);  // once he has seen that the line is bad

    void finish();  // waits until the game and its server are at rest; from then on the line is good

    Robot& getPlayer() { return *player; }
    GameLine& getLine() { return gameLine; }
    RoomLine& getRoomLine() { return roomLine; }
    GameServer& getServer() { return server; }

    bool hasBroken() const { return places > options.place; }

private:
    void watchFinger();
    void pass(const std::string& messageOrTouch);
    void endFrame();

    static std::atomic<double> now;  // seconds since 1970, for everybody

    const Options options;
    GameServer server;
    GameLine gameLine{server.getSessions()};
    RoomLine roomLine;
    std::unique_ptr<host::Device> device;
    std::optional<Robot> player;
    std::optional<Partner> partner;

    bool isPlaying = false;  // from the first screen on; then time passes, and places count
    bool isTouching = false;
    bool isWaiting = false;              // for the line
    double awayFrom = 0, awayUntil = 0;  // the phone is put away
    int places = 0;                      // passed so far
    long frames = 0;                     // played so far
};
