#pragma once

#include <map>

#include "QK/QKCallManager/QKFunctor.h"
#include "QK/QKSingleton.h"

// Calls functors at moments of server time, so that a deadline is kept however long the game was paused or without a
// connection. While the game is not started, what falls due waits. Main thread only.
class GameLogicPerformer : public QKSingleton<GameLogicPerformer>, public QKCallableProtocol {
public:
    GameLogicPerformer();  // looks at the clock every frame from now on

    // Once, in the first frame after this one that has reached the time, in seconds. A functor that is waiting already
    // moves to the new time.
    void perform(double serverTime, QKFunctorT<void> functor);
    void update(float);

    static bool (*isStarted)();  // the launcher's word; unset: not started

private:
    std::multimap<double, QKFunctorT<void>> queue;  // by server time, then in the order of their coming
};
