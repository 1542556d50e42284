#pragma once

#include <iostream>
#include <sstream>
#include <string>
#include <vector>

#include "QK/Debug/QKLog.h"
#include "support/Folder.h"

// Starts the game's log, with its file in the folder, and catches what it writes to the console meanwhile.
class ConsoleLog {
public:
    explicit ConsoleLog(const Folder& folder) : before(std::cout.rdbuf(text.rdbuf())) {
        QKLog::initQKLogFileStream(folder.path + "test.log");
        QKLog::enableLogging = QKLog::enableLoggingToConsole = true;
        text.str("");
    }
    ~ConsoleLog() {
        QKLog::enableLogging = false;
        std::cout.rdbuf(before);
    }

    void listenTo(const std::string& channel) { QKLog::setLogChannelEnabled(channel, true); }

    // The lines since the last call that contain the text. Those of a channel begin with its name and ": ".
    std::vector<std::string> take(const std::string& containing) {
        std::vector<std::string> found;
        std::istringstream lines(text.str());
        for (std::string line; std::getline(lines, line);) {
            if (line.find(containing) != line.npos) found.push_back(line);
        }
        text.str("");
        return found;
    }

private:
    std::stringstream text;
    std::streambuf* const before;
};
