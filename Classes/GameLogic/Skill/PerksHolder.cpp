/*
 * Builds the catalogue of perks from the section "perks" and answers lookups in it. Failed lookups
 * give the null objects, so calls can be chained: an unknown perk gives nullPerkArticle, which has
 * no levels, and its getLevel() then gives nullPerkLevel.
 */
#include "GameLogic/Skill/PerksHolder.h"

#include "GameLogic/AdminData.h"
#include "QK/Observer/Observer.h"

const PerkLevel nullPerkLevel;
const PerkArticle nullPerkArticle;

PerkLevel::PerkLevel(const Amf& record)
    : level(record.at("level").intValue()), skills(readSkillValues(record.at("skills"))), price(record.at("price")) {}

PerkArticle::PerkArticle(const Amf& record)
    : id(record.at("id").intValue()),
      title(record.at("title").stringValue()),
      image(record.at("image").stringValue()),
      description(record.at("description").stringValue()),
      upgradeDescription(record.at("upgradeDescription").stringValue()),
      hidden(record.at("hidden").intValue() != 0),
      levels(readArticles(record.at("levels"), &PerkLevel::level)) {}

const PerkLevel& PerkArticle::getLevel(int level) const { return findArticle(levels, level, nullPerkLevel); }

PerksHolder::PerksHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

void PerksHolder::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    if (section != "perks") return;
    perkArticles.clear();
    // Where two names read as the same id, the first record stays. The cleared map makes sure that
    // perks gone from the section don't linger.
    forEachPerkEntry(*data, [&](int perkId, const Amf& record) { perkArticles.try_emplace(perkId, record); });
}

const PerkArticle& PerksHolder::getPerk(int id) const { return findArticle(perkArticles, id, nullPerkArticle); }
