#pragma once

#include "Network/ServerConnection/ServerProtocol.h"
#include "QK/Noncopyable.h"

struct Bonus;
class BonusResult;

// Gives rewards to the user's wallet, skills and boosters; UserController owns it. The server isn't told: it has given
// them itself.
class BonusController : public virtual Noncopyable, public ServerProtocol {
public:
    BonusController();

    // Refuses a random bonus, which only the server can draw.
    void applyBonus(int bonusId, unsigned times, bool ignoreRestrictions);
    void applyBonus(const Bonus& bonus, unsigned times, bool ignoreRestrictions);

    // Money and added skills are given so many times, boosters once.
    void applyBonusResult(const BonusResult& reward, unsigned times);
};
