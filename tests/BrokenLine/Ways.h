#pragma once

#include "BrokenLine/Playthrough.h"

// How a line breaks, and what comes after.
struct Way {
    const char* name;
    enum { Game, Room, Both } line;
    void (*breakLine)(Playthrough&);
    bool isLong = false;    // so that a player may wait for its end
    bool isForOne = false;  // a partner fights on without him
};

extern const std::vector<Way> ways;
