#pragma once

#include <memory>
#include <vector>

#include "QK/AMF/Amf.h"

// The game's line to its server, in memory: from the first one on, all of the session's connections end here. What the
// game sends arrives at the test, and what the test sends is heard before the call returns. Library test_session; main
// thread only.
class ScriptedLine {
public:
    enum class State { Accepting, Refusing, Hanging };  // for attempts to connect, one that hangs included

    ScriptedLine();

    void set(State state);
    State get() const;
    int attempts() const;  // to connect, that have ended
    bool isConnected() const;

    std::vector<Amf> takeArrived();  // while the background thread is in step
    void send(const Amf& message);   // the test fails when nobody hears it
    void cut();                      // the game notices at once
};

// While it exists the background thread works only inside catchUp, and takes no nap in between.
class BackgroundInStep {
public:
    BackgroundInStep() { catchUp(); }
    ~BackgroundInStep();

    void catchUp();

private:
    struct Stop;
    std::shared_ptr<Stop> stop;
};
