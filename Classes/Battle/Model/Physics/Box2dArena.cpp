#include "Battle/Model/Physics/Box2dArena.h"

namespace {

b2Vec2 toBox2d(QKVec2<Fix16> v) { return {v.x, v.y}; }

void createFixture(b2Body& body, const b2Shape& shape) {
    b2Filter filter;
    filter.categoryBits = 0x0001;
    filter.maskBits = 0xFFFF;
    filter.groupIndex = -2;
    body.CreateFixture(&shape, 0)->SetFilterData(filter);
}

}  // namespace

b2Body* Box2dArena::createBody(int index) {
    const b2BodyDef resting;
    b2Body* body = world.CreateBody(&resting);
    body->SetUserData(reinterpret_cast<void*>(static_cast<intptr_t>(index)));
    if (bodies.size() <= static_cast<size_t>(index)) bodies.resize(index + 1);
    return bodies[index] = body;
}

int Box2dArena::indexOf(const b2Fixture* fixture) {
    return static_cast<int>(reinterpret_cast<intptr_t>(fixture->GetBody()->GetUserData()));
}

void Box2dArena::addEdge(int index, QKVec2<Fix16> from, QKVec2<Fix16> to) {
    b2EdgeShape edge;
    edge.Set(toBox2d(from), toBox2d(to));
    createFixture(*createBody(index), edge);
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
            const Fix16 angle = corner.angle + i * halfPi / 2;
            vertices[next++] = {corner.x + radius * cos(angle), corner.y + radius * sin(angle)};
        }
    }

    Block& block = blocks[{cells.x, cells.y}];
    block.polygon.Set(vertices, ArenaShape::VERTICES);
    for (int i = 0; i < ArenaShape::VERTICES; ++i) {
        block.shape.vertices[i] = {vertices[i].x, vertices[i].y};
        block.shape.normals[i] = {block.polygon.m_normals[i].x, block.polygon.m_normals[i].y};
    }
    return block;
}

void Box2dArena::note(Change change) {
    constexpr size_t MANY = 4096;
    changes.push_back(change);
    if (changes.size() >= MANY) catchUp();
}

void Box2dArena::catchUp() {
    for (const Change& change : changes) {
        switch (change.kind) {
            case Change::ADD:
                createFixture(*createBody(change.index), getBlock({change.x, change.y}).polygon);
                break;
            case Change::MOVE:
                bodies[change.index]->SetTransform({Fix16::fromRaw(change.x), Fix16::fromRaw(change.y)}, 0);
                break;
            case Change::SWITCH:
                bodies[change.index]->SetActive(change.x);
                break;
            case Change::REMOVE:
                world.DestroyBody(bodies[change.index]);
                bodies[change.index] = nullptr;
                break;
        }
    }
    changes.clear();
}

void Box2dArena::rayCast(QKVec2<Fix16> from, QKVec2<Fix16> to, RayCaster::Callback callback) {
    catchUp();
    RayCaster caster(std::move(callback));
    world.RayCast(&caster, toBox2d(from), toBox2d(to));
}

void Box2dArena::debugDraw() {
    catchUp();
    world.DrawDebugData();
}
