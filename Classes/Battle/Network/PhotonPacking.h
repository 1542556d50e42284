#pragma once

#include <cstdint>
#include <iosfwd>

#include "Battle/Model/Players/BattlePlayerCommand.h"
#include "relay/Values.h"

// What the two devices of a co-op battle send each other: events with a code, and a table of numbers under byte keys.
// Both must read and write the same, so nothing here may change without the other side.
namespace PhotonPacking {

using Table = ExitGames::Common::Hashtable;

enum Packet : uint8_t { START = 100, UNKNOWN, ATTACK, ABIL, RISE };
std::ostream& operator<<(std::ostream& out, Packet packet);  // its name; UNKNOWN for any other code

constexpr uint8_t RTT_KEY = 200;  // in every command: the sender's round-trip time in ms, at most 255

// A device proposes when the fight begins.
struct Start {
    int startTime = 0;  // relay server time, ms
    int senderId = 0;   // game user id
};

Table packHeader(const BattleCommandHeader& header);  // how every command begins; a resurrection is nothing more
Table pack(const BattlePlayerAttackCommand& attack);
Table pack(const BattlePlayerAbilCommand& abil);

// What is missing, or of another type, reads as 0.
void unpack(BattlePlayerAttackCommand& attack, const Table& table);
void unpack(BattlePlayerAbilCommand& abil, const Table& table);
void unpack(BattlePlayerRiseCommand& rise, const Table& table);
void unpack(Start& start, const Table& table);

template <class T>
T read(const Table& table, uint8_t key) {
    const ExitGames::Common::Object* value = table.find(key);
    const T* typed = value ? value->get<T>() : nullptr;
    return typed ? *typed : T();
}

}  // namespace PhotonPacking
