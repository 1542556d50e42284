#pragma once

#include <cstdint>
#include <string>

#include "Battle/Model/Players/BattlePlayerInfo.h"

class Amf;

// A co-op match as the server last described it. The owner queues, a helper is found, both prepare, and they fight.
// The server drives all of that; only what follows from the time alone is worked out here. Times are whole seconds of
// server time: one below 1 is not set and never passes, and one that is reached has passed.
struct BattleCoopState {
    enum Status : int32_t {  // the server may send others
        STATUS_NONE = 0,
        STATUS_SEARCHING = 1,
        STATUS_PREPARING = 2,
        STATUS_FIGHTING = 3,
        STATUS_FIGHT_OVER = 4,
    };

    BattleCoopState() = default;
    explicit BattleCoopState(const Amf& record);

    // The status as it must be by now. When a preparation runs out the helper is free, and the owner searches on.
    Status getActualOwnerStatus() const;
    Status getActualHelperStatus() const;
    Status getActualStatus(int userId) const;  // in his role; none when he has no role

    bool isSearchExpired() const;
    bool isPrepareExpired() const;
    bool isFightExpired() const;
    int getFightCooldown() const;  // when the fight must be over; 0 before its start

    Status status = STATUS_NONE;  // as it was sent
    int pointId = 0;
    std::string fightId;  // names the room in which the two devices meet
    int randseed = 0;
    BattlePlayerInfo owner;
    BattlePlayerInfo helper;
    int maxSearchCooldown = 0;   // when the search ends
    int fightStartCooldown = 0;  // when the preparation ends
    int startTime = 0;           // of the fight
    int resurrections = 0;       // that this user has bought in it so far
};

// An invitation to help another user.
struct BattleCoopInvite {
    BattleCoopInvite() = default;
    explicit BattleCoopInvite(const Amf& record);

    bool isExpired() const;

    int inviteId = 0;  // 0: no invitation
    int pointId = 0;
    int cooldown = 0;  // server time at which it expires; without one it has expired
    int ownerId = 0;
    std::string ownerName;
    int ownerGender = 0;
};

extern const BattleCoopInvite nullBattleCoopInvite;
