/*
 * Checks how nodes are laid out in rows, columns, grids and filled lines by comparing their
 * positions and the returned size with numbers worked out by hand. The nodes are boxes of 40 by
 * 30, held by their centres, so a position is also the middle of the room that a node takes. Each
 * case lays them out anew, and the same nodes can serve several cases because the result doesn't
 * depend on where they stood. Null entries are mixed in to show that they take no room.
 */
#include "UI/CommonHelpers/AlignNodes/AlignNodes.h"

#include "support/WidgetTest.h"

using namespace engine;

namespace {

using Horizontal = AlignNodes::Mode::Horizontal;
using Vertical = AlignNodes::Mode::Vertical;
using Grid = AlignNodes::Mode::Grid;
using Points = std::vector<Vec2>;

class AlignNodesTest : public WidgetTest {
protected:
    static AlignNodes::Nodes boxes(size_t count) {  // 40 x 30, placed by their centres
        AlignNodes::Nodes nodes(count);
        for (Node*& node : nodes) {
            node = Node::create();
            node->setContentSize({40, 30});
            node->setAnchorPoint({0.5f, 0.5f});
        }
        return nodes;
    }
    // Null entries are left out, so the list can be shorter than that of the nodes.
    static Points places(const AlignNodes::Nodes& nodes) {
        Points points;
        for (const Node* node : nodes) {
            if (node) points.push_back(node->getPosition());
        }
        return points;
    }
};

TEST_F(AlignNodesTest, RowsAndColumnsLieAboutTheStartPoint) {
    // The mode names the side of the row on which the start point lies. From x = 100 with a gap of
    // 10, LEFT puts the centres at 100 + 20 = 120, then 170 and 220; RIGHT ends with its last edge
    // at 100. The returned length counts a gap after every node, 3 * (40 + 10) = 150. With no
    // mode, each node is just one spacing further right and down, and the size is zero.
    const struct {
        Horizontal horizontal;
        Vertical vertical;
        Size spacing;
        Points places;
        Size result;
    } cases[] = {
        {Horizontal::LEFT, Vertical::NONE, {10, 0}, {{120, 50}, {170, 50}, {220, 50}}, {150, 30}},
        {Horizontal::CENTER, Vertical::NONE, {10, 0}, {{50, 50}, {100, 50}, {150, 50}}, {150, 30}},
        {Horizontal::RIGHT, Vertical::NONE, {10, 0}, {{-20, 50}, {30, 50}, {80, 50}}, {150, 30}},
        {Horizontal::NONE, Vertical::TOP, {0, 10}, {{100, 35}, {100, -5}, {100, -45}}, {40, 120}},
        {Horizontal::NONE, Vertical::CENTER, {0, 10}, {{100, 90}, {100, 50}, {100, 10}}, {40, 120}},
        {Horizontal::NONE, Vertical::BOTTOM, {0, 10}, {{100, 145}, {100, 105}, {100, 65}}, {40, 120}},
        {Horizontal::NONE, Vertical::NONE, {5, 7}, {{100, 50}, {105, 43}, {110, 36}}, {0, 0}},
    };
    AlignNodes::Nodes nodes = boxes(3);
    // A hidden node keeps its place in the row, unlike a null one.
    nodes[0]->setVisible(false);
    nodes.insert(nodes.begin() + 1, nullptr);
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        EXPECT_EQ(AlignNodes::align(nodes, c.horizontal, c.vertical, {100, 50}, c.spacing, true), c.result);
        EXPECT_EQ(places(nodes), c.places);
    }
}

