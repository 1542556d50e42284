#include <climits>

#include "Battle/Model/Players/BattlePlayerInfo.h"
#include "GameLogic/User/Account.h"

namespace {

Amf level(int number, int price, const Record& skills = {}) {
    return Record{{"level", number}, {"price", amount(price, 1)}, {"skills", skills}};
}

void deliverHero(int abilId) { deliver("heroes", List{Record{{"id", 1}, {"primaryAbil", abilId}}}); }

}  // namespace

using Purchase = Account;
using Rewards = Account;

TEST_F(Purchase, AnAbilityRisesFromLevelOneToItsTop) {
    deliverHero(5);
    deliver("abilities",
            List{Record{{"id", 5}, {"levels", Record{{"a", List{level(1, 10), level(2, 20), level(3, 30)}}}}}});
    const Record heroes{{"heroes", Record{{"1", Record{}}}}};
    given(withMoney({{"1", 50}}, kNow, heroes));
    HeroController& controller = *user.heroController;
    for (const char* paid : {"money 1 30", "money 1 0"}) {
        controller.requestUpgradeAbil(1, 5);
        EXPECT_EQ(journal.take(), (Texts{paid, "ability 1 5", "-> upgradeAbility abilityId=5 heroId=1"}));
    }
    controller.requestUpgradeAbil(1, 5);
    controller.requestUpgradeAbil(2, 5);
    EXPECT_EQ(journal.take(), Texts{});
    EXPECT_EQ(asserts.take(), (Texts{"no next abil level 5", "hero not found 2"}));
    EXPECT_EQ(controller.getHero(1).getAbilLevelNum(5), 3);

    given(withMoney({{"1", 19}}, kNow, heroes));
    controller.requestUpgradeAbil(1, 5);
    EXPECT_EQ(journal.take(), Texts{});
    EXPECT_EQ(asserts.take(), Texts{"no money"});
    EXPECT_EQ(controller.getHero(1).getAbilLevelNum(5), 1);
}

TEST_F(Purchase, AHeroFollowsANewCatalogueButACopyDoesNot) {
    deliverHero(5);
    given(withMoney({}, kNow, {{"heroes", Record{{"1", Record{{"abilities", Record{{"99999999999", 4}}}}}}}}));
    const Hero inBattle = user.heroController->getHero(1);
    deliverHero(INT_MAX);
    EXPECT_EQ(user.heroController->getHero(1).getAbilLevelNum(INT_MAX), 1);
    EXPECT_EQ(inBattle.getAbilLevelNum(5), 1);
    EXPECT_EQ(user.heroController->getHero(2).article.id, 0);
}

TEST_F(Purchase, PerksAddUpInTheSkillsOfABattle) {
    const Amf armour = Record{{"levels", List{level(1, 20, {{"hp", 10}}), level(2, 40, {{"hp", 25}})}}};
    deliver("perks", Record{{"0", armour}, {"1", armour}, {"2", armour}});
    deliver("skillsKeys", Record{{"hpKey", "hp"},
                                 {"hpMultKey", "a"},
                                 {"bulletsNumKey", "b"},
                                 {"bulletPowerKey", "c"},
                                 {"bulletPowerMultKey", "d"},
                                 {"aimDistKey", "e"}});
    const Record skills{{"hp", 5}, {"a", 1}, {"b", 2}, {"c", 3}, {"d", 4}, {"e", 5}};
    given(withMoney({{"1", 99}}, kNow, {{"skills", skills}, {"perks", Record{{"0", 2}, {"2", 1}}}}));

    for (const char* paid : {"money 1 79", "money 1 39"}) {
        user.perksController->requestUpgradePerk(1);
        EXPECT_EQ(journal.take(), (Texts{paid, "perk 1", "-> upgradePerk perkId=1"}));
    }
    user.perksController->requestUpgradePerk(1);
    user.perksController->requestUpgradePerk(2);
    EXPECT_EQ(journal.take(), Texts{});
    EXPECT_EQ(asserts.take(), (Texts{"no next level for perk 1", "no money"}));
    EXPECT_EQ(textOf(user.skillsController->getBattleSkills()), textOf(BattlePlayerStats{140, 1, 2, 3, 4, 5}));

    given({{"perks", Record{}}});
    EXPECT_EQ(user.skillsController->getSkillValue("hp"), 105);
}

TEST_F(Purchase, ABoosterIsBoughtAndSpent) {
    deliver("boosters", List{Record{{"id", 4}, {"price", amount(10, 1)}}});
    given(withMoney({{"1", 10}}));
    BusterController& boosters = *user.busterController;
    EXPECT_FALSE(boosters.isEnough({4}));
    for (const int id : {4, 4, 5}) boosters.requestBuy(id);
    EXPECT_EQ(journal.take(), (Texts{"money 1 0", "booster 4 1", "-> purchaseBooster boosterId=4 count=1"}));
    EXPECT_EQ(asserts.take(), (Texts{"not enough money", "no buster"}));

    EXPECT_TRUE(boosters.isEnough({4, 4}));
    boosters.spendBusters({4, 4});
    EXPECT_EQ(journal.take(), Texts(2, "booster 4 0"));
    EXPECT_EQ(asserts.take(), Texts{"not enough boosters"});

    given({{"boosters", Record{{"04", INT_MAX}, {"4", 1}, {"x", 3}}}});
    boosters.addBuster(4, 1);
    EXPECT_EQ(boosters.getBusterCount(4), INT_MAX);
    EXPECT_EQ(boosters.getBusterCount(0), 3);
}

TEST_F(Rewards, OnlyMoneyAndAddedSkillsAreMultiplied) {
    const Amf reward = List{boosterReward(7, 2), moneyReward(5, 1), skillReward("hp", 4), skillReward("aim", 4, "set"),
                            moneyReward(50, 5)};
    given(withMoney({}));
    user.bonusController->applyBonusResult(BonusResult(reward), 3);
    EXPECT_EQ(journal.take(), (Texts{"booster 7 2", "money 1 15", "money 5 100"}));
    EXPECT_EQ(user.skillsController->getSkillValue("hp"), 112);
    EXPECT_EQ(user.skillsController->getSkillValue("aim"), 4);

    user.bonusController->applyBonusResult(BonusResult(skillReward("hp", 1, "timestamp")), 1);
    EXPECT_EQ(asserts.take(), Texts{"Trying to apply bonus result with wrong func"});
}

TEST_F(Rewards, ABonusGivesTheElementsThatApplyUnlessItIsRandom) {
    const List elements{Record{{"data", boosterReward(1, 1)}, {"restrictions", holding()}},
                        Record{{"data", boosterReward(2, 1)}, {"restrictions", failing()}}};
    const auto bonus = [&](int id, const char* behaviour) {
        return Record{{"id", id}, {"behaviour", behaviour}, {"elements", elements}};
    };
    deliver("bonuses", Record{{"1", bonus(1, "each")}, {"12", bonus(12, "chance")}});
    BonusController& controller = *user.bonusController;
    controller.applyBonus(1, 1, false);
    controller.applyBonus(1, 1, true);
    controller.applyBonus(12, 1, true);
    controller.applyBonus(13, 1, true);
    EXPECT_EQ(journal.take(), (Texts{"booster 1 1", "booster 1 2", "booster 2 1"}));
    EXPECT_EQ(asserts.take(), Texts{"bonus 12 has random factor, it wil not be applied"});
}
