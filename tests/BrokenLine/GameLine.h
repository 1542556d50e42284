#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "server/Sessions.h"
#include "support/ScriptedLine.h"

// The line between the game and its server. It brings one message after another, by the game's clock, until it breaks.
class GameLine {
public:
    explicit GameLine(demo::Sessions& sessions) : sessions(sessions) {}

    void step();  // once a frame, behind the game's
    bool isGood() const;

    std::function<void(const std::string& name)> beforeMessage;  // may break the line; then the message is lost
    std::vector<std::string> refusals;                           // that the server has sent

    // --- how it breaks, and what comes after. Times are seconds

    void cut(double downTime = 0);  // both ends notice; for so long nobody can connect
    void die();                     // neither end notices, but a new connection will be good
    double tripTime = 0;            // of each message, one way
    double authorisationTime = 0;   // that the server takes in addition

private:
    struct Message {
        double due;
        Amf content;
    };
    using Way = std::deque<Message>;

    struct Connection : demo::Link {
        explicit Connection(GameLine& line) : line(line) {}
        void send(const Amf& message) override { line.post(*this, message); }
        void close() override { isClosing = true; }

        GameLine& line;
        Way toServer, toGame;
        bool isClosing = false;  // the server has had enough
        bool isDead = false;
    };

    void post(Connection& connection, const Amf& message);
    void takeRequests();
    void hangUp();
    static bool takeDue(Way& way, Amf& message);

    demo::Sessions& sessions;
    ScriptedLine line;
    std::unique_ptr<BackgroundInStep> background;  // from the first step on
    std::shared_ptr<Connection> connection;        // null while there is none
    double downUntil = 0;
};
