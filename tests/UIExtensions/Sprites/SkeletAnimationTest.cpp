/*
 * Checks how skeletal animations play, using small binary files that are built in memory, written
 * to the test folder and loaded through SkeletAnimation::create. Many tests store the frame number
 * as the x position of a sprite, move the player on with step() and compare the positions on show,
 * joined into a short text, with an expected film. The fixture counts completions and marks them
 * in the same text. The other tests look at poses and pixels, at data shared between players, and
 * at files that are cut, wrong or absent.
 */
#include "UIExtensions/SkeletAnimation/SkeletAnimation.h"

#include <cmath>
#include <cstring>

#include "Battle/LogReader.h"
#include "SampleFile.h"
#include "support/Screen.h"
#include "support/WidgetTest.h"

using namespace engine;

namespace {

// The low byte goes first: 300 is 0x012C and becomes the bytes 2C 01.
std::string int16(int value) { return {static_cast<char>(value), static_cast<char>(value >> 8)}; }
std::string int32(size_t value) {
    return int16(static_cast<int>(value & 0xffff)) + int16(static_cast<int>(value >> 16));
}
// Keeps the bit pattern of the float; a cast to an integer would store the truncated number
// instead.
std::string real(float value) {
    uint32_t bits = 0;
    std::memcpy(&bits, &value, sizeof bits);
    return int32(bits);
}

// Animations by name, each with the lengths of its layers. Frame n of every layer shows graphic "a" at x = n.
std::string fileOf(const std::map<std::string, std::vector<int>>& animations) {
    std::string section = int16(static_cast<int>(animations.size()));
    for (const auto& [name, lengths] : animations) {
        // The stored length counts the terminating zero, so "x" has length 2. That zero is the
        // first of the 17; the other 16 fill the fixed part before the layer count.
        section += int16(static_cast<int>(name.size()) + 1) + name + std::string(17, 0);
        section += int16(static_cast<int>(lengths.size()));
        for (const int length : lengths) {
            section += int16(length);
            for (int n = 0; n < length; ++n) {
                // With the 2 bytes added below, a frame takes 20 bytes: 2 for the graphic, 4 for x
                // and 14 for the rest.
                section += int16(0) + real(static_cast<float>(n)) + real(0) + int16(100) + int16(100) + int32(0);
                section += int16(255);
            }
        }
    }
    // Two sizes of 4 bytes lead the file: 12 for the graphic names and then the length of the
    // animation section. The names themselves are bytes 8 to 19 of the sample file, so graphic 0
    // is "a" here too.
    return int32(12) + int32(section.size()) + sampleFile().substr(8, 12) + section;
}

class SkeletAnimationTest : public WidgetTest, public QKCallableProtocol {
protected:
    SkeletAnimation* makePlayer(const std::string& file) {
        // A new folder name per call keeps a player from getting data that was cached under the
        // same name by an earlier call or test.
        static int folders = 0;  // the data of each stays for good
        const std::string name = "effect" + std::to_string(++folders);
        folder.write(name + "/lib.bin", file);
        writeAtlas(folder, name + "/lib", {{"a.png", 20, 40, {255, 0, 0}}});
        SkeletAnimation* player = SkeletAnimation::create(name, true, nullptr);
        scene->addChild(player);
        return player;
    }

    static std::vector<Sprite*> spritesOf(const SkeletAnimation* player) {  // from the lowest up
        Node* holder = player->getChildren().at(0);
        // Sorted first, because the order of this list becomes the order of the digits in a film.
        holder->sortAllChildren();
        std::vector<Sprite*> sprites;
        for (Node* child : holder->getChildren()) {
            if (auto* sprite = dynamic_cast<Sprite*>(child)) sprites.push_back(sprite);
        }
        return sprites;
    }

