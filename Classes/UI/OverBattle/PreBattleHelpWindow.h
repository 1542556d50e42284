#pragma once

#include "UI/OverBattle/PreBattleUI.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"

struct BattleCoopState;

// Where the helper of a match gets ready: the pre-battle panel with his price and award, who has called him, and the
// time that is left. It only sends requests; CoopUIController closes it when the preparation is over.
class PreBattleHelpWindow : public FarmWindow {
public:
    void update(float) override;  // the countdown; the call manager drives it
    bool init() override;         // false unless the user is the helper of a match that is being prepared
    void onBackClick() override { onCancel(); }

    void onFight();
    void onCancel();

private:
    bool addHelperBlock(engine::Node* anchor, const BattleCoopState& state);

    PreBattleUI preBattleUI;
    engine::Node* helpTimerLbl = nullptr;  // in the panel's tree; null without a helper block
};
