#pragma once

#include <vector>

#include "engine/Node.h"

// A node that is to be aligned by another size than its content size.
class BadSized {
public:
    virtual engine::Size getRealSize() const = 0;
    virtual ~BadSized() = default;
};

// Places nodes one after another, left to right and top to bottom, whatever their anchors. It only sets positions.
// Null entries are passed over; hidden nodes keep their room.
class AlignNodes {
public:
    struct Mode {
        // Which part of the row or column lies at the start point. NONE: the nodes' sizes don't count along this axis.
        enum class Horizontal { NONE, LEFT, CENTER, RIGHT };
        enum class Vertical { NONE, TOP, CENTER, BOTTOM };
        enum class Grid { ROWS, COLUMNS };
    };
    using Nodes = std::vector<engine::Node*>;

    // Gives the length with one spacing behind the last node, and across it the size of that node.
    static engine::Size align(const Nodes& nodes, Mode::Horizontal horizontal, Mode::Vertical vertical,
                              engine::Vec2 start, engine::Size spacing, bool useScale);
    // Gives the point at which a further row or column would start.
    static engine::Size alignGrid(const Nodes& nodes, int groupSize, Mode::Grid mode, engine::Vec2 start,
                                  engine::Size spacing);
    // Centred lines below the start point; a short last line gets nodes from the one before. Gives the widest line's
    // width, and how far below y = 0 the block ends.
    static engine::Size alignMultiline(const Nodes& nodes, int nodesPerLine, engine::Vec2 start, engine::Size spacing);

    AlignNodes() = delete;
};