    // The frames that show now and after each of the next ticks, like "00 11 2 -". A "!" is a completion.
    std::string film(const SkeletAnimation* player, int pictures) {
        std::string text;
        for (int i = 0; i < pictures; ++i) {
            // The first picture is taken before any step, so n pictures cost n - 1 steps, and a
            // film that directly follows another begins with the picture on which that one
            // stopped.
            if (i > 0) step();
            text += i > 0 ? " " : "";
            for (const Sprite* sprite : spritesOf(player)) text += std::to_string(std::lround(sprite->getPositionX()));
            if (spritesOf(player).empty()) text += "-";
            // Resets the count, so a completion is marked once. One that ran before the film began
            // is marked at the first picture.
            text += std::string(std::exchange(completions, 0), '!');
        }
        return text;
    }

    QKFunctorT<void> completion(std::function<void()> action = [] {}) {
        return QKFuncCreate(this, &SkeletAnimationTest::onComplete, std::move(action));
    }
    void onComplete(const std::function<void()>& action) {
        ++completions;
        action();
    }

    // Taking the log empties it, so a second call sees only what was logged in between.
    bool logged(const std::string& text) { return log.take().find(text) != std::string::npos; }

    size_t completions = 0;
    LogReader log;
    ExpectedAsserts asserts;
};

TEST_F(SkeletAnimationTest, ShowsTheFramesOfAFilePlainAndMirrored) {
    SkeletAnimation* player = makePlayer(sampleFile());
    EXPECT_FALSE(logged("border"));
    EXPECT_EQ(player->frame(), Rect());
    player->playAnimation("img", false, {});
    const auto poseOf = [](const Sprite* sprite) {
        return Vec4(sprite->getPositionX(), sprite->getPositionY(), sprite->getRotationSkewX(),
                    sprite->getRotationSkewY());
    };
    const Sprite* sprite = spritesOf(player).at(0);
    EXPECT_EQ(poseOf(sprite), Vec4(10, -2.5f, 30, 30));
    EXPECT_EQ(sprite->getAnchorPoint(), Vec2(0.5f, 0.25f));
    EXPECT_EQ(Vec2(sprite->getScaleX(), sprite->getScaleY()), Vec2(1, 0.5f));
    EXPECT_EQ(player->frame(), Rect(14, 5, 20, 40));
    // The animation loops, so the empty picture is its second frame and not its end.
    step();
    EXPECT_TRUE(spritesOf(player).empty());

    // Mirroring also moves the animation on by a frame, here from the empty one back to the first,
    // which is why no step() is needed before looking at the sprite.
    player->setFlipX(true);
    // x and the first skew change sign, while the second skew becomes 180 - 30 = 150. The extra
    // half turn between the two skews is what flips the picture.
    EXPECT_EQ(poseOf(spritesOf(player).at(0)), Vec4(-10, -2.5f, -30, 150));
    player->setScale(2);
    // The left edge is negated and then scaled, -14 * 2 = -28, without a shift by the width. The
    // other values just double.
    EXPECT_EQ(player->getScaledFrame(), Rect(-28, 10, 40, 80));
}

TEST_F(SkeletAnimationTest, AMirroredPlayerDrawsTheMirrorImage) {
    const host::SdlView* screen = openScreen();
    std::vector<std::string> masks;
    for (const bool mirrored : {false, true}) {
        SkeletAnimation* player = makePlayer(sampleFile());
        // 48 is the middle of the 96 columns, so column x of one picture must match column 95 - x
        // of the other, as 58 and 37 do.
        player->setPosition(48, 0);
        player->setFlipX(mirrored);
        player->playAnimation("img", false, {});
        drawFrame();
        EXPECT_EQ(rgbAt(mirrored ? 37 : 58, 19), Color3(255, 0, 0));
        const std::vector<uint8_t> pixels = screen->readPixels();
        std::string& mask = masks.emplace_back();
        for (size_t y = 0; y < 64; ++y) {
            for (size_t x = 0; x < 96; ++x) mask += pixels[(y * 96 + (mirrored ? 95 - x : x)) * 4] ? '#' : ' ';
        }
        // Otherwise the second mask would contain both players.
        player->setVisible(false);
    }
    EXPECT_EQ(masks[0], masks[1]);
}

TEST_F(SkeletAnimationTest, StepsLoopsAndEnds) {
    // The end comes one step after the last frame of the longest layer; a shorter layer vanishes
    // until then, even with keep. A skip of 1 moves two frames per step, a negative one that
    // cancels the movement stands still, and INT32_MAX must end the animation without overflowing.
    // An animation of a single frame, or without layers, does not complete.
    const struct {
        std::vector<int> layers;
        bool once, keep;
        int skip;
        const char* film;
    } cases[] = {
        {{3}, true, false, 0, "0 1 2 -! - - -"},        {{3}, true, true, 0, "0 1 2 2! 2 2 2"},
        {{5}, true, false, 1, "0 2 4 -! - - -"},        {{3}, false, false, 0, "0 1 2 0 1 2 0"},
        {{4, 2}, false, false, 0, "00 11 2 3 00 11 2"}, {{2, 4}, true, true, 0, "00 11 2 3 3! 3 3"},
        {{1}, true, false, 0, "0 0 0 0 0 0 0"},         {{}, true, false, 0, "- - - - - - -"},
        {{3}, true, false, -2, "0 0 0 0 0 0 0"},        {{3}, true, false, INT32_MAX, "0 -! - - - - -"},
    };
    for (const auto& [layers, once, keep, skip, expected] : cases) {
        SkeletAnimation* player = makePlayer(fileOf({{"x", layers}}));
        player->setKeepAfterEnd(keep);
        player->setSkipFramesCount(skip);
        player->playAnimation("x", once, completion());
        EXPECT_EQ(film(player, 7), expected);
    }
}

TEST_F(SkeletAnimationTest, PlayingAgainRestartsAllButARunningLoop) {
    SkeletAnimation* player = makePlayer(fileOf({{"x", {4}}, {"y", {2, 2}}}));
    player->playAnimation("x", false, {});
    step();
    player->playAnimation("x", true, completion());
    // An unknown name is logged and otherwise ignored: the loop runs on from frame 1, and the
    // completions passed to both calls are dropped.
    player->playAnimation("z", true, completion());
    EXPECT_TRUE(logged("Animaiton id z not found"));
    EXPECT_EQ(film(player, 5), "1 2 3 0 1");

    player->restartCache();
    player->playAnimation("x", true, completion());
    EXPECT_EQ(film(player, 3), "0 1 2");
    // The animation now plays once and is no loop, so the same call starts it again at frame 0.
    player->playAnimation("x", true, {});
    EXPECT_EQ(film(player, 2), "0 1");
    player->playAnimation("y", true, {});  // inherits the completion
    EXPECT_EQ(film(player, 3), "00 11 -!");
    // The completion was used up by the end of "y", so the second run ends without a "!". The
    // frames come back only with the next step.
    player->restartAnimation();
    EXPECT_EQ(film(player, 4), "- 00 11 -");
}

TEST_F(SkeletAnimationTest, Seeks) {
    SkeletAnimation* player = makePlayer(fileOf({{"x", {6, 4}}}));
    player->seekToFrame(1);  // nothing plays yet
    player->playAnimation("x", false, {});
    EXPECT_EQ(player->getLongestLayerFramesCount(), 6);
    EXPECT_EQ(player->getShortestLayerFramesCount(), 4);
    player->seekToFrame(2);
    // After frame 3 is shown the layer already points to 4, the frame to show next. The rejected
    // seeks below must leave it there.
    EXPECT_EQ(film(player, 2), "22 33");
    for (const int outside : {-1, 7}) {
        player->seekToFrame(outside);
        EXPECT_TRUE(logged("Try set frame num > than animation cotains"));
    }
    EXPECT_EQ(player->getLayer("x", "a")->getCurrentFrame(), 4);
    player->seekToEndOfAnim();
    // The end is the last frame of each layer by itself, 5 and 3, after which both start over
    // together.
    EXPECT_EQ(film(player, 2), "53 00");
}

TEST_F(SkeletAnimationTest, WithoutUpdatesOnlyTheFirstFrameShowsButTheEndComesInTime) {
    SkeletAnimation* player = makePlayer(fileOf({{"x", {3}}}));
    player->setIsUpdateAnimationSprites(false);
    player->playAnimation("x", true, completion());
    EXPECT_EQ(film(player, 4), "0 0 0 -!");
}

TEST_F(SkeletAnimationTest, ACompletionMayPlayTheNextAnimation) {
    SkeletAnimation* player = makePlayer(fileOf({{"x", {2}}, {"y", {3}}, {"empty", {0}}}));
    const auto last = completion([&] { player->playAnimation("empty", true, {}); });  // ends at once
    player->playAnimation("x", true, completion([&] { player->playAnimation("y", true, last); }));
    // The first frame of "y" appears in the same step in which "x" ends. "empty" has no completion
    // of its own and must not run the finished one again, so the last mark stands alone.
    EXPECT_EQ(film(player, 7), "0 1 0! 1 2 -! -");
}

TEST_F(SkeletAnimationTest, ACompletionMayDestroyAndMakePlayers) {
    const std::string file = fileOf({{"x", {2}}});
    SkeletAnimation *first = makePlayer(file), *second = makePlayer(file), *third = nullptr;
    first->playAnimation("x", true, completion([&] {
                             first->removeFromParent();
                             second->removeFromParent();
                             third = makePlayer(fileOf({{"x", {3}}}));
                             third->playAnimation("x", false, {});
                         }));
    second->playAnimation("x", true, completion());
    // Held weakly, to prove later that the layer is freed although its player was removed in the
    // middle of its own step.
    const std::weak_ptr<SkeletAnimationLayer> layer = first->getLayersContainer().at("x").at(0);
    step(2);
    // Both old players were due to end in this step. The single mark shows that the second one,
    // removed by the first, no longer called back.
    EXPECT_EQ(film(third, 3), "0! 1 2");
    EXPECT_TRUE(layer.expired());
}

TEST_F(SkeletAnimationTest, APlayerMayDieInTheStepOfACall) {
    // Both calls end "x" themselves: the flip by moving on from its last frame, and "empty" by
    // inheriting the completion and ending at once. The player is removed while the call is still
    // running.
    const std::function<void(SkeletAnimation*)> calls[] = {
        [](SkeletAnimation* player) { player->setFlipX(true); },
        [](SkeletAnimation* player) { player->playAnimation("empty", true, {}); }};
    for (const auto& call : calls) {
        SkeletAnimation* player = makePlayer(fileOf({{"x", {2}}, {"empty", {0}}}));
        player->playAnimation("x", true, completion([&] { player->removeFromParent(); }));
        step();
        call(player);
        EXPECT_EQ(std::exchange(completions, 0), 1u);
        step();
    }
}

TEST_F(SkeletAnimationTest, PlayersShareAFileAndOutliveTheirBatchsParent) {
    EXPECT_FALSE(SkeletAnimation::create("shared", true, nullptr));
    folder.write("shared/lib.bin", fileOf({{"x", {2, 1}}}));
    writeAtlas(folder, "pictures", {{"a.png"}});
    QKBatch* batch = QKBatch::create(scene, "pictures", 4);
    const RefPtr<SkeletAnimation> first = SkeletAnimation::create("shared", true, batch);
    // The second player can only work from the data in memory, as the file is now empty.
    folder.write("shared/lib.bin", "");
    const RefPtr<SkeletAnimation> second = SkeletAnimation::create("shared", true, batch);
    for (SkeletAnimation* player : {first.get(), second.get()}) player->playAnimation("x", false, {});
    step(2);
    // Two players with two layers each; after two steps the loop is back at frame 0, where both
    // layers show a sprite.
    EXPECT_EQ(batch->getChildren().at(0)->getChildren().size(), 4u);
    EXPECT_EQ(director->getRenderer()->getDrawnBatches(), 1u);

    batch->removeFromParent();
    // Replacing the cached data affects players made from now on. The second player keeps the old
    // data and its animation "x".
    SkeletAnimation::addSkeletAnimationDataToCache("shared", new SkeletAnimationData);
    step(3);
    EXPECT_EQ(second->getLayer("x", "a")->getCurrentFrame(), 2);
    EXPECT_FALSE(SkeletAnimation::create("shared", true, batch)->haveAnimation("x"));
}

TEST_F(SkeletAnimationTest, PlayersWaitForTheBaseNode) {
    const auto guiNode = std::exchange(QKBatch::guiNode, nullptr);
    SkeletAnimation* early = makePlayer(fileOf({{"x", {3}}}));
    EXPECT_EQ(asserts.take(), Texts{"no base game node for frame animations"});
    early->playAnimation("x", false, {});
    EXPECT_EQ(film(early, 2), "0 0");
    QKBatch::guiNode = guiNode;
    // With the node back, making another player gets the waiting one going as well.
    makePlayer(sampleFile());
    EXPECT_EQ(film(early, 3), "0 1 2");
}

TEST_F(SkeletAnimationTest, OfACutFileOnlyWholeFramesAreKept) {
    const std::string file = sampleFile();
    for (size_t size = 0; size <= file.size(); ++size) {
        SkeletAnimationData data;
        // The sample has 88 bytes. The animation's name ends at 28, the layer count at 46 and the
        // frame count at 48, so the two frames of 20 bytes are complete at 68 and 88.
        data.parse({{file.begin(), file.begin() + static_cast<std::ptrdiff_t>(size)}});
        EXPECT_EQ(logged("our of border"), size < 88) << size;
        const FlashAnimation* animation = data.getAnimationByName("img");
        ASSERT_EQ(animation != nullptr, size >= 28) << size;
        if (size < 46) continue;
        EXPECT_EQ(animation->layers.at(0).frameCount, (size >= 68) + (size >= 88)) << size;
    }
}

TEST_F(SkeletAnimationTest, UnknownGraphicsHaveNoNameAndShowThePlaceholder) {
    std::string file = sampleFile();
    const SkeletAnimationData* data = makePlayer(file)->getAnimationData();
    EXPECT_STREQ(data->getSpriteNameForId(0), "a");
    for (const int id : {-1, 1, 9999}) EXPECT_STREQ(data->getSpriteNameForId(id), "");

    // A name without an end counts as empty, so the atlas is asked for the bare ".png".
    file.replace(12, 4, "abcd");  // without its terminator
    SkeletAnimation* player = makePlayer(file);
    EXPECT_TRUE(logged("/lib : .png"));
    EXPECT_EQ(asserts.take().size(), 1u);
    player->playAnimation("img", false, {});
    EXPECT_EQ(spritesOf(player).at(0)->getContentSize(), Size(6, 6));
}

TEST_F(SkeletAnimationTest, FilesThatCannotBeReadAreLogged) {
    // The content is valid, so only the extension can be the reason for the refusal.
    folder.write("lib.dat", sampleFile());
    for (const auto& [path, error] : {std::pair("lib.dat", "Wrong animation binary extension!"),
                                      {"lib.bin", "Can't found dump file for path: lib.bin"}}) {
        SkeletAnimationData data;
        data.create(path);
        EXPECT_TRUE(logged(error));
        EXPECT_EQ(data.getAnimationsCount(), 0);
    }
}

}  // namespace
