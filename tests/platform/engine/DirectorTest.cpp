/*
 * Runs the director with a fake view and checks screen mapping, frame time, the order of work in a
 * frame, the matrix stack and scene changes; a last test covers opening web addresses. The
 * director is shared through getInstance, so the time scale and the callback set in a test are put
 * back at its end. mainLoop without an argument measures the time itself, and with one takes the
 * given time.
 */
#include "engine/Director.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "EngineTest.h"
#include "engine/Actions.h"

using namespace engine;

namespace {

struct Frame : GLView {
    Size getFrameSize() const override { return size; }
    void swapBuffers() override {
        if (swapped) swapped();
    }
    Size size{1920, 1080};
    std::function<void()> swapped;
};

}  // namespace

TEST(Director, WindowSizeIsKnownBeforeThereIsAWindow) {
    Director* director = Director::getInstance();
    EXPECT_EQ(director->getWinSize(), Size(960, 640));
    director->setGLView(GLView::create("Title"));
    EXPECT_EQ(director->getWinSize(), Size(960, 640));
    director->getGLView()->setDesignResolutionSize(1136, 640, 2);
    EXPECT_EQ(director->getWinSize(), Size(1136, 640));
    // The y axis is turned over: 640 - 40 = 600.
    EXPECT_EQ(director->convertToGL({10, 40}), Vec2(10, 600));
    EXPECT_EQ(Scene::create()->getContentSize(), Size(1136, 640));
}

TEST(Director, ShowsTheWholeDesignInTheMiddleOfTheFrame) {
    auto view = RefPtr<Frame>::adopt(new Frame);
    Director::getInstance()->setGLView(view);
    view->setDesignResolutionSize(960, 640, 2);
    // The smaller ratio wins: 1920 / 960 = 2, 1080 / 640 = 1.6875. The design is then 1620 wide,
    // leaving 150 on either side.
    EXPECT_EQ(view->getScale(), 1.6875f);
    EXPECT_EQ(view->getViewport(), Rect(150, 0, 1620, 1080));
    view->setScissorInPoints(10, 20, 100, 50);
    // Points are scaled, moved by the viewport's corner and cut to whole pixels: x is 10 * 1.6875
    // + 150 = 166.875, so 166.
    EXPECT_EQ(view->getScissorBox(), Rect(166, 33, 168, 84));
    // Unusable numbers must end in finite bounds: NaN becomes the lower limit and a negative width
    // becomes 0.
    view->setScissorInPoints(NAN, -INFINITY, -5, INFINITY);
    EXPECT_EQ(view->getScissorBox(), Rect(-1e6f, -1e6f, 0, 1e6f));
    view->setScissorEnabled(true);
    EXPECT_TRUE(view->isScissorEnabled());
    view->setScissorEnabled(false);
    EXPECT_FALSE(view->isScissorEnabled());

    const Mat4& projection = Director::getInstance()->getProjection();
    EXPECT_TRUE(projection.apply(Vec2(0, 0)).fuzzyEquals({-1, -1}, 1e-5f));
    EXPECT_TRUE(projection.apply(Vec2(960, 640)).fuzzyEquals({1, 1}, 1e-5f));
}

TEST(Director, NoTimePassesWhileStoppedOrPaused) {
    Director* director = Director::getInstance();
    runNewScene();
    const int target = 0;
    std::vector<float> times;
    // The address of target is only a key, used again below to take the callback off before times
    // goes away.
    director->getScheduler()->scheduleUpdate([&](float dt) { times.push_back(dt); }, &target, 0, false);
    director->setAnimationInterval(1 / 30.0);
    director->startAnimation();
    director->mainLoop();
    director->mainLoop();
    ASSERT_EQ(times.size(), 2u);
    EXPECT_EQ(times[0], 0);
    EXPECT_GT(times[1], 0);

    times.clear();
    director->stopAnimation();
    director->mainLoop();
    EXPECT_TRUE(times.empty());
    director->startAnimation();
    director->mainLoop();
    EXPECT_EQ(times, std::vector<float>{0});
    EXPECT_EQ(director->getAnimationInterval(), 1 / 30.0);

    director->pause();
    EXPECT_TRUE(director->isPaused());
    for (int i = 0; i < 3; ++i) director->mainLoop();
    director->resume();
    director->mainLoop();
    // The paused loops call nothing, and the pause itself doesn't count as time afterwards.
    EXPECT_EQ(times, (std::vector<float>{0, 0}));

    director->getScheduler()->setTimeScale(0);
    director->mainLoop(1);
    director->getScheduler()->setTimeScale(2);
    director->mainLoop(1);
    EXPECT_EQ(times, (std::vector<float>{0, 0, 0, 2}));
    director->getScheduler()->setTimeScale(1);
    director->getScheduler()->unscheduleAllForTarget(&target);
}

