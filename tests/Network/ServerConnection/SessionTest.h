/*
 * Notes, as short texts in order of arrival, what a ServerConnection tells its observer, so that
 * tests can compare whole lists of them. The fixture registers itself as the observer; its
 * callbacks turn their arguments into text and pass it to note(), and heard() hands out what has
 * gathered and empties the list. Tests drive the session directly or through the scripted server.
 */
#pragma once

#include <gtest/gtest.h>

#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "support/Asserts.h"
#include "support/ScriptedServer.h"
#include "support/Sections.h"

using Members = ScriptedServer::Members;
using Line = ScriptedServer::Line;
using State = ConnectionState;
using Texts = std::vector<std::string>;

// The session at server time 1000, and an observer that notes all it hears.
class SessionTest : public testing::Test, public ServerProtocol {
protected:
    SessionTest() { Observer<ServerProtocol>::add(this, &session); }

    void serverEvent(const std::string& code, const Amf&) override { note("event " + code); }
    void serverAnswer(const std::string& sq, const Amf&) override { note("answer " + sq); }
    // *hooked is written only when takesErrors is set; otherwise the caller's value stays as it
    // was.
    void hookError(const std::string& sq, const std::string& err, bool* hooked) override {
        note("error " + sq + " " + err);
        if (takesErrors) *hooked = true;
    }
    void fullDisconnectWithFullReset(ReconnectReason reason, const std::string& text,
                                     const ServerErrorDesc& error) override {
        note("reset " + std::to_string(static_cast<int>(reason)) + " " + text + " " + std::to_string(error.errcode) +
             "," + std::to_string(error.cid) + "," + std::to_string(error.tm));
    }
    void checkConnectionSuccess() override { note("checked"); }
    void authorisationSuccess() override { note("authorised"); }
    void silentReconnectBegins() override { note("reconnect begins"); }
    void silentReconnectEnds() override { note("reconnect ends"); }

    Texts heard() { return std::exchange(notes, {}); }  // since the last call
    // Drops the notes of the login itself, so that the next heard() starts with what the test
    // does.
    void logIn() {
        server.logIn();
        heard();
    }
    // Gives one text per request in order, so comparing it with a list checks the number of
    // requests too.
    static Texts all(const char* key, const std::vector<Amf>& requests) {
        Texts values;
        for (const Amf& request : requests) values.push_back(request.getString(key, "none"));
        return values;
    }

    ScriptedServer server{1000};
    ServerConnection& session = *ServerConnection::instance();
    bool takesErrors = false;
    std::function<void()> whenHeard;

private:
    void note(const std::string& what) {
        notes.push_back(what);
        // Runs after the note is stored, so a test can call heard() or act on the session from
        // inside the callback. An empty function is skipped.
        if (whenHeard) whenHeard();
    }

    Texts notes;
};
