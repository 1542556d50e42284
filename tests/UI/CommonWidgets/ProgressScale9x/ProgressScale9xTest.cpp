/*
 * Checks a progress bar made of a background and a fill that is clipped to the current progress.
 * Geometry is compared by numbers and, in one test, by drawn pixels. The sound test swaps in an
 * audio backend that keeps track of looping sounds, to show that the filling sound ends with its
 * animation or its bar.
 */
#include "UI/CommonWidgets/ProgressScale9x/ProgressScale9x.h"

#include <cmath>
#include <set>

#include "Utils/Screen/ScreenUtils.h"
#include "engine/Actions.h"
#include "engine/Audio.h"
#include "engine/Hooks.h"
#include "support/Screen.h"
#include "support/WidgetTest.h"

using namespace engine;

namespace {

constexpr Color3 grey(90, 90, 90), green(0, 255, 0);

// Knows which sounds loop.
struct Speaker : AudioBackendInterface {
    // Static because the hook creates the backend and the test keeps no pointer to it. It holds
    // the ids started as loops and not yet stopped.
    inline static std::set<int> looping;
    int lastId = 0;

    int play2d(const std::string&, bool loop, float) override {
        ++lastId;
        if (loop) looping.insert(lastId);
        return lastId;
    }
    void stop(int id) override { looping.erase(id); }

    bool init() override { return true; }
    void setVolume(int, float) override {}
    void setLoop(int, bool) override {}
    void pause(int) override {}
    void resume(int) override {}
    void stopAll() override {}
    float getDuration(int) override { return 0; }
    float getCurrentTime(int) override { return 0; }
    bool setCurrentTime(int, float) override { return false; }
    void setFinishCallback(int, const std::function<void(int, const std::string&)>&) override {}
    void resetFinishCallback(int) override {}
    void preload(const std::string&, std::function<void(bool)>) override {}
};

class ProgressBar : public WidgetTest {
protected:
    ProgressBar() { writeAtlas(folder, "a", {{"back", 12, 12, grey}, {"fill", 9, 9, green}}); }

    ProgressScale9x* add(const Size& size, const Vec2& centre, ProgressShift shift = {}) {
        ProgressScale9x* bar = ProgressScale9x::create("a", "back", "fill", shift, 0);
        bar->setContentSize(size);
        bar->setPosition(centre);
        scene->addChild(bar);
        return bar;
    }
    static ScissorBox* clipOf(const Node* bar) { return dynamic_cast<ScissorBox*>(bar->getChildren().at(1)); }
};

TEST_F(ProgressBar, ClipAndEndingFollowTheProgress) {
    ProgressScale9x* bar = add({200, 40}, {300, 100}, {10, 10, 4, 3});
    Node* ending = Node::create();
    bar->setEndingSprite(ending, 99);
    bar->setProgress(25);
    // The bar's left edge is at 200 and the fill starts 10 further in. A quarter of 200 - 10 - 10
    // is 45, so the right edge is at 255; the clip is twice as wide as the filled part and reaches
    // out to the left.
    EXPECT_EQ(clipOf(bar)->getViewRect(), Rect(165, 87, 90, 32));

    struct Case {
        float percent, endingX;
        bool endingShown;
    };
    // The ending sits at 10 plus the filled width: 99 percent of 180 is 178.2, giving 188.2.
    // Progress is clamped to 0 and 100, NaN counts as 0, and the ending is hidden above its limit
    // of 99.
    for (const Case& c : {Case{25, 55, true}, {99, 188.2f, true}, {150, 190, false}, {-5, 10, true}, {NAN, 10, true}}) {
        bar->setProgress(c.percent);
        EXPECT_EQ(ending->getPosition(), Vec2(c.endingX, 23)) << c.percent;
        EXPECT_EQ(ending->isVisible(), c.endingShown) << c.percent;
    }
}

TEST_F(ProgressBar, OnlyTheFilledPartIsDrawn) {
    openScreen();
    ProgressScale9x* bar = add({80, 20}, {48, 32}, {4, 16, 0, 0});
    // The fill has 80 - 4 - 16 = 60 pixels from x = 12 on, so 25 percent colours the 15 pixels
    // from 12 to 26.
    for (const auto& [percent, filled] : {std::pair{0.f, 0}, {25.f, 15}, {100.f, 60}}) {
        bar->setProgress(percent);
        drawFrame();
        for (int x = 8; x < 88; ++x)
            ASSERT_EQ(rgbAt(x, 32), x >= 12 && x < 12 + filled ? green : grey) << percent << " " << x;
    }
}

TEST_F(ProgressBar, OnlyTheBackgroundIsOptional) {
    QKBatch* batch = QKBatch::create(scene, "a", 1);
    // Without a background the bar takes its size from the 9 by 9 fill.
    EXPECT_EQ(ProgressScale9x::create(batch, "", "fill", {}, 0)->getContentSize(), Size(9, 9));
    EXPECT_FALSE(ProgressScale9x::create(Scale9Sprite::create(), nullptr, {}, 0));
}

TEST_F(ProgressBar, TheSoundLastsAsLongAsTheLatestFillingAndItsBar) {
    hooks().createAudioBackend = []() -> AudioBackendInterface* { return new Speaker; };
    folder.write("audio/SFX/UI/victory/xp_loop" + GameUtils::getCompressedSFXFileExt(), "");
    ProgressScale9x* bar = add({80, 20}, {});
    // Holding the fill keeps it alive beyond its bar, so that the end of the test can still run
    // frames on it.
    const RefPtr<Node> fill = clipOf(bar)->getChildren().at(0);
    // Sound is asked for, but without an action there is no filling for it to last through.
    bar->setProgress(50, nullptr, true);
    EXPECT_TRUE(Speaker::looping.empty());

    bar->setProgress(60, ScaleTo::create(1, 1), true);
    // The fill is set back to nothing, so scaling to 1 runs through the whole filled part.
    EXPECT_EQ(fill->getScaleX(), 0);
    EXPECT_EQ(Speaker::looping, std::set{1});
    step(40);
    bar->setProgress(70, ScaleTo::create(1, 1), true);
    step(40);  // the first would have ended by now
    // The second filling has replaced sound 1 with 2, and the first one's end must not stop the
    // newer sound.
    EXPECT_EQ(Speaker::looping, std::set{2});
    step(40);
    EXPECT_EQ(fill->getScaleX(), 1);
    EXPECT_TRUE(Speaker::looping.empty());

    bar->setProgress(80, ScaleTo::create(1, 1), true);
    EXPECT_EQ(Speaker::looping, std::set{3});
    // Without cleanup the node's actions are not stopped by the removal, yet the sound has to end
    // at once.
    bar->removeFromParentAndCleanup(false);
    EXPECT_TRUE(Speaker::looping.empty());
    scene->addChild(fill);  // nothing of the bar may be called any more
    step(80);
}

}  // namespace
