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
        ACTIVATOR,  // lets them through and is reported
    };

    // Rows grow upwards and the anchor is the block's top-left cell: the block reaches right and down from it.
    void setAnchorCell(QKVec2<int> cell);
    void setMaterial(bool solid);  // false: bullets fly through as if it were not there

    int getEntityId() const { return entityId; }
    QKVec2<int> getAnchorCell() const { return anchorCell; }
    QKVec2<int> getCellsSize() const { return size; }
    QKRect2<int> getCellRect() const { return getCellRect(anchorCell, size); }
    bool covers(QKVec2<int> cell) const;
    std::vector<QKVec2<int>> getCells() const;  // by x, then by y

    // In physics units. The centre is the arena's origin until the body is first placed.
    QKVec2<Fix16> getCenter() const { return center; }
    QKVec2<Fix16> getSize() const;
    QKRect2<Fix16> getRect() const;  // of the cells, without the rim that stands for a bullet's radius

    static QKRect2<int> getCellRect(QKVec2<int> anchor, QKVec2<int> size);

    BattleBody(const BattleBody&) = delete;
    BattleBody& operator=(const BattleBody&) = delete;

private:
    friend class BattlePhysics;
    BattleBody(BattlePhysics& physics, int entityId, QKVec2<int> size, Kind kind);
    ~BattleBody() = default;

    BattlePhysics& physics;
    const int entityId;
    const QKVec2<int> size;
    const Kind kind;
    QKVec2<int> anchorCell{0, 0};
    QKVec2<Fix16> center{0, 0};
};
