#pragma once

#include <map>
#include <string>

// What a demo program may be told: "--name value", or "--name" alone for a switch.
struct Options {
    std::map<std::string, int*> numbers;
    std::map<std::string, std::string*> texts;
    std::map<std::string, bool*> switches;

    bool parse(int argc, char** argv) const;  // false: it was told something else
};
