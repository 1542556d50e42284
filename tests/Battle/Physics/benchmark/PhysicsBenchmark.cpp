/*
 * Times the bullet physics on arenas filled from a fixed seed. The first benchmark follows flights
 * through the game's physics to collect ray segments, then times only the tracing of those
 * segments, either there or in a Box2D copy of the same arena, so that the two results can be
 * compared. The second times whole 16 ms steps of a battle in which bullets are replaced, bodies
 * vanish and return, and the field shifts.
 */
#include <benchmark/benchmark.h>

#include <random>

#include "Battle/Physics/ReferenceArena.h"
#include "Battle/Physics/TestBattle.h"

// Bullets in a half-full arena: their paths as the game traces them and as a plain Box2D world does, and whole flights.

namespace {

void fill(TestBattle& battle, std::mt19937& random) {
    for (int y = 3; y < 12; ++y) {
        for (int x = 0; x < 9; ++x) {
            const uint32_t chance = random() % 10;
            if (chance < 5) battle.addMob({x, y});
            if (chance == 5) battle.addActivator({x, y});
        }
    }
}

QKVec2<Fix16> anyDirection(std::mt19937& random) {
    // Raw 65536 is 1, so x lies between -1 and 1 and y between about 0.1 and 1.1. As y is
    // positive, there is always a length to normalize and the bullet starts upwards.
    QKVec2<Fix16> dir{Fix16::fromRaw(random() % 131073 - 65536), Fix16::fromRaw(random() % 65536 + 6554)};
    dir.normalize();
    return dir;
}

// Segments of the ways that bullets really take.
void traces(benchmark::State& state) {
    TestBattle battle;
    std::mt19937 random(1);
    fill(battle, random);
    ReferenceArena box2d(battle.physics.getWallsRect(), battle.physics.getGroundEdgeId(), battle.physics.getTopEdgeId(),
                         9, 12);
    for (const auto& [id, body] : battle.bodies) {
        box2d.add(id, battle.mobs.count(id) ? BattleBody::Kind::MOB : BattleBody::Kind::ACTIVATOR, {1, 1});
        box2d.move(id, body->getCenter());
    }
    struct Ray {
        QKVec2<Fix16> from, dir;
    };
    std::vector<Ray> rays;
    // The size is looked at only between flights, so the last one can carry the list up to 2019
    // rays.
    while (rays.size() < 2000) {
        Ray ray{{4.5, 0.5}, anyDirection(random)};
        for (int i = 0; i < 20; ++i) {
            rays.push_back(ray);
            const auto contacts = battle.physics.bulletTrace(ray.from, ray.dir);
            if (contacts.back().bodyId == battle.physics.getGroundEdgeId()) break;
            ray = {contacts.back().point, contacts.back().dir};
        }
    }
    for (auto _ : state) {
        for (const Ray& ray : rays) {
            if (state.range(0)) {
                benchmark::DoNotOptimize(box2d.bulletTrace(ray.from, ray.dir));
            } else {
                benchmark::DoNotOptimize(battle.physics.bulletTrace(ray.from, ray.dir));
            }
        }
    }
    state.SetItemsProcessed(state.iterations() * rays.size());
}

// Twenty bullets always in the air, every half second a mob gone and one there again, every ten seconds a new turn.
void flight(benchmark::State& state) {
    TestBattle battle;
    battle.quiet = true;
    std::mt19937 random(1);
    fill(battle, random);
    int hidden = battle.bodies.begin()->first;
    for (auto _ : state) {
        battle.step();
        if (battle.bulletBodies.size() < 20) {
            battle.addBullet()->launch({4.5, 0.5}, anyDirection(random), Fix16::fromRaw(983));
        }
        if (battle.now % 512 == 0) {
            // The body hidden before becomes solid first, so just one is missing after each swap,
            // even if the same one is drawn again.
            battle.bodies[hidden]->setMaterial(true);
            auto body = battle.bodies.begin();
            std::advance(body, random() % battle.bodies.size());
            hidden = body->first;
            body->second->setMaterial(false);
        }
        if (battle.now % 10000 == 0) {
            // At 10000 ms the rows go down by one, at 20000 ms up again, so the field doesn't
            // drift in a long run.
            const int step = battle.now % 20000 ? -1 : 1;
            for (auto& [id, body] : battle.bodies) {
                body->setAnchorCell({body->getAnchorCell().x, body->getAnchorCell().y + step});
            }
        }
    }
    state.SetItemsProcessed(state.iterations());
}

}  // namespace

BENCHMARK(traces)->ArgName("box2d")->Arg(1)->Arg(0)->Unit(benchmark::kMicrosecond);
BENCHMARK(flight);

BENCHMARK_MAIN();
