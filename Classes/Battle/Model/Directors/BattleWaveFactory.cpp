/*
 * Hands out one line per call from a queue and asks the subclass for a new batch only when the
 * queue is empty.
 */
#include "Battle/Model/Directors/BattleWaveFactory.h"

#include <algorithm>

BattleLine BattleWaveFactory::generateWave() {
    if (queuedLines.empty()) queuedLines = generateWaveImpl();
    BattleLine line = std::move(queuedLines.front());
    queuedLines.pop_front();
    return line;
}

int BattleWaveFactory::lineWidth() const { return std::max(0, arenaCellsSize().x); }
