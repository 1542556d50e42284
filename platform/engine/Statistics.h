#pragma once

#include <string>
#include <vector>

#include "engine/Render.h"

namespace engine {

// Lines of text in a built-in dot font at the lower-left corner of the screen. The director draws the frame rate and
// the like with it, whatever fonts the game has.
class Statistics {
public:
    void countFrame(double now);  // seconds
    float getFrameRate() const { return rate; }

    void draw(Renderer* renderer, const std::vector<std::string>& lines);

private:
    double since = -1;
    int frames = 0;
    float rate = 0;  // frames per second, over half a second

    std::vector<Vertex> verts;
    std::vector<uint16_t> indices;
    TrianglesCommand command;
};

}  // namespace engine
