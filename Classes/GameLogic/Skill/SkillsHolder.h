#pragma once

#include <map>
#include <string>

#include "GameLogic/Skill/SkillValues.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

// What the admin data says of skills, in the sections "skillsKeys", "userSettings" and "skills".
class SkillsHolder : public QKSingleton<SkillsHolder>, public UpdateStaticAmfProtocol {
public:
    // The names of the skills that become a player's BattlePlayerStats.
    struct BattleSkillKeys {
        std::string hpKey;
        std::string hpMultKey;
        std::string bulletsNumKey;
        std::string bulletPowerKey;
        std::string bulletPowerMultKey;
        std::string aimDistKey;
    };

    SkillsHolder();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    const BattleSkillKeys& getBattleSkillKeys() const { return battleSkillKeys; }
    const SkillValues& getDefaultSkills() const { return defaultSkills; }
    std::string getTranslation(const std::string& code) const;  // the code itself when it has no title

private:
    void addTitles(const Amf& section);

    BattleSkillKeys battleSkillKeys;
    SkillValues defaultSkills;                       // what every user starts with
    std::map<std::string, std::string> skillTitles;  // by code; a later delivery only adds and replaces
};
