/*
 * Records commands from small scenes and checks the order in which they run, how many draw calls
 * they need and which pixels they leave. Nodes with callback commands write their names when the
 * renderer runs them, so the resulting string shows drawing order rather than visiting order.
 * Sprites with one-pixel textures serve the checks of batches and colours; tests that read pixels
 * open the screen first, then build a scene, draw a frame and look at the result.
 */
#include "engine/Render.h"

#include <GLES2/gl2.h>

#include <map>

#include "EngineTest.h"
#include "engine/Sprite.h"
#include "support/Screen.h"

using namespace engine;

namespace {

Renderer* renderer() { return Director::getInstance()->getRenderer(); }

// Adds a callback command that writes the node's name.
struct Named : Node {
    Named(std::string& order, const std::string& name) : order(order) {
        setName(name);
        // The callback runs while rendering, after the visit, so it uses the member and not the
        // constructor's parameter. The node must still be alive then, since the renderer was given
        // a pointer to its command.
        command.func = [this] { this->order += getName() + " "; };
    }
    void draw(Renderer* renderer, const Mat4&, uint32_t) override {
        command.init(getGlobalZOrder());
        renderer->addCommand(&command);
    }
    std::string& order;
    CallbackCommand command;
};

Named* addNamed(Node* parent, int z, std::string& order, const std::string& name) {
    auto* node = new Named(order, name);
    parent->addChild(node, z);
    // Leaves the parent as the owner, so the returned pointer is good only while the node stays in
    // the tree.
    node->release();
    return node;
}

// Draws its groups in the order of their keys.
struct Layers : Node {
    void draw(Renderer* renderer, const Mat4&, uint32_t) override {
        for (auto& [z, group] : groups) {
            group.init(0);
            renderer->addCommand(&group);
        }
    }
    // A map keeps its elements in place when others are added, so a group's address stays valid
    // after it was handed to the renderer. It also yields the keys in rising order.
    std::map<int, GroupCommand> groups;
};

// Draws its children in the groups of their z.
struct Layered : Named {
    Layered(std::string& order, const std::string& name, Layers* layers) : Named(order, name), layers(layers) {}
    void visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) override {
        const uint32_t flags = updateModelView(parentTransform, parentFlags);
        sortAllChildren();
        for (Node* child : getChildren()) {
            // The first use of a z creates its group. Each push needs its pop, or the commands
            // that follow would land in the wrong queue. The node's own command is added after the
            // loop and so stays outside the groups.
            renderer->pushGroup(layers->groups[child->getLocalZOrder()].getRenderQueueID());
            child->visit(renderer, modelView, flags);
            renderer->popGroup();
        }
        draw(renderer, modelView, flags);
    }
    Layers* layers;
};

const std::vector<Color4> white{{255, 255, 255, 255}};

Sprite* addSprite(Node* parent, Texture* texture, const Rect& place, const Color3& color = {255, 255, 255}) {
    Sprite* sprite = Sprite::createWithTexture(texture, {{}, place.size});
    // With the anchor at the corner, the position is the lower left corner of the given rectangle.
    // The size comes from the rectangle, however small the texture is.
    sprite->setAnchorPoint({});
    sprite->setPosition(place.origin);
    sprite->setColor(color);
    parent->addChild(sprite);
    return sprite;
}

}  // namespace

TEST(Renderer, DrawsByGlobalZThenArrival) {
    std::string order;
    Scene* scene = runNewScene();
    addNamed(scene, 0, order, "a")->setGlobalZOrder(2);
    addNamed(scene, 0, order, "b");
    addNamed(scene, 0, order, "c")->setGlobalZOrder(-1);
    addNamed(scene, 0, order, "d")->setGlobalZOrder(2);
    addNamed(scene, 0, order, "e");
    addNamed(scene, 0, order, "f")->setGlobalZOrder(-1);
    drawFrame();
    EXPECT_EQ(order, "c f b e a d ");
}

