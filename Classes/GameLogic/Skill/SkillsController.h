#pragma once

#include <string>

#include "GameLogic/Skill/SkillValues.h"
#include "Network/ServerConnection/ServerProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"

struct BattlePlayerStats;

// The user's skills; UserController owns it. A skill's value is the sum of everybody's default, the user's own value
// and what his perks give.
class SkillsController : public QKCallableProtocol, public ServerProtocol {
public:
    SkillsController();
    void update(const Amf& skills);  // from the user data

    int getSkillValue(const std::string& skill) const;
    BattlePlayerStats getBattleSkills() const;

    // Of the user's own value only, for rewards
    void addSkillValue(const std::string& skill, int amount) { addTo(userSkills, skill, amount); }
    void setSkillValue(const std::string& skill, int value) { userSkills[skill] = value; }

private:
    SkillValues userSkills;
};
