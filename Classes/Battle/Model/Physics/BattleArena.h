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
    int addBlock(int id, QKVec2<int> size, Kind kind);
    void moveBlock(int index, QKRect2<int> area, QKVec2<Fix16> center);
    void setSolid(int index, bool solid);
    void loseOwner(int index);  // an obstacle from now on
    void removeBlock(int index);

    // Both fill in what BattlePhysics::bulletTrace returns; nothing when no surface lies ahead. The quick way answers
    // false when it can't be sure to find what Box2D would.
    bool castThroughGrid(const Ray& ray, std::vector<BattlePhysics::Contact>& contacts);
    void castByBox2d(const Ray& ray, std::vector<BattlePhysics::Contact>& contacts);

    void debugDraw(b2Draw& draw) { box2d.debugDraw(draw); }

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

    // An edge as Box2D casts rays at it.
    struct Edge {
        QKVec2<Fix16> start;
        QKVec2<Fix16> way;  // to its other end
        QKVec2<Fix16> normal;
        Fix16 squaredLength;
    };
    struct GridRay;
    struct Hit;
    struct Sight;

    BattlePhysics::Contact contactAt(const Block& block, QKVec2<Fix16> point, QKVec2<Fix16> dir,
                                     QKVec2<Fix16> normal) const;

    void buildGrid();
    void clearCells(const QKRect2<int>& area);
    bool mayMeetActivator(const GridRay& ray, QKVec2<Fix16> point, int32_t fraction) const;
    Hit castAtBlock(const GridRay& ray, const Sight& sight, int32_t wayX, int32_t wayY, int index) const;
    Hit castAtCorner(const GridRay& ray, int index) const;
    Hit castAtOutline(const GridRay& ray, int index) const;
    int32_t castAtEdge(const GridRay& ray, const Edge& edge) const;

    enum { GROUND_EDGE, TOP_EDGE, LEFT_EDGE, RIGHT_EDGE, EDGES };  // as they are created
    static constexpr int GRID_SIZE = 32;                           // a larger arena is left to Box2D

    const BattleAreaGeometry geometry;
    const QKRect2<Fix16> walls;
    Edge edges[EDGES];
    int32_t farSides[2];  // where a ray to the right ends; then one to the left, in the arena mirrored for it
    int32_t farEnds[2];   // the same for up and down
    Box2dArena box2d;
    std::vector<Block> blocks;  // the edges first; removed ones are reused
    std::vector<int> freeIndexes;

    bool gridStale = true;
    bool gridUsable = false;              // every solid block stands in cells of its own
    uint32_t usedRows[2];                 // a bit for each row with a block in it; then counted from the top
    uint32_t blockRows[2][GRID_SIZE];     // a bit for each cell with a block in it; then counted from the right
    uint32_t activatorRows[GRID_SIZE];    // the same for activators alone
    int16_t cells[GRID_SIZE][GRID_SIZE];  // by row and column: the index of the block there, negative for a large one
};
