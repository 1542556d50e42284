#pragma once

#include <list>
#include <random>
#include <string>

#include "support/KeptPort.h"

// A bad line: a free TCP port of 127.0.0.1 that leads to another, and at seeded places in the bytes that pass cuts the
// connection, stalls the whole line, or holds the rest back for a step. It has no thread and no clock of its own.
//
//     FaultyLink link(seed);
//     options.publicGamePort = link.port();
//     demo::Server server(options);
//     link.forwardTo(server.gamePort());
//     link.faults = {2000, 25};
//     ... link.step(now) in every frame
class FaultyLink {
public:
    struct Faults {
        int meanBytes = 0;        // from one fault to the next; 0: a good line
        double longestStall = 0;  // seconds
    };
    Faults faults;              // may change at any time
    bool holdsAnswers = false;  // nothing passes towards the client

    explicit FaultyLink(unsigned seed);
    ~FaultyLink();
    FaultyLink(const FaultyLink&) = delete;

    int port() const { return ownPort.number(); }
    static constexpr int nowhere = 0;  // new connections are refused, as they are at first
    void forwardTo(int port);          // while nobody listens there, they are closed at once

    void step(double now);  // passes on what has come; never waits. Seconds, by any clock
    bool hasConnections() const { return !connections.empty(); }
    bool isStalling() const { return now < stallEnd; }  // then nothing passes until the time has moved on

    void cut();  // every connection, now
    void stall(double seconds) { stallEnd = now + seconds; }

    int cuts = 0, stalls = 0, splits = 0;  // of its own choosing
    size_t bytesPassed = 0;

private:
    struct Way {
        int from, to;      // sockets
        std::string held;  // read, and not passed on yet
    };
    struct Connection {
        Connection(int client, int server) : up{client, server, {}}, down{server, client, {}} {}
        ~Connection();
        Connection(const Connection&) = delete;
        Way up, down;
    };

    void acceptAll();
    bool pass(Way& way);  // false: the connection is over
    bool strike();        // likewise

    std::mt19937 dice;
    const KeptPort ownPort;
    int listener = -1;
    int targetPort = nowhere;
    std::list<Connection> connections;
    size_t bytesToFault = 0;  // 0: not drawn yet
    double now = 0;
    double stallEnd = 0;
};
