/*
 * Checks how sections of server data become the articles the game looks up: activators, mobs,
 * heroes, boosters, encounters and battle settings. A test delivers a section, the singleton
 * holder listening for it replaces what it had, and lookups then show the result. Holders must
 * exist before the delivery, which is why some tests call instance() first. Unknown ids are
 * answered with an empty article rather than an error. What was delivered outlives the test, so
 * the order of deliveries within one matters.
 */
#include <gtest/gtest.h>

#include <climits>

#include "GameLogic/Battle/ActivatorDataHolder.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Battle/MobsDataHolder.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Hero/Hero.h"
#include "GameLogic/Map/MapPointArticle.h"
#include "GameLogic/Records.h"
#include "QK/Observer/Observer.h"
#include "support/Asserts.h"
#include "support/Sections.h"

// All sections are read by the same rule; activators stand for all.
TEST(Catalogue, ReadsListsAndRecords) {
    const ActivatorDataHolder& holder = *ActivatorDataHolder::instance();
    const auto activator = [](int id, const char* name) { return Record{{"id", id}, {"techName", name}}; };
    Amf both = List{activator(1, "by index")};
    both["a"] = activator(1, "by name");
    both["b"] = activator(2, "by name");
    // Of two entries with the same id the first stays. In a section with both indexes and names
    // the indexed entries count and the named ones are passed over, so activator 2 is not found
    // there; rewards do it the other way round.
    struct {
        const char* what;
        Amf section;
        std::string first, second;  // names of activators 1 and 2
    } const cases[] = {
        {"a list", List{activator(2, "b"), activator(1, "a")}, "a", "b"},
        {"a record, whose names don't count", Record{{"7", activator(1, "a")}, {"8", activator(2, "b")}}, "a", "b"},
        {"the same id twice", List{activator(1, "a"), activator(1, "b")}, "a", ""},
        {"more names than indexes", both, "by index", ""},
        {"a number", 5, "", ""},
        {"nothing", List{}, "", ""},
    };
    for (const auto& test : cases) {
        // Puts the old names in before each case. Whatever is delivered next, even a number or an
        // empty list, has to clear them.
        deliver("activator", List{activator(1, "old"), activator(2, "old")});
        // Section names are matched to the letter, so this one must change nothing.
        deliver("Activator", List{});
        EXPECT_EQ(holder.getActivator(1).techName, "old");
        deliver("activator", test.section);
        EXPECT_EQ(holder.getActivator(1).techName, test.first) << test.what;
        EXPECT_EQ(holder.getActivator(2).techName, test.second) << test.what;
    }

    // On every device in the same order
    deliver("activator", List{activator(3, "c"), activator(1, "a"), activator(2, "b")});
    // Places count from 0 along rising ids, whatever the order of delivery. A place below 0 gives
    // the first article, one past the end an empty article with id 0.
    const std::pair<int, int> places[] = {{-1, 1}, {0, 1}, {1, 2}, {2, 3}, {3, 0}};
    for (const auto& [place, id] : places) EXPECT_EQ(holder.getArticleForOrder(place).id, id) << place;
}

TEST(Catalogue, KnowsActivatorKinds) {
    const std::pair<const char*, ActivatorKind> kinds[] = {{"BULLETS", ActivatorKind::BULLETS},
                                                           {"BOMB", ActivatorKind::BOMB},
                                                           {"freeze", ActivatorKind::NONE},
                                                           {"", ActivatorKind::NONE}};
    for (const auto& [name, kind] : kinds) {
        // An unknown kind becomes NONE, yet the parameters are kept.
        const ActivatorArticle article(Record{{"params", Record{{"kind", name}, {"num", 3}}}});
        EXPECT_EQ(article.kind, kind) << name;
        EXPECT_EQ(article.params.at("num").intValue(), 3);
    }
}

