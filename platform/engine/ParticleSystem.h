#pragma once

#include "engine/Node.h"

namespace engine {

// A node that emits particles. The engine draws none: whoever has emitters derives from it.
class ParticleSystem : public Node {
public:
    virtual void restart() = 0;
};

}  // namespace engine
