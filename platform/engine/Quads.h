#pragma once

#include <cstring>

#include "engine/Render.h"
#include "engine/Simd.h"

namespace engine {

// For the engine's own files: how thousands of quads get to their place.

// Moves quads to where a transform puts them, two corners at once. They keep their z.
class QuadMover {
public:
    // The x and y axes and the origin: columns of a matrix.
    QuadMover(const Four& right, const Four& up, const Four& origin)
        : right(twice(right)), up(twice(up)), origin(twice(origin)) {}
    explicit QuadMover(const Mat4& matrix) : QuadMover(load(matrix.m), load(matrix.m + 4), load(matrix.m + 12)) {}

    void move(const Quad& quad, const Vec2& shift, Vertex* to) const {  // shifted first
        const Four by = {shift.x, shift.y, shift.x, shift.y};
        movePair(&quad.tl, by, to);
        movePair(&quad.tr, by, to + 2);
    }

private:
    static Four twice(const Four& four) { return __builtin_shufflevector(four, four, 0, 1, 0, 1); }

    void movePair(const Vertex* from, const Four& by, Vertex* to) const {
        Four first, middle, last;  // x y z color, u v x y, z color u v
        std::memcpy(&first, &from[0].x, 16);
        std::memcpy(&middle, &from[0].u, 16);
        std::memcpy(&last, &from[1].z, 16);
        const Four corners = __builtin_shufflevector(first, middle, 0, 1, 6, 7) + by;
        const Four moved = right * __builtin_shufflevector(corners, corners, 0, 0, 2, 2) +
                           up * __builtin_shufflevector(corners, corners, 1, 1, 3, 3) + origin;
        first = __builtin_shufflevector(moved, first, 0, 1, 6, 7);
        middle = __builtin_shufflevector(middle, moved, 0, 1, 6, 7);
        std::memcpy(&to[0].x, &first, 16);
        std::memcpy(&to[0].u, &middle, 16);
        std::memcpy(&to[1].z, &last, 16);
    }

    Four right, up, origin;
};

// Gives the renderer quads that lie under one transform. Most of what a frame draws comes this way.
class QuadWriter {
public:
    QuadWriter(Renderer* renderer, const Mat4& transform) : renderer(renderer), mover(transform) {}

    // The command tells how the quad is drawn; its triangles and matrix are not read.
    void add(TrianglesCommand* command, const Quad& quad, const Vec2& shift) {
        if (renderer->nextVertex >= renderer->quadsEnd || !renderer->joins(*command)) {
            renderer->makeRoom(command, true, 4);
        }
        Vertex* corners = renderer->nextVertex;
        renderer->nextVertex += 4;
        mover.move(quad, shift, corners);
    }

private:
    Renderer* renderer;
    QuadMover mover;
};

}  // namespace engine
