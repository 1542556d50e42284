// What a frame costs before the graphics card: 5,000 moving sprites from four textures, beside a loop written by hand
// that moves as many and fills the same vertex array. The engine may take twice as long.

#include <benchmark/benchmark.h>

#include "engine/Actions.h"
#include "engine/Director.h"
#include "engine/Sprite.h"

using namespace engine;

namespace {

constexpr int count = 5000, textures = 4;
constexpr float dt = 1 / 60.f, duration = 1e6f, side = 32;

Vec2 placeOf(int i) { return {static_cast<float>(i * 37 % 960), static_cast<float>(i * 91 % 640)}; }

void engineFrame(benchmark::State& state) {
    Director* director = Director::getInstance();
    Scene* scene = Scene::create();
    director->runWithScene(scene);
    const std::vector<uint8_t> pixels(64 * 64 * 4, 255);
    RefPtr<Texture> texture;
    for (int i = 0; i < count; ++i) {
        if (i % (count / textures) == 0) {
            texture = RefPtr<Texture>::adopt(new Texture);
            texture->initWithPixels(pixels.data(), 64, 64, true);
        }
        Sprite* sprite = Sprite::createWithTexture(texture, {0, 0, side, side});
        if (!sprite) return state.SkipWithError("no sprites");
        sprite->setPosition(placeOf(i));
        sprite->runAction(MoveTo::create(duration, placeOf(i + 1)));
        scene->addChild(sprite);
    }
    for (auto _ : state) {
        director->getActionManager()->update(dt);
        director->getScheduler()->update(dt);
        scene->render(director->getRenderer());
    }
    director->runWithScene(nullptr);
    AutoreleasePool::drain();
}

void loopByHand(benchmark::State& state) {
    struct Moving {
        Vec2 place, from, to;
        double elapsed;
        Vertex corners[4];
    };
    std::vector<Moving> all;
    for (int i = 0; i < count; ++i) {
        all.push_back({placeOf(i), placeOf(i), placeOf(i + 1), 0, {{0, side}, {}, {side, side}, {side, 0}}});
    }
    std::vector<Vertex> verts(count * 4);
    std::vector<uint16_t> indices(count * 6);
    for (auto _ : state) {
        Vertex* vertex = verts.data();
        uint16_t* index = indices.data();
        for (Moving& one : all) {
            one.elapsed += dt;
            one.place = one.from.lerp(one.to, static_cast<float>(one.elapsed / duration));
            const auto first = vertex - verts.data();
            for (const Vertex& corner : one.corners) {
                *vertex = corner;
                vertex->x += one.place.x - side / 2;
                vertex->y += one.place.y - side / 2;
                ++vertex;
            }
            for (const int corner : {0, 1, 2, 3, 2, 1}) *index++ = static_cast<uint16_t>(first + corner);
        }
        benchmark::DoNotOptimize(verts.data());
        benchmark::DoNotOptimize(indices.data());
        benchmark::ClobberMemory();
    }
}

BENCHMARK(engineFrame)->Unit(benchmark::kMicrosecond);
BENCHMARK(loopByHand)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