TEST(Director, AFrameHasItsOrder) {
    struct Visited : Node {
        explicit Visited(std::string& order) : order(order) {}
        ~Visited() override { order += " pool"; }
        void update(float) override { order += " update"; }
        void draw(Renderer*, const Mat4&, uint32_t) override { order += " visit"; }
        std::string& order;
    };
    std::string order;
    Director* director = Director::getInstance();
    auto view = RefPtr<Frame>::adopt(new Frame);
    view->swapped = [&] { order += " swap"; };
    director->setGLView(view);
    Scene* scene = runNewScene();
    auto* node = new Visited(order);
    node->schedule([&](float) { order += " timer"; }, "timer");
    node->scheduleUpdate();
    node->runAction(CallFunction::create([&] { order += " action"; }));
    scene->addChild(node);
    // Hands the test's reference to the pool. Once the swap handler takes the node out of the
    // scene, the pool has the last one, so the destructor shows when the pool is drained.
    node->autorelease();
    view->swapped = [&] {
        order += " swap";
        node->removeFromParent();
    };
    director->mainLoop(0.1f);
    EXPECT_EQ(order, " action update timer visit swap pool");
}

TEST(Director, MatricesStack) {
    Director* director = Director::getInstance();
    Mat4 moved;
    moved.translate({1, 2, 3});
    // A push copies the top matrix, so loading another leaves the one below untouched.
    director->pushMatrix();
    EXPECT_TRUE(director->getMatrix() == Mat4());
    director->loadMatrix(moved);
    director->pushMatrix();
    EXPECT_TRUE(director->getMatrix() == moved);
    director->loadMatrix(Mat4::zero());
    director->popMatrix();
    EXPECT_TRUE(director->getMatrix() == moved);
    for (int i = 0; i < 3; ++i) director->popMatrix();  // once too often does no harm
    EXPECT_TRUE(director->getMatrix() == Mat4());
}

TEST(Director, ScenesReplaceEachOtherAtOnce) {
    Director* director = Director::getInstance();
    RefPtr<Scene> first(runNewScene());
    Node* child = Node::create();
    first->addChild(child);
    child->runAction(Delay::create(1));
    EXPECT_TRUE(child->isRunning());
    Scene* second = runNewScene();
    EXPECT_EQ(director->getRunningScene(), second);
    EXPECT_FALSE(child->isRunning());
    EXPECT_TRUE(second->isRunning());
    // The director has let go of the old scene, leaving only the pointer held here.
    AutoreleasePool::drain();
    EXPECT_EQ(first->getReferenceCount(), 1u);
}

TEST(Application, HandsOnlyWebAddressesToTheOpener) {
    char folder[] = "/tmp/openertestXXXXXX";
    ASSERT_TRUE(mkdtemp(folder));
    const std::string pipe = std::string(folder) + "/pipe", opener = std::string(folder) + "/xdg-open";
    // Opening a named pipe to read waits for a writer, so the test needs no delay to catch the
    // opener's answer.
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    // Takes the place of the real opener and reports how many arguments it got, then the first.
    std::ofstream(opener) << "#!/bin/sh\nprintf '%s|' \"$#\" \"$1\" > " << pipe << "\n";
    chmod(opener.c_str(), 0700);
    setenv("PATH", (std::string(folder) + ":/usr/bin:/bin").c_str(), 1);

    struct Game : Application {
    } game;
    EXPECT_EQ(Application::getInstance(), &game);
    for (const char* refused : {"", "file:///etc/passwd", "javascript:1", "-version", "httpx://a"}) {
        EXPECT_FALSE(game.openURL(refused)) << refused;
    }
    // The characters a shell would act on must arrive unchanged, in one argument.
    EXPECT_TRUE(game.openURL("https://a.b/?c=$(id)&d='e f'"));
    std::string told;
    std::getline(std::ifstream(pipe), told);
    EXPECT_EQ(told, "1|https://a.b/?c=$(id)&d='e f'|");
    std::filesystem::remove_all(folder);
}
