/*
 * Lays out nodes in a row or column, in a grid, or in centred lines. align() does the placing; the
 * other two cut the nodes into groups with split() and call it once per group, moving a cursor
 * between the calls. The y axis points up, so moving on to a lower row means subtracting.
 */
#include "UI/CommonHelpers/AlignNodes/AlignNodes.h"

#include <algorithm>

using namespace engine;

namespace {

using Nodes = AlignNodes::Nodes;

// BadSized is no base of Node, so the cast looks for it beside Node in the actual object.
Size realSize(const Node* node) {
    const auto* badSized = dynamic_cast<const BadSized*>(node);
    return badSized ? badSized->getRealSize() : node->getContentSize();
}

// Nulls are dropped here, so each group holds at least one node and front() and back() are valid
// for the callers. A groupSize below 1 acts like 1.
std::vector<Nodes> split(const Nodes& nodes, int groupSize) {
    std::vector<Nodes> groups;
    for (Node* node : nodes) {
        if (!node) continue;
        if (groups.empty() || static_cast<int>(groups.back().size()) >= groupSize) groups.emplace_back();
        groups.back().push_back(node);
    }
    return groups;
}

// A last line that is at most half full gets four ninths of the last two lines.
void balanceLastLine(std::vector<Nodes>& lines, int nodesPerLine) {
    // With 5 per line, 7 nodes come as 5 and 2. Two is not more than 5 / 2 = 2, so they are shared
    // out: 7 * 4 / 9 is cut to 3, 4 are kept, and the lines become 4 and 3. A last line of 3 would
    // stay as it is.
    if (lines.size() < 2 || static_cast<int>(lines.back().size()) > nodesPerLine / 2) return;
    Nodes& last = lines.back();
    Nodes& previous = lines[lines.size() - 2];
    const size_t both = previous.size() + last.size();
    const size_t kept = both - static_cast<size_t>(static_cast<double>(both) * (4.0 / 9.0));
    while (previous.size() > kept) {
        // Taking from the end and putting in at the front keeps the reading order.
        last.insert(last.begin(), previous.back());
        previous.pop_back();
    }
}

}  // namespace

Size AlignNodes::align(const Nodes& nodes, Mode::Horizontal horizontal, Mode::Vertical vertical, Vec2 start,
                       Size spacing, bool useScale) {
    const bool inRow = horizontal != Mode::Horizontal::NONE;
    const bool inColumn = vertical != Mode::Vertical::NONE;
    const auto scaleOf = [useScale](const Node* node) { return useScale ? node->getScale() : 1.f; };

    Vec2 total;
    Size result;
    for (const Node* node : nodes) {
        if (!node) continue;
        const Size size = node->getContentSize() * scaleOf(node);
        const Vec2 room(size.width + spacing.width, size.height + spacing.height);
        total += room;
        if (inRow) result = {result.width + room.x, size.height};
        if (inColumn) result = {size.width, result.height + room.y};
    }
    // The loop counted a spacing behind the last node too. Three nodes of width 10 with spacing 2
    // add up to 36, less 2 is 34, so CENTER begins 17 left of the start point. The total of an
    // axis in mode NONE is never read.
    total -= {spacing.width, spacing.height};

    Vec2 cursor = start;
    if (horizontal == Mode::Horizontal::CENTER) cursor.x -= total.x / 2;
    if (horizontal == Mode::Horizontal::RIGHT) cursor.x -= total.x;
    if (vertical == Mode::Vertical::CENTER) cursor.y += total.y / 2;
    if (vertical == Mode::Vertical::BOTTOM) cursor.y += total.y;

    for (Node* node : nodes) {
        if (!node) continue;
        const Size size = realSize(node) * scaleOf(node);
        const Vec2 halfStep(inRow ? size.width / 2 : 0, inColumn ? -size.height / 2 : 0);
        const Vec2 centre(node->getContentSize().width / 2, node->getContentSize().height / 2);
        cursor += halfStep;
        // The cursor is now at the node's middle, but a position means the anchor, hence the
        // shift. A node 20 wide with its anchor at the left edge goes to x = 40 when the cursor is
        // at 50. The node's own scale counts here even without useScale, since the anchor's
        // distance on screen depends on it.
        node->setPosition(cursor + (node->getAnchorPointInPoints() - centre) * node->getScale());
        cursor += halfStep;
        // Both parts apply whatever the axis, so for a plain row spacing.height has to be 0, or
        // the nodes descend like stairs.
        cursor += {spacing.width, -spacing.height};
    }
    return result;
}

Size AlignNodes::alignGrid(const Nodes& nodes, int groupSize, Mode::Grid mode, Vec2 start, Size spacing) {
    const std::vector<Nodes> groups = split(nodes, groupSize);
    if (groups.empty()) return {};

    Vec2 cursor = start;
    for (const Nodes& group : groups) {
        Size largest;
        for (const Node* node : group) {
            const Size size = realSize(node) * node->getScale();
            largest = {std::max(largest.width, size.width), std::max(largest.height, size.height)};
        }
        if (mode == Mode::Grid::ROWS) {
            align(group, Mode::Horizontal::LEFT, Mode::Vertical::NONE, cursor, {spacing.width, 0}, true);
            // Nodes of a row are centred on the cursor's height, so start.y is the middle of the
            // first row. If that row is 40 high and the spacing 5, the middle of the next one lies
            // 45 lower, however high it is.
            cursor.y -= largest.height + spacing.height;
        } else if (mode == Mode::Grid::COLUMNS) {
            align(group, Mode::Horizontal::NONE, Mode::Vertical::TOP, cursor, {0, spacing.height}, true);
            cursor.x += largest.width + spacing.width;
        }
    }
    return {cursor.x, cursor.y};
}

Size AlignNodes::alignMultiline(const Nodes& nodes, int nodesPerLine, Vec2 start, Size spacing) {
    std::vector<Nodes> lines = split(nodes, nodesPerLine);
    if (lines.empty()) return {0, -start.y};
    balanceLastLine(lines, nodesPerLine);

    // One height serves all lines, so they stay evenly spaced even if only one holds a tall node.
    float halfHeight = 0;
    for (const Node* node : nodes) {
        if (node) halfHeight = std::max(halfHeight, node->getBoundingBox().size.height / 2);
    }

    Vec2 cursor = start;
    float widest = 0;
    for (const Nodes& line : lines) {
        cursor.y -= halfHeight;
        align(line, Mode::Horizontal::CENTER, Mode::Vertical::NONE, cursor, {spacing.width, 0}, true);
        const float left = line.front()->getPositionX() - line.front()->getBoundingBox().size.width / 2;
        const float right = line.back()->getPositionX() + line.back()->getBoundingBox().size.width / 2;
        widest = std::max(widest, right - left);
        cursor.y -= halfHeight + spacing.height;
    }
    return {widest, -(cursor.y + spacing.height)};
}
