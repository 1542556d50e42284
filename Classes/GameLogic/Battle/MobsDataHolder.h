#pragma once

#include <map>
#include <string>

#include "QK/AMF/Amf.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

// A mob's numbers, or a bonus on each of them in per mille.
struct MobStats {
    MobStats() = default;
    MobStats(int maxHp, int shoot, int heal, int damage) : maxHp(maxHp), shoot(shoot), heal(heal), damage(damage) {}
    explicit MobStats(const Amf& record);

    MobStats& operator+=(const MobStats& other);
    bool isEmpty() const { return !maxHp && !shoot && !heal && !damage; }

    int maxHp = 0;
    int shoot = 0;   // what its shot takes from each player
    int heal = 0;    // per mille of the healed mob's maxHp
    int damage = 0;  // what it takes from each player when it gets through
};

// Per mille of each number, in single precision and cut towards zero.
MobStats operator*(const MobStats& base, const MobStats& perMille);
int perMilleOf(int base, int perMille);

enum class MobKind : int {
    NONE = 0,
    LOOSER = 1,
    SOLDIER = 2,
    SHOOTER = 3,
    HEALER = 4,
    MINI_BOSS = 5,
    MIDI_BOSS = 6,
};

// How a mob looks: its skeleton and the names of its animations.
struct MobSkin {
    MobSkin() = default;
    explicit MobSkin(const Amf& record);

    int id = 0;  // 0: no skin
    std::string skeleton;
    std::string atlas;
    std::string skin;
    std::string animIdle;
    std::string animWound;
    std::string animDeath;
    std::string animAbil;
};

struct MobArticle {
    MobArticle() = default;
    explicit MobArticle(const Amf& record);

    const MobSkin& getSkin() const;

    int id = 0;  // 0: no mob
    std::string name;
    std::string techName;
    int skin = 0;
    int rageForKill = 0;  // for the player whose bullet kills it
    MobStats stats;
    MobKind kind = MobKind::NONE;
    int tier = 0;   // 0 to 3, by kind
    int width = 1;  // in cells, by kind
    int height = 1;
    Amf abilData;  // its abilities, listed under "abils"; undefined when it has none
};

// A change of a mob's numbers that the battle may draw for it.
struct MobModifierArticle {
    int id = 0;      // 0: none
    int value = 0;   // per mille
    int weight = 0;  // its chances in the draw
    int count = 1;
};

extern const MobArticle nullMobArticle;
extern const MobSkin nullMobSkin;
extern const MobModifierArticle nullMobModifierArticle;

// The mobs and their looks, from the sections "mobs" and "mobSkins". A reference that it gives is good until that
// section comes again.
class MobsDataHolder : public QKSingleton<MobsDataHolder>, public UpdateStaticAmfProtocol {
public:
    MobsDataHolder();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    const MobArticle& getMob(int id) const;
    const MobSkin& getSkin(int id) const;
    const MobModifierArticle& getModifier(int id) const;
    const MobArticle& getArticleForOrder(int position) const;  // by id

    int getMobsCount() const { return static_cast<int>(mobs.size()); }
    const std::map<int, MobModifierArticle>& getModifiers() const { return modifiers; }

private:
    std::map<int, MobArticle> mobs;
    std::map<int, MobSkin> skins;
    std::map<int, MobModifierArticle> modifiers;  // no section fills it
};
