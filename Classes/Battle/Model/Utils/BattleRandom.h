#pragma once

#include <utility>

#include "Battle/Model/Utils/BattleLog.h"
#include "Battle/Model/Utils/Fix16.h"
#include "Common/Numbers.h"
#include "QK/QKRandom.h"

// The only source of chance in a battle. The order of draws is part of the rules: an added or moved draw changes all
// later ones, on one device alone if the other has not got it.
class BattleRandom : public QKRandom {
public:
    explicit BattleRandom(const BattleLogs& logs) : logs(logs) {}

    void setSeed(int seed);
    Fix16 random(Fix16 lo, Fix16 hi);  // both included
    int randomInt(int lo, int hi);     // both included

    // The model's own draws, without log lines
    int draw(int lo, int hi) { return QKRandom::randomInt(lo, hi); }
    void skip(int draws) { counter = wrappingSum(counter, draws); }  // whose results don't matter
    template <class List>
    void shuffle(List& list);

private:
    const BattleLogs& logs;  // of the same context
};

template <class List>
void BattleRandom::shuffle(List& list) {
    const int last = static_cast<int>(list.size()) - 1;
    for (int i = 0; i < last; ++i) std::swap(list[i], list[draw(i, last)]);
}
