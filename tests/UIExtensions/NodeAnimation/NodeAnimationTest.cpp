/*
 * Checks how keyframe tracks pose a node and how named timelines play, are edited and are stored.
 * The fixture puts one node into the scene and registers it with the manager in the timeline "a".
 * Some tests build a loose track and call interpolate with a time in seconds; others go through
 * the manager and let step() advance the scene. Frame numbers turn into time at 30 a second until
 * a test sets another rate.
 */
#include <climits>

#include "QK/AMF/Amf.h"
#include "UIExtensions/NodeAnimation/NodeAnimationsManager.h"
#include "support/WidgetTest.h"

using namespace engine;

namespace {

// Scale 1 and rotation 0 are filled in, so a test that uses this varies just position, opacity and
// frame number.
NodeAnimationFrame key(int number, float x, float y = 0, int opacity = 255) { return {x, y, 1, 1, 0, opacity, number}; }

// The timeline "a" has a track for `node`, whose id is 0.
class NodeAnimations : public WidgetTest {
protected:
    NodeAnimations() {
        scene->addChild(node);
        manager.createEmptyTimelineAnimation("a");
        manager.addNodeToAnimation("a", node);
    }

    // The track belongs to no timeline, so it poses the node just when a test calls interpolate.
    // It finds its node by id through the manager. The frames are assigned directly, past the
    // sorting of addKeyFrame, so the caller has to list them in order.
    NodeAnimation track(const std::vector<NodeAnimationFrame>& frames, int nodeId = 0) const {
        NodeAnimation made(Amf(), &manager);
        made.setNode(nodeId);
        made.frames = frames;
        return made;
    }
    // Dereferences without a check: the timeline "a" must exist, so this cannot be used between
    // its removal and a new creation.
    TimelineAnimation& timeline() const { return *manager.getTimeline("a"); }
    std::vector<int> numbers() const {
        std::vector<int> found;
        for (const NodeAnimationFrame& frame : timeline().getTracks().at(0).frames) found.push_back(frame.frame);
        return found;
    }

