#pragma once

#include "engine/Node.h"

namespace engine {

struct AABB {
    Vec3 min, max;
};

// A node with a body in a 3D world. The engine draws none: whoever has models derives from it.
class Sprite3D : public Node {
public:
    virtual AABB getAABB() const = 0;  // in the world
};

}  // namespace engine
