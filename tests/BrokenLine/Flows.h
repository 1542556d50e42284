#pragma once

#include <set>
#include <string>
#include <vector>

#include "BrokenLine/Playthrough.h"

// What a player does, from his first touch in the hub until he has nothing more to do.
struct Flow {
    const char* name;
    demo::NewUsers player;
    void (*play)(Robot& player);
    std::multiset<std::string> charges;  // the requests that he pays for
    Partner::Manner partner = {};
    bool isSlow = false;  // his battle goes on for a while when he is down
};

extern const std::vector<Flow> flows;
