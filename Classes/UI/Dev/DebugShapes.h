#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/Sprite3D.h"

// What the DebugDrawOverlay shows. A shape or label only tells its segments or texts to the function that it is given.

using DrawSegment3dFunc = std::function<void(engine::Vec3 from, engine::Vec3 to, engine::Color4F)>;  // in the world
using DrawSegment2dFunc = std::function<void(engine::Vec2 from, engine::Vec2 to, engine::Color4F)>;  // in the world
using DrawLabel3dFunc =
    std::function<void(engine::Vec3 from, engine::Vec3 to, engine::Color4F, std::string text, float scale)>;
using DrawLabel2dFunc =  // from the centre of the screen
    std::function<void(engine::Vec2 from, engine::Vec2 to, engine::Color4F, std::string text, float scale)>;

struct DebugShape3d {
    virtual ~DebugShape3d() = default;
    virtual void draw(const DrawSegment3dFunc& segment) const = 0;

    engine::Color4F color{1, 1, 1, 1};
};

struct DebugShape2d {
    virtual ~DebugShape2d() = default;
    virtual void draw(const DrawSegment2dFunc& segment) const = 0;

    engine::Color4F color{1, 1, 1, 1};
};

// Texts that stand on segments.
struct DebugLabel3D {
    virtual ~DebugLabel3D() = default;
    virtual void draw(const DrawLabel3dFunc& label) const = 0;
};

struct DebugLabel2d {
    virtual ~DebugLabel2d() = default;
    virtual void draw(const DrawLabel2dFunc& label) const = 0;
};

struct DebugAABB : DebugShape3d {
    void draw(const DrawSegment3dFunc& segment) const override;

    engine::AABB aabb;
};

// The three axes, and the diagonals of the ground.
struct DebugStar : DebugShape3d {
    void draw(const DrawSegment3dFunc& segment) const override;

    engine::Vec3 center;
    float size = 0;  // from the centre to the end of an axis
};

// An octagon, level with the ground.
struct DebugRound : DebugShape3d {
    void draw(const DrawSegment3dFunc& segment) const override;

    engine::Vec3 center;
    float radius = 0;
};

struct DebugLine : DebugShape3d {
    void draw(const DrawSegment3dFunc& segment) const override { segment(from, to, color); }

    engine::Vec3 from, to;
};

struct DebugPolygon : DebugShape3d {
    void draw(const DrawSegment3dFunc& segment) const override;

    std::vector<engine::Vec3> points;
};

// A segment that moves with a node.
struct DebugNodePos : DebugShape2d {
    void draw(const DrawSegment2dFunc& segment) const override;

    engine::Node* node = nullptr;  // not ours; null: the world
    engine::Vec2 from, to;         // in its space
};
