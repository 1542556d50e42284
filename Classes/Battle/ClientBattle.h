#pragma once

#include "GameLogic/Battle/UserBattle.h"

class BattleWindow;

// The user's battle with its screen: what the game runs. Other screens reach it through activeBattle. It owns itself,
// and the call that ends the battle deletes it.
class ClientBattle final : public UserBattle {
public:
    static void create(BattleInitParams params);  // offline, the screen opens inside this call
    ~ClientBattle() override;

    void init(BattleInitParams params) override;

    BattleWindow* getWindow() const { return window; }  // null while the battle is being destroyed

private:
    ClientBattle() = default;

    void makeAutoAttack(int playerId) override;
    void recreateModel() override;
    bool isShown() const override;
    void show() override;

    BattleWindow* window = nullptr;  // we hold a reference, beside that of the window system
};
