// The demo's campaign: as it is written, and damaged at random.

#include <climits>
#include <random>

#include "Battle/Model/Players/BattlePlayerInfo.h"
#include "GameLogic/Battle/ActivatorDataHolder.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Battle/MobsDataHolder.h"
#include "GameLogic/Catalogue/ContentRestrictionsHolder.h"
#include "GameLogic/Catalogue/CountryHolder.h"
#include "GameLogic/Damaged.h"
#include "GameLogic/User/Account.h"
#include "sources/Sources.h"

class DemoData : public Account {
protected:
    DemoData() {
        ActivatorDataHolder::instance();
        BattleSettings::instance();
        MobsDataHolder::instance();
        ContentRestrictionsHolder::instance();
        CountryHolder::instance();
        for (const auto& [name, section] : sections) deliver(name, section);
    }

    const Amf sections = demo::readJsonFolder("demo/data/sections");
};

TEST_F(DemoData, EveryPointCanBeReachedAndNamesOnlyWhatExists) {
    given(withMoney({}));
    MapController& map = *user.mapController;
    for (int left = sections.at("mapPoints").size(); left > 0; --left) {
        const MapPointArticle& point = map.getPointToFight();
        SCOPED_TRACE(point.name);
        ASSERT_FALSE(map.isPointCaptured(point.id));
        EXPECT_LE(point.energy.getCount(), wallet().getRegenCap(Money::kEnergy));
        for (const int bonusId : {point.bonusFirstWin, point.bonusWin, point.bonusHelp}) {
            const BonusResult award = BonusHolder::instance()->getBonus(bonusId).getPossibleAward();
            EXPECT_FALSE(award.isEmpty());
            EXPECT_LE(award.getSubBonusResults().size(), 3u);  // the screens' slots
            for (const Money& money : award.moneySet.getSortedMoney()) EXPECT_NE(money.getArticle().bigImage, "");
            for (const auto& [id, count] : award.boosters) EXPECT_NE(BusterHolder::instance()->getBuster(id).image, "");
        }
        for (const Encounter::Wave& wave : point.encounter.waves) {
            for (const Encounter::Pack& pack : wave.packs) {
                for (const Encounter::Filler& filler : pack.fillers) {
                    const int found = filler.kind == FillerKind::MOB
                                          ? MobsDataHolder::instance()->getMob(filler.itemId).id
                                          : ActivatorDataHolder::instance()->getActivator(filler.itemId).id;
                    EXPECT_EQ(found, filler.itemId);
                }
            }
        }
        map.pointFightFinished(point.id, true, 1);
    }
    EXPECT_TRUE(map.inRotationMode());
}

TEST_F(DemoData, TheFirstWinPaysForTheFirstLevelOfAnyPerk) {
    for (const auto& [perkId, perk] : PerksHolder::instance()->getPerks()) {
        given(withMoney({}));
        user.bonusController->applyBonus(user.mapController->getPointToFight().bonusFirstWin, 1, false);
        user.perksController->requestUpgradePerk(perkId);
        EXPECT_EQ(user.perksController->getLevelNum(perkId), 1) << perk.title;
    }
}

// The sanitizers are the judges here, and the time limit.
TEST_F(DemoData, DamagedDataNeitherCrashesNorTakesMoneyByAddingSome) {
    const Amf userInfo = withMoney(
        {{"1", 500}, {"2", INT_MAX}, {"5", 3}}, kNow + 500,
        {{"gender", 1},
         {"timezoneOffset", 60},
         {"skills", Record{{"energyCap", 1}, {"energySeconds", -60}, {"hp", 1}}},
         {"perks", Record{{"1", 1}, {"5", 2}}},
         {"boosters", Record{{"1", 1}, {"2", 3}}},
         {"heroes", Record{{"1", Record{{"abilities", Record{{"1", 2}}}}}}},
         {"tutorialGroupSteps", Record{{"1", 104}}},
         {"map",
          Record{{"points", Record{{"1", Record{{"count", 2}}}, {"2", Record{{"count", 1}}}}}, {"lastPoint", 2}}}});
    Amf small = sections;  // the waves are most of the data, and no business of the account's
    for (int i = 0; i < small["mapPoints"].size(); ++i) small["mapPoints"][i].unset("encounter");

    for (unsigned seed = 0; seed < 24; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 dice(seed);
        for (const char* name :
             {"moneyTypes", "gameSettings", "skillsKeys", "userSettings", "skills", "perks", "heroes", "abilities",
              "boosters", "bonuses", "mapPoints", "mapSettings", "countries", "restrictionGroups"}) {
            deliver(name, damaged(small.at(name), 6 + seed % 20, dice));
        }
        user.resetControllers();
        user.updateUserData(damaged(userInfo, 4 + seed % 8, dice));
        wallet().recalcMoneyRegeneration();
        wallet().regenerateMoney(0);

        for (int id = 0; id < 3; ++id) {
            const MapPointArticle& point = user.mapController->getPointToFight();
            const Bonus& bonus = BonusHolder::instance()->getBonus(point.bonusFirstWin);
            user.bonusController->applyBonus(bonus, UINT_MAX, false);
            user.bonusController->applyBonusResult(bonus.getPossibleAward(), 1);
            user.mapController->pointFightFinished(point.id, id != 1, 1);
            user.mapController->getNumCapturedPoints();
            user.perksController->requestUpgradePerk(id);
            user.heroController->requestUpgradeAbil(1, id);
            user.busterController->requestBuy(id);
            user.busterController->spendBusters({id});
            user.skillsController->getBattleSkills();
        }
        wallet().requestExchange();

        for (const int type : {1, 2, 5}) {
            const int before = balance(type);
            wallet().addMoney(MoneySet(Money(INT_MAX, type), true), true);
            EXPECT_GE(balance(type), before);
        }
        asserts.take();
        journal.take();
    }
}
