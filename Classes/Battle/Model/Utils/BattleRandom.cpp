/*
 * Wraps the draws of QKRandom so that each leaves a detail line with its bounds and result.
 */
#include "Battle/Model/Utils/BattleRandom.h"

void BattleRandom::setSeed(int seed) {
    QKRandom::setSeed(seed);
    logs.detail(" random seed: {}", seed);
}

Fix16 BattleRandom::random(Fix16 lo, Fix16 hi) {
    // Draws among raw values, so 0 to 1 has 65537 possible results.
    const Fix16 drawn = Fix16::fromRaw(QKRandom::randomInt(lo.raw(), hi.raw()));
    logs.detail(" random: {} - {} : {}", lo, hi, drawn);
    return drawn;
}

int BattleRandom::randomInt(int lo, int hi) {
    const int drawn = QKRandom::randomInt(lo, hi);
    logs.detail(" random: {} - {} : {}", lo, hi, drawn);
    return drawn;
}
