#pragma once

#include <functional>

#include "GameLogic/Battle/UserBattle.h"
#include "world/AutoPlayer.h"

// The user's battle without a screen, fought by an AutoPlayer. It is paid for and reported like the game's own, and
// runs as the game's call manager is ticked.
//
//     HeadlessBattle::install();
//     UserController::instance()->battlesController->requestSoloCampaignStart({});
//     while (HeadlessBattle::activeBattle) QKSingleton<QKCallManager>::instance()->tick(0.1f);
class HeadlessBattle final : public UserBattle {
public:
    // How the user plays. A change holds at once, for the running battle too.
    struct Manner {
        bool fights = true;             // otherwise he fires only the shot that begins the fight
        bool rises = true;              // once in a battle, when he can pay for it
        std::function<void()> onShown;  // where the game opens the screen of a co-op battle; may break it off
    };
    static Manner manner;

    static void install();  // from now on BattlesController starts battles of this kind
    static void create(BattleInitParams params);

    void update(float dt) override;

private:
    HeadlessBattle();

    bool isShown() const override { return shown; }
    void show() override;
    void makeAutoAttack(int playerId) override;
    void play();

    AutoPlayer player;
    int busyUntil = 0;  // ms of model time, until he has seen what his last command did
    bool shown = false;
};
