// The scroll view's life, sizes, items and offset.
#include "UIExtensions/UiScrollView2/UiScrollView2.h"

#include <cmath>
#include <utility>

#include "QK/Screen/QKDefine.h"
#include "UI/CommonWidgets/ScissorBox/ScissorBox.h"

using namespace engine;

namespace {

constexpr int contentZ = 5;
constexpr int buttonsZ = 10;  // among the items

constexpr double marginFactor = 0.05;  // the part of the view that the content may be pulled beyond its ends
constexpr double velocityWindow = 0.1;
constexpr double standardFriction = -1;

}  // namespace

UiScrollView2* UiScrollView2::create(const Size& viewSize, ScrollingDirection direction) {
    return createAutoreleased<UiScrollView2>(
        [&](UiScrollView2* view) { return view->initWithViewSize(viewSize, direction) != nullptr; });
}

UiScrollView2* UiScrollView2::initWithViewSize(const Size& size, ScrollingDirection newDirection) {
    direction = newDirection;
    // The base class's addChild, because our own would put the node among the items.
    Layer::addChild(topLeftNode, contentZ);
    topLeftNode->addChild(container);
    container->addChild(contentNode);

    buttons = ButtonsController::create(this, true, ButtonsController::defaultPriority);
    buttons->setName("UiScrollView2::buttons");
    contentNode->addChild(buttons, buttonsZ);
    enableButtons();

    // Only after the buttons exist: the view's own setCascadeOpacityEnabled passes the setting on
    // to them.
    for (Node* node : std::initializer_list<Node*>{this, topLeftNode, container, contentNode}) {
        node->setCascadeOpacityEnabled(true);
        node->setCascadeColorEnabled(true);
    }
    setViewSize(size);
    updateScrollBounds();  // also of a view without a size
    setContentOffset({});
    listenToTouches();
    scheduleScroll();
    return this;
}

UiScrollView2::~UiScrollView2() {
    // The scheduler's target is a field's address, not the node, so no clean-up of the node drops
    // this callback, which holds a bare pointer to the view.
    unscheduleScroll();
    UiScrollView2::removeAllChildrenWithCleanup(true);
    container->stopAllActions();  // an animated move would call us at its end
}

// Place and size.

void UiScrollView2::setPosition(const Vec2& center) {
    // The centre is kept so that setViewSize can work out the corner anew: centre (100, 50) and a
    // view of 80 x 40 give the corner (60, 30).
    centerPosition = center;
    Layer::setPosition(center - Vec2(viewSize.width, viewSize.height) / 2);
}

void UiScrollView2::setViewSize(const Size& size) {
    if (size == viewSize) return;
    if (debugLayer) {
        debugLayer->setPosition(-100, -100);
        debugLayer->setContentSize(size * 100);
    }
    viewSize = size;
    // The content hangs from the upper edge, so this node has to move with the height of the view.
    topLeftNode->setPosition(0, size.height);
    itemsDirty = true;
    setPosition(centerPosition);
    updateScrollBounds();
}

void UiScrollView2::setContentSize(const Size& size) {
    // moveContainer may reach a delegate that frees the view, and updateShadows still needs it
    // afterwards.
    const RefPtr<Node> self(this);
    container->setContentSize(size);
    // This cancels out with the offset at the start: for a height of 1000 the content node is at
    // 1000 in a container at -1000, so its origin meets the upper edge of the view.
    contentNode->setPosition(0, size.height);
    updateScrollBounds();  // before the delegate hears of it: it may scroll somewhere else
    moveContainer(getBeginingContainerPosition());
    updateShadows();
}

void UiScrollView2::updateScrollBounds() {
    initializeSoftBoundedXY(axisX, axisY, viewSize, getContentSize(), direction, marginFactor, velocityWindow,
                            standardFriction);
    if (scrollsX(direction)) axisX.setValue(0);  // unlike Y, it starts at the upper end of its range
}

// Spans the view and not the content, since getContentSize of this node answers for the container.
Rect UiScrollView2::getBoundingBox() const { return getNodeToParentTransform().apply(Rect(Vec2(), viewSize)); }

Rect UiScrollView2::getViewRect() const { return {getWorldCoord(), viewSize * QKDefine::getWorldScale(this)}; }

Vec2 UiScrollView2::getWorldCoord() const { return ScissorBox::getWorldCoord(this); }

Vec2 UiScrollView2::convertToScrollSpace(const Vec2& world) const { return contentNode->convertToNodeSpace(world); }

// The offset.

void UiScrollView2::setContentOffset(Vec2 offset) {
    const RefPtr<Node> self(this);
    // The axes must learn the offset along with the container. Otherwise the next frame in which
    // they run would pull the content back to their old values.
    setContentOffsetSoftBondedXY(axisX, axisY, direction, offset);
    axisX.stopLinearMode();
    axisY.stopLinearMode();
    moveContainer(offset);
    updateShadows();
}

