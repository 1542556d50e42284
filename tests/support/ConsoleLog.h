#pragma once

#include <iostream>
#include <mutex>
#include <sstream>
#include <streambuf>
#include <string>
#include <utility>
#include <vector>

#include "QK/Debug/QKLog.h"
#include "support/WritableFolder.h"

// Starts the log with every channel on, and keeps what any thread prints on the console.
class ConsoleLog : private std::streambuf {
public:
    ConsoleLog() {
        QKLog::initQKLogFileStream("");
        console = std::cout.rdbuf(this);
        QKLog::setLogChannelEnabled("NET_ESOCK", true);
        QKLog::allChanelsEnabled = true;
        QKLog::enableLoggingToConsole = true;
        QKLog::enableLogging = true;
    }
    ~ConsoleLog() override {
        QKLog::enableLoggingToConsole = false;
        QKLog::logToConsole("");  // takes the log's lock: whoever was printing is done
        std::cout.rdbuf(console);
    }

    std::string text() const {
        const std::lock_guard<std::mutex> lock(mutex);
        return printed;
    }
    int count(const std::string& piece) const {
        const std::lock_guard<std::mutex> lock(mutex);
        int found = 0;
        for (size_t at = printed.find(piece); at != printed.npos; at = printed.find(piece, at + 1)) ++found;
        return found;
    }
    // The lines that contain the piece; all that was printed is forgotten. A channel's lines begin with "NAME: ".
    std::vector<std::string> takeLines(const std::string& piece) {
        const std::lock_guard<std::mutex> lock(mutex);
        std::vector<std::string> found;
        std::istringstream lines(std::exchange(printed, ""));
        for (std::string line; std::getline(lines, line);) {
            if (line.find(piece) != line.npos) found.push_back(line);
        }
        return found;
    }

    WritableFolder folder;  // the log's own lies in it

private:
    std::streamsize xsputn(const char* letters, std::streamsize size) override {
        const std::lock_guard<std::mutex> lock(mutex);
        printed.append(letters, size);
        return size;
    }
    int overflow(int letter) override {
        const char one = static_cast<char>(letter);
        xsputn(&one, 1);
        return letter;
    }

    std::streambuf* console;
    mutable std::mutex mutex;
    std::string printed;
};
