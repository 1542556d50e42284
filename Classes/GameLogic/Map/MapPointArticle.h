#pragma once

#include <vector>

#include "QK/AMF/Amf.h"

enum class FillerKind : int {
    NONE = 0,
    MOB = 1,
    ACTIVATOR = 2,
};

// What comes down the field in a battle: one wave for each line, each wave made of packs, and of each pack one filler,
// chosen by weight.
struct Encounter {
    struct Filler {
        explicit Filler(const Amf& record);

        FillerKind kind = FillerKind::NONE;
        int itemId = 0;  // of a mob's or an activator's article
        int cnt = 0;     // copies that go into the line
        int weight = 0;  // chance among the fillers of its pack
    };
    struct Pack {
        explicit Pack(const Amf& record);
        std::vector<Filler> fillers;
    };
    struct Wave {
        explicit Wave(const Amf& record);
        std::vector<Pack> packs;
    };

    Encounter() = default;
    explicit Encounter(const Amf& list);

    std::vector<Wave> waves;
};
