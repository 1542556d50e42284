#pragma once

#include <utility>

#include "relay/Link.h"
#include "relay/Wire.h"

// While it lives, clients connect to a server that says just what the test tells it to. Its clock stands still.
class Puppet : public relay::Network {
public:
    Puppet() { replacement = this; }
    ~Puppet() override { replacement = nullptr; }

    void say(const relay::Writer& frame) { frames.push_back(frame.frame()); }
    void acceptLogin() {
        for (int i = 0; i < 3; ++i) say(relay::Writer(relay::Frame::PONG).number(0).number(0));
    }

    std::vector<relay::Bytes> frames;  // not yet received
    std::vector<relay::Frame> heard;   // what the clients sent

private:
    struct Strand : relay::Link {
        explicit Strand(Puppet& puppet) : puppet(puppet) {}
        void send(const relay::Bytes& frame) override { puppet.heard.push_back(relay::Frame(frame[0])); }
        bool receive(std::vector<relay::Bytes>& frames) override {
            for (relay::Bytes& frame : std::exchange(puppet.frames, {})) frames.push_back(std::move(frame));
            return true;
        }
        Puppet& puppet;
    };
    std::unique_ptr<relay::Link> open(const std::string&, const std::string&) override {
        return std::make_unique<Strand>(*this);
    }
    int64_t now() const override { return 0; }
};