TEST(Renderer, GroupsDrawWhereTheyStand) {
    std::string order;
    Scene* scene = runNewScene();
    auto* layers = new Layers;
    scene->addChild(layers, 10);
    layers->release();
    std::vector<Layered*> views;
    for (const std::string name : {"A", "B"}) {
        views.push_back(new Layered(order, name, layers));
        scene->addChild(views.back());
        views.back()->release();
    }
    for (const int z : {-1, 2}) addNamed(views[0], z, order, "A" + std::to_string(z));
    for (const int z : {2, 5, -1}) addNamed(views[1], z, order, "B" + std::to_string(z));
    addNamed(scene, 11, order, "end");
    drawFrame();
    // Both views fill the same groups, so their children mix by z: -1 from A and B, then 2 from
    // both, then 5. The names A and B come first because the views' own commands are in no group.
    EXPECT_EQ(order, "A B A-1 B-1 A2 B2 B5 end ");

    // What was recorded but not drawn is forgotten with its frame.
    order.clear();
    // The views still fill the groups, but no group command is queued. Those commands must be
    // dropped with the frame: the next step destroys view A and its children, and a later frame
    // would call into them.
    layers->setVisible(false);
    drawFrame();
    EXPECT_EQ(order, "A B end ");
    views[0]->removeFromParent();
    layers->setVisible(true);
    order.clear();
    drawFrame();
    EXPECT_EQ(order, "B B-1 B2 B5 end ");
}

TEST(Renderer, QueuesAreUsedAgainAndMayHoldThemselves) {
    int first = 0;
    {
        GroupCommand group, other;
        first = group.getRenderQueueID();
        EXPECT_GT(first, 0);
        EXPECT_NE(first, other.getRenderQueueID());
        renderer()->pushGroup(first);
        // The group is queued inside its own queue, so rendering must not follow it round without
        // end.
        renderer()->addCommand(&group);
        renderer()->popGroup();
        renderer()->popGroup();  // once too often does no harm
        renderer()->addCommand(&group);
        renderer()->render();
    }
    GroupCommand a, b;
    // The ids went back when the groups above were destroyed, so one of the new groups gets the
    // first id again. The single x below shows that it did not inherit old commands.
    EXPECT_TRUE(a.getRenderQueueID() == first || b.getRenderQueueID() == first);
    std::string met;
    renderer()->trace = [&](const RenderCommand&) { met += "x"; };
    renderer()->addCommand(&a);
    renderer()->render();
    renderer()->trace = nullptr;
    EXPECT_EQ(met, "x");
}

TEST(Renderer, CommandsMayDrawWholeScenes) {
    openScreen();
    std::string order;
    Scene* scene = runNewScene();
    const auto texture = makeTexture(1, white);
    const RefPtr<Scene> other(Scene::create());
    addNamed(other, 0, order, "inner");
    addSprite(other, texture, {0, 0, 20, 10}, {255, 0, 0});
    // The callback renders another scene while the renderer is busy. That scene is drawn after all
    // that was already queued: even b, with global z 1, comes before inner, and red covers white
    // where they overlap from 10 to 20.
    addNamed(scene, 0, order, "a")->command.func = [&] { other->render(renderer()); };
    addNamed(scene, 0, order, "b")->setGlobalZOrder(1);
    addSprite(scene, texture, {10, 0, 20, 10});
    drawFrame();
    EXPECT_EQ(order, "b inner ");
    EXPECT_EQ(colorAt(15, 5), Color4(255, 0, 0, 255));
    EXPECT_EQ(colorAt(25, 5), Color4(255, 255, 255, 255));
}

