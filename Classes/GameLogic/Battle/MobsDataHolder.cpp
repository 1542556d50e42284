/*
 * Turns records of static data into mob articles and skins and finds them by id. The constructor
 * subscribes to the data, and each arriving section replaces its whole map. An article keeps only
 * the id of its skin and looks it up on every call, so the two sections may come in either order.
 * Arithmetic on the stats works number by number.
 */
#include "GameLogic/Battle/MobsDataHolder.h"

#include "Common/Numbers.h"
#include "GameLogic/AdminData.h"
#include "QK/Observer/Observer.h"

const MobArticle nullMobArticle;
const MobSkin nullMobSkin;
const MobModifierArticle nullMobModifierArticle;

namespace {

struct KindTraits {
    const char* code;
    MobKind kind;
    int tier;
    int size;  // in cells, both ways
};
const KindTraits kinds[] = {
    {"LOOSER", MobKind::LOOSER, 1, 1}, {"SOLDIER", MobKind::SOLDIER, 1, 1},     {"SHOOTER", MobKind::SHOOTER, 2, 1},
    {"HEALER", MobKind::HEALER, 2, 1}, {"MINI_BOSS", MobKind::MINI_BOSS, 3, 2}, {"MIDI_BOSS", MobKind::MIDI_BOSS, 3, 3},
};

}  // namespace

// Going through float keeps the product from overflowing int, at the price of exactness above
// 2^24: 16777217 at 1000 per mille gives 16777216. For 15 at 250 the product is 3.75 and the
// result 3.
int perMilleOf(int base, int perMille) {
    const float factor = static_cast<float>(perMille) / 1000.0f;
    return toInt(factor * static_cast<float>(base));
}

MobStats::MobStats(const Amf& record)
    : maxHp(record.at("maxHp").intValue()),
      shoot(record.at("shoot").intValue()),
      heal(record.at("heal").intValue()),
      damage(record.at("damage").intValue()) {}

MobStats& MobStats::operator+=(const MobStats& other) {
    maxHp = wrappingSum(maxHp, other.maxHp);
    shoot = wrappingSum(shoot, other.shoot);
    heal = wrappingSum(heal, other.heal);
    damage = wrappingSum(damage, other.damage);
    return *this;
}

// Gives the share alone, not the base with the share added: maxHp 200 at 250 per mille gives 50. A
// zero in perMille makes that number zero.
MobStats operator*(const MobStats& base, const MobStats& perMille) {
    return {perMilleOf(base.maxHp, perMille.maxHp), perMilleOf(base.shoot, perMille.shoot),
            perMilleOf(base.heal, perMille.heal), perMilleOf(base.damage, perMille.damage)};
}

MobSkin::MobSkin(const Amf& record)
    : id(record.at("id").intValue()),
      skeleton(record.at("skeleton").stringValue()),
      atlas(record.at("atlas").stringValue()),
      skin(record.at("skin").stringValue()),
      animIdle(record.at("animIdle").stringValue()),
      animWound(record.at("animWound").stringValue()),
      animDeath(record.at("animDeath").stringValue()),
      animAbil(record.at("animAbil").stringValue()) {}

MobArticle::MobArticle(const Amf& record)
    : id(record.at("id").intValue()),
      name(record.at("name").stringValue()),
      techName(record.at("techName").stringValue()),
      skin(record.at("skin").intValue()),
      rageForKill(record.at("rageForKill").intValue()) {
    // A code that isn't in the table leaves the defaults: kind NONE, tier 0 and one cell each way.
    const std::string code = record.at("kind").at("code").stringValue();
    for (const KindTraits& traits : kinds) {
        if (code != traits.code) continue;
        kind = traits.kind;
        tier = traits.tier;
        width = height = traits.size;
    }

    const Amf& abil = record.at("abil");
    const std::string abilCode = abil.at("code").stringValue();
    if (abilCode != "none") abilData["abils"].add(abil);

    // Power goes into the one number that the ability's code names: "heal" with power 30 sets heal
    // to 30 and leaves shoot at 0. An ability with another code is still listed in abilData but
    // changes no number here.
    stats.maxHp = record.at("baseHP").intValue();
    stats.damage = record.at("baseAttack").intValue();
    if (abilCode == "shoot") stats.shoot = abil.at("power").intValue();
    if (abilCode == "heal") stats.heal = abil.at("power").intValue();
}

const MobSkin& MobArticle::getSkin() const { return MobsDataHolder::instance()->getSkin(skin); }

MobsDataHolder::MobsDataHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

// Sections with other names are ignored.
void MobsDataHolder::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    if (section == "mobs") {
        mobs = readArticles<MobArticle>(*data);
    } else if (section == "mobSkins") {
        skins = readArticles<MobSkin>(*data);
    }
}

const MobArticle& MobsDataHolder::getMob(int id) const { return findArticle(mobs, id, nullMobArticle); }

const MobSkin& MobsDataHolder::getSkin(int id) const { return findArticle(skins, id, nullMobSkin); }

const MobModifierArticle& MobsDataHolder::getModifier(int id) const {
    return findArticle(modifiers, id, nullMobModifierArticle);
}

const MobArticle& MobsDataHolder::getArticleForOrder(int position) const {
    return articleForOrder(mobs, position, nullMobArticle);
}
