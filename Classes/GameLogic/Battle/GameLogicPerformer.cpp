/*
 * Holds functors in a map sorted by due time: perform adds or moves one, and update, called every
 * frame, takes the due ones from the front and runs them.
 */
#include "GameLogic/Battle/GameLogicPerformer.h"

#include <algorithm>
#include <vector>

#include "Network/ServerConnection/ServerConnection.h"
#include "QK/QKCallManager/QKCallManager.h"

bool (*GameLogicPerformer::isStarted)() = nullptr;

GameLogicPerformer::GameLogicPerformer() {
    QKSingleton<QKCallManager>::instance()->scheduleEveryFrame(QKFuncCreate(this, &GameLogicPerformer::update));
}

void GameLogicPerformer::perform(double serverTime, QKFunctorT<void> functor) {
    // Two functors count as the same when they share one underlying object, so moving a deadline
    // takes the functor that was queued before.
    const auto waiting = std::find_if(queue.begin(), queue.end(),
                                      [&](const auto& entry) { return entry.second.get() == functor.get(); });
    if (waiting != queue.end()) {
        if (waiting->first == serverTime) return;  // and keeps its turn
        queue.erase(waiting);
    }
    queue.emplace(serverTime, std::move(functor));
}

void GameLogicPerformer::update(float) {
    if (!isStarted || !isStarted()) return;
    const double now = ServerConnection::instance()->getServerTime();

    // All are taken before the first is called: what they queue waits for the next frame.
    std::vector<QKFunctorT<void>> due;
    // The earliest time stands first, so the loop stops at the first that isn't due: with 5, 8 and
    // 12 queued, at 8 the first two go.
    while (!queue.empty() && queue.begin()->first <= now) {
        due.push_back(std::move(queue.begin()->second));
        queue.erase(queue.begin());
    }
    for (const QKFunctorT<void>& functor : due) functor();
}