TEST(Renderer, DrawCallsFollowTheTextures) {
    openScreen();
    Scene* scene = runNewScene();
    std::vector<RefPtr<Texture>> textures;
    for (int i = 0; i < 4; ++i) textures.push_back(makeTexture(1, white));
    for (int i = 0; i < 1000; ++i) addSprite(scene, textures[static_cast<size_t>(i / 250)], {0, 0, 2, 2});
    drawFrame();
    // Sprites in runs of 250 per texture need one call per run. Below, the texture changes with
    // each sprite, so 100 sprites need 100 calls.
    EXPECT_EQ(renderer()->getDrawnBatches(), 4u);
    scene->removeAllChildren();
    for (int i = 0; i < 100; ++i) addSprite(scene, textures[static_cast<size_t>(i % 4)], {0, 0, 2, 2});
    drawFrame();
    EXPECT_EQ(renderer()->getDrawnBatches(), 100u);

    // The standard program is the same by name and by default; another blend or state is another call.
    scene->removeAllChildren();
    Sprite* sprites[5];
    for (Sprite*& sprite : sprites) sprite = addSprite(scene, textures[0], {0, 0, 2, 2});
    sprites[1]->setGLProgramState(GLProgramState::forName("SpriteTransformed"));
    drawFrame();
    EXPECT_EQ(renderer()->getDrawnBatches(), 1u);
    sprites[2]->setBlendFunc({1, 1});
    drawFrame();
    // The additive sprite in the middle splits the row into 0-1, 2 and 3-4. A separate state for
    // sprite 4 then splits the last pair, even though the program is the same.
    EXPECT_EQ(renderer()->getDrawnBatches(), 3u);
    sprites[4]->setGLProgramState(GLProgramState::create(GLProgramCache::getInstance()->getGLProgram("Sprite")));
    drawFrame();
    EXPECT_EQ(renderer()->getDrawnBatches(), 4u);
}

TEST(Renderer, EqualNeighboursShareACallWhereverTheyWereAdded) {
    openScreen();
    Scene* scene = runNewScene();
    const auto texture = makeTexture(1, white);
    std::string order;
    auto* layers = new Layers;
    scene->addChild(layers, 10);
    layers->release();
    // Two groups that are filled in turns; in the second, green lies over red.
    for (const Color3& color : {Color3(255, 0, 0), Color3(0, 255, 0)}) {
        auto* view = new Layered(order, "view", layers);
        scene->addChild(view);
        view->release();
        addSprite(view, texture, {0, 0, 10, 10}, {0, 0, 255});
        addSprite(view, texture, {5, 0, 10, 10}, color)->setLocalZOrder(1);
    }
    addSprite(scene, texture, {20, 0, 10, 10}, {1, 1, 1})->setGlobalZOrder(2);
    addSprite(scene, texture, {20, 0, 10, 10}, {2, 2, 2})->setGlobalZOrder(1);
    drawFrame();
    // The groups hold blue, blue and then red, green; the two sprites with a global z follow. The
    // views' callbacks run before the groups, so nothing separates the sprites and one call is
    // enough. At x = 22 the sprite with global z 2 wins although it was added first.
    EXPECT_EQ(renderer()->getDrawnBatches(), 1u);
    EXPECT_EQ(colorAt(2, 2), Color4(0, 0, 255, 255));
    EXPECT_EQ(colorAt(7, 2), Color4(0, 255, 0, 255));
    EXPECT_EQ(colorAt(22, 2), Color4(1, 1, 1, 255));
}

TEST(Renderer, ForgetsWhatWasNotDrawn) {
    openScreen();
    Scene* scene = runNewScene();
    const auto texture = makeTexture(1, white);
    Sprite* sprite = addSprite(scene, texture, {0, 0, 10, 10});
    drawFrame();
    // Records the sprite at its old place without rendering. After the clear, only the new place
    // may show up.
    scene->visit(renderer(), Mat4(), 0);
    renderer()->clear();
    sprite->setPosition(20, 0);
    drawFrame();
    EXPECT_EQ(renderer()->getDrawnBatches(), 1u);
    EXPECT_EQ(colorAt(5, 5), Color4(0, 0, 0, 255));
    EXPECT_EQ(colorAt(25, 5), Color4(255, 255, 255, 255));
}

