#pragma once

#include <array>

#include "engine/Geometry.h"

// The arithmetic of a picture cut in three columns and three rows, of which the middle ones stretch.
namespace NineSlices {

enum Piece { TopLeft, Top, TopRight, Left, Centre, Right, BottomLeft, Bottom, BottomRight, Count };

template <class T>
using Each = std::array<T, Count>;

// Where the pieces lie in the texture, with their upright sizes. `centre` is the middle piece in the upright image,
// y down from its top-left corner.
Each<engine::Rect> cut(const engine::Rect& image, bool rotated, const engine::Rect& centre);

struct Placement {
    engine::Vec2 position;  // of the lower-left corner, y up
    engine::Vec2 scale;
};

// How pieces of these sizes fill the whole.
Each<Placement> layOut(const Each<engine::Size>& pieces, const engine::Size& whole);

}  // namespace NineSlices
