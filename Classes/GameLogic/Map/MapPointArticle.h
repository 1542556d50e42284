#pragma once

#include <string>
#include <vector>

#include "GameLogic/Money/Money.h"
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

// One place of the campaign: what a fight there costs, whom the player meets and what he is promised.
struct MapPointArticle {
    MapPointArticle() = default;
    explicit MapPointArticle(const Amf& record);

    int id = 0;  // 0: no point
    std::string name;
    std::string techName;
    int num = 0;         // points are played by ascending num, from 1
    Money energy;        // what he pays who starts the fight
    Money energyHelper;  // and he who joins it
    // Ids of the bonuses that are shown before a fight; what it really brings, the server says.
    int bonusFirstWin = 0;
    int bonusWin = 0;
    int bonusHelp = 0;
    Encounter encounter;
};

extern const MapPointArticle nullMapPointArticle;
