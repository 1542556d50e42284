/*
 * Turns each callback of the client into a short line of text and passes it to hear, which stores
 * it and then runs the test's own reaction. The connecting, joining and raising methods fill in
 * the client's option objects, so that tests name only what matters to them. Some lines also carry
 * a check, adding a remark when the room's player list disagrees with the event.
 */
#include "Ear.h"

using namespace ExitGames::LoadBalancing;

// The client gets this object as its listener while it is still being constructed; the members
// that the callbacks use are declared before the client and so exist already.
Ear::Ear(const std::string& name, int protocol, const std::string& application)
    : name(name), client(std::make_unique<Client>(*this, application, "1.0", uint8_t(protocol), true, uint8_t(0))) {
    client->setDebugOutputLevel(2);
}

void Ear::connect(const std::string& address) { connectAs(name + "_1", address); }

void Ear::connectAs(const std::string& userId, const std::string& address) {
    AuthenticationValues authentication;
    authentication.setUserID(userId);
    client->connect(authentication, name, address, 0);
}

void Ear::join(const std::string& room, int emptyRoomTtl) {
    RoomOptions options;
    options.setPublishUserID(true);
    options.setEmptyRoomTtl(emptyRoomTtl);
    // Creates the room if it is missing, so the first player and later ones use the same call.
    client->opJoinOrCreateRoom(room, options, 0, {});
}

bool Ear::raise(uint8_t code, const Hashtable& content) {
    RaiseEventOptions options;
    options.setEventCaching(5);
    options.setReceiverGroup(1);
    // With these options the sender hears its own event as well: tests with a single player wait
    // for "event 1 100".
    return client->opRaiseEvent(true, content, code, options);
}

void Ear::hear(const std::string& line) {
    heard.push_back(line);
    // The line is stored first, so that onLine can take it. This must stay the last step, because
    // onLine may destroy the client.
    if (onLine) onLine(line);
}

void Ear::debugReturn(int level, const JString&) { hear("debug " + std::to_string(level)); }
void Ear::connectionErrorReturn(int code) { hear("connection error " + std::to_string(code)); }
void Ear::clientErrorReturn(int code) { hear("client error " + std::to_string(code)); }
void Ear::warningReturn(int code) { hear("warning " + std::to_string(code)); }
void Ear::serverErrorReturn(int code) { hear("server error " + std::to_string(code)); }

void Ear::joinRoomEventAction(int number, const std::vector<int>& numbers, const Player& player) {
    std::string line = "entered " + std::to_string(number) + " of";
    for (int other : numbers) line += " " + std::to_string(other);
    // The room already shows the newcomer.
    const Player* listed = client->getCurrentlyJoinedRoom().getPlayerForNumber(number);
    // The remark changes the line, so a test that expects "entered 1 of 1" also checks the player
    // list and the user id.
    if (!listed || listed->getUserID() != player.getUserID()) line += ", not listed";
    hear(line);
}

void Ear::leaveRoomEventAction(int number, bool) {
    // The player should already be gone from the room when leaving is told.
    const bool listed = client->getCurrentlyJoinedRoom().getPlayerForNumber(number);
    hear("left " + std::to_string(number) + (listed ? ", still listed" : ""));
}

void Ear::customEventAction(int number, uint8_t code, const Object& value) {
    // Stored before hear, so that onLine can read it. An event whose value is not a table leaves
    // the earlier content in place.
    if (const auto* table = value.get<Hashtable>()) content = *table;
    hear("event " + std::to_string(number) + " " + std::to_string(code));
}

void Ear::connectReturn(int code, const JString&, const JString&) { hear("connect return " + std::to_string(code)); }
void Ear::disconnectReturn() { hear("disconnect return"); }

void Ear::joinOrCreateRoomReturn(int number, const Hashtable&, const Hashtable&, int code, const JString&) {
    // A code of 0 is left out: success reads "join return 1", failure "join return 0 code 7".
    hear("join return " + std::to_string(number) + (code ? " code " + std::to_string(code) : ""));
}

void Ear::roomPropertiesChange(const Hashtable& changes) { hear("properties " + std::to_string(changes.size())); }
