#pragma once

#include <atomic>
#include <chrono>
#include <list>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "WholeGame/Cues.h"
#include "coop/Program.h"
#include "relay/TcpServer.h"
#include "server/Server.h"
#include "server/rules/GameRules.h"
#include "support/FaultyLink.h"
#include "support/Folder.h"

// Whole games, each in a process of its own, and both servers, with a line that can go bad in front of each port.
// Nobody begins a frame before all have ended the last, and the servers' clocks follow the frames. So an hour takes
// seconds, and on a slow machine everybody is slow alike: no time limit runs out by chance.
class Stage {
public:
    // The game with a robot's finger on it (actor/main.cpp).
    class Actor {
    public:
        explicit Actor(std::vector<std::string> command);
        ~Actor();

        void enter();  // starts the program; once it has ended, again with the files that it has left
        bool hasLeft() const { return !program; }

        Report report = Report::Playing;  // of his last frame
        int exitCode = 0;                 // once he has left
        std::vector<std::string> said;    // his output, likewise

    private:
        friend class Stage;
        void give(Cue cue) const;
        bool isBusy(int waitMs) const;  // with his frame
        void takeReport();

        const std::vector<std::string> command;
        std::optional<Program> program;
        int socket = -1;
    };

    using Skills = std::map<std::string, int>;
    // The skills are added to those that new users have anyway.
    Stage(demo::NewUsers newUsers, unsigned seed, const Skills& skills = {});

    Actor& add(const std::vector<std::string>& options);  // a new user on a new device
    void frame(Cue cue = Cue::Play);                      // waits for the end of the last one, and begins the next
    void dismissActors();

    void stopGameServer();
    void startGameServer();  // unless it runs; with the users of the last one
    void giveEnergy();       // to all who are online

    FaultyLink httpLine, gameLine, roomLine;
    // How long the frames are held up, at most, for an answer that doesn't come.
    std::chrono::milliseconds patience{60'000};

private:
    void passBytes();
    void waitForAnswers();

    inline static std::atomic<double> now{1'700'000'000};  // the game server reads it on its threads

    const Folder folder;
    const demo::Rules rules;
    const RoomClock roomClock{[] { return now.load(); }};
    relay::TcpServer roomServer{"127.0.0.1", 0};
    std::optional<demo::Server> gameServer;
    std::list<Actor> actors;
    long frames = 0;
    int silentFrames = 0;                // in which somebody has waited and the game server has not been heard
    std::chrono::milliseconds heldUp{};  // during those
    size_t bytesHeard = 0;
};
