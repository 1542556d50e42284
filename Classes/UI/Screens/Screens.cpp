/*
 * Helpers that the screens share for loading layouts, turning the layout's sprites into buttons
 * and timers, and filling labels and pictures. They keep no state of their own: the user's data
 * comes from the UserController singleton, and lengths given for the small device go through
 * deviceScaled.
 */
#include "UI/Screens/Screens.h"

#include <algorithm>
#include <limits>

#include "Common/Numbers.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Debug/QKLog.h"
#include "QK/Screen/QKDefine.h"
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "Utils/Screen/NodeUtils.h"
#include "Utils/TimeUtils.h"
#include "engine/Label.h"

using namespace engine;

namespace Screens {

namespace {

constexpr double plateMargin = 20;  // on the small device

void showByGender(Sprite* sprite, Gender gender, const char* boyFrame, const char* girlFrame) {
    if (gender == Gender::Boy) setFrame(sprite, boyFrame);
    if (gender == Gender::Girl) setFrame(sprite, girlFrame);
}

}  // namespace

// A length of 20 becomes 20, 26 or 40, depending on the kind of device.
float deviceScaled(double length) { return static_cast<float>(length * QKDefine::forDevice(1.0, 1.3, 2.0)); }

Vec2 middleOf(const Node& node) { return {node.getContentSize().width / 2, node.getContentSize().height / 2}; }

UserController& user() { return *UserController::instance(); }

// Neither this nor user() checks its pointer, so the user controller and its battles controller
// must exist before a screen asks for them.
BattlesController& battles() { return *user().battlesController; }

// In double: the server may name any time at all.
int secondsUntil(int serverTime) { return std::max(toInt(double(serverTime) - TimeUtils::serverTime()), 0); }

Layout loadLayout(const std::string& file, Node* parent, Window* window, const Reporter& reporter, int z) {
    Layout layout = NodesFactory::instance()->createNodeFromFile(file.c_str(), parent, window, z, true);
    // Called directly with the reporter's data, so that the report names the screen that wanted
    // the layout and not this helper.
    if (!layout.root) qkAssertFailed(reporter.file, reporter.function, reporter.line, "fail load layout");
    return layout;
}

QKButton* makeButton(const Layout& layout, const std::string& spriteName, const QKFunctorT<void>& click) {
    Sprite* sprite = layout.getNode<Sprite>(spriteName);
    return sprite ? QKButtonFactory::createForExistingSprite(click, sprite) : nullptr;
}

ProgressTimer* makeProgressTimer(Sprite* sprite) {
    if (!sprite) return nullptr;
    ProgressTimer* timer = ProgressTimer::create(sprite);  // first: it holds the sprite
    // The parent must be read before the sprite is removed, for afterwards the sprite has none.
    // The sprite must stand in a tree when it comes here.
    Node* parent = sprite->getParent();
    sprite->removeFromParent();
    parent->addChild(timer);
    // The timer takes over the sprite's position first. Only then is the sprite moved to the
    // origin, since it is now drawn inside the timer; the other way round the timer would land at
    // the origin.
    timer->setPosition(sprite->getPosition());
    sprite->setPosition({0, 0});
    return timer;
}

Sprite* createBackground(const std::string& fileName) {
    Sprite* picture = Sprite::create(fileName, "back/");
    return picture ? picture : Sprite::create();
}

void setVisible(Node* node, bool visible) {
    if (node) node->setVisible(visible);
}

void setText(Node* label, const std::string& text) {
    // A null node and a node that is no label both fail the cast, and nothing happens.
    if (auto* writable = dynamic_cast<LabelProtocol*>(label)) writable->setString(text);
}

bool setFrame(Sprite* sprite, const std::string& frameName) {
    if (!sprite) return false;
    SpriteFrame* frame = SpriteFactory::instance()->getSpriteFrame(atlas, frameName);
    if (frame) sprite->setSpriteFrame(frame);
    return frame != nullptr;
}

void showName(Node* label, const std::string& name) {
    if (!label) return;
    // The text goes in first, because the label's width, which is fitted below, depends on it.
    setText(label, name);

    // A label grows to either side of its anchor.
    const float margin = deviceScaled(plateMargin);
    const float toTheLeft = label->getPositionX() - margin;
    // The label must already have a parent here.
    const float toTheRight = label->getParent()->getContentSize().width - margin - label->getPositionX();
    if (toTheLeft <= 0 || toTheRight <= 0) return;  // it stands on no plate
    const float anchor = label->getAnchorPoint().x;
    float room = std::numeric_limits<float>::max();
    // On a plate 200 wide, with a margin of 20 and the label at 100, there are 80 on either side.
    // Anchor 0.5 puts half the label on each, so the room is 80 / 0.5 = 160. With anchor 0 the
    // label grows to the right only: the left side sets no limit, nothing is divided by zero, and
    // the room is 80.
    if (anchor > 0) room = toTheLeft / anchor;
    if (anchor < 1) room = std::min(room, toTheRight / (1 - anchor));
    GameUtils::shrinkToWidth(label, room);
}

void showAvatar(Sprite* sprite, Gender gender) { showByGender(sprite, gender, "avatar_male.png", "avatar_female.png"); }

void showFigure(Sprite* sprite, Gender gender) { showByGender(sprite, gender, "male.png", "female.png"); }

void centerRow(const AlignNodes::Nodes& nodes, const Vec2& center, float gap) {
    using Mode = AlignNodes::Mode;
    AlignNodes::align(nodes, Mode::Horizontal::CENTER, Mode::Vertical::NONE, center, {gap, 0}, true);
}

}  // namespace Screens
