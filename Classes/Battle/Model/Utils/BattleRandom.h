#pragma once

#include "Battle/Model/Utils/BattleLog.h"
#include "Battle/Model/Utils/Fix16.h"
#include "QK/QKRandom.h"

// The only source of chance in a battle. The order of draws is part of the rules: an added or moved draw changes all
// later ones, on one device alone if the other has not got it. The operations of QKRandom draw without a log line.
class BattleRandom : public QKRandom {
public:
    explicit BattleRandom(const BattleLogs& logs) : logs(logs) {}

    void setSeed(int seed);
    Fix16 random(Fix16 lo, Fix16 hi);  // both included
    int randomInt(int lo, int hi);     // both included

private:
    const BattleLogs& logs;  // of the same context
};