TEST(Catalogue, ReadsMobs) {
    // The power of 40 becomes the shoot or the heal value, depending on the ability's code, and
    // none of them for other codes. The kind decides tier and size; an unknown kind gets tier 0
    // and size 1. Only the code "none" leaves the list of abilities empty: an empty code still
    // makes one entry.
    struct {
        const char *kind, *abil;
        int tier, size, shoot, heal, abils;
    } const cases[] = {
        {"SHOOTER", "shoot", 2, 1, 40, 0, 1},    {"HEALER", "heal", 2, 1, 0, 40, 1},
        {"MINI_BOSS", "inspire", 3, 2, 0, 0, 1}, {"MIDI_BOSS", "none", 3, 3, 0, 0, 0},
        {"Soldier", "", 0, 1, 0, 0, 1},
    };
    for (const auto& test : cases) {
        const MobArticle mob(Record{{"kind", Record{{"code", test.kind}}},
                                    {"abil", Record{{"code", test.abil}, {"power", 40}}},
                                    {"baseHP", 100},
                                    {"baseAttack", "7"}});
        EXPECT_EQ(mob.tier, test.tier) << test.kind;
        EXPECT_EQ(mob.width, test.size) << test.kind;
        EXPECT_EQ(mob.height, test.size) << test.kind;
        EXPECT_EQ(mob.stats.shoot, test.shoot) << test.kind;
        EXPECT_EQ(mob.stats.heal, test.heal) << test.kind;
        EXPECT_EQ(mob.stats.maxHp, 100);
        EXPECT_EQ(mob.stats.damage, 7);
        EXPECT_EQ(mob.abilData.at("abils").size(), test.abils) << test.kind;
    }
    // A missing mob or modifier still has a size and a count of 1, not 0.
    EXPECT_EQ(MobsDataHolder::instance()->getMob(5).width, 1);
    EXPECT_EQ(MobsDataHolder::instance()->getModifier(5).count, 1);
}

TEST(Catalogue, ScalesMobStatsInSinglePrecision) {
    // The result is cut towards zero: 30 * 0.333 = 9.99 gives 9, and -3.5 gives -3. A float has no
    // 16777217 (2^24 + 1), so even a factor of one loses the last unit. What exceeds the range of
    // int stops at INT_MAX. Reckoning in double would change such results.
    const std::tuple<int, int, int> cases[] = {
        {100, 500, 50},          {30, 333, 9}, {-7, 500, -3}, {3, -250, 0}, {16777217, 1000, 16777216},
        {INT_MAX, 2000, INT_MAX}};
    for (const auto& [base, perMille, expected] : cases) EXPECT_EQ(perMilleOf(base, perMille), expected) << base;
}

TEST(Catalogue, ReadsHeroesAndTheirAbilities) {
    HeroDataHolder::instance();  // hears only what comes from now on
    const auto level = [](int number, int damage) { return Record{{"level", number}, {"damage", damage}}; };
    // The level comes from its field and not from the names x, y and z. Level 2 is given twice,
    // and the first one, with damage 8, counts.
    const Record levels{{"choice", "hitAll"},
                        {"a", Record{{"x", level(1, 5)}, {"y", level(2, 8)}, {"z", level(2, 9)}}}};
    deliver("abilities", List{Record{{"id", 5}, {"rage", 10}, {"levels", levels}}});
    deliver("heroes",
            List{Record{{"id", 1}, {"primaryAbil", 5}, {"secondAbil", 0}}, Record{{"id", 2}, {"primaryAbil", 6}}});

    const Hero fresh(1, Record{});
    EXPECT_EQ(fresh.article.getAbilForSlot(AbilSlot::Primary).rage, 10);
    EXPECT_EQ(fresh.article.getAbilForSlot(AbilSlot::Second).id, 0);
    // Hero 2 names ability 6, which was never delivered; this reads the same as having no ability
    // in the slot.
    EXPECT_EQ(HeroDataHolder::instance()->getHero(2).getAbilForSlot(AbilSlot::Primary).id, 0);
    EXPECT_EQ(fresh.getAbilLevel(5).params.at("damage").intValue(), 5) << "level 1 until the user data says otherwise";

    // The user's data maps ability ids to levels. Ability 7 is listed there but doesn't belong to
    // hero 1, so its level counts as 0.
    const Hero trained(Record{{"id", 1}, {"abilities", Record{{"5", 2}, {"7", 3}}}});
    EXPECT_EQ(trained.getAbilLevel(5).params.at("damage").intValue(), 8);
    // Level 2 is the highest there is, and a missing next level shows as level 0.
    EXPECT_EQ(trained.getNextAbilLevel(5).level, 0);
    EXPECT_EQ(trained.getAbilLevelNum(7), 0) << "not his";
}

TEST(Catalogue, GivesBoostersByMight) {
    BusterHolder::instance();
    const auto step = [](int might, int bullets) { return Record{{"might", might}, {"bulletNum", bullets}}; };
    // The steps come unsorted, and the highest one not above the asked might counts: 19 still gets
    // step 10, and 99 gets step 30. Might 9 is below them all and gets nothing. Of the two steps
    // for 20 the later wins, so 25 gives 5 bullets, unlike ids, where the first stays.
    const List steps{step(10, 1), step(30, 3), step(20, 2), step(20, 5)};
    deliver("boosters", List{Record{{"id", 1}, {"image", "i"}, {"type", Record{{"choice", "bullet"}, {"a", steps}}}}});
    const BusterArticle& buster = BusterHolder::instance()->getBuster(1);
    EXPECT_EQ(buster.type, BusterType::BULLET);
    EXPECT_EQ(buster.awardImage, "i");
    for (const auto& [might, bullets] : {std::pair(9, 0), {10, 1}, {19, 1}, {25, 5}, {99, 3}}) {
        EXPECT_EQ(buster.getParamsForMight(might).at("bulletNum").intValue(), bullets) << might;
    }
    EXPECT_TRUE(BusterHolder::instance()->getBuster(2).getParamsForMight(9).isUndef());
}

