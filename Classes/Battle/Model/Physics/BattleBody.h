#pragma once

#include <cstdint>
#include <vector>

#include "Battle/Model/Utils/QKRect2.h"

class BattlePhysics;

// The physics side of a mob or an activator: a block of cells and the rounded body over it that bullets strike.
// BattlePhysics::createMobBody makes it; the owner keeps it and gives it back through BattlePhysics::destroyBody.
class BattleBody {
public:
    enum class Kind : uint8_t {
        MOB,        // turns bullets back
        ACTIVATOR,  // lets them through, and they report it
    };

    // Rows grow upwards and the anchor is the block's top-left cell: the block reaches right and down from it.
    void setAnchorCell(QKVec2<int> cell);
    void setMaterial(bool solid);  // false: bullets fly as if it were not there

    QKVec2<int> getAnchorCell() const { return anchorCell; }
    QKVec2<int> getSizeInCells() const { return size; }
    QKRect2<int> getCellRect() const { return getCellRect(anchorCell, size); }
    bool covers(QKVec2<int> cell) const {
        return cell.x >= anchorCell.x && cell.x < anchorCell.x + size.x && cell.y <= anchorCell.y &&
               cell.y > anchorCell.y - size.y;
    }
    std::vector<QKVec2<int>> getCells() const;  // by x, then by y

    // In physics units. A new body lies about the arena's origin until it is placed.
    QKVec2<Fix16> getCenter() const { return center; }
    QKVec2<Fix16> getSize() const;
    QKRect2<Fix16> getRect() const;  // its cells, without the rim that stands for a bullet's radius

    static QKRect2<int> getCellRect(QKVec2<int> anchor, QKVec2<int> size);

    BattleBody(const BattleBody&) = delete;
    BattleBody& operator=(const BattleBody&) = delete;

private:
    friend class BattlePhysics;
    BattleBody(BattlePhysics& physics, int block, QKVec2<int> size) : physics(physics), block(block), size(size) {}
    ~BattleBody() = default;

    BattlePhysics& physics;
    const int block;  // its index in the arena
    const QKVec2<int> size;
    QKVec2<int> anchorCell{0, 0};
    QKVec2<Fix16> center{0, 0};
};
