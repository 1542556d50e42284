#pragma once

#include <string>
#include <vector>

namespace java {

struct LogLine {
    int priority;  // as in android/log.h
    std::string tag;
    std::string text;
};

// What the device's log was given since the last call, oldest first; only the newest thousand lines are kept.
std::vector<LogLine> takeLog();

}  // namespace java
