/*
 * Draws random numbers from three sources: the system's random device, the C library's lrand48 and
 * a small repeatable sequence. The pseudo-random draws all advance the one shared
 * pseudoRandomBase, so an added or dropped draw shifts those after it.
 */
#include <cmath>
#include <cstdlib>
#include <random>

#include "Common/Numbers.h"
#include "Utils/GameUtils/GameUtils.h"

int GameUtils::pseudoRandomBase = 0;

namespace {

// The next fraction of the sequence, in [0, 1).
double nextPseudoRandom() {
    constexpr int modulus = 127773;
    // With a base from 0 to 127772 the largest sum is 127773 * 16807 = 2147480811, which still
    // fits an int.
    GameUtils::pseudoRandomBase = (GameUtils::pseudoRandomBase * 16807 + 16807) % modulus;
    return GameUtils::pseudoRandomBase / static_cast<double>(modulus);
}

}  // namespace

int wrand() {
    std::mt19937 engine(std::random_device{}());
    uint32_t value = engine();
    while (value >= 4000000000u) value = engine();
    // Four values share each result: 0 to 3 give 1, and 3999999996 to 3999999999 give 1000000000.
    return static_cast<int>(value / 4) + 1;
}

int GameUtils::getPseudoRandom(int a, int b) {
    return toInt(std::round(nextPseudoRandom() * wrappingDifference(b, a) + a));
}

int GameUtils::getRandomIndexInArrayOfWeight(const std::vector<int>& weights, bool usePseudoRandom) {
    int total = 0;
    for (int weight : weights) total = wrappingSum(total, weight);

    int64_t left;  // of the number drawn from 1 to the total
    if (usePseudoRandom) {
        left = toInt(std::round(nextPseudoRandom() * wrappingDifference(total, 1) + 1.0));
    } else {
        const float part = static_cast<float>(lrand48() / 2147483648.0);
        left = 1 + int64_t{toInt(static_cast<float>(total) * part)};
        if (total > 0 && left > total) left = total;  // the highest draws round up to 1
    }
    for (size_t i = 0; i < weights.size(); ++i) {
        // Weights 3, 0, 1 add up to 4: draws 1 to 3 end at index 0, and 4 at index 2.
        if (weights[i] > 0) left -= weights[i];
        if (left < 1) return static_cast<int>(i);
    }
    return 0;
}
