/*
 * Keeps a body's block of cells in step with its block in the arena. Moving it or switching its
 * solidity goes straight to the arena and raises worldChanged, while rectangles and cell lists are
 * worked out on demand from anchor, size and centre.
 */
#include "Battle/Model/Physics/BattleBody.h"

#include "Battle/Model/Physics/BattleArena.h"
#include "Battle/Model/Physics/BattlePhysics.h"

void BattleBody::setAnchorCell(QKVec2<int> cell) {
    anchorCell = cell;
    const Fix16 half = 0.5;
    // The anchor is the top row, so its upper border is at y + 1: anchor (2, 5) with size 2 x 3
    // covers rows 3 to 5 and is centred on (3, 4.5) cells.
    center = {(Fix16(cell.x) + size.x * half) * BATTLE_CELL_SIZE,
              (Fix16(cell.y + 1) - size.y * half) * BATTLE_CELL_SIZE};
    physics.arena->moveBlock(block, getCellRect(), center);
    physics.worldChanged = true;
}

void BattleBody::setMaterial(bool solid) {
    physics.arena->setSolid(block, solid);
    physics.worldChanged = true;
}

std::vector<QKVec2<int>> BattleBody::getCells() const {
    const QKRect2<int> rect = getCellRect();
    std::vector<QKVec2<int>> cells;
    for (int x = rect.x; x < rect.x + rect.width; ++x) {
        for (int y = rect.y; y < rect.y + rect.height; ++y) cells.push_back({x, y});
    }
    return cells;
}

QKVec2<Fix16> BattleBody::getSize() const {
    return {Fix16(size.x) * BATTLE_CELL_SIZE, Fix16(size.y) * BATTLE_CELL_SIZE};
}

QKRect2<Fix16> BattleBody::getRect() const {
    const QKVec2<Fix16> extent = getSize();
    const Fix16 two = 2;
    return {center.x - extent.x / two, center.y - extent.y / two, extent.x, extent.y};
}

QKRect2<int> BattleBody::getCellRect(QKVec2<int> anchor, QKVec2<int> size) {
    return {anchor.x, anchor.y + 1 - size.y, size.x, size.y};
}
