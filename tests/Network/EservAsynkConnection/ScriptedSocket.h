#pragma once

#include <deque>
#include <string>

#include "QK/Socket/QKSocket.h"

// A socket on which bytes arrive in given pieces: the next one once the last has been read. An empty piece is one read
// that finds nothing.
class ScriptedSocket : public QKSocket {
public:
    enum End { StaysOpen, Closes, Fails };

    std::deque<std::string> pieces;
    End end = StaysOpen;  // after the last piece
    std::string sent;
    int sendsLeft = 1000;  // the one after them fails
    bool open = false;

    bool connectToHost(const std::string&, const std::string&, bool) override { return open = true; }
    int getAvailableBytes() override { return pieces.empty() ? 0 : static_cast<int>(pieces.front().size()); }
    bool isConnected() override { return open && !error && !(pieces.empty() && end == Closes); }
    bool isConnectionInProgress() override { return true; }
    bool isDataForReadingAvailable() override { return getAvailableBytes() > 0; }
    void disconnect() override { open = error = false; }
    void clearError() override { error = false; }

    int readMessage(unsigned size, void* buffer, unsigned) override {
        if (pieces.empty()) {
            error = end == Fails;
            return error ? -1 : 0;
        }
        const size_t count = pieces.front().copy(static_cast<char*>(buffer), size);
        if (pieces.front().erase(0, count).empty()) pieces.pop_front();
        return static_cast<int>(count);
    }
    bool sendMessage(const void* buffer, unsigned size) override {
        if (sendsLeft-- == 0) return false;
        sent.append(static_cast<const char*>(buffer), size);
        return true;
    }
};
