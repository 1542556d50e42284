#include "engine/Node.h"

#include "engine/Action.h"
#include "engine/Director.h"

namespace engine {

Node* Node::create() {
    return createAutoreleased<Node>([](Node* node) { return node->init(); });
}
Node::Node() = default;
Node::~Node() = default;
bool Node::init() { return true; }
void Node::setPosition(const Vec2&) {}
void Node::setPosition(float, float) {}
void Node::setPositionX(float) {}
void Node::setPositionY(float) {}
void Node::setContentSize(const Size&) {}
void Node::setAnchorPoint(const Vec2&) {}
void Node::setAnchorPointInPoints(const Vec2&) {}
void Node::setScale(float) {}
void Node::setScale(float, float) {}
void Node::setScaleX(float) {}
void Node::setScaleY(float) {}
void Node::setRotation(float) {}
void Node::setRotationSkewX(float) {}
void Node::setRotationSkewY(float) {}
void Node::setRotationQuat(const Quaternion&) {}
const Quaternion& Node::getRotationQuat() const {
    static Quaternion none;
    return none;
}
void Node::setAdditionalTransform(const AffineTransform*) {}
Rect Node::getBoundingBox() const { return {}; }
bool Node::isVisibleInTree() const { return true; }
void Node::setOpacity(uint8_t) {}
void Node::setColor(const Color3&) {}
void Node::setCascadeOpacityEnabled(bool) {}
void Node::setCascadeColorEnabled(bool) {}
void Node::updateDisplayedOpacity(uint8_t) {}
void Node::updateDisplayedColor(const Color3&) {}
void Node::setGLProgram(GLProgram*) {}
GLProgram* Node::getGLProgram() const { return nullptr; }
void Node::setGLProgramState(GLProgramState*) {}
void Node::addChild(Node*) {}
void Node::addChild(Node*, int) {}
void Node::addChild(Node*, int, int) {}
Node* Node::getChildByTag(int) const { return nullptr; }
Node* Node::getChildByName(const std::string&) const { return nullptr; }
void Node::removeChild(Node*, bool) {}
void Node::removeChildByTag(int, bool) {}
void Node::removeAllChildrenWithCleanup(bool) {}
void Node::removeFromParentAndCleanup(bool) {}
Node* Node::findByName(const std::string&) const { return nullptr; }
Node* Node::findByNodeId(int) const { return nullptr; }
void Node::setLocalZOrder(int) {}
void Node::onEnter() {}
void Node::onExit() {}
void Node::cleanup() {}
void Node::pause() {}
void Node::resume() {}
void Node::update(float) {}
Action* Node::runAction(Action*) { return nullptr; }
void Node::stopAction(Action*) {}
void Node::stopAllActions() {}
void Node::stopActionByTag(int) {}
Action* Node::getActionByTag(int) const { return nullptr; }
void Node::scheduleUpdate() {}
void Node::unscheduleUpdate() {}
void Node::schedule(std::function<void(float)>, const std::string&, float) {}
void Node::unschedule(const std::string&) {}
void Node::unscheduleAll() {}
EventDispatcher* Node::getEventDispatcher() const { return Director::getInstance()->getEventDispatcher(); }
Mat4 Node::getNodeToParentTransform() const { return {}; }
Mat4 Node::getNodeToWorldTransform() const { return {}; }
Vec2 Node::convertToNodeSpace(const Vec2&) const { return {}; }
Vec2 Node::convertToWorldSpace(const Vec2&) const { return {}; }
Vec2 Node::convertToNodeSpaceAR(const Vec2&) const { return {}; }
Vec2 Node::convertToWorldSpaceAR(const Vec2&) const { return {}; }
Vec2 Node::convertTouchToNodeSpace(Touch*) const { return {}; }
void Node::visit(Renderer*, const Mat4&, uint32_t) {}
void Node::draw(Renderer*, const Mat4&, uint32_t) {}
uint32_t Node::updateModelView(const Mat4&, uint32_t) { return {}; }
void Node::sortAllChildren() {}
Scene* Scene::create() { return nullptr; }
bool Scene::init() { return true; }
void Scene::render(Renderer*) {}
Layer* Layer::create() { return nullptr; }
bool Layer::onTouchBegan(Touch*, Event*) { return true; }
void Layer::onTouchMoved(Touch*, Event*) {}
void Layer::onTouchEnded(Touch*, Event*) {}
void Layer::onTouchCancelled(Touch*, Event*) {}
ColorLayer* ColorLayer::create(const Color4&, float, float) { return nullptr; }
bool ColorLayer::initWithColor(const Color4&, float, float) { return true; }
void ColorLayer::draw(Renderer*, const Mat4&, uint32_t) {}

}  // namespace engine
