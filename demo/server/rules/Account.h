#pragma once

#include <vector>

#include "GameLogic/Money/Regeneration.h"
#include "server/Turn.h"
#include "server/rules/Catalogue.h"

namespace demo {

// What a fight costs.
struct Stake {
    Money energy;
    std::vector<int> boosters;  // an id for each one taken along
};

// All that one user has, as a view of his stored record for the length of a turn. The client has carried each request
// out before it arrives, so the sums here are the client's. An operation that answers false has changed nothing.
class Account {
public:
    Account(const Catalogue& catalogue, Turn& turn, int userId) : Account(catalogue, turn, userId, turn.now) {}
    Account(const Catalogue& catalogue, Turn& turn, int userId, double now);  // as of another moment
    // As of the moment when the client paid this, by its own clock. A late answer may have set that back, behind a unit
    // that it had counted already: when he has enough only by now, as of now.
    static Account ofPayer(const Catalogue& catalogue, Turn& turn, int userId, double paidAt, const Stake& stake);

    void open(const std::string& name, int caps);  // a new user's
    Amf userData() const;                          // as the client reads it; but for the co-op queue
    void forgetFuture();                           // the times that were stored while the clock was ahead
    Amf looksAndSkills() const;                    // what a co-op partner is told of him,
    const Amf& hero() const;                       // and of his hero

    bool setGender(int gender);
    bool setTutorialStep(int group, int step);
    void finishTutorial();
    bool hasFinishedTutorial() const;

    bool buyEnergy();
    bool buyBoosters(int boosterId, int count);
    bool upgradeAbility(int heroId, int abilityId);
    bool upgradePerk(int perkId);

    // He is in one fight at most. A co-op fight brings its record, which is kept for a client that comes back.
    bool hasReached(int pointId) const;
    bool canAfford(const Stake& stake) const;
    void startFight(int pointId, const Stake& stake, const Amf& coopFight = {});  // which he can afford
    bool resurrect(int number);
    Amf finishFight(bool won);  // gives the award
    void forgetFight() { record.unset("fight"); }

    bool isFighting() const { return record.isSet("fight"); }
    bool isFightingCoop() const { return fight().isSet("coop"); }
    int fightPoint() const { return fight().getInt("pointId", 0); }
    Amf coopFight() const;
    int nextRotationPoint() const { return record.at("map").getInt("nextRotationPoint", 0); }

private:
    const Amf& fight() const { return record.at("fight"); }

    SkillValues skills() const;
    Regeneration regenerationOf(const MoneyArticle& currency) const;
    Regeneration::State balanceOf(int type) const;
    bool canPay(const Money& price) const;
    bool pay(const Money& price);
    void addMoney(const Money& amount);
    void addBoosters(int boosterId, int count);
    void give(const BonusResult& award);
    void regenerate();

    int winsAt(int pointId) const;
    int furthestPlace() const;  // that he has won; -1: none
    void moveOnMap(int pointId, bool won);

    const Catalogue& catalogue;
    const int userId;
    Amf& record;
    const int now;
};

}  // namespace demo
