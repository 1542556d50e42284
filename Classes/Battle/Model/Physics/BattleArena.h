#pragma once

#include <cstdint>
#include <vector>

#include "Battle/Model/Physics/BattlePhysics.h"
#include "Battle/Model/Physics/Box2dArena.h"

// What rests in the arena: its four edges, and the blocks of mobs and activators. Answers where a bullet's way ends.
//
// Box2D gives the answer of record. It is also slow, and nearly always the same ray can be followed through the grid
// with the same arithmetic; only when the answer hangs on the order in which Box2D meets two bodies, it is asked.
class BattleArena {
public:
    enum class Kind : uint8_t {
        OBSTACLE,  // an edge, or a block whose owner is gone
        MOB,
        ACTIVATOR,
    };
    // The path of a bullet: `start` lies just off the surface that it leaves from, `end` far outside.
    struct Ray {
        QKVec2<Fix16> from;
        QKVec2<Fix16> dir;
        QKVec2<Fix16> start;
        QKVec2<Fix16> end;
    };

    BattleArena(BattleAreaGeometry geometry, QKRect2<Fix16> walls, int groundEdgeId, int topEdgeId);

    // Returns the block's index. It lies solid with its centre at the origin.
    int addBlock(int id, QKVec2<int> cells, Kind kind);
    void moveBlock(int index, QKRect2<int> cells, QKVec2<Fix16> center);
    void setSolid(int index, bool solid);
    void loseOwner(int index) { blocks[index].kind = Kind::OBSTACLE; }
    void removeBlock(int index);

    // Fills in what BattlePhysics::bulletTrace returns. Nothing: no surface ahead.
    void castBullet(const Ray& ray, std::vector<BattlePhysics::Contact>& contacts);
    // The same answer, from Box2D alone.
    void castByBox2d(const Ray& ray, std::vector<BattlePhysics::Contact>& contacts);

    Box2dArena& getBox2d() { return box2d; }

private:
    struct Block {
        int id;
        Kind kind;
        bool solid;
        bool placed;  // on the grid; a new one is not
        QKRect2<int> cells;
        QKVec2<Fix16> center;
        QKVec2<Fix16> half;  // of its size in cells, without the rim
        const ArenaShape* shape;
    };

    QKVec2<Fix16> clampToWalls(QKVec2<Fix16> point) const;
    QKVec2<Fix16> normalAt(const Block& block, QKVec2<Fix16> point, QKVec2<Fix16> normal) const;

    const QKRect2<Fix16> walls;
    Box2dArena box2d;
    std::vector<Block> blocks;  // the edges first; removed ones are reused
    std::vector<int> freeIndexes;
};
