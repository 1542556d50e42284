// One number for a hundred battles; see CMakeLists.txt.

#include <cinttypes>
#include <cstdio>

#include "Battle/Model/Utils/BattleStateHash.h"
#include "Battle/RandomBattle.h"

// Battles are added in the order of their seeds, so the number depends on that order too.
int main() {
    TestGame game;
    BattleStateHash all;
    for (int seed = 1; seed <= RandomBattle::COMPARED; ++seed) {
        RandomBattle battle(seed);
        battle.play(RandomBattle::COMPARED_MS);
        // Each 64-bit hash goes in as two halves, the lower one first.
        for (const auto& [time, hash] : battle.hashes)
            all.add(static_cast<int32_t>(hash), static_cast<int32_t>(hash >> 32));
    }
    std::printf("%016" PRIx64 "\n", all.value);
}
