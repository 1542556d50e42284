#pragma once

#include <iosfwd>

// Where the session with the game server stands. Its diagnostics print these numbers.
enum class ConnectionState {
    FULL_DISCONNECTED = 0,  // no session
    DISCONNECTED = 1,       // the transport is closed, the session's parameters and requests are kept
    CONNECTING = 2,         // a first attempt is running: its failure ends the session
    LOOP_CONNECTING = 3,    // an attempt of a silent reconnect is running
    LOOP_TIMEOUT = 4,       // a silent reconnect waits for its next attempt
    CONNECTED = 5,          // the answer to the authorisation request is awaited
    AUTORISED = 6,
};

std::ostream& operator<<(std::ostream& out, ConnectionState state);  // its name; nothing for another value
