/*
 * Works out where nine pieces lie in an image, and how they are placed and scaled to fill a given
 * size. Pieces are numbered row by row from the top left, so piece % 3 is the column and piece / 3
 * the row. cut counts y downwards and layOut upwards, which is why the row positions in layOut
 * start with the highest.
 */
#include "UIExtensions/Scale9Sprite/NineSlices.h"

#include <cstddef>

using namespace engine;

namespace NineSlices {

namespace {

struct Stretch {
    float scale;  // of the middle piece
    float end;    // where the last piece begins
};

// room is the length left for the middle piece. With first 10, middle 20 and room 70 the scale is
// 3.5 and the last piece begins at 80.
Stretch stretch(float first, float middle, float room) {
    if (middle == 0) return {0, first + room};  // nothing to stretch: a gap stays
    const float scale = room / middle;
    return {scale, scale * middle + first};
}

}  // namespace

Each<Rect> cut(const Rect& image, bool rotated, const Rect& centre) {
    const float xs[] = {0, centre.getMinX(), centre.getMaxX()};
    const float ys[] = {0, centre.getMinY(), centre.getMaxY()};
    const float widths[] = {xs[1], centre.size.width, image.size.width - xs[2]};
    const float heights[] = {ys[1], centre.size.height, image.size.height - ys[2]};

    Each<Rect> pieces;
    for (size_t piece = 0; piece < Count; ++piece) {
        const Rect upright(xs[piece % 3], ys[piece / 3], widths[piece % 3], heights[piece / 3]);
        // A rotated image lies in its texture turned a quarter clockwise.
        const Vec2 origin = rotated ? Vec2(image.size.height - upright.getMaxY(), upright.origin.x) : upright.origin;
        // Only the origin is turned. In an upright image of 60 by 30, a piece at (20, 0) of 20 by
        // 10 gets the origin (30 - 10, 20) = (20, 20) and keeps its size.
        pieces[piece] = {image.origin + origin, upright.size};
    }
    return pieces;
}

// Two opposite corners give all the border sizes, so the pieces of a column must share their width
// and those of a row their height, as cut makes them.
Each<Placement> layOut(const Each<Size>& pieces, const Size& whole) {
    const float left = pieces[BottomLeft].width, bottom = pieces[BottomLeft].height;
    const Stretch across = stretch(left, pieces[Centre].width, whole.width - left - pieces[TopRight].width);
    const Stretch up = stretch(bottom, pieces[Centre].height, whole.height - pieces[TopRight].height - bottom);
    const float xs[] = {0, left, across.end};
    const float ys[] = {up.end, bottom, 0};

    Each<Placement> places;
    for (size_t piece = 0; piece < Count; ++piece) {
        const size_t column = piece % 3, row = piece / 3;
        places[piece] = {{xs[column], ys[row]}, {column == 1 ? across.scale : 1, row == 1 ? up.scale : 1}};
    }
    return places;
}

}  // namespace NineSlices
