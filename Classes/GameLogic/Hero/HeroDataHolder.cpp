/*
 * Turns the admin sections "abilities" and "heroes" into articles and looks them up by id. A
 * hero's article keeps only the ids of its abilities, and getAbilForSlot resolves them at each
 * call, so the two sections may come in either order. Missing levels and empty slots give the
 * shared null objects, which callers recognise by a level or id of 0.
 */
#include "GameLogic/Hero/HeroDataHolder.h"

#include "GameLogic/AdminData.h"
#include "QK/Observer/Observer.h"

const AbilLevel nullAbilLevel;
const AbilArticle nullAbilArticle;
const HeroArticle nullHeroArticle;

AbilLevel::AbilLevel(const Amf& record)
    : level(record.at("level").intValue()), price(record.at("price")), params(record) {}

AbilArticle::AbilArticle(const Amf& record)
    : id(record.at("id").intValue()),
      choice(record.at("levels").at("choice").stringValue()),
      name(record.at("name").stringValue()),
      description(record.at("description").stringValue()),
      image(record.at("image").stringValue()),
      smallImage(record.at("smallImage").stringValue()),
      rage(record.at("rage").intValue()) {
    // The key is the record's own level, not its place in the list. Of two records with one level,
    // emplace keeps the first.
    forEachInAdminList(record.at("levels").at("a"), [&](const Amf& element) {
        AbilLevel level(element);
        levels.emplace(level.level, level);
    });
}

const AbilLevel& AbilArticle::getLevel(int level) const {
    const auto found = levels.find(level);
    return found == levels.end() ? nullAbilLevel : found->second;
}

HeroArticle::HeroArticle(const Amf& record) : id(record.at("id").intValue()), image(record.at("image").stringValue()) {
    const int primary = record.at("primaryAbil").intValue();
    // An id of 0 or less stays out of the map, so that Hero, which searches these values, doesn't
    // take it for an ability that the hero has.
    if (primary > 0) abils[AbilSlot::Primary] = primary;
    const int second = record.at("secondAbil").intValue();
    if (second > 0) abils[AbilSlot::Second] = second;
}

const AbilArticle& HeroArticle::getAbilForSlot(AbilSlot slot) const {
    const auto found = abils.find(slot);
    return found == abils.end() ? nullAbilArticle : HeroDataHolder::instance()->getAbil(found->second);
}

HeroDataHolder::HeroDataHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

void HeroDataHolder::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    if (section == "abilities") {
        // Replaces the map instead of merging into it: an ability that the new section lacks is
        // gone afterwards.
        abils = readArticles<AbilArticle>(*data);
    } else if (section == "heroes") {
        heroes = readArticles<HeroArticle>(*data);
    }
}

const HeroArticle& HeroDataHolder::getHero(int id) const { return findArticle(heroes, id, nullHeroArticle); }

const AbilArticle& HeroDataHolder::getAbil(int id) const { return findArticle(abils, id, nullAbilArticle); }