TEST(Renderer, DrawsMoreThanSixteenBitsReach) {
    openScreen();
    Scene* scene = runNewScene();
    const auto texture = makeTexture(1, white);
    for (int i = 0; i < 40000; ++i) addSprite(scene, texture, {0, 0, 1, 1});
    addSprite(scene, texture, {50, 50, 5, 5}, {255, 0, 0});
    for (int frame = 0; frame < 2; ++frame) {
        drawFrame();
        // Four vertices per sprite make 160004, while 16-bit indices reach 65536, or 16384
        // sprites. So 40001 sprites need three calls, and the red one lies in the last.
        EXPECT_EQ(renderer()->getDrawnBatches(), 3u);
        EXPECT_EQ(colorAt(52, 52), Color4(255, 0, 0, 255));
        EXPECT_EQ(colorAt(0, 0), Color4(255, 255, 255, 255));
        EXPECT_EQ(colorAt(1, 1), Color4(0, 0, 0, 255));
    }
}

TEST(Renderer, CallbacksComeBetweenTheTriangles) {
    host::SdlView* screen = openScreen();
    Scene* scene = runNewScene();
    const auto texture = makeTexture(1, white);
    std::string order;
    addSprite(scene, texture, {0, 0, 20, 20}, {255, 0, 0});
    Named* on = addNamed(scene, 0, order, "on");
    addSprite(scene, texture, {30, 0, 20, 20}, {0, 255, 0});
    Named* off = addNamed(scene, 0, order, "off");
    addSprite(scene, texture, {60, 0, 20, 20}, {0, 0, 255});
    // Triangles queued before a callback must be drawn before it runs. Otherwise the scissor would
    // cut the red sprite at y = 10 too, or miss the green one.
    on->command.func = [&] {
        screen->setScissorEnabled(true);
        screen->setScissorInPoints(0, 0, 96, 10);
    };
    off->command.func = [&] { screen->setScissorEnabled(false); };
    drawFrame();
    EXPECT_EQ(renderer()->getDrawnBatches(), 3u);
    EXPECT_EQ(colorAt(5, 15), Color4(255, 0, 0, 255));
    EXPECT_EQ(colorAt(35, 5), Color4(0, 255, 0, 255));
    EXPECT_EQ(colorAt(35, 15), Color4(0, 0, 0, 255));
    EXPECT_EQ(colorAt(65, 15), Color4(0, 0, 255, 255));
    on->removeFromParent();
    off->removeFromParent();
    drawFrame();
    EXPECT_EQ(renderer()->getDrawnBatches(), 1u);
    EXPECT_EQ(colorAt(35, 15), Color4(0, 255, 0, 255));
}

TEST(Renderer, TakesTheLargestCommands) {
    openScreen();
    runNewScene();
    struct Mesh : Node {
        void draw(Renderer* renderer, const Mat4& transform, uint32_t flags) override {
            const Triangles triangles{verts.data(), indices.data(), static_cast<int>(verts.size()),
                                      static_cast<int>(indices.size())};
            command.init(0, 0, nullptr, BlendFunc::plain(), triangles, transform, flags);
            renderer->addCommand(&command);
        }
        std::vector<Vertex> verts = std::vector<Vertex>(65535);
        std::vector<uint16_t> indices = std::vector<uint16_t>(262128);
        TrianglesCommand command;
    };
    const auto mesh = RefPtr<Mesh>::adopt(new Mesh);
    mesh->verts[0] = {0, 0, 0, 255, 0, 0, 255, 0, 0};
    mesh->verts[65533] = {10, 0, 0, 255, 0, 0, 255, 0, 0};
    mesh->verts[65534] = {10, 10, 0, 255, 0, 0, 255, 0, 0};
    // The other indices are zero, so those triangles have no area. The last one joins (0, 0), (10,
    // 0) and (10, 10), which covers (8, 3) but not (3, 8).
    mesh->indices[262126] = 65533;  // the last triangle, with vertex 0
    mesh->indices[262127] = 65534;
    Node* scene = Director::getInstance()->getRunningScene();
    const auto texture = makeTexture(1, white);
    for (int i = 0; i < 2; ++i) addSprite(scene, texture, {0, 0, 1, 1});
    scene->addChild(mesh);
    addSprite(scene, texture, {0, 0, 1, 1});
    drawFrame();
    EXPECT_EQ(colorAt(8, 3), Color4(255, 0, 0, 255));
    EXPECT_EQ(colorAt(3, 8), Color4(0, 0, 0, 255));
    EXPECT_EQ(renderer()->getDrawnBatches(), 3u);

    // One vertex more than the limit: the command is refused with an assert and draws nothing.
    mesh->verts.resize(65536);
    drawFrame();
    EXPECT_EQ(takeAsserts(), std::vector<std::string>{"too many triangles for one command"});
    EXPECT_EQ(colorAt(8, 3), Color4(0, 0, 0, 255));
}

