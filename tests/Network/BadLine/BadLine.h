#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <map>
#include <optional>
#include <vector>

#include "client/HeadlessLauncher.h"
#include "coop/Program.h"
#include "support/Asserts.h"
#include "support/FaultyLink.h"
#include "support/Threads.h"
#include "support/WritableFolder.h"

// The real client, the real server in a process that can be killed, and a link before each of the server's ports. The
// client sends numbered notes, and the fixture keeps the books on them. All go by one clock, which runs fast while
// only a time-out can help, and no faster than the real one while something is under way.
//
// Nothing passes the links during a frame, so a frame that waited for the network would hang, or last for a time-out.
class BadLine : public testing::Test, private ServerProtocol {
public:
    enum class Way { Socket, Http, Either };  // that is open to the client

protected:
    struct Setup {
        Way way;
        bool compressed = false;
        int trustTime = 0;  // "serverMaxRequestTrustTime"
        unsigned seed = 0;
    };
    enum class Fate { Open, Answered, Expired, LostInReset };

    void open(const Setup& setup);  // on a good line, until the game has started
    void TearDown() override;

    void note();                       // one more request, if the game runs
    void frame();                      // half a second. After a reset the game starts again
    void step();                       // no time passes
    bool recoversWithin(int seconds);  // the session is sound and no note is open
    void killServer();
    void startServer();

    std::vector<int> appliedNotes() const;  // from the server's file, in order
    void expectBooksToBalance() const;
    int count(Fate fate) const;

    std::optional<FaultyLink> socketLink, httpLink;
    std::optional<Program> server;
    std::map<std::string, int> resets;  // by their texts
    int reconnects = 0;
    std::chrono::duration<double> longestFrame{};

private:
    struct Note {
        int madeAt;      // by the client's idea of the server's time
        bool suspended;  // it waits for the next authorisation
        Fate fate = Fate::Open;
    };

    bool isWaiting(const Note& note) const { return note.fate == Fate::Open && note.suspended; }
    void runClient(float seconds);
    bool isUnderWay() const;
    int breaks() const { return socketLink->cuts + httpLink->cuts + kills; }

    void serverAnswer(const std::string& sq, const Amf& answer) override;
    void authorisationSuccess() override;
    void silentReconnectBegins() override { ++reconnects; }
    void fullDisconnectWithFullReset(ReconnectReason, const std::string& text, const ServerErrorDesc&) override;

    static std::atomic<double>* now;
    static std::atomic<long> steps;  // a reader's pause is measured in them; -1: the test is over

    Setup setup{};
    WritableFolder folder;
    ExpectedAsserts asserts;
    std::optional<HeadlessLauncher> launcher;
    std::optional<ThreadsEnd> threadsEnd;

    std::vector<Note> notes;  // by number
    int kills = 0;
    int clientTime = 0;  // its idea of the server's time, before the messages that it is reading

    double attemptEnd = 0;   // until then the latest attempt to connect waits only for its turn to try HTTP
    int harmlessBreaks = 0;  // those before that attempt, or that the connection has been seen to survive
    int breaksAtLastAnswer = 0;
};

inline std::ostream& operator<<(std::ostream& out, BadLine::Way way) {
    return out << (way == BadLine::Way::Socket ? "Socket" : way == BadLine::Way::Http ? "Http" : "Either");
}
