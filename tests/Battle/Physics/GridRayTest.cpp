/*
 * Compares the game's bullet traces with those of a plain Box2D world on random arenas. An arena
 * keeps the same blocks in both worlds, applies each change to both, and sends the same ray
 * through both. One test casts unrelated rays, the other follows bullets from bounce to bounce
 * while the arena changes under them. All choices come from one generator seeded by the test, so
 * the seed in a failure message leads back to the same arena and rays.
 */
#include <gtest/gtest.h>

#include <random>

#include "Battle/Physics/ReferenceArena.h"
#include "Battle/Physics/TestBattle.h"

// Paths are followed through the grid; Box2D must find the same ones, to the last bit.

namespace {

using Contacts = std::vector<BattlePhysics::Contact>;

// Holds the battle and its reference side by side. A change made to one must be made to the other
// before the next compare, or the two differ without any error in the tracing.
class Arena {
public:
    explicit Arena(uint32_t seed) : Arena(std::mt19937(seed)) {}

    uint32_t below(uint32_t limit) { return random() % limit; }

    // What happens in a battle: blocks come, go, hide and move, and with each the order in which Box2D meets them.
    void change() {
        switch (below(4)) {
            case 0:
                place();
                break;
            case 1:
                if (!battle.bodies.empty()) {
                    // Bodies are kept in a map, so a random one is reached by walking there.
                    auto body = battle.bodies.begin();
                    std::advance(body, below(battle.bodies.size()));
                    remove(body->first);
                }
                break;
            case 2:
                for (auto& [id, body] : battle.bodies) {
                    const bool solid = below(8) != 0;
                    body->setMaterial(solid);
                    reference.setSolid(id, solid);
                }
                break;
            case 3:  // a turn ends
                // Walks over a copy, because remove takes entries out of battle.bodies during the
                // loop.
                for (const auto& [id, body] : std::map<int, BattleBody*>(battle.bodies)) {
                    const QKVec2<int> cell = body->getAnchorCell();
                    // A block whose lowest row is 0 has no row left to move down to.
                    if (body->getCellRect().y == 0) {
                        remove(id);
                    } else {
                        move(id, {cell.x, cell.y - 1});
                    }
                }
                break;
        }
    }

    void compare(QKVec2<Fix16> from, QKVec2<Fix16> dir) {
        last = reference.bulletTrace(from, dir);
        const Contacts quick = battle.physics.bulletTrace(from, dir);
        // The assertion ends only this method, so the tests ask HasFatalFailure afterwards. The
        // reference's contacts stay in last, from which the next bounce is taken.
        ASSERT_EQ(quick, last) << describe(from, dir);
    }

    QKVec2<Fix16> anyDirection() {
        static const int32_t steps[] = {0, 0, 1, 3, 20, 300, 3000, 16384};
        // 131073 values less 65536 give -65536 to 65536, so each part lies between -1 and 1 with
        // both ends included.
        QKVec2<Fix16> dir{Fix16::fromRaw(below(131073) - 65536), Fix16::fromRaw(below(131073) - 65536)};
        if (below(4) == 0) {
            // Nearly along an axis or a diagonal.
            const Fix16 off = Fix16::fromRaw(steps[below(std::size(steps))] * (below(2) ? 1 : -1));
            const Fix16 one = below(2) ? 1 : -1;
            dir = below(3) == 0 ? QKVec2<Fix16>{one, one + off}
                  : below(2)    ? QKVec2<Fix16>{off, one}
                                : QKVec2<Fix16>{one, off};
        }
        dir.normalize();
        // Both parts can be drawn as 0, which is no direction; straight up takes its place.
        return dir == QKVec2<Fix16>{0, 0} ? QKVec2<Fix16>{0, 1} : dir;
    }

    QKVec2<Fix16> anyPoint() {
        const auto along = [&](Fix16 start, Fix16 length, int cells) {
            static const int32_t offsets[] = {0, 0, 0, 1, 2, 10, 25, 50, 100, 6554, 6560, 6620, 13108};
            // Two times in three the point is anywhere between the walls, ends included.
            if (below(3)) return start + Fix16::fromRaw(below(length.raw() + 1));
            const int32_t border = static_cast<int32_t>(below(cells + 1)) * 65536;
            // Otherwise it is close to a border between cells. 6554 is 0.1 cells, by which a block
            // stands out over its cell: border 4 gives 262144 + 6554 = 268698, the side of a block
            // that ends there.
            return Fix16::fromRaw(border + offsets[below(std::size(offsets))] * (below(2) ? 1 : -1));
        };
        const QKRect2<Fix16>& walls = battle.physics.getWallsRect();
        const Fix16 x = along(walls.x, walls.width, columns);
        const Fix16 y = along(walls.y, walls.height, rows);
        // Offsets around the outer borders can lead out of the arena, so the point is brought back
        // to the walls.
        return walls.clamp({x, y});
    }

