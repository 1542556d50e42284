/*
 * Builds a co-op match and an invitation from the server's records, and works out from their
 * deadlines what they have become by now. Nothing here writes a result back: each getter starts
 * from the sent status and the present server time, so two calls can differ without new data. The
 * same match can read differently for its owner and its helper, so getActualStatus looks for the
 * user's role first.
 */
#include "GameLogic/Battle/BattleCoopState.h"

#include "GameLogic/AdminData.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Skill/SkillsHolder.h"
#include "Utils/TimeUtils.h"

namespace {

bool hasPassed(int deadline) { return deadline >= 1 && TimeUtils::serverTime() >= deadline; }

BattlePlayerStats readStats(const Amf& skills) {
    // The names of the stats come from SkillsHolder as it is at this moment; stats once read
    // aren't worked out again.
    const SkillsHolder::BattleSkillKeys& keys = SkillsHolder::instance()->getBattleSkillKeys();
    BattlePlayerStats stats;
    stats.hp = skills.at(keys.hpKey).intValue();
    stats.hpMult = skills.at(keys.hpMultKey).intValue();
    stats.bulletsNum = skills.at(keys.bulletsNumKey).intValue();
    stats.bulletPower = skills.at(keys.bulletPowerKey).intValue();
    stats.bulletPowerMult = skills.at(keys.bulletPowerMultKey).intValue();
    stats.aimDist = skills.at(keys.aimDistKey).intValue();
    return stats;
}

// A player lies spread over four keys, which begin with his role.
BattlePlayerInfo readPlayer(const Amf& record, const std::string& role) {
    // For the role "owner" the keys are "ownerParams", "ownerId", "owner" and "ownerBoosters".
    const Amf& params = record.at(role + "Params");
    BattlePlayerInfo player;
    player.id = record.at(role + "Id").intValue();
    player.gender = params.at("gender").intValue();
    player.name = params.at("name").stringValue();
    player.hero = Hero(BattleSettings::instance()->getHero(), record.at(role).at("hero"));
    player.stats = readStats(params.at("skills"));
    forEachInAdminList(record.at(role + "Boosters"), [&](const Amf& id) { player.busters.push_back(id.intValue()); });
    return player;
}

}  // namespace

BattleCoopState::BattleCoopState(const Amf& record)
    : status(Status{record.at("status").intValue()}),
      pointId(record.at("pointId").intValue()),
      fightId(record.at("fightId").stringValue()),
      randseed(record.at("randseed").intValue()),
      owner(readPlayer(record, "owner")),
      helper(readPlayer(record, "helper")),
      maxSearchCooldown(record.at("maxSearchCooldown").intValue()),
      fightStartCooldown(record.at("fightStartCooldown").intValue()),
      startTime(record.at("startTime").intValue()),
      resurrections(record.at("resurrections").intValue()) {}

BattleCoopState::Status BattleCoopState::getActualOwnerStatus() const {
    // A preparation that ran out is judged as a search, by the search's own deadline. With
    // fightStartCooldown 100 and maxSearchCooldown 160, STATUS_PREPARING reads as preparing at 99,
    // searching at 100 and none at 160.
    const bool isSearching = status == STATUS_SEARCHING || (status == STATUS_PREPARING && isPrepareExpired());
    if (isSearching) return isSearchExpired() ? STATUS_NONE : STATUS_SEARCHING;
    if (status == STATUS_FIGHTING && isFightExpired()) return STATUS_FIGHT_OVER;
    return status;
}

BattleCoopState::Status BattleCoopState::getActualHelperStatus() const {
    if (status == STATUS_PREPARING && isPrepareExpired()) return STATUS_NONE;
    if (status == STATUS_FIGHTING && isFightExpired()) return STATUS_FIGHT_OVER;
    return status;
}

BattleCoopState::Status BattleCoopState::getActualStatus(int userId) const {
    // The owner's role is tested first, so it wins if both ids are the same.
    if (owner.id == userId) return getActualOwnerStatus();
    return helper.id == userId ? getActualHelperStatus() : STATUS_NONE;
}

bool BattleCoopState::isSearchExpired() const { return hasPassed(maxSearchCooldown); }

bool BattleCoopState::isPrepareExpired() const { return hasPassed(fightStartCooldown); }

bool BattleCoopState::isFightExpired() const { return hasPassed(getFightCooldown()); }

int BattleCoopState::getFightCooldown() const {
    // A start at 1000 and a longest duration of 180 give 1180. The 0 for a fight without a start
    // is no deadline to hasPassed, so such a fight doesn't expire.
    return startTime < 1 ? 0 : wrappingSum(startTime, BattleSettings::instance()->getCoopFightMaxDiration());
}

const BattleCoopInvite nullBattleCoopInvite;

BattleCoopInvite::BattleCoopInvite(const Amf& record)
    : inviteId(record.at("inviteId").intValue()),
      pointId(record.at("pointId").intValue()),
      cooldown(record.at("cooldown").intValue()),
      ownerId(record.at("ownerId").intValue()),
      ownerName(record.at("ownerName").stringValue()),
      ownerGender(record.at("ownerGender").intValue()) {}

// hasPassed won't do here: it would let an invitation without a cooldown live for ever.
bool BattleCoopInvite::isExpired() const { return TimeUtils::serverTime() >= cooldown; }
