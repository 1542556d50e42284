#pragma once

#include <array>

#include "Battle/Model/Utils/QKVec2.h"

// What a bullet's centre bounces off at a block of cells: the block grown by a bullet's radius, with rounded corners.
// Counter-clockwise from the right end of the upper right corner, relative to the block's centre.
struct ArenaShape {
    static constexpr int VERTICES = 12;
    enum FlatEdge { TOP = 2, LEFT = 5, BOTTOM = 8, RIGHT = 11 };  // the others cut the corners

    std::array<QKVec2<Fix16>, VERTICES> vertices;
    std::array<QKVec2<Fix16>, VERTICES> normals;  // of the edge that begins at the vertex; nearly of length one
};