TEST(Renderer, KnowsWhatIsOnTheScreen) {
    openScreen();  // 96 x 64
    Mat4 moved;
    moved.translate({-10, 0, 0});
    // A width of 10 starting at -10 ends at 0, and touching the edge counts as visible; a width of
    // 9 ends at -1. Moved on by 107 it starts at 97, past the right edge, but half a turn about
    // its origin makes it span 87 to 97.
    EXPECT_TRUE(renderer()->checkVisibility(moved, {10, 10}));
    EXPECT_FALSE(renderer()->checkVisibility(moved, {9, 10}));
    moved.translate({107, 5, 0});
    EXPECT_FALSE(renderer()->checkVisibility(moved, {10, 10}));
    moved.rotate({0, 0, 1}, 3.14159265f);
    EXPECT_TRUE(renderer()->checkVisibility(moved, {10, 10}));
}

TEST(GLProgram, HasItsOwnUniforms) {
    openScreen();
    constexpr char vertex[] =
        "attribute vec4 a_position; uniform mat4 u_matrix; void main() { gl_Position = u_matrix * a_position; }";
    constexpr char fragment[] =
        "precision mediump float; uniform vec2 u_a; uniform vec4 u_b; uniform sampler2D u_texture0, u_mask, u_other;"
        "void main() { gl_FragColor = vec4(u_a, 0, 0) + u_b + texture2D(u_mask, vec2(0)) + texture2D(u_other, "
        "vec2(0)); }";
    GLProgram* program = GLProgram::create(vertex, fragment);
    ASSERT_TRUE(program);
    Scene* scene = runNewScene();
    const auto texture = makeTexture(1, white), mask = makeTexture(1, {{0, 0, 51, 0}}),
               other = makeTexture(1, {{0, 102, 0, 0}});
    for (const float x : {0.f, 20.f}) {
        GLProgramState* state = GLProgramState::create(program);
        state->setUniformVec2("u_a", {x / 20, 0.2f});
        state->setUniformVec4("u_b", {0, 0, 0, 1});
        state->setUniformTexture("u_mask", mask);
        state->setUniformTexture("u_other", other);
        addSprite(scene, texture, {x, 0, 10, 10})->setGLProgramState(state);
    }
    addSprite(scene, texture, {40, 0, 10, 10});
    drawFrame();
    // Green is 0.2 from u_a plus 102 / 255 = 0.4, so 0.6 * 255 = 153; blue is the 51 of the mask.
    // The second state differs in u_a.x alone, which adds full red, so states of one program must
    // not share values.
    EXPECT_EQ(colorAt(5, 5), Color4(0, 153, 51, 255));
    EXPECT_EQ(colorAt(25, 5), Color4(255, 153, 51, 255));
    EXPECT_EQ(colorAt(45, 5), Color4(255, 255, 255, 255));

    EXPECT_EQ(GLProgram::create(vertex, "broken"), nullptr);
    EXPECT_FALSE(takeLog().empty());
}