TEST(Catalogue, ReadsEncounters) {
    // Carries both a mob and an activator, so the test can see that the choice picks the item: 7
    // for a mob, 8 for an activator.
    const auto filler = [](const char* choice, int count) {
        const Record enemy{{"choice", choice}, {"mobItem", 7}, {"activatorItem", 8}};
        return Record{{"choice", "standart"}, {"enemyChoice", enemy}, {"cnt", count}, {"weight", 2}};
    };
    // The names are sorted as texts here, so "10" comes before "9". Rewards sort such names by
    // number.
    const Record pack{{"choice", "weightPack"},
                      {"mobPack", Record{{"9", filler("mob", 9)}, {"10", filler("activator", 10)}}}};
    ExpectedAsserts asserts;
    // A lone filler becomes a pack of its own, and a pack without content stays as an empty one.
    // The empty second wave is kept as well, so the waves after it don't move up.
    const Encounter encounter(List{Record{{"mobs", List{filler("mob", 3), pack, Record{{"choice", "mobPack"}}}}},
                                   Record{}, Record{{"mobs", List{filler("Mob", 1)}}}});
    EXPECT_EQ(asserts.take(), Texts{"wrong filler kind"});
    ASSERT_EQ(encounter.waves.size(), 3u);
    ASSERT_EQ(encounter.waves[0].packs.size(), 3u);
    EXPECT_TRUE(encounter.waves[1].packs.empty());
    EXPECT_TRUE(encounter.waves[0].packs[2].fillers.empty());
    const std::vector<Encounter::Filler>& fillers = encounter.waves[0].packs[1].fillers;
    ASSERT_EQ(fillers.size(), 2u);
    EXPECT_EQ(fillers[0].cnt, 10) << "names are texts";
    EXPECT_EQ(fillers[0].kind, FillerKind::ACTIVATOR);
    EXPECT_EQ(fillers[0].itemId, 8);
    EXPECT_EQ(fillers[1].itemId, 7);
    // The kind "Mob" is unknown because of its capital. It is reported once and the filler stays
    // in its place with kind NONE and its other numbers intact.
    const Encounter::Filler& stranger = encounter.waves[2].packs[0].fillers[0];
    EXPECT_EQ(stranger.kind, FillerKind::NONE);
    EXPECT_EQ(stranger.cnt, 1);
    EXPECT_EQ(stranger.weight, 2);
}

TEST(Catalogue, ReplacesAllBattleSettings) {
    const BattleSettings& settings = *BattleSettings::instance();
    const auto row = [](int number, int price) {
        return Record{{"number", number},
                      {"price", Record{{"money", price}, {"moneyType", 2}}},
                      {"adds", List{Record{{"type", Record{{"choice", "moveMobs"}}}}}}};
    };
    // Resurrections are known by their number field. Number 2 occurs under "a" and "c", and the
    // first of them gives the price, 7; the count is therefore 2 and not 3.
    deliver("battleSettings", Record{{"rageCap", "50"},
                                     {"dashAnimScale", 2},
                                     {"photonAppid", "app"},
                                     {"resurrection", Record{{"b", row(1, 5)}, {"a", row(2, 7)}, {"c", row(2, 9)}}}});
    EXPECT_EQ(settings.getRageCap(), 50);
    EXPECT_EQ(settings.getDashAnimScale(), 2.0f);
    EXPECT_EQ(settings.getPhotonAppid(), "app");
    EXPECT_EQ(settings.getResurrectionsCount(), 2);
    EXPECT_EQ(settings.getResurrection(2).price.getCount(), 7);
    EXPECT_EQ(settings.getResurrection(2).adds.at(0).at("choice").stringValue(), "moveMobs");

    deliver("BattleSettings", Record{});
    EXPECT_EQ(settings.getRageCap(), 50);
    // A delivery replaces the settings as a whole: the rage cap is not mentioned in it and falls
    // back to 0, and resurrection 2 is gone, while number 3 can be found without a 1 or 2 before
    // it.
    deliver("battleSettings", Record{{"resurrection", List{row(3, 1)}}});
    EXPECT_EQ(settings.getRageCap(), 0);
    EXPECT_EQ(settings.getResurrection(2).number, 0);
    EXPECT_EQ(settings.getResurrection(3).price.getType(), 2);
}
