/*
 * Turns names from data into render settings, hands GL programs to tagged nodes, stops what runs
 * on a node and makes lines out of a stretched sprite. The name lookups are chains of exact
 * comparisons that end in a default, so an unknown name gives a value and no error. Both GL
 * program setters share one walk, forTagged, and differ only in the call they pass to it. Single
 * lines are placed by the same code as batched ones.
 */
#include "Utils/Screen/NodeUtils.h"

#include <GLES2/gl2.h>

#include <algorithm>

#include "QK/QKCallManager/QKCallManager.h"

using namespace engine;

namespace {

template <class Call>
void forTagged(Node* node, int tag, const Call& call) {
    // A match does not end the walk: nodes below a tagged one are visited too. The root must not
    // be null.
    if (tag == 0 || node->getTag() == tag) call(node);
    if (tag == 0) return;
    for (Node* child : node->getChildren()) forTagged(child, tag, call);
}

}  // namespace

BlendFunc GameUtils::getBlendFuncByString(const std::string& name) {
    if (name == "ALPHA_NON_PREMULTIPLIED") return {GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA};
    if (name == "ADDITIVE") return {GL_SRC_ALPHA, GL_ONE};
    return {GL_ONE, GL_ZERO};
}

int GameUtils::getShaderFromString(const std::string& name) {
    if (name == "DESATURATION") return 3;
    if (name == "DESATURATION_AND_CONTRAST") return 4;
    if (name == "RIM_COLOR") return 5;
    if (name == "RIM_ALPHA") return 6;
    if (name == "RIM_ALPHA_INVERTED") return 7;
    if (name == "RGB_SUM_VERTEX_ALPHA_TEST") return 8;
    return 2;
}

int GameUtils::getRenderGroupFromString(const std::string& name) {
    if (name == "ARENA_PART") return 0;
    if (name == "CHARACTER") return 1;
    if (name == "EFFECTS") return 2;
    if (name == "LAST") return 3;
    return 99;
}

void GameUtils::setGLProgramRecursive(Node* node, GLProgram* program, int tag) {
    forTagged(node, tag, [program](Node* tagged) { tagged->setGLProgram(program); });
}

void GameUtils::setGLProgramStateRecursive(Node* node, GLProgramState* state, int tag) {
    forTagged(node, tag, [state](Node* tagged) { tagged->setGLProgramState(state); });
}

void GameUtils::shrinkToWidth(Node* node, float width) {
    const float own = node->getContentSize().width;
    // For a width of 150, a node 200 wide gets the scale 0.75.
    node->setScale(own > width ? width / own : 1);
}

void GameUtils::stopAllForTraget(Node* node, const QKCallableProtocol* object) {
    // Comes before the null check of the node, so the object's calls are broken even without one.
    if (object) QKSingleton<QKCallManager>::instance()->breakByTarget(object);
    if (!node) return;
    const RefPtr<Node> held = node;  // one of its actions may hold the last reference
    node->stopAllActions();
    node->unscheduleUpdate();
    node->unscheduleAll();
}

Sprite* GameUtils::lineFromTo(const Vec2& from, const Vec2& to) {
    Sprite* line = Sprite::create("white.pvr", "GroupSprites/");
    if (!line) return nullptr;
    batchedLineFromTo(line, from, to);
    // Two equal points would give the scale 0 and nothing to see.
    line->setScaleY(std::max(1.f, line->getScaleY()));
    return line;
}

SpriteBatchNode* GameUtils::getBatchOfLine() { return SpriteBatchNode::create("WhitePixel.pvr", 200); }

void GameUtils::batchedLineFromTo(Sprite* sprite, const Vec2& from, const Vec2& to) {
    if (!sprite) return;
    constexpr float degreesPerRadian = 57.29578f;
    sprite->setAnchorPoint({0, 0});
    sprite->setPosition(from);
    sprite->setScaleY(from.distance(to));
    // The picture stands upright and turns clockwise, while the angle counts counterclockwise from
    // the x axis: a line to the right has the angle 0 and needs a turn of 90.
    sprite->setRotation(90 - (to - from).getAngle() * degreesPerRadian);
}
