#pragma once

#include "relay/TcpNetwork.h"

// What a Stage and its actors tell each other: after each frame one byte from the actor, and one back.

constexpr float stageFrameSeconds = 1 / 20.f;

enum class Report : char {
    Playing,
    Waiting,  // for something that a server or a thread of the game does in real time
    AtHome,   // a monkey who was told to calm down, in a hub that works
};

enum class Cue : char {
    Play,
    CalmDown,
    Leave,
};

// While it lives, the rooms of this process keep the time of a clock that follows the frames.
class RoomClock : public relay::TcpNetwork {
public:
    explicit RoomClock(double (*seconds)()) : seconds(seconds) { replacement = this; }
    ~RoomClock() override { replacement = nullptr; }

    int64_t now() const override { return static_cast<int64_t>(seconds() * 1000); }

private:
    double (*const seconds)();
};
