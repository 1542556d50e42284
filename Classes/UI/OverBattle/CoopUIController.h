#pragma once

#include "GameLogic/Battle/BattlesProtocol.h"
#include "GameLogic/Battle/CoopProtocol.h"
#include "GameLogic/UserController/UserProtocol.h"
#include "Network/AdminDataLoader/GameLoadingProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "QK/QKSingleton.h"
#include "UIExtensions/ScreenLock/ScreenLocker.h"
#include "UIExtensions/Windows/WindowManager/WindowManagerProtocol.h"
#include "engine/Node.h"

// Keeps the screens in step with BattlesController: the search, the helper's preparation, the call of an invitation,
// the result of every battle, and the loading circle while an answer is due. It works everything out anew each time, so
// hearing the same twice changes nothing. Deaf while the game is not started.
//
// The launcher makes it at each start and destroys it with each full reset. Main thread only.
class CoopUIController : public QKSingleton<CoopUIController>,
                         public CoopProtocol,
                         public UserProtocol,
                         public ScreenLocker,
                         public QKCallableProtocol,
                         public GameLoadingProtocol,
                         public WindowProtocol,
                         public BattlesProtocol {
public:
    CoopUIController();
    static void destroy() { delete _instance; }  // if there is one

    void check();  // as if the match and the invitation had both changed

    void userFinishUpdating() override { check(); }
    void coopStateChanged(const BattleCoopState& state) override;
    void coopInviteChanged(const BattleCoopInvite& invite) override;
    void coopWaitingChanged(bool waiting) override;
    void gameStarted(void*) override { check(); }
    void windowOpened(int) override { checkCall(); }
    void windowClosed(int) override { checkCall(); }
    void battleStarted(const BattleData&) override {}
    void battleFinished(const BattleData& data) override;
    void battleAwarded(const BattleData& data) override;

private:
    void checkCall();
    bool hasBackdrop() const { return waitBackSprite && waitBackSprite->getParent(); }

    // Hides the game between the end of a battle and its award. Held, since anybody may empty the overlay layer.
    engine::RefPtr<engine::Node> waitBackSprite;
};
