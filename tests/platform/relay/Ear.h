/*
 * Gives relay tests a client together with a listener that keeps a readable record of its
 * callbacks. A test calls connect, join or raise, services the client itself, and compares what
 * take returns with the expected lines. Nothing here services the client, so lines appear only
 * when the test does so.
 */
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "relay/Client.h"

// A client that writes down what it hears, a line for each call: "join return 1", "entered 2 of 1 2", "event 1 102".
class Ear : public ExitGames::LoadBalancing::Listener {
public:
    using JString = ExitGames::Common::JString;
    using Hashtable = ExitGames::Common::Hashtable;
    using Object = ExitGames::Common::Object;

    // The protocol is narrowed to one byte on its way to the client.
    explicit Ear(const std::string& name, int protocol = 0, const std::string& application = "app");

    void connect(const std::string& address = "");  // as the user "<name>_1"
    void connectAs(const std::string& userId, const std::string& address = "");
    void join(const std::string& room, int emptyRoomTtl = 0);
    // Returns the client's answer, which is false while it is disconnected.
    bool raise(uint8_t code, const Hashtable& content = {});
    // Leaves the record empty, so each comparison covers only the lines since the last take.
    std::vector<std::string> take() { return std::exchange(heard, {}); }

    const std::string name;
    std::vector<std::string> heard;
    std::function<void(const std::string& line)> onLine;  // may do with the client whatever it likes
    Hashtable content;                                    // of the last event
    // Held by pointer so that a test can destroy it, even from onLine. Declared last, it is also
    // destroyed first, while the members its callbacks use still exist.
    std::unique_ptr<ExitGames::LoadBalancing::Client> client;

private:
    void hear(const std::string& line);

    void debugReturn(int level, const JString& text) override;
    void connectionErrorReturn(int code) override;
    void clientErrorReturn(int code) override;
    void warningReturn(int code) override;
    void serverErrorReturn(int code) override;
    void joinRoomEventAction(int, const std::vector<int>&, const ExitGames::LoadBalancing::Player&) override;
    void leaveRoomEventAction(int, bool) override;
    void customEventAction(int, uint8_t, const Object&) override;
    void connectReturn(int, const JString&, const JString&) override;
    void disconnectReturn() override;
    // The callbacks with empty bodies leave no line, so a test cannot notice them through take.
    void createRoomReturn(int, const Hashtable&, const Hashtable&, int, const JString&) override {}
    void joinOrCreateRoomReturn(int, const Hashtable&, const Hashtable&, int, const JString&) override;
    void joinRoomReturn(int, const Hashtable&, const Hashtable&, int, const JString&) override {}
    void joinRandomRoomReturn(int, const Hashtable&, const Hashtable&, int, const JString&) override {}
    void leaveRoomReturn(int, const JString&) override {}
    void joinLobbyReturn() override {}
    void leaveLobbyReturn() override {}
    void roomPropertiesChange(const Hashtable&) override;
};

using Lines = std::vector<std::string>;
