/*
 * Runs the demo figure through a SkeletonNode inside the engine: who owns the data, when time
 * advances, when events reach a listener and what is handed to the renderer. Each test starts with
 * a fresh node from the fixture, which no scene holds until the test adds it. Drawing is observed
 * through the renderer's trace hook rather than by reading pixels.
 */
#include "skeleton/SkeletonNode.h"

#include "platform/engine/EngineTest.h"
#include "platform/skeleton/Figures.h"

using namespace skeleton;
using engine::TrianglesCommand;

namespace {

// Loads the atlas first, because the rig is read against it. The fixture keeps its own share of
// the data, but the node pointer is plain: a test that drains the pool or runs the main loop must
// retain the node or give it a parent.
class SkeletonNodeTest : public testing::Test {
protected:
    SkeletonNodeTest() {
        std::string error;
        const auto atlas = readAtlas(readFile("demo/data/skeletons/figure.txt.atlas"), error);
        data = readRig(readFile("demo/data/skeletons/figure.json"), *atlas, 1, error);
        EXPECT_EQ(error, "");
        node = SkeletonNode::createWithSkeletonDataPtr(data);
    }

    // What the node draws, as the renderer meets it.
    static std::vector<const TrianglesCommand*> draw(engine::Scene* scene) {
        std::vector<const TrianglesCommand*> drawn;
        engine::Renderer* renderer = engine::Director::getInstance()->getRenderer();
        // The cast is unchecked, so the scene passed in may hold nothing that draws with another
        // kind of command.
        renderer->trace = [&](const engine::RenderCommand& command) {
            drawn.push_back(static_cast<const TrianglesCommand*>(&command));
        };
        scene->render(renderer);
        // The hook refers to the local vector and must not outlive this call.
        renderer->trace = nullptr;
        return drawn;
    }

    std::shared_ptr<const RigData> data;
    SkeletonNode* node;
};

}  // namespace

TEST_F(SkeletonNodeTest, TheDataLivesAsLongAsTheNode) {
    const std::weak_ptr<const RigData> watched = data;
    node->retain();
    data = nullptr;
    EXPECT_FALSE(watched.expired());
    ASSERT_TRUE(node->setAnimation(0, "walk", true));
    node->update(0.2f);
    EXPECT_EQ(node->findBone("hip")->worldY, 35);
    // Gives up the pool's reference, so that the release below is the last one and destroys the
    // node together with its share of the data.
    engine::AutoreleasePool::drain();
    node->release();
    EXPECT_TRUE(watched.expired());
}

TEST_F(SkeletonNodeTest, AnEmptyFigureAndUnknownNamesAreHarmless) {
    // A node made from null data has no bones or animations at all; it must answer every call just
    // as the loaded one does for unknown names.
    for (SkeletonNode* figure : {node, SkeletonNode::createWithSkeletonDataPtr(nullptr)}) {
        EXPECT_FALSE(figure->setSkin("unknown"));
        EXPECT_EQ(figure->setAnimation(0, "unknown", true), nullptr);
        EXPECT_EQ(figure->addAnimation(0, "unknown", true), nullptr);
        EXPECT_EQ(figure->getCurrent(0), nullptr);
        EXPECT_EQ(figure->findAnimation("unknown"), nullptr);
        EXPECT_EQ(figure->findBone("unknown"), nullptr);
        figure->clearTrack(3);
        figure->setToSetupPose();
        figure->update(1);
    }
}

TEST_F(SkeletonNodeTest, PlaysInTheRunningSceneEvenWhenHidden) {
    engine::Director* director = engine::Director::getInstance();
    const TrackEntry* entry = node->setAnimation(0, "idle", true);
    node->setVisible(false);
    // Keeps the node alive through the first mainLoop, while it has no parent; once the scene
    // holds it, this reference is given back.
    node->retain();
    director->mainLoop(0.25f);
    EXPECT_EQ(entry->trackTime, 0);
    runNewScene()->addChild(node);
    node->release();
    director->mainLoop(0.25f);
    EXPECT_EQ(entry->trackTime, 0.25f);
}

TEST_F(SkeletonNodeTest, AListenerHearsOnlyWhatComesAndMayRemoveTheNode) {
    engine::Scene* scene = runNewScene();
    scene->addChild(node);
    node->setAnimation(0, "walk", true);
    node->update(9.99f);
    std::vector<std::string> heard;
    // Set after 9.99 s of walking, so the steps of that time must not be delivered late. The first
    // call replaces the walk, yet the second event of the same update still arrives with the
    // walk's entry, which therefore has to stay valid until all events are delivered.
    node->setEventListener([&](TrackEntry* entry, const std::string& event) {
        heard.push_back(entry->name + " " + event);
        node->setAnimation(0, "idle", true);
        scene->addChild(engine::Node::create());
        if (heard.size() == 2) node->removeFromParent();
    });
    node->update(0.005f);
    EXPECT_TRUE(heard.empty());
    node->update(0.8f);
    EXPECT_EQ(heard, (std::vector<std::string>{"walk step", "walk step"}));
    EXPECT_EQ(node->getParent(), nullptr);
}

TEST_F(SkeletonNodeTest, DrawsItsPiecesInOneGo) {
    engine::Scene* scene = runNewScene();
    scene->addChild(node);
    node->setPosition(100, 50);
    node->setOpacity(128);
    const auto drawn = draw(scene);
    ASSERT_EQ(drawn.size(), 1u);
    // Seven pieces share one command, each with four corners and two triangles.
    EXPECT_EQ(drawn[0]->triangles.vertCount, 7 * 4);
    EXPECT_EQ(drawn[0]->triangles.indexCount, 7 * 6);
    EXPECT_EQ(drawn[0]->modelView->m[12], 100);
    // The fifth piece. Its corners are in the node's own space: the position of 100 shows up in
    // the model view's translation, not in x.
    const engine::Vertex* body = drawn[0]->triangles.verts + 4 * 4;
    EXPECT_EQ(body[0].x, -14);
    EXPECT_EQ(body[0].y, 32 + 17 + 18);
    EXPECT_EQ(body[0].u, 86 / 128.f);
    EXPECT_EQ(body[0].a, 128);

    node->setAnimation(0, "hit", false);  // shows before the next update
    EXPECT_TRUE(node->setSkin("green"));
    // The vector returned by draw is gone after this line; the vertices belong to the command and
    // are still read below.
    const engine::Vertex* changed = draw(scene)[0]->triangles.verts;
    EXPECT_EQ(changed[4 * 4].v, 40 / 128.f);  // the green body
    EXPECT_EQ(changed[4 * 5].u, 44 / 128.f);  // the hurt face
    // Green is half of red, rounded up: 255 goes with 128.
    EXPECT_EQ(changed[4 * 4].g * 2, changed[4 * 4].r + 1);
}
