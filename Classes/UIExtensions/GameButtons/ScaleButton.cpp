/*
 * Wraps a sprite in a button and keeps the scale asked for apart from the scale shown, so that a
 * press can shrink the picture and a release can restore it. setButtonSprite is the centre of the
 * class: it measures the sprite, decides where it lives and moves the button's parts over to it. A
 * sprite without a parent becomes a child of the button and carries the added children itself. A
 * sprite under a foreign parent stays there, childrenNode carries the children instead, and
 * position, visibility and removal are passed on by hand.
 */
#include "UIExtensions/GameButtons/ScaleButton.h"

#include "QK/Debug/QKLog.h"

using namespace engine;

namespace {

constexpr Vec2 middle(0.5f, 0.5f);
constexpr int spriteZOrder = 3;

}  // namespace

ScaleButton* ScaleButton::createOver(Node* sprite) {
    return createAutoreleased<ScaleButton>([sprite](ScaleButton* button) { return button->initWithSprite(sprite); });
}

ScaleButton* ScaleButton::create(Node* sprite, const QKFunctorT<void>& functor) {
    return create(sprite, [functor] { functor.call(); });
}

ScaleButton* ScaleButton::create(Node* sprite, std::function<void()> callback) {
    ScaleButton* button = createOver(sprite);
    button->setCallbackVoid(std::move(callback));
    return button;
}

ScaleButton* ScaleButton::create(Node* sprite, Callback callback) {
    ScaleButton* button = createOver(sprite);
    button->setCallback(std::move(callback));
    return button;
}

ScaleButton* ScaleButton::create(Node* sprite, RefCounted* target, Selector selector) {
    ScaleButton* button = createOver(sprite);
    button->setTarget(target);
    button->setSelector(selector);
    return button;
}

ScaleButton::ScaleButton() : childrenNode(Node::create()) {
    childrenNode->setAnchorPoint(middle);
    // The cascade setters also write to childrenNode, so it has to exist by now, as the
    // initialiser list ensures.
    ScaleButton::setCascadeOpacityEnabled(true);
    ScaleButton::setCascadeColorEnabled(true);
}

ScaleButton::~ScaleButton() {
    // A tracked sprite is not a child of the button and would stay on the screen after it.
    if (shouldTrackSprite()) buttonSprite->removeFromParent();
}

bool ScaleButton::initWithSprite(Node* sprite) {
    setButtonSprite(sprite);
    return true;
}

void ScaleButton::setButtonSprite(Node* sprite) {
    QK_ASSERT(sprite, "ScaleButton Sprite must exist!");
    if (!sprite) return;
    // A wrong anchor is reported but the sprite is still used; its position is then off, since the
    // placing below assumes a centred anchor.
    if (sprite->getAnchorPoint() != middle) {
        QKLog::logError(__FILE__, __func__, __LINE__, "ScaleButton Sprite's anchorPoint must equal (0.5, 0.5)");
    }

    // The parts are taken off before the sprite changes, because they hang from the old sprite or
    // from childrenNode. This list holds a reference to each while it has no parent, and leaving
    // out the cleanup keeps their running actions.
    RefVector<Node> carried;
    for (Node* part : getParts()) {
        const Node* parent = part ? part->getParent() : nullptr;
        if (!parent || (parent != buttonSprite && parent != childrenNode)) continue;
        carried.pushBack(part);
        part->removeFromParentAndCleanup(false);
    }
    // The old sprite is held until it has left its parent. Setting the same sprite again does not
    // remove it.
    const RefPtr<Node> old = std::exchange(buttonSprite, sprite);
    if (old && old != sprite) old->removeFromParent();

    // The bounding box includes the sprite's own scale: a 100 by 40 picture at 0.5 makes a button
    // of 50 by 20.
    const Size size = sprite->getBoundingBox().size;
    const Vec2 centre(size.width / 2, size.height / 2);
    childrenNode->setContentSize(size);
    // The base class's addChild is called by name, since the button's own one would hand the
    // sprite to itself as a child.
    if (!sprite->getParent()) Node::addChild(sprite, spriteZOrder, 0);
    if (!shouldTrackSprite()) {
        sprite->setPosition(centre);
    } else if (!childrenNode->getParent()) {
        Node::addChild(childrenNode, 0, 0);
        childrenNode->setPosition(centre);
    }
    // By now buttonSprite is the new one, so addChild picks the right carrier for the parts.
    for (Node* part : carried) addChild(part);
    setContentSize(size);
    // Setting the same position again brings a newly tracked sprite to the button.
    setPosition(getPosition());
}

bool ScaleButton::shouldTrackSprite() const {
    // A sprite without a parent counts as tracked too, so in setButtonSprite this is asked after
    // the sprite has been added.
    return buttonSprite && buttonSprite->getParent() != this && buttonSprite->getParent() != childrenNode;
}

void ScaleButton::setCallbackVoid(std::function<void()> callback) {
    AButton::setCallback([callback = std::move(callback)](RefCounted*) {
        if (callback) callback();
    });
}

