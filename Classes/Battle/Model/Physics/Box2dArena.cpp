/*
 * Keeps resting bodies in Box2D's dynamic tree and feeds it from a queue. Edges enter the tree at
 * once, while changes to blocks wait until catchUp carries them out: before a ray, before debug
 * drawing or when the queue is full. Blocks of one size share one shape, built at the first
 * request.
 */
#include "Battle/Model/Physics/Box2dArena.h"

void Box2dArena::addEdge(int index, QKVec2<Fix16> from, QKVec2<Fix16> to) {
    auto edge = std::make_unique<b2EdgeShape>();
    edge->Set({from.x, from.y}, {to.x, to.y});
    Body& body = getBody(index);
    body.center.SetZero();
    edge->ComputeAABB(&body.box, at(body.center), 0);
    // The body holds a bare pointer; the shape belongs to edges and keeps its address when that
    // vector grows.
    body.shape = edge.get();
    edges.push_back(std::move(edge));
    place(index);
}

const ArenaShape& Box2dArena::getShape(QKVec2<int> cells) { return getBlock(cells).shape; }

const Box2dArena::Block& Box2dArena::getBlock(QKVec2<int> cells) {
    const auto known = blocks.find({cells.x, cells.y});
    if (known != blocks.end()) return known->second;

    const Fix16 two = 2;
    const Fix16 halfWidth = Fix16(cells.x) / two * BATTLE_CELL_SIZE;
    const Fix16 halfHeight = Fix16(cells.y) / two * BATTLE_CELL_SIZE;
    const Fix16 radius = Fix16(0.1) * BATTLE_CELL_SIZE;
    const Fix16 halfPi = 1.5707963267948966;
    const struct {
        Fix16 x, y, angle;
    } corners[] = {
        {halfWidth, halfHeight, 0},
        {-halfWidth, halfHeight, halfPi},
        {-halfWidth, -halfHeight, 3.141592653589793},
        {halfWidth, -halfHeight, 4.71238898038469},
    };
    b2Vec2 vertices[ArenaShape::VERTICES];
    int next = 0;
    for (const auto& corner : corners) {
        for (int i = 0; i < 3; ++i) {
            // Each corner becomes three points at 0, 45 and 90 degrees from its start angle,
            // counter-clockwise. For a block of one cell the first is at x = 0.5 + 0.1 = 0.6
            // cells, y = 0.5, so the outline reaches a tenth of a cell beyond its cells.
            const Fix16 angle = corner.angle + i * halfPi / 2;
            vertices[next++] = {corner.x + radius * cos(angle), corner.y + radius * sin(angle)};
        }
    }

    Block& block = blocks[{cells.x, cells.y}];
    block.polygon.Set(vertices, ArenaShape::VERTICES);
    block.polygon.ComputeAABB(&block.box, at({0, 0}), 0);
    for (int i = 0; i < ArenaShape::VERTICES; ++i) {
        block.shape.vertices[i] = {vertices[i].x, vertices[i].y};
        block.shape.normals[i] = {block.polygon.m_normals[i].x, block.polygon.m_normals[i].y};
    }
    return block;
}

Box2dArena::Body& Box2dArena::getBody(int index) {
    if (bodies.size() <= static_cast<size_t>(index)) bodies.resize(index + 1);
    return bodies[index];
}

void Box2dArena::place(int index) {
    Body& body = bodies[index];
    const b2AABB box{body.center + body.box.lowerBound, body.center + body.box.upperBound};
    if (body.proxy < 0) {
        // The tree keeps the index instead of a pointer, since bodies move in memory when getBody
        // resizes the vector.
        body.proxy = tree.CreateProxy(box, reinterpret_cast<void*>(static_cast<intptr_t>(index)));
    } else {
        tree.MoveProxy(body.proxy, box, {0, 0});
    }
}

void Box2dArena::takeAway(Body& body) {
    if (body.proxy >= 0) tree.DestroyProxy(body.proxy);
    body.proxy = -1;
}

void Box2dArena::note(Change change) {
    constexpr size_t MANY = 4096;
    changes.push_back(change);
    if (changes.size() >= MANY) catchUp();
}

void Box2dArena::catchUp() {
    for (const Change& change : changes) {
        Body& body = getBody(change.index);
        switch (change.kind) {
            case Change::ADD: {
                const Block& block = getBlock({change.x, change.y});
                // With the proxy at -1 place makes a new one, so the index must have none in the
                // tree by now.
                body = {&block.polygon, block.box, {0, 0}, -1};
                place(change.index);
                break;
            }
            case Change::MOVE:
                body.center = {Fix16::fromRaw(change.x), Fix16::fromRaw(change.y)};
                // A block that isn't solid only stores its centre; SWITCH later puts it into the
                // tree there.
                if (body.proxy >= 0) place(change.index);
                break;
            case Change::SWITCH:
                if (change.x && body.proxy < 0) place(change.index);
                if (!change.x) takeAway(body);
                break;
            case Change::REMOVE:
                takeAway(body);
                body.shape = nullptr;
                break;
        }
    }
    changes.clear();
}

void Box2dArena::debugDraw(b2Draw& draw) {
    catchUp();
    // This world lives for one call and is never stepped, so its gravity moves nothing.
    b2World world({0, -1});
    for (const Body& body : bodies) {
        if (!body.shape) continue;
        b2BodyDef resting;
        resting.position = body.center;
        resting.active = body.proxy >= 0;
        world.CreateBody(&resting)->CreateFixture(body.shape, 0);
    }
    world.SetDebugDraw(&draw);
    world.DrawDebugData();
}
