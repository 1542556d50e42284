#pragma once

#include "GameLogic/Battle/CoopProtocol.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"

class Scale9Sprite;

// What a player sees between queuing for a co-op battle and the battle itself. It follows the match by itself, but
// never closes itself: CoopUIController does that, or PreBattleWindow after the tutorial's search.
class BattleSearchWindow : public FarmWindow, public CoopProtocol {
public:
    enum State : int {
        STATE_FINDING = 1,
        STATE_WAITING = 2,    // for the helper's word
        STATE_PREPARING = 3,  // too late to cancel
        STATE_TUTOR = 4,      // a search that is only played; final
    };

    void update(float) override;  // once a second, by the call manager
    bool init() override;         // false without the layout
    bool initForTutor(int seconds);
    void clcClose(engine::Node* sender) override;

    void coopStateChanged(const BattleCoopState& match) override;
    void changeState(State newState, int newDeadline);
    void onCancel();

private:
    void fitPlate();
    static void runRandomFade(engine::Node* skull);

    State state{};     // 0 until the user has a part in a match
    int deadline = 0;  // server time at which the countdown ends

    // In our tree; null for what the layout lacks.
    engine::Node* statusLabel = nullptr;
    engine::Node* countLabel = nullptr;
    Scale9Sprite* statusBack = nullptr;  // the plate that holds the two labels
    engine::Node* skull1 = nullptr;
    engine::Node* skull2 = nullptr;
    engine::Node* cancelButton = nullptr;
    engine::Node* cancelInactive = nullptr;
};
