/*
 * Compares poses of one small rig, written as JSON, with expected numbers. The fixture builds a
 * new rig and pose for each test; apply sets an animation at a time and then computes the bones. A
 * pose keeps its state from one call to the next, so the order of the calls within a test matters.
 */
#include "skeleton/Pose.h"

#include "platform/skeleton/Figures.h"

using namespace skeleton;

namespace {

const char* const ARM =
    "{'bones': [{'name': 'root', 'x': 10, 'rotation': 90}, {'name': 'arm', 'parent': 'root', 'x': 5, 'scaleX': 2},"
    "           {'name': 'hand', 'parent': 'arm', 'x': 3, 'y': 1}],"
    " 'slots': [{'name': 's', 'bone': 'arm', 'attachment': 'a'}, {'name': 't', 'bone': 'arm', 'color': '00ff0080'}],"
    " 'skins': {'default': {'s': {'a': {}, 'cut': {}}, 't': {'a': {}}}, 'other': {'s': {'a': {'path': 'cut'}}}},"
    " 'animations': {"
    "   'turn': {'bones': {'arm': {'rotate': [{'angle': 350}, {'time': 1, 'angle': 10}, {'time': 2, 'angle': 100}]}}},"
    "   'curves': {'bones': {'root': {'translate': [{'curve': 'stepped'}, {'time': 1, 'x': 8},"
    "              {'time': 2, 'x': 16, 'curve': [0, 0, 1, 0]}, {'time': 3, 'x': 24}]}}},"
    "   'late': {'bones': {'root': {'scale': [{'time': 1, 'x': 3, 'y': 3}]}},"
    "            'slots': {'s': {'attachment': [{'time': 1, 'name': 'cut'}, {'time': 2, 'name': null}]},"
    "                      't': {'color': [{'time': 0, 'color': '000000ff'}, {'time': 2, 'color': 'ffffffff'}]}}}}}";

class PoseTest : public testing::Test {
protected:
    void apply(const char* animation, float time) {
        pose.apply(rig->animations.at(animation), time);
        pose.computeBones();
    }
    // A piece of the first slot in the default skin: 0 is "a", 1 is "cut".
    const Attachment* defaultPiece(int number) { return &rig->skins[0].attachments.at({0, number}); }

    // Must stand before pose, which is built from it.
    std::unique_ptr<RigData> rig = makeRig(ARM);
    Pose pose{*rig};
};

}  // namespace

TEST_F(PoseTest, BonesHangOnTheirParents) {
    // The root's quarter turn points the arm's x upwards and its y to the left.
    const Bone& hand = pose.getBones()[2];
    EXPECT_NEAR(hand.worldX, 9, 1e-5);   // 10 - 1
    EXPECT_NEAR(hand.worldY, 11, 1e-5);  // 5 + 2 * 3
}

TEST_F(PoseTest, KeysAreRelativeToTheSetupPoseAndAnglesGoTheShortWay) {
    // From 350 to 10 the short way is 20 forward, so time 1 gives 370 and time 0.5 gives 360. The
    // angle is not brought back below 360, and after the last key it stays at 460.
    const std::pair<float, float> cases[] = {{-1, 0}, {0, 350}, {0.5f, 360}, {1, 370}, {1.5f, 415}, {2, 460}, {9, 460}};
    for (const auto& [time, angle] : cases) {
        apply("turn", time);
        EXPECT_NEAR(pose.getBones()[1].local.rotation, angle, 1e-4) << time;
    }
}

TEST_F(PoseTest, CurvesShapeTheWayBetweenKeys) {
    // The last curve has both inner points at height 0: half of the time lies at an eighth of the way.
    const std::pair<float, float> cases[] = {{0.99f, 10}, {1, 18}, {1.5f, 22}, {2.5f, 27}, {3, 34}};
    // The root starts at 10 and the keys add to it. The stepped key holds 10 until time 1; at 2.5
    // the sum is 10 + 16 + 8 / 8 = 27.
    for (const auto& [time, x] : cases) {
        apply("curves", time);
        EXPECT_NEAR(pose.getBones()[0].worldX, x, 1e-3) << time;
    }
}

TEST_F(PoseTest, BeforeItsFirstKeyAPropertyIsAsInTheSetupPose) {
    apply("late", 1);
    EXPECT_EQ(pose.getBones()[0].local.scaleX, 3);
    EXPECT_EQ(pose.getAttachment(0), defaultPiece(1));
    EXPECT_EQ(pose.getColor(1), (Color{0.5f, 0.5f, 0.5f, 1}));
    apply("late", 2);
    EXPECT_EQ(pose.getAttachment(0), nullptr);
    // Going back before the first keys undoes what the later times had set.
    apply("late", 0.5f);
    EXPECT_EQ(pose.getBones()[0].local.scaleX, 1);
    EXPECT_EQ(pose.getAttachment(0), defaultPiece(0));
}

TEST_F(PoseTest, WhatAnAnimationDoesNotMoveStaysUntilTheSetupPose) {
    apply("late", 2);
    apply("turn", 1);
    EXPECT_EQ(pose.getBones()[0].local.scaleX, 3);
    pose.setToSetupPose();
    EXPECT_EQ(pose.getBones()[0].local.scaleX, 1);
    EXPECT_EQ(pose.getBones()[1].local.rotation, 0);
    EXPECT_EQ(pose.getAttachment(0), defaultPiece(0));
    EXPECT_EQ(pose.getColor(1)[1], 1);
}

TEST_F(PoseTest, ASkinShowsAtOnceAndFallsBackToTheDefault) {
    apply("late", 1);  // shows "cut", which the other skin does not have
    EXPECT_TRUE(pose.setSkin("other"));
    EXPECT_EQ(pose.getAttachment(0), defaultPiece(1));
    apply("late", 0);
    // This animation has no attachment key at 0, so the setup's "a" returns, now from the other
    // skin.
    EXPECT_EQ(pose.getAttachment(0), &rig->skins[1].attachments.at({0, 0}));
    EXPECT_FALSE(pose.setSkin("unknown"));
    EXPECT_EQ(pose.getAttachment(0), &rig->skins[1].attachments.at({0, 0}));
    EXPECT_TRUE(pose.setSkin("default"));
    EXPECT_EQ(pose.getAttachment(0), defaultPiece(0));
    EXPECT_EQ(pose.getAttachment(1), nullptr);
}
