/*
 * Sends std::cout into a string buffer and switches two log channels on for as long as the object
 * lives, so that a test can take what was written since it last asked.
 */
#pragma once

#include <iostream>
#include <sstream>
#include <string>

#include "QK/Debug/QKLog.h"
#include "support/WritableFolder.h"

// What the battle log writes meanwhile, line by line
class LogReader {
public:
    LogReader() : before(std::cout.rdbuf(text.rdbuf())) {
        QKLog::initQKLogFileStream("");
        QKLog::setEnableLogging(true);
        for (const char* channel : {"BATTLE", "BTLDTL"}) QKLog::setLogChannelEnabled(channel, true);
    }
    ~LogReader() {
        QKLog::setEnableLogging(false);
        std::cout.rdbuf(before);
    }
    std::string take() {
        std::string lines = text.str();
        text.str("");
        return lines;
    }

private:
    WritableFolder folder;
    std::stringstream text;
    // Comes after text, because its initialiser already uses the buffer of text.
    std::streambuf* const before;
};
