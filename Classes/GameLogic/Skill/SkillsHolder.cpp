/*
 * Takes three sections of the admin data as they are delivered and keeps what they say of skills;
 * other sections are ignored. No branch reads what another has stored, so the order of delivery
 * doesn't matter.
 */
#include "GameLogic/Skill/SkillsHolder.h"

#include "QK/Observer/Observer.h"

SkillsHolder::SkillsHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

void SkillsHolder::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    if (section == "skillsKeys") {
        battleSkillKeys.hpKey = data->at("hpKey").stringValue();
        battleSkillKeys.hpMultKey = data->at("hpMultKey").stringValue();
        battleSkillKeys.bulletsNumKey = data->at("bulletsNumKey").stringValue();
        battleSkillKeys.bulletPowerKey = data->at("bulletPowerKey").stringValue();
        battleSkillKeys.bulletPowerMultKey = data->at("bulletPowerMultKey").stringValue();
        battleSkillKeys.aimDistKey = data->at("aimDistKey").stringValue();
    } else if (section == "userSettings") {
        // Assigned whole, unlike the titles: a skill missing from a later delivery loses its
        // default.
        defaultSkills = readSkillValues(data->at("skills"));
    } else if (section == "skills") {
        addTitles(*data);
    }
}

std::string SkillsHolder::getTranslation(const std::string& code) const {
    const auto found = skillTitles.find(code);
    return found == skillTitles.end() ? code : found->second;
}

void SkillsHolder::addTitles(const Amf& section) {
    forEachKeyed(section, [&](const std::string&, const Amf& record) {
        const std::string title = record.at("displayTitle").stringValue();
        // A record with an empty title leaves an earlier title in place; without one,
        // getTranslation gives the code.
        if (!title.empty()) skillTitles[record.at("code").stringValue()] = title;
    });
}
