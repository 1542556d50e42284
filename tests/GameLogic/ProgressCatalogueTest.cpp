#include <gtest/gtest.h>

#include <climits>

#include "GameLogic/Catalogue/CountryHolder.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/Records.h"
#include "GameLogic/Skill/PerksHolder.h"
#include "GameLogic/Skill/SkillsHolder.h"
#include "support/Sections.h"

TEST(Catalogue, OrdersMapPointsByTheirNum) {
    const MapHolder& map = *MapHolder::instance();
    EXPECT_EQ(map.getPointWithOrderShift(1, 1).id, 0);
    EXPECT_EQ(map.getLastPoint(), 0);
    const auto point = [](int id, int num) { return Record{{"id", id}, {"num", num}, {"energyHelper", 2}}; };
    deliver("mapPoints", List{point(11, 30), point(12, 10), point(13, 20)});

    EXPECT_EQ(map.getLastPoint(), 11);
    EXPECT_EQ(map.getPointPassOrder(13), 1);
    EXPECT_EQ(map.getPointPassOrder(9), 0);
    EXPECT_EQ(map.getPoint(12).energy, Money(0, 5));
    EXPECT_EQ(map.getPoint(12).energyHelper, Money(2, 5));
    struct {
        int from, shift, to;
    } const cases[] = {{12, 1, 13}, {11, -1, 13}, {13, 0, 13}, {13, INT_MAX, 11}, {13, INT_MIN, 12}, {9, 1, 12}};
    for (const auto& test : cases) {
        EXPECT_EQ(map.getPointWithOrderShift(test.from, test.shift).id, test.to) << test.from << " " << test.shift;
    }
}

TEST(Catalogue, FilesPerksByNameAndTheirLevelsByNumber) {
    const PerksHolder& holder = *PerksHolder::instance();
    const auto level = [](int number, int price) { return Record{{"level", number}, {"price", amount(price, 1)}}; };
    const Amf perk = Record{{"id", 99}, {"levels", List{level(2, 20), level(1, 10), level(1, 11)}}};
    deliver("perks", Record{{"07", perk}, {"7", Record{}}, {"x", perk}});
    EXPECT_EQ(holder.getPerks().size(), 1u);
    EXPECT_EQ(holder.getPerk(7).getLevel(1).price, Money(10, 1));
    EXPECT_EQ(holder.getPerk(7).getLevel(3).level, 0);

    deliver("perks", List{perk});
    EXPECT_TRUE(holder.getPerks().empty());
}

TEST(Catalogue, KeepsTheSkillTitlesOfEarlierDeliveries) {
    const SkillsHolder& holder = *SkillsHolder::instance();
    const auto skill = [](const char* code, const char* title) {
        return Record{{"code", code}, {"displayTitle", title}};
    };
    deliver("skills", Record{{"a", skill("hp", "Life")}, {"b", skill("aim", "Aim")}});
    deliver("skills", Record{{"a", skill("hp", "Health")}, {"b", skill("aim", "")}});
    EXPECT_EQ(holder.getTranslation("hp"), "Health");
    EXPECT_EQ(holder.getTranslation("aim"), "Aim");
    EXPECT_EQ(holder.getTranslation("luck"), "luck");
}

TEST(Catalogue, KeepsTheCountriesOfEarlierDeliveries) {
    const CountryHolder& holder = *CountryHolder::instance();
    const auto country = [](const char* code, const char* title, const Amf& worldwide) {
        return Record{{"alpha2", code}, {"title", title}, {"worldwide", worldwide}};
    };
    deliver("countries", Record{{"1", country("us", "a", "1")}, {"2", country("DE", "b", "true")}});
    deliver("countries", Record{{"1", country("AT", "c", 0)}, {"2", country("DE", "d", 0)}});
    deliver("countries", List{country("FR", "e", 1)});
    EXPECT_EQ(holder.getCountryList(), (Texts{"AT", "DE", "us"}));
    EXPECT_EQ(holder.getCountryTitle("DE"), "d");
    EXPECT_EQ(holder.getCountryTitle("de"), "");
    EXPECT_EQ(holder.getWorldwideAlpha2(), "us");
}
