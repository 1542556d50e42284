#pragma once

#include <memory>
#include <string>

#include "relay/Hub.h"

// The room server in memory, and the player's line to it, which may break. Other players' lines are good.
class RoomLine : public relay::Network {
public:
    RoomLine() { replacement = this; }

    void advance(int ms) { hub.advance(ms); }
    std::string player;  // his name in the rooms

    void cut(int downTime = 0);  // both ends notice; for so many seconds he can't connect
    void die();                  // neither end notices, but a new connection will be good
    bool isThin = false;         // it brings him one message a frame

    std::unique_ptr<relay::Link> open(const std::string& address, const std::string& userName) override;
    int64_t now() const override { return hub.now(); }

private:
    class ThinLink;

    relay::Hub hub;
    int64_t downUntil = 0;  // ms
};
