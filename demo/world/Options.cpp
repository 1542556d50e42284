/*
 * Goes through the arguments once and writes each value through the pointer kept under its name,
 * so an option that isn't given keeps the caller's default.
 */
#include "world/Options.h"

#include <cstdlib>

bool Options::parse(int argc, char** argv) const {
    for (int i = 1; i < argc; ++i) {
        const std::string name = argv[i];
        // A name that needs a value but stands last is refused. After false, the options before
        // the wrong one are already set.
        const bool hasValue = i + 1 < argc;
        if (switches.count(name)) {
            *switches.at(name) = true;
        } else if (hasValue && numbers.count(name)) {
            *numbers.at(name) = std::atoi(argv[++i]);
        } else if (hasValue && texts.count(name)) {
            *texts.at(name) = argv[++i];
        } else {
            return false;
        }
    }
    return true;
}
