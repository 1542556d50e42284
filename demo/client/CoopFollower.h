#pragma once

#include "GameLogic/Battle/BattlesProtocol.h"
#include "GameLogic/Battle/CoopProtocol.h"
#include "GameLogic/UserController/UserProtocol.h"
#include "Network/AdminDataLoader/GameLoadingProtocol.h"

class HeadlessLauncher;

// What the co-op screens do without being asked, and at the same moments: launches the battle of a match that is being
// fought, and breaks off one whose match is over.
class CoopFollower : CoopProtocol, BattlesProtocol, UserProtocol, GameLoadingProtocol {
public:
    explicit CoopFollower(const HeadlessLauncher& launcher);

private:
    void gameStarted(void*) override { check(); }
    void userFinishUpdating() override { check(); }
    void coopStateChanged(const BattleCoopState&) override { check(); }
    void coopWaitingChanged(bool) override { check(); }
    void battleFinished(const BattleData& battle) override;
    void check();

    const HeadlessLauncher& launcher;
};
