#pragma once

#include <map>

#include "GameLogic/Money/MoneySet.h"
#include "GameLogic/Money/Regeneration.h"
#include "QK/QKCallManager/QKCallableProtocol.h"

// The user's wallet; UserController owns it. The server keeps the true one. Ours changes at once with every purchase
// and reward, and counts regenerating currencies up by the server's clock, until the next user data replaces it.
// Whoever takes a price sends the request for it.
class MoneyController : public QKCallableProtocol {
public:
    MoneyController();  // catches up twice a second from now on

    // From the user data. Tells nobody.
    void updateMoney(const Amf& money, const Amf& fullTimes);
    void recalcMoneyRegeneration();  // once the skills and perks are current, too
    void updateRegenerationTime(int type);

    // Neither catches up, so they may be half a second behind.
    Money getMoney(int type) const { return wallet.getMoney(type); }
    bool isEnough(const MoneySet& price) const { return wallet.isEnough(price); }

    // A balance stops at 0 and at its hard cap. MoneyProtocol hears of each currency of the change.
    void addMoney(const MoneySet& change, bool ignoreHardCap);
    void removeMoney(const MoneySet& price);  // of a set that allows negative counts, once isEnough() has agreed
    void requestExchange();                   // buys energy, at the rate of the game settings
    void requestCheckMoney(float);

    void regenerateMoney(float);
    void regenerateMoneyRow(int type, bool notify);

    // These follow the user's skills. For a currency that has no such thing they report, and give 0.
    int getRegenCap(int type) const;
    int getHardCap(int type) const;  // 0: none
    bool isHardCapReached(int type) const;
    float getSecondsToRegenerate(int type) const;  // one unit
    int getNextTimeRegenerate(int type) const;     // server time

private:
    void changeBalance(const Money& change, bool ignoreHardCap);
    void announceBalance(int type);
    void store(int type, const Regeneration::State& state);

    MoneySet wallet{false};  // only the server's data may bring negative counts
    // Server times, by currency
    std::map<int, double> lastRegenTimes;  // from when the next unit's period counts
    std::map<int, double> fullRegenTimes;  // when it is at its cap, by the last user data
};
