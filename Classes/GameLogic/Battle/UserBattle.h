#pragma once

#include "Battle/ClientBattleBase.h"

// The battle that the user fights, tied to his BattlesController: resurrections are paid for, and every end is
// reported. Whoever shows it derives from this, and takes his screen down in his own destructor. One at a time.
//
//     finish()                     battleFinished, then battleClosed
//     leaveBattle()                requestLeaveFight, then battleClosed
//     breakBattle(), a lost line   battleClosed
class UserBattle : public ClientBattleBase {
public:
    static UserBattle* activeBattle;  // null when there is none

    ~UserBattle() override;

    void init(BattleInitParams params) override;  // the user is the local player, whatever they say
    void update(float dt) override;
    void resurrect() override;    // he rises even when he can't pay: offer it only when he can
    void leaveBattle() override;  // deletes this object

protected:
    UserBattle();

    void finish() override;
    void destroyModel();  // for a destructor whose class the model's observers still ask; ours does it otherwise

    // A co-op battle stays hidden until the start that the devices agree on.
    virtual bool isShown() const = 0;
    virtual void show() = 0;  // may break the battle off

private:
    BattleResult closingResult;  // what the model had to say last
};
