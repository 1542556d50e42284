// What a frame with 5,000 moving sprites from four textures costs the processor, beside a loop written by hand that
// moves as many, fills the same vertex array and makes the same GL calls. The engine may take twice as long.
//
// "driver" draws to one pixel, so that the software driver's pixels don't count; its vertices still do, and drown all
// else. GALLIUM_NOOP=1 leaves only the driver's handling of the calls. "noDriver" makes the calls without a context.

#include <GLES2/gl2.h>
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <ctime>

#include "engine/Actions.h"
#include "engine/Director.h"
#include "engine/Sprite.h"
#include "host/SdlView.h"

using namespace engine;

namespace {

constexpr int count = 5000, textures = 4;
constexpr float dt = 1 / 60.f, duration = 1e6f, side = 32;

Vec2 placeOf(int i) { return {static_cast<float>(i * 37 % 960), static_cast<float>(i * 91 % 640)}; }

std::vector<RefPtr<Texture>> makeTextures() {
    const std::vector<uint8_t> pixels(64 * 64 * 4, 255);
    std::vector<RefPtr<Texture>> all;
    for (int i = 0; i < textures; ++i) {
        all.push_back(RefPtr<Texture>::adopt(new Texture));
        all.back()->initWithPixels(pixels.data(), 64, 64, true);
    }
    return all;
}

class ByEngine {
public:
    explicit ByEngine(const std::vector<RefPtr<Texture>>& pictures) {
        for (int i = 0; i < count; ++i) {
            Sprite* sprite =
                Sprite::createWithTexture(pictures[static_cast<size_t>(i * textures / count)], {0, 0, side, side});
            sprite->setPosition(placeOf(i));
            sprite->runAction(MoveTo::create(duration, placeOf(i + 1)));
            scene->addChild(sprite);
        }
        director->runWithScene(scene);
        AutoreleasePool::drain();
    }
    ~ByEngine() { director->runWithScene(nullptr); }

    void frame() {
        director->getRenderer()->clear();
        director->getActionManager()->update(dt);
        director->getScheduler()->update(dt);
        scene->render(director->getRenderer());
    }

private:
    Director* director = Director::getInstance();
    RefPtr<Scene> scene{Scene::create()};
};

class ByHand {
public:
    explicit ByHand(const std::vector<RefPtr<Texture>>& pictures) : pictures(pictures) {
        for (int i = 0; i < count; ++i) {
            all.push_back({placeOf(i), placeOf(i), placeOf(i + 1), 0, {{0, side}, {}, {side, side}, {side, 0}}});
        }
    }

    void frame() {
        Director::getInstance()->getRenderer()->clear();
        Vertex* vertex = vertices.data();
        for (Moving& one : all) {
            one.elapsed += dt;
            one.place = one.from.lerp(one.to, static_cast<float>(one.elapsed / duration));
            for (const Vertex& corner : one.corners) {
                *vertex = corner;
                vertex->x += one.place.x - side / 2;
                vertex->y += one.place.y - side / 2;
                ++vertex;
            }
        }
        benchmark::ClobberMemory();
        for (int i = 0; i < textures; ++i) {
            state->apply(Mat4());
            GLState::blend(BlendFunc::premultiplied());
            GLState::bindTexture(0, pictures[static_cast<size_t>(i)]->getName());
            GLState::pointAttributes(vertices.data());
            glDrawElements(GL_TRIANGLES, count / textures * 6, GL_UNSIGNED_SHORT,
                           Quad::indices + static_cast<size_t>(i * count / textures * 6));
        }
    }

private:
    struct Moving {
        Vec2 place, from, to;
        double elapsed;
        Vertex corners[4];
    };
    std::vector<RefPtr<Texture>> pictures;
    std::vector<Moving> all;
    std::vector<Vertex> vertices = std::vector<Vertex>(count * 4);
    RefPtr<GLProgramState> state{GLProgramState::forName("Sprite")};
};

double now() {  // microseconds of this thread
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e6 + static_cast<double>(time.tv_nsec) / 1e3;
}

// The median of some frames in a row, so that each side works with its own data in the cache.
template <class Side>
double measure(Side& side) {
    std::vector<double> times;
    for (int i = 0; i < 50; ++i) {
        const double start = now();
        side.frame();
        times.push_back(now() - start);
    }
    std::nth_element(times.begin(), times.begin() + 25, times.end());
    return times[25];
}

void frame(benchmark::State& state, bool driver) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    static const RefPtr<host::SdlView> view(host::SdlView::create("benchmark", 960, 640));
    if (!view) return state.SkipWithError("no OpenGL ES 2");
    view->makeCurrent(true);
    Director::getInstance()->setGLView(view);
    glViewport(0, 0, 1, 1);
    const auto pictures = makeTextures();
    ByEngine engine(pictures);
    ByHand hand(pictures);
    hand.frame();  // compiles the program
    view->makeCurrent(driver);

    double engineTime = 1e9, handTime = 1e9;
    for (auto _ : state) {
        engineTime = std::min(engineTime, measure(engine));
        handTime = std::min(handTime, measure(hand));
    }
    state.counters["engine_us"] = engineTime;
    state.counters["by_hand_us"] = handTime;
    state.counters["ratio"] = engineTime / handTime;
    view->makeCurrent(true);
}

BENCHMARK_CAPTURE(frame, noDriver, false)->Iterations(40)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(frame, driver, true)->Iterations(10)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