    // The order of these members matters, as they are initialised in it: the sizes are drawn from
    // random, battle needs the sizes, and reference takes its walls and edge ids from battle.
    std::mt19937 random;
    const int columns, rows;
    TestBattle battle;
    ReferenceArena reference;
    Contacts last;

private:
    // Three arenas in four have 9 columns, and independently three in four have 12 rows; otherwise
    // the number is 3 to 14.
    explicit Arena(std::mt19937 random)
        : random(random),
          columns(below(4) ? 9 : 3 + below(12)),
          rows(below(4) ? 12 : 3 + below(12)),
          battle(columns, rows),
          reference(battle.physics.getWallsRect(), battle.physics.getGroundEdgeId(), battle.physics.getTopEdgeId(),
                    columns, rows) {
        const int density = 1 + below(10);
        // The number of attempts, not of blocks: a 9 by 12 arena with density 5 makes 54, and
        // those that find no room add nothing.
        for (int i = 0; i < columns * rows * density / 10; ++i) place();
        for (int i = below(4); i > 0; --i) change();
    }

    void place() {
        const int size = below(8) ? 1 : 1 + below(3);
        const int x = below(columns);
        const int y = below(rows);
        // The block covers the rows y - size + 1 to y, so it must not pass the right side or go
        // below row 0.
        if (x + size > columns || y + 1 < size) return;
        for (const auto& [id, body] : battle.bodies) {
            // Two blocks must not share a cell. Size 2 at y = 5 covers rows 4 and 5: a single
            // block in row 3 is no obstacle (3 < 3 is false), one in row 4 is (3 < 4).
            const QKRect2<int> other = body->getCellRect();
            if (other.x < x + size && x < other.x + other.width && other.y <= y &&
                y - size < other.y + other.height - 1)
                return;
        }
        const bool activator = size == 1 && below(5) == 0;
        const int id = activator ? battle.addActivator({x, y}) : battle.addMob({x, y}, {size, size});
        reference.add(id, activator ? BattleBody::Kind::ACTIVATOR : BattleBody::Kind::MOB, {size, size});
        // The reference creates its block at the origin, so it has to be moved to its place.
        move(id, {x, y});
    }

    void move(int id, QKVec2<int> cell) {
        battle.bodies.at(id)->setAnchorCell(cell);
        // Box2D places a body by its centre, which is read from the battle's body after the move.
        reference.move(id, battle.bodies.at(id)->getCenter());
    }

    void remove(int id) {
        // A removed body loses its owner at once, but its block goes only with the next step. The
        // reference follows in the same two stages, and the ray between them tests the time when
        // the block is still struck.
        battle.remove(id);
        reference.loseOwner(id);
        compare(anyPoint(), anyDirection());  // its block is still there
        battle.step();
        reference.remove(id);
    }

    std::string describe(QKVec2<Fix16> from, QKVec2<Fix16> dir) {
        std::ostringstream text;
        text << "from raw " << from.x.raw() << ", " << from.y.raw() << " to " << dir.x.raw() << ", " << dir.y.raw();
        return text.str();
    }
};

// A thousand times as many rays take a few minutes; try it after a change to the grid.
int scale() {
    const char* factor = getenv("PHYSICS_TEST_SCALE");
    // Text that is not a number counts as 0, and then neither test casts a ray.
    return factor ? atoi(factor) : 1;
}

}  // namespace

TEST(GridRay, SingleRays) {
    for (int seed = 0; seed < 100 * scale(); ++seed) {
        Arena arena(seed);
        for (int i = 0; i < 1000; ++i) {
            arena.compare(arena.anyPoint(), arena.anyDirection());
            if (HasFatalFailure()) FAIL() << "seed " << seed;
        }
    }
}

TEST(GridRay, RicochetPaths) {
    for (int seed = 0; seed < 100 * scale(); ++seed) {
        // Other seeds than in SingleRays, so that these arenas are not the same ones again.
        Arena arena(seed + 1'000'000);
        for (int i = 0; i < 40; ++i) {
            QKVec2<Fix16> from = arena.anyPoint();
            QKVec2<Fix16> dir = arena.anyDirection();
            for (int bounce = 0; bounce < 30; ++bounce) {
                arena.compare(from, dir);
                if (HasFatalFailure()) FAIL() << "seed " << seed;
                if (arena.last.empty()) break;
                // Each bounce begins on the surface just struck, where the rules for leaving a
                // surface matter. Both values are copied before the arena changes, since a removal
                // inside change() compares a ray of its own and overwrites last.
                from = arena.last.back().point;
                dir = arena.last.back().dir;
                if (arena.below(20) == 0) arena.change();
            }
        }
    }
}
