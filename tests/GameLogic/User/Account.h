#pragma once

#include <gtest/gtest.h>

#include <utility>

#include "GameLogic/Bonus/BonusController.h"
#include "GameLogic/Bonus/BonusHolder.h"
#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Busters/BusterProtocol.h"
#include "GameLogic/Hero/HeroController.h"
#include "GameLogic/Hero/HeroProtocol.h"
#include "GameLogic/Map/MapController.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/Money/MoneyHolder.h"
#include "GameLogic/Money/MoneyProtocol.h"
#include "GameLogic/Records.h"
#include "GameLogic/Skill/PerkProtocol.h"
#include "GameLogic/Skill/PerksController.h"
#include "GameLogic/Skill/SkillsController.h"
#include "GameLogic/Skill/SkillsHolder.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "support/Asserts.h"
#include "support/ScriptedServer.h"
#include "support/Sections.h"

// Writes down what the screens would hear and what the server gets, in the order in which it happens.
class Journal : MoneyProtocol, BusterProtocol, HeroProtocol, PerkProtocol, TutorialProtocol, UserProtocol {
public:
    explicit Journal(ScriptedServer& server) : server(server) {
        Observer<MoneyProtocol>::add(this);
        Observer<BusterProtocol>::add(this);
        Observer<HeroProtocol>::add(this);
        Observer<PerkProtocol>::add(this);
        Observer<TutorialProtocol>::add(this);
        Observer<UserProtocol>::add(this);
    }

    Texts take() {
        noteRequests();
        return std::exchange(lines, {});
    }

private:
    void updateBuster(int busterId, int count) override { note("booster", busterId, count); }
    void onHeroAbilUpgrade(int heroId, int abilId) override { note("ability", heroId, abilId); }
    void onPerkUpgraded(int perkId) override { note("perk", perkId); }
    void updateTutorialStep(TutorialGroup group, TutorialStep step) override { note("step", int(group), int(step)); }
    void genderChanged(Gender gender) override { note("gender", int(gender)); }

    // These may come from inside a timer or the session, and asking for the requests would run those again.
    void updateMoney(const Money& balance) override {
        lines.push_back("money " + textOf(balance.getType()) + " " + balance.getCountStr());
    }
    void nameChanged() override { lines.push_back("name"); }
    void avatarChanged() override { lines.push_back("avatar"); }
    void userFinishUpdating() override { lines.push_back("updated"); }

    template <class... Numbers>
    void note(const std::string& what, Numbers... numbers) {
        noteRequests();
        lines.push_back((what + ... + (" " + std::to_string(numbers))));
    }

    void noteRequests() {
        for (const Amf& request : server.takeRequests()) {
            std::string line = "-> " + request.at("rc").stringValue();
            for (const auto& [name, value] : request) {
                const bool isEnvelope = name == "rc" || name == "sq" || name == "uniqid" || name == "buildNum";
                if (!isEnvelope) line += " " + name + "=" + value.stringValue();
            }
            lines.push_back(line);
        }
    }

    ScriptedServer& server;
    Texts lines;
};

// A user who is logged in and has nothing. Currency 1 is plain; 5 regenerates up to the skill "cap", 10, by "perHour",
// 12, and has a hard cap of 100.
class Account : public testing::Test {
protected:
    static constexpr int kNow = 1700000000;

    Account() {
        DataHolder::instance();
        BonusHolder::instance();
        BusterHolder::instance();
        HeroDataHolder::instance();
        MapHolder::instance();
        MoneyHolder::instance();
        PerksHolder::instance();
        SkillsHolder::instance();
        server.logIn();
        journal.take();
        deliverEnergy({{"onlyRegenIsCapped", 1}, {"hardCap", 100}, {"capSkill", "cap"}, {"regenSkill", "perHour"}});
        deliver("userSettings", Record{{"skills", Record{{"cap", 10}, {"perHour", 12}, {"hp", 100}}}});
    }

    static void deliverEnergy(Record behaviour) {
        behaviour["choice"] = "regenerating";
        deliver("moneyTypes", List{Record{{"code", 1}}, Record{{"code", 5}, {"behaviour", behaviour}}});
    }

    // User data with this money, and the energy full at that time.
    static Record withMoney(const Record& money, const Amf& fullTime = kNow, Record more = {}) {
        more["money"] = money;
        more["regeneration"] = Record{{"money", Record{{"5", fullTime}}}};
        return more;
    }

    // Starts a case from this user data, with an empty journal.
    void given(const Record& userInfo) {
        user.serverEvent("userInfo", userInfo);
        journal.take();
    }

    MoneyController& wallet() { return *user.moneyController; }
    int balance(int type) { return wallet().getMoney(type).getCount(); }

    ScriptedServer server{kNow};
    UserController& user = *UserController::instance();
    Journal journal{server};
    ExpectedAsserts asserts;
};
