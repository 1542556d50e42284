#pragma once

#include <string>
#include <vector>

#include "Battle/Model/Utils/QKVec2.h"

class Amf;

// What the blast of a bomb looks like. Whom it hurts is the model's matter. Each z counts from the layer of blasts.
struct BombPlan {
    struct Ray {
        std::string animation;  // which tells its direction and its length
        int z;
    };
    struct Explosion {
        float delay;         // s
        QKVec2<int> offset;  // cells from the bomb
        int z;
        bool mirrored;
    };

    // From the parameters of the bomb's article. Nothing reaches beyond the arena.
    BombPlan(const Amf& params, QKVec2<int> cell, QKVec2<int> arenaCells);

    std::vector<Ray> rays;
    std::vector<Explosion> explosions;
    int bombZ = 3;  // of its own figure, among these
};