Vec2 ScaleButton::getCentre() const {
    return Vec2(static_cast<float>(getWidth()), static_cast<float>(getHeight())) / 2;
}

// Press feedback.

void ScaleButton::pushButton() {
    // With a base scale of 0.8 and a click factor of 0.95 the picture shows 0.76. A disabled
    // button ignores press and release alike.
    if (isEnabled && buttonSprite) showScale(scaleOnClick * baseScaleX, scaleOnClick * baseScaleY);
}

void ScaleButton::releaseButton() {
    if (isEnabled && buttonSprite) showScale(baseScaleX, baseScaleY);
}

void ScaleButton::showScale(float x, float y) {
    // The base scale is left alone here, which is what lets a release find its way back after a
    // press.
    if (buttonSprite) buttonSprite->setScale(x, y);
    childrenNode->setScale(x, y);
}

// Children.

void ScaleButton::addChild(Node* child) {
    if (child) addChild(child, child->getLocalZOrder(), child->getTag());
}

void ScaleButton::addChild(Node* child, int z) {
    if (child) addChild(child, z, child->getTag());
}

void ScaleButton::addChild(Node* child, int z, int tag) {
    QK_ASSERT(child, "child must be not null!");
    if (!child || !buttonSprite) return;
    if (!shouldTrackSprite()) {
        buttonSprite->setCascadeOpacityEnabled(true);  // a label or a mark fades and is tinted with its button
        buttonSprite->setCascadeColorEnabled(true);
        buttonSprite->addChild(child, z, tag);
    } else if (!child->getParent()) {
        childrenNode->addChild(child, z, tag);
    }
}

Node* ScaleButton::getChildByTag(int tag) const {
    return (buttonSprite ? buttonSprite : childrenNode)->getChildByTag(tag);
}

Node* ScaleButton::getChildByName(const std::string& name) const {
    return (buttonSprite ? buttonSprite : childrenNode)->getChildByName(name);
}

void ScaleButton::removeChildByTag(int tag, bool cleanup) {
    if (buttonSprite) {
        buttonSprite->removeChildByTag(tag, cleanup);
    } else {
        Node::removeChildByTag(tag, cleanup);
    }
}

void ScaleButton::removeAllButtonChilds() {
    if (childrenNode->getParent()) childrenNode->removeAllChildren();
    if (buttonSprite) buttonSprite->removeAllChildren();
}

// What is passed on to the sprite.

void ScaleButton::setPosition(const Vec2& value) {
    Node::setPosition(value);
    if (!shouldTrackSprite()) return;
    const Size& size = buttonSprite->getContentSize();
    // The sprite's centre goes to the middle of the button's area. For 100 by 40 at (300, 200), a
    // centred anchor gives (300, 200) and a lower-left anchor gives (350, 220).
    buttonSprite->setPosition(Vec2(size.width, size.height) / 2 + getPosition() - getAnchorPointInPoints());
}

void ScaleButton::setAnchorPoint(const Vec2& value) {
    Node::setAnchorPoint(value);
    // The tracked sprite's place depends on the anchor, so it is worked out again.
    if (shouldTrackSprite()) setPosition(getPosition());
}

void ScaleButton::setVisible(bool value) {
    Node::setVisible(value);
    if (shouldTrackSprite()) buttonSprite->setVisible(value);
}

void ScaleButton::setScale(float x, float y) {
    baseScaleX = x;
    baseScaleY = y;
    showScale(x, y);
}

void ScaleButton::setScaleX(float value) {
    baseScaleX = value;
    if (buttonSprite) buttonSprite->setScaleX(value);
    childrenNode->setScaleX(value);
}

void ScaleButton::setScaleY(float value) {
    baseScaleY = value;
    if (buttonSprite) buttonSprite->setScaleY(value);
    childrenNode->setScaleY(value);
}

Rect ScaleButton::getBoundingBox() const {
    const Rect box = Node::getBoundingBox();
    // The node's own scale stays 1, so the base box is unscaled: 100 by 40 at a base scale of 0.5
    // becomes 50 by 20 with the same origin.
    return {box.origin, {box.size.width * baseScaleX, box.size.height * baseScaleY}};
}

void ScaleButton::setOpacity(uint8_t value) {
    Node::setOpacity(value);
    // A tracked sprite hangs from another parent, so no cascade from this node reaches it.
    if (buttonSprite) buttonSprite->setOpacity(value);
}

void ScaleButton::setColor(const Color3& value) {
    Node::setColor(value);
    if (buttonSprite) buttonSprite->setColor(value);
}

void ScaleButton::setCascadeOpacityEnabled(bool value) {
    Node::setCascadeOpacityEnabled(value);
    childrenNode->setCascadeOpacityEnabled(value);
}

void ScaleButton::setCascadeColorEnabled(bool value) {
    Node::setCascadeColorEnabled(value);
    childrenNode->setCascadeColorEnabled(value);
}
