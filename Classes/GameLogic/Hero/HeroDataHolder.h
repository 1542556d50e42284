#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "GameLogic/Money/Money.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

enum class AbilSlot : uint8_t {
    Primary = 1,
    Second = 2,
};

// One level of an ability: what reaching it costs and what the ability does then.
struct AbilLevel {
    AbilLevel() = default;
    explicit AbilLevel(const Amf& record);

    int level = 0;  // 0: no such level
    Money price;
    Amf params{0};  // the whole record: "damage", "num", "steps", "msec", by the ability's kind
};

struct AbilArticle {
    AbilArticle() = default;
    explicit AbilArticle(const Amf& record);

    const AbilLevel& getLevel(int level) const;  // exactly that one, or nullAbilLevel

    int id = 0;          // 0: no ability
    std::string choice;  // its kind: "hitAll", "hitFirst", "hitStrongest", "pushOut" or "freeze"
    std::string name;
    std::string description;
    std::string image;
    std::string smallImage;  // of its effect on the battle field
    int rage = 0;            // what one cast costs
    std::map<int, AbilLevel> levels;
};

struct HeroArticle {
    HeroArticle() = default;
    explicit HeroArticle(const Amf& record);

    const AbilArticle& getAbilForSlot(AbilSlot slot) const;  // nullAbilArticle for an empty slot

    int id = 0;  // 0: no hero
    std::string image;
    std::map<AbilSlot, int> abils;  // ids; empty slots are missing
};

extern const AbilLevel nullAbilLevel;
extern const AbilArticle nullAbilArticle;
extern const HeroArticle nullHeroArticle;

// The heroes and their abilities, from the sections "heroes" and "abilities". A reference that it gives is good until
// that section comes again.
class HeroDataHolder : public QKSingleton<HeroDataHolder>, public UpdateStaticAmfProtocol {
public:
    HeroDataHolder();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    const HeroArticle& getHero(int id) const;
    const AbilArticle& getAbil(int id) const;

private:
    std::map<int, HeroArticle> heroes;
    std::map<int, AbilArticle> abils;
};