Vec2 UiScrollView2::minContainerOffset() const {
    return {viewSize.width - getContentSize().width, -getContentSize().height};
}

// The delegate may free the view: a caller that goes on holds it.
void UiScrollView2::moveContainer(const Vec2& offset) {
    container->setPosition(offset);
    itemsDirty = true;
    updateProtocolState();
}

void UiScrollView2::updateProtocolState() {
    const Vec2 offset = getContentOffset();
    // With content 1000 high, the first move from (0, 0) to (0, -1000) is only noted; a later one
    // to (0, -900) is reported.
    if (lastOffset == Vec2()) {
        lastOffset = offset;  // the way to the start of the first content is no scrolling
    } else if (!offset.fuzzyEquals(lastOffset)) {
        // Noted before the delegate is called: if it moves the view from within, the nested call
        // compares with this offset, and updateShadows reads it too.
        lastOffset = offset;
        // Nothing may touch the view after this call, which may have freed it, unless the caller
        // holds a reference.
        scrollViewDidScroll(this, offset);
    }
}

void UiScrollView2::scrollViewDidScroll(UiScrollView2* view, Vec2 offset) {
    // Keeps the view for updateShadows, even if the delegate lets go of it.
    const RefPtr<Node> self(this);
    if (delegate) delegate->scrollViewDidScroll(view, offset);
    updateShadows();
}

void UiScrollView2::scrollViewDidEndDecelerating() {
    if (delegate) delegate->scrollViewDidEndDecelerating();
}

// Items and buttons.

void UiScrollView2::addChild(Node* child) {
    if (child) addChild(child, child->getLocalZOrder());
}

void UiScrollView2::addChild(Node* child, int z) {
    if (child) addChild(child, z, child->getTag());
}

void UiScrollView2::addChild(Node* child, int z, int tag) {
    if (!child) return;
    if (auto* button = dynamic_cast<AButton*>(child)) {
        buttons->addButton(button);
    } else {
        contentNode->addChild(child, z, tag);
    }
    // The new item may lie out of sight, so the culling has to look at it even if nothing moves.
    itemsDirty = true;
    updateShadows();
}

void UiScrollView2::addChildAtPos(Node* child, const Vec2& position) {
    if (!child) return;
    addChild(child);
    // Cuts towards zero: (10.7, -20.7) becomes (10, -20).
    child->setPosition(Vec2(std::trunc(position.x), std::trunc(position.y)));
}

void UiScrollView2::removeChild(Node* child, bool cleanup) {
    Node* parent = child ? child->getParent() : nullptr;
    // The view's direct children are its own parts, such as shadows; items hang under the content
    // node and buttons under their controller. A node with any other parent is left where it is.
    if (parent == this) {
        Layer::removeChild(child, cleanup);
    } else if (parent && (parent == contentNode || parent == buttons)) {
        parent->removeChild(child, cleanup);
    }
    updateShadows();
}

void UiScrollView2::removeChildByTag(int tag, bool cleanup) { removeChild(getChildByTag(tag), cleanup); }

void UiScrollView2::removeAllChildrenWithCleanup(bool cleanup) {
    if (!buttons) return;  // never initialised
    // This takes out the controller as well, since it is a child of the content node. Our
    // reference keeps it alive until it is put back below.
    contentNode->removeAllChildrenWithCleanup(cleanup);
    buttons->removeAllChildrenWithCleanup(cleanup);
    contentNode->addChild(buttons);
}

Node* UiScrollView2::getChildByTag(int tag) const {
    Node* item = contentNode->getChildByTag(tag);
    // An item wins over a button with the same tag.
    return item ? item : buttons->getChildByTag(tag);
}

Node* UiScrollView2::getChildByName(const std::string& name) const {
    Node* item = contentNode->getChildByName(name);
    return item ? item : buttons->getChildByName(name);
}

RefVector<Node> UiScrollView2::getItems() const {
    // Works on a copy, so taking the controller out of the list leaves the node tree as it is.
    RefVector<Node> items = contentNode->getChildren();
    items.eraseObject(buttons);
    return items;
}

AButton* UiScrollView2::getChildButtonByTag(int tag) const { return buttons ? buttons->getButtonByTag(tag) : nullptr; }

void UiScrollView2::setButtonsEnabled(bool enabled) {
    buttons->setIsEnabled(enabled, ButtonsControllerEnableFlag::ScrollView);
    // acceptsTouches and updateShadows read this field, so switching the buttons off also stops
    // the finger and hides the shadows.
    buttonsEnabled = enabled;
    updateShadows();
}