TEST(GLProgramCache, FindsProgramsByName) {
    GLProgramCache* cache = GLProgramCache::getInstance();
    GLProgram* standard = cache->getGLProgram("Sprite");
    ASSERT_TRUE(standard);  // without GL
    EXPECT_EQ(cache->getGLProgram("SpriteTransformed"), standard);
    EXPECT_EQ(cache->getGLProgram("x"), nullptr);
    EXPECT_EQ(GLProgramState::forName("x"), nullptr);
    GLProgram* own =
        GLProgram::create("void main() { gl_Position = vec4(0); }", "void main() { gl_FragColor = vec4(0); }");
    EXPECT_EQ(cache->nameOf(own), "");
    cache->addGLProgram("Sepia", own);
    EXPECT_EQ(cache->nameOf(own), "Sepia");
    EXPECT_EQ(GLProgramState::forName("Sepia")->getGLProgram(), own);

    Node* node = Node::create();
    EXPECT_EQ(node->getGLProgram(), nullptr);
    node->setGLProgram(own);
    // Setting a program gives the node the one state shared by that program, while create makes a
    // separate state.
    EXPECT_EQ(node->getGLProgramState(), GLProgramState::forProgram(own));
    EXPECT_NE(GLProgramState::create(own), GLProgramState::forProgram(own));
}

// A second texture gives the alpha: such a sprite draws itself, in its turn.
TEST(Renderer, SeparateAlphaLiesOverWhatIsQueued) {
    openScreen();
    GLProgram* program = GLProgram::create(
        "attribute vec4 a_position; attribute vec2 a_texCoord; uniform mat4 u_matrix; varying mediump vec2 v_place;"
        "void main() { gl_Position = u_matrix * a_position; v_place = a_texCoord; }",
        "precision mediump float; varying mediump vec2 v_place; uniform sampler2D u_texture0, u_texture1;"
        "void main() { gl_FragColor = vec4(texture2D(u_texture0, v_place).rgb, texture2D(u_texture1, v_place).r); }");
    ASSERT_TRUE(program);
    struct SeparateAlpha : Sprite {
        void draw(Renderer* renderer, const Mat4& transform, uint32_t) override {
            command.init(getGlobalZOrder());
            // The transform is copied because the callback runs after draw has returned. As a
            // callback, the sprite also lets the triangles queued before it be drawn first.
            command.func = [this, transform] {
                getGLProgram()->use();
                getGLProgram()->setUniformsForBuiltins(transform);
                GLState::blend(getBlendFunc());
                GLState::bindTexture(0, getTexture()->getName());
                GLState::bindTexture(1, alpha->getName());
                GLState::pointAttributes(&getQuad().tl);
                glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
            };
            renderer->addCommand(&command);
        }
        RefPtr<Texture> alpha;
        CallbackCommand command;
    };
    Scene* scene = runNewScene();
    const auto texture = makeTexture(1, white);
    addSprite(scene, texture, {0, 0, 40, 40}, {255, 0, 0});
    const auto sprite = RefPtr<SeparateAlpha>::adopt(new SeparateAlpha);
    const auto blue = makeTexture(1, {{0, 0, 255, 255}});
    sprite->alpha = makeTexture(1, {{128, 0, 0, 255}});
    sprite->initWithTexture(blue, {0, 0, 20, 20}, false);
    sprite->setGLProgram(program);
    sprite->setPosition(20, 20);
    scene->addChild(sprite);
    addSprite(scene, texture, {25, 25, 2, 2}, {0, 255, 0});
    drawFrame();
    // The sprite spans 10 to 30 and has alpha 128. Blue is 255 * 128 / 255 = 128, red keeps 255 *
    // 127 / 255 = 127, and alpha is 128 * 128 / 255 + 127, about 191.
    EXPECT_EQ(colorAt(12, 12), Color4(127, 0, 128, 191));
    EXPECT_EQ(colorAt(5, 5), Color4(255, 0, 0, 255));
    EXPECT_EQ(colorAt(26, 26), Color4(0, 255, 0, 255));
}
