#pragma once

#include <map>
#include <string>

#include "GameLogic/Money/Money.h"
#include "GameLogic/Skill/SkillValues.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

// One level of a perk: what reaching it costs and what the perk gives then.
struct PerkLevel {
    PerkLevel() = default;
    explicit PerkLevel(const Amf& record);

    int level = 0;       // 0: no such level
    SkillValues skills;  // in place of the lower levels', not on top of them
    Money price;
};

// A lasting upgrade that the user buys level by level.
struct PerkArticle {
    PerkArticle() = default;
    explicit PerkArticle(const Amf& record);

    const PerkLevel& getLevel(int level) const;  // exactly that one, or nullPerkLevel

    int id = 0;  // as its record has it; the catalogue goes by the record's name in the section
    std::string title;
    std::string image;
    std::string description;
    std::string upgradeDescription;  // a format, to be filled with a level's skills by name
    bool hidden = false;
    std::map<int, PerkLevel> levels;
};

extern const PerkLevel nullPerkLevel;
extern const PerkArticle nullPerkArticle;

// The perks, from the section "perks". A reference that it gives is good until the section comes again.
class PerksHolder : public QKSingleton<PerksHolder>, public UpdateStaticAmfProtocol {
public:
    PerksHolder();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    const PerkArticle& getPerk(int id) const;
    const std::map<int, PerkArticle>& getPerks() const { return perkArticles; }

private:
    std::map<int, PerkArticle> perkArticles;
};

// use(id, value) for a record whose names are perk ids. The empty name is id 0; other names without a number are passed
// over.
template <class Use>
void forEachPerkEntry(const Amf& record, Use use) {
    forEachKeyed(record, [&](const std::string& name, const Amf& value) {
        int id = 0;
        if (name.empty() || readInt(name, &id)) use(id, value);
    });
}
