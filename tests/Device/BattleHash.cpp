// One number for a minute of battle; see CMakeLists.txt.

#include <cinttypes>
#include <cstdio>

#include "Battle/Model/Utils/BattleStateHash.h"
#include "Battle/Scenario.h"

int main() {
    Scenario scenario;
    scenario.record();
    BattleStateHash all;
    for (const auto& [time, hash] : scenario.hashes)
        all.add(static_cast<int32_t>(hash), static_cast<int32_t>(hash >> 32));
    std::printf("%016" PRIx64 "\n", all.value);
}
