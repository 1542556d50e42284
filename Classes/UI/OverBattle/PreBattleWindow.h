#pragma once

#include "UI/OverBattle/PreBattleUI.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"
#include "engine/Label.h"
#include "engine/Sprite.h"

// Where the user prepares his next fight of the campaign, alone or with a second player. During the search for that
// player it stays open below, and CoopUIController closes it when the fight begins.
class PreBattleWindow : public FarmWindow {
public:
    enum Mode : int { MODE_NONE = 0, MODE_SOLO = 1, MODE_TWO_PLAYERS = 2 };

    bool init() override;

    void onCancel();  // leaves the search, or alone the window; no control of ours is bound to it

private:
    bool addModeBlock(engine::Node* anchor);
    void changeMode(Mode newMode);
    void checkTutor();
    void onFight();
    void onTutorFight();

    int pointId = 0;
    PreBattleUI preBattleUI;
    Mode mode = MODE_NONE;  // until the end of init
    // In our tree; null for what the layout lacks.
    engine::Label* onePlayerLbl = nullptr;
    engine::Label* twoPlayerLbl = nullptr;
    engine::Sprite* onePlayersBtn = nullptr;  // the backgrounds of the two choices
    engine::Sprite* twoPlayersBtn = nullptr;
    engine::Node* onePlayerSelector = nullptr;  // the pictures of their buttons, which take taps without them, too
    engine::Node* twoPlayerSelector = nullptr;
};
