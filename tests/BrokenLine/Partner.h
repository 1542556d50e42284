#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>

#include "BrokenLine/GameServer.h"
#include "GameLogic/Battle/BattleCoopState.h"

// The other player of a co-op battle: a second user of the game server, whose own line is good. He has no screen, but
// fights in the real room with the real model, and reports the end as he has seen it.
class Partner {
public:
    enum class Role {
        Away,    // he isn't there
        Helper,  // of whoever calls
        Owner,   // calls for help until he has it
    };
    struct Manner {
        Role role = Role::Away;
        bool holdsFire = false;  // until the player has risen
        bool isImmortal = false;
    };

    Partner(GameServer& server, Manner manner);
    ~Partner();

    void step();  // now and then

private:
    class Battle;
    using Members = std::map<std::string, Amf>;

    struct Line : demo::Link {
        void send(const Amf& message) override { arrived.push_back(message); }
        void close() override {}
        std::deque<Amf> arrived;
    };

    void request(const std::string& command, Members members = {});
    void hear(const std::string& news, const Amf& data);
    void follow(const BattleCoopState& match);

    GameServer& server;
    const Manner manner;
    const std::shared_ptr<Line> line = std::make_shared<Line>();
    int userId = 0;
    int requests = 0;
    double confirmTime = 0;  // when he will be ready to help; 0: nobody waits for it
    BattleCoopState match;
    Battle* battle = nullptr;  // owns itself
    bool hasFought = false;
};