TEST_F(AlignNodesTest, TheAnchorIsMadeUpForInTheNodesScaleEvenWhereTheScaleTakesNoRoom) {
    const AlignNodes::Nodes nodes = boxes(2);
    nodes[0]->setAnchorPoint({0, 0});
    nodes[0]->setScale(2);
    AlignNodes::align(nodes, Horizontal::LEFT, Vertical::NONE, {}, {}, true);
    // Scaled by 2 the first box takes 80 by 60. It is held by its corner, so it stands at (0,
    // -30), and the next centre is at 80 + 20 = 100.
    EXPECT_EQ(places(nodes), (Points{{0, -30}, {100, 0}}));
    AlignNodes::align(nodes, Horizontal::LEFT, Vertical::NONE, {}, {}, false);
    // Now the box is given only its plain 40, with its middle at 20. Its corner is still found
    // from the scaled size, 20 - 40 = -20, and the next centre is at 40 + 20 = 60.
    EXPECT_EQ(places(nodes), (Points{{-20, -30}, {60, 0}}));
}

TEST_F(AlignNodesTest, GridsStepByTheLargestOfEachGroup) {
    // Its size comes from getRealSize alone, as its content size is never set.
    struct Large : Node, BadSized {
        Size getRealSize() const override { return {60, 50}; }
    };
    const auto large = RefPtr<Large>::adopt(new Large);
    AlignNodes::Nodes nodes = boxes(2);
    nodes.insert(nodes.begin() + 1, {nullptr, large});
    // The first row is as high as its largest node, so the second lies 50 + 5 lower. The result is
    // where the next row would begin, 0 - 55 - 35 = -90, and not an extent. By columns the step is
    // 60 + 10, and the end is 100 + 70 + 50 = 220.
    EXPECT_EQ(AlignNodes::alignGrid(nodes, 2, Grid::ROWS, {100, 0}, {10, 5}), Size(100, -90));
    EXPECT_EQ(places(nodes), (Points{{120, 0}, {180, 0}, {120, -55}}));
    EXPECT_EQ(AlignNodes::alignGrid(nodes, 2, Grid::COLUMNS, {100, 0}, {10, 5}), Size(220, 0));
    EXPECT_EQ(places(nodes), (Points{{100, -15}, {100, -60}, {170, -15}}));
    // Zero in a group works as one: three rows of 30, 50 and 30. Without nodes the result is zero
    // and not the start point.
    EXPECT_EQ(AlignNodes::alignGrid(nodes, 0, Grid::ROWS, {}, {}), Size(0, -110));
    EXPECT_EQ(AlignNodes::alignGrid({}, 2, Grid::ROWS, {100, 7}, {}), Size());
}

TEST_F(AlignNodesTest, AShortLastLineIsFilledUp) {
    // A last line that is much shorter gets nodes from the one before it. Six in fives would be 5
    // and 1 and become 4 and 2; nine in eights become 5 and 4. A difference of two is left alone,
    // as in 5 and 3. A negative length gives one node to a line.
    const struct {
        size_t count;
        int perLine;
        std::vector<int> lines;
    } cases[] = {{6, 5, {4, 2}}, {5, 4, {3, 2}}, {4, 3, {3, 1}},     {8, 5, {5, 3}},
                 {9, 8, {5, 4}}, {2, 5, {2}},    {11, 5, {5, 4, 2}}, {2, -1, {1, 1}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Points expected;
        float y = -15;
        for (const int length : c.lines) {
            // Centres lie 50 apart about x = 0: four nodes stand at -75, -25, 25 and 75.
            for (int i = 0; i < length; ++i) expected.emplace_back(static_cast<float>(25 * (2 * i + 1 - length)), y);
            y -= 35;
        }
        const AlignNodes::Nodes nodes = boxes(c.count);
        const Size size = AlignNodes::alignMultiline(nodes, c.perLine, {}, {10, 5});
        EXPECT_EQ(places(nodes), expected);
        // The first line is the longest in these cases and sets the width. The last gap isn't
        // counted here: lines of 4 and 2 give 190 by 65.
        EXPECT_EQ(size, Size(static_cast<float>(50 * c.lines[0] - 10), static_cast<float>(35 * c.lines.size() - 5)));
    }
    EXPECT_EQ(AlignNodes::alignMultiline({}, 3, {0, 7}, {10, 5}), Size(0, -7));
}

}  // namespace
