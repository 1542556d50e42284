#pragma once

#include <map>

#include "GameLogic/Skill/PerksHolder.h"
#include "Network/ServerConnection/ServerProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"

// How far the user's perks have come; UserController owns it.
class PerksController : public QKCallableProtocol, public ServerProtocol {
public:
    void update(const Amf& perks);  // from the user data; tells nobody

    int getLevelNum(int perkId) const { return valueOrZero(perkLevels, perkId); }
    const PerkLevel& getLevel(int perkId) const;      // the one reached; nullPerkLevel before the first
    const PerkLevel& getNextLevel(int perkId) const;  // nullPerkLevel at the top
    SkillValues getPerkSkills() const;                // what all levels reached give together

    // Pays, raises the level and tells PerkProtocol at once, without waiting for the server.
    void requestUpgradePerk(int perkId);

private:
    std::map<int, int> perkLevels;  // by perk id
};