    Node* const node = Node::create();
    NodeAnimationsManager manager;
};

TEST_F(NodeAnimations, ANodeIsWhereItsTrackSays) {
    struct Case {
        const char* what;
        std::vector<NodeAnimationFrame> frames;
        int interpolation;
        bool looped;
        float frame;
        Vec2 expected;
    };
    // On a curve, frame 10 is the control point between frames 0 and 20, so the node does not
    // reach its y of 20. Halfway, y is 0.5 * 20 = 10; at frame 15, t is 0.75 and y is 2 * 0.75 *
    // 0.25 * 20 = 7.5. Frame 30 has no partner left for a second curve, so the way to it is
    // straight.
    const std::vector<NodeAnimationFrame> arc{key(0, 0), key(10, 10, 20), key(20, 20), key(30, 50)};
    // The first round includes its end, so frame 60 gives 60, but frame 120 is already back at 0.
    // Later rounds count whole frames: 75.6 - 60 is 15.6, which gives 15.
    const std::vector<NodeAnimationFrame> line{key(0, 0), key(60, 60)};
    // Before its first frame a track is extended backwards: 2 points a frame from (10, 10) lead to
    // -10 at frame 0. Two frames with one number leave no span to divide by, and a loop ending at
    // frame 0 has no length to wrap by. The widest span does not fit in an int, so the subtraction
    // needs a wider type.
    const Case cases[] = {
        {"linear", arc, 0, false, 15, {15, 10}},
        {"curve at its control frame", arc, 1, false, 10, {10, 10}},
        {"curve behind it", arc, 1, false, 15, {15, 7.5f}},
        {"straight to an odd last frame", arc, 1, false, 25, {35, 0}},
        {"unknown interpolation", arc, 2, false, 15, {-1, -1}},
        {"past the end", arc, 2, false, 99, {50, 0}},
        {"before the first frame", {key(10, 10), key(20, 30)}, 0, false, 0, {-10, 0}},
        {"one frame", {key(10, 7)}, 0, true, 0, {7, 0}},
        {"later of two alike", {key(0, 0), key(10, 1), key(10, 50), key(20, 60)}, 0, false, 12, {52, 0}},
        {"two alike, not reached", {key(5, 1), key(5, 2), key(9, 3)}, 0, false, 0, {2, 0}},
        {"end of the first round", line, 0, true, 60, {60, 0}},
        {"second round, whole frames", line, 0, true, 75.6f, {15, 0}},
        {"end of the second round", line, 0, true, 120, {0, 0}},
        {"loop of no length", {key(-5, 1), key(0, 2)}, 0, true, 7, {2, 0}},
        {"widest span", {key(INT_MIN, 0), key(INT_MAX, 10)}, 0, false, 0, {5, 0}},
        {"no frames", {}, 0, true, 5, {-1, -1}}};
    for (const Case& c : cases) {
        NodeAnimation played = track(c.frames);
        played.interpolation = c.interpolation;
        played.looped = c.looped;
        // A position that none of the tracks leads to, so a node left untouched can be told from
        // one that was moved to 0.
        node->setPosition(-1, -1);
        played.interpolate(c.frame / 30);
        EXPECT_NEAR(node->getPositionX(), c.expected.x, 1e-4) << c.what;
        EXPECT_NEAR(node->getPositionY(), c.expected.y, 1e-4) << c.what;
    }
}

TEST_F(NodeAnimations, WhatIsIgnoredIsSetOnlyByTheLastFrame) {
    NodeAnimation played = track({{0, 0, 1, 2, 350, 255, 0}, {8, 0, 3, 6, 10, 0, 30}});
    const auto poseAt = [&](float time) {
        played.interpolate(time);
        return std::vector<float>{node->getPositionX(), node->getScaleX(), node->getScaleY(), node->getRotation(),
                                  static_cast<float>(node->getOpacity())};
    };
    // Rotation takes the plain mean of 350 and 10, which is 180, not the short way through 0.
    // Opacity is rounded: 127.5 becomes 128.
    EXPECT_EQ(poseAt(0.5f), (std::vector<float>{4, 2, 4, 180, 128}));
    played.ignorePosition = played.ignoreScale = played.ignoreRotation = true;
    // Position, scale and rotation keep the values of the previous pose, while opacity, which is
    // not ignored, returns to 255. At the last frame the flags no longer hold anything back.
    EXPECT_EQ(poseAt(0), (std::vector<float>{4, 2, 4, 180, 255}));
    EXPECT_EQ(poseAt(1), (std::vector<float>{8, 3, 6, 10, 0}));
}

TEST_F(NodeAnimations, ATimelinePlaysPausesAndStops) {
    timeline().addKeyFrame(0, key(0, 10));
    timeline().addKeyFrame(0, key(60, 90));
    timeline().setCallerTimeScale(0.5f);  // which it does not heed
    // Half a second is 15 frames, a quarter of the track, so a playing timeline moves the node by
    // 80 / 4 = 20 points per call.
    const auto xAfterAFrame = [&] {
        step(1, 0.5f);
        return node->getPositionX();
    };
    // Until it is played, the timeline does not even put the node on its first frame.
    EXPECT_EQ(xAfterAFrame(), 0);
    manager.play("a");
    EXPECT_EQ(xAfterAFrame(), 30);
    manager.pause("a");
    EXPECT_EQ(xAfterAFrame(), 30);
    manager.play("a");
    EXPECT_EQ(xAfterAFrame(), 50);
    // Stopping goes back to the first frame at x 10, whereas pausing kept the time reached.
    manager.stop("a");
    EXPECT_EQ(xAfterAFrame(), 10);

    timeline().setFPS(60);
    // A rate of 0 is ignored and 60 stays in force: half a second is then frame 30, and x is 10 +
    // 40 = 50, set without playing.
    timeline().setFPS(0);
    timeline().setCurrentTime(0.5f);
    EXPECT_EQ(xAfterAFrame(), 50);

    manager.play("a");
    // Removed while playing, the timeline must stop moving the node, and playing the unknown name
    // must do nothing.
    manager.removeAnimationWithName("a");
    manager.play("a");
    EXPECT_EQ(xAfterAFrame(), 50);
}

TEST_F(NodeAnimations, EditedFramesStayInOrder) {
    for (int number : {20, 0, 10}) timeline().addKeyFrame(0, key(number, 1));
    // Adding at a number already taken replaces that frame, so the count stays at three.
    timeline().addKeyFrame(0, key(0, 5));
    timeline().addKeyFrame(9, key(3, 1));  // another node's
    EXPECT_EQ(numbers(), (std::vector{0, 10, 20}));
    EXPECT_EQ(timeline().getTracks()[0].frames[0].positionX, 5);

    // Moving, unlike adding, keeps the frame that is already at the target, so 20 appears twice.
    // Removing 20 then takes just one of the two. Frame 77 does not exist, and both calls for it
    // change nothing.
    timeline().moveKeyFrame(0, 0, 20);
    timeline().moveKeyFrame(0, 77, 1);
    EXPECT_EQ(numbers(), (std::vector{10, 20, 20}));
    timeline().removeKeyFrame(0, 20);
    timeline().removeKeyFrame(0, 77);
    EXPECT_EQ(numbers(), (std::vector{10, 20}));
}

TEST_F(NodeAnimations, NoTwoNodesGetOneId) {
    const auto added = [&](int id) {
        Node* other = Node::create();
        other->setNodeId(id);
        manager.addNodeToAnimation("a", other);
        return other;
    };
    added(5);
    // An id of -1 asks for a new one, which is one above the highest seen so far.
    EXPECT_EQ(added(-1)->getNodeId(), 6);
    // Adding the same node again is no clash, and the ids read below show no second entry for it.
    // Another node with id 0 is refused with an assert, and the id keeps its first owner.
    manager.addNodeToAnimation("a", node);
    ExpectedAsserts asserts;
    added(0);
    EXPECT_EQ(asserts.take(), Texts{"Node with this id already exists"});
    EXPECT_EQ(manager.getNodeById(0), node);

    manager.removeNodeFromAnimation("a", 5);
    // Creating a timeline that already exists must not empty it. Indices outside the list, here -1
    // and 2, give the id -1.
    manager.createEmptyTimelineAnimation("a");
    std::vector<int> ids;
    for (int index = -1; index <= 2; ++index) ids.push_back(timeline().getNodeIdByIndex(index));
    EXPECT_EQ(ids, (std::vector{-1, 0, 6, -1}));

    manager.clear();
    manager.createEmptyTimelineAnimation("a");
    // Clearing does not restart the numbering: the new node gets 7 after 6, so ids given out
    // earlier are not used again.
    EXPECT_EQ(added(-1)->getNodeId(), 7);
}

TEST_F(NodeAnimations, TimelinesAreReadBoundAndWrittenBack) {
    Node* twin = Node::create();
    scene->addChild(twin);
    node->setNodeId(4);
    // Both nodes carry the same id on purpose: the lookup has to give the one that was added to
    // the scene first.
    twin->setNodeId(4);

    NodeAnimation full = track({{1, 2, 3, 4, 5, 6, 7}}, 4);
    full.looped = true;
    full.interpolation = NodeAnimation::Bezier;
    const auto timelineOf = [](const char* name, const Amf& tracks) {
        return Amf(std::map<std::string, Amf>{{"name", name}, {"nodeAnimations", tracks}});
    };
    // The second track names node 99, which is not in the scene. It must still be written back,
    // although no node can be found for it.
    const Amf b = timelineOf("b", std::vector{full.toAmf(), track({}, 99).toAmf()}), c = timelineOf("c", {});
    Amf file, expected;
    // Two timelines share the name b. The first is kept, and the output is ordered by name, so c
    // comes last.
    file["timelines"] = Amf(std::vector{c, b, timelineOf("b", {})});
    expected["timelines"] = Amf(std::vector{b, c});

    // Neither a missing root node nor data without timelines may discard what the manager already
    // holds.
    manager.fromAmf(file, nullptr);
    manager.fromAmf(Amf(), scene);
    EXPECT_TRUE(manager.getTimeline("a"));

    manager.fromAmf(file, scene);
    EXPECT_EQ(manager.toAmf().dump(), expected.dump());
    EXPECT_EQ(manager.getNodeById(4), node);
    EXPECT_FALSE(manager.getNodeById(0) || manager.getNodeById(99));
    // The track's one frame has number 7, yet stopping applies it at once, because a single frame
    // holds for any time.
    manager.stop("b");
    EXPECT_EQ(node->getPosition(), Vec2(1, 2));
    EXPECT_EQ(node->getOpacity(), 6);

    NodeAnimationFrame sparse = key(9, 9);
    // Reading empty data overwrites the scale of 1 with 0, but a missing opacity means 255.
    sparse.fromAmf(Amf());
    EXPECT_EQ(sparse.scaleX, 0);
    EXPECT_EQ(sparse.opacity, 255);
}

}  // namespace
