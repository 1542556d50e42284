#pragma once

#include <map>

#include "engine/Render.h"

// Lets the children of several nodes be drawn layer by layer instead of node by node: it has a render queue for each z,
// which the RenderGrouppableNodes bound to it fill.
class RenderGrouppableController {
public:
    engine::GroupCommand& getGroupComandForZ(int z) { return groups[z]; }

    // All queues are drawn at this place of the frame, lowest z first. A z that is first met later shows from the next
    // frame on.
    void visit(engine::Renderer* renderer) {
        for (auto& [z, group] : groups) renderer->addCommand(&group);
    }

private:
    std::map<int, engine::GroupCommand> groups;
};
