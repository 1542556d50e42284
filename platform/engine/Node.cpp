/*
 * Keeps a tree of nodes and turns it into drawing commands. Setters write plain fields and only
 * mark what depends on them: axesDirty for scale and skews, childrenSorted for the order, resized
 * and the stamp for what is drawn. Scene::render starts a visit at the root; going down, it brings
 * marked values up to date, multiplies each matrix with the parent's and lets draw record
 * commands, which the renderer then executes. Adding, entering, exiting and removing call
 * overridable code that may change the tree, so those steps hold references, walk over copies and
 * check again before they go on.
 */
#include "engine/Node.h"

#include "engine/Action.h"
#include "engine/Director.h"
#include "engine/Event.h"
#include "engine/Quads.h"
#include "engine/Scheduler.h"

namespace engine {

namespace {

constexpr float radiansPerDegree = 0.017453292f;

// A comparison of two Four values gives one of these lanes per float: -1 where it holds, 0 where
// it doesn't.
typedef int32_t FourBits __attribute__((vector_size(16)));
typedef int64_t TwoBits __attribute__((vector_size(16)));

// Stores the new column in any case, so a caller must run it even if it already knows that
// something changed. The comparison is by value: 0 and -0 count as equal, NaN as different.
FourBits replace(float* old, const Four& four) {  // gives the differences
    const FourBits changes = four != load(old);
    store(four, old);
    return changes;
}

// Thousands of nodes lie anywhere in memory, and visiting them would mostly be waiting for it.
inline void prefetch(const Node* node) {
    // The first address past the Node part, a multiple of 64 because Node is aligned to 64. A
    // prefetch doesn't fault, so it may also be named for a plain Node that has nothing behind it.
    const char* subclass = reinterpret_cast<const char*>(node + 1);  // a sprite begins with its stamp
    __builtin_prefetch(node);
    __builtin_prefetch(subclass);
    __builtin_prefetch(subclass + 64);
}

// The product is an int, so it can't overflow, and the division rounds down. 255 leaves the other
// value as it is; 128 under 128 gives 16384 / 255 = 64.
uint8_t scaled(uint8_t own, uint8_t parent) { return static_cast<uint8_t>(own * parent / 255); }

const Color3 white(255, 255, 255);

}  // namespace

Node* Node::create() {
    return createAutoreleased<Node>([](Node* node) { return node->init(); });
}

Node::Node() = default;

Node::~Node() {
    while (firstAction) stopAllActions();  // their end may start others
    // Scheduled calls hold a bare pointer to this node, so they have to be gone before its memory
    // is.
    unscheduleAll();
    getEventDispatcher()->removeListenersOf(this);
    // Children that somebody else holds live on without a parent and, as there is no cleanup, with
    // their actions. The subclass is already destroyed here, so detachChild reaches Node's own
    // empty childDetached and not an override.
    const RefVector<Node> orphans = std::move(children);
    for (Node* child : orphans) detachChild(child, false);
}

bool Node::init() { return true; }

// Place and size.

void Node::setPosition(const Vec2& value) { position = value; }
// Moving leaves the stamp and the axes alone: the parent adds the current position whenever it
// draws the stamp.
void Node::setPosition(float x, float y) { position = {x, y}; }
void Node::setPositionX(float x) { position.x = x; }
void Node::setPositionY(float y) { position.y = y; }

void Node::setContentSize(const Size& value) {
    // Collected with |= so that a change stays noted until the next updateModelView, even if the
    // old size is set again before it.
    resized |= contentSize != value;
    contentSize = value;
    // Derived anew from the anchor in parts: 100 x 50 with (0.5, 0.5) gives (50, 25). This
    // replaces a value given to setAnchorPointInPoints.
    anchorPointInPoints = {value.width * anchorPoint.x, value.height * anchorPoint.y};
    dropStamp();
}

void Node::setAnchorPoint(const Vec2& value) {
    anchorPoint = value;
    anchorPointInPoints = {contentSize.width * value.x, contentSize.height * value.y};
    dropStamp();
}

void Node::setAnchorPointInPoints(const Vec2& value) {
    anchorPointInPoints = value;
    dropStamp();
}

void Node::setScale(float value) {
    scaleX = scaleY = value;
    reshape();
}

void Node::setScale(float x, float y) {
    scaleX = x;
    scaleY = y;
    reshape();
}

void Node::setScaleX(float value) {
    scaleX = value;
    reshape();
}

void Node::setScaleY(float value) {
    scaleY = value;
    reshape();
}

void Node::setRotation(float value) {
    rotationSkewX = rotationSkewY = value;
    reshape();
    // Ends a rotation set by setRotationQuat. The setters of a single skew don't, so their values
    // stay without effect while such a rotation is in force.
    if (extra) extra->hasRotation = false;
}

void Node::setRotationSkewX(float value) {
    rotationSkewX = value;
    reshape();
}

void Node::setRotationSkewY(float value) {
    rotationSkewY = value;
    reshape();
}

void Node::setRotationQuat(const Quaternion& value) {
    // Made on first need and kept for the node's life. A node that has it takes the general path
    // through Mat4 and can't be stamped any more.
    if (!extra) extra = std::make_unique<Extra>();
    extra->rotation = value;
    extra->hasRotation = true;
    // The axes needn't be marked, since the transform with a quaternion reads scaleX and scaleY
    // directly.
    dropStamp();
}

const Quaternion& Node::getRotationQuat() const {
    if (!extra) extra = std::make_unique<Extra>();
    // Computed at each call while the skews are in force, and kept in extra because a reference is
    // returned. The sign turns clockwise degrees into the counterclockwise angle about z: 90
    // becomes about -1.57.
    if (!extra->hasRotation) extra->rotation = Quaternion({0, 0, 1}, -rotationSkewX * radiansPerDegree);
    return extra->rotation;
}

void Node::setAdditionalTransform(const AffineTransform* transform) {
    if (!extra) extra = std::make_unique<Extra>();
    extra->additional = transform ? *transform : AffineTransform();
    dropStamp();
}

void Node::reshape() {
    // Only marked here, so several setters in a row cost one computation of sines and cosines at
    // the next use.
    axesDirty = true;
    dropStamp();
}

void Node::updateAxes() const {
    axesDirty = false;
    // In the order xx, xy, yx, yy. The Y skew turns the x axis and the X skew the y axis; with a
    // skew of 0 the values here stand and no sine is needed. Scale 1 with both skews at 90 gives
    // (0, -1, 1, 0): the x axis points down, which is clockwise.
    Four now = {scaleX, 0, 0, scaleY};
    if (rotationSkewY != 0) {
        now[0] = scaleX * hooks().math.cosf(rotationSkewY * radiansPerDegree);
        now[1] = -scaleX * hooks().math.sinf(rotationSkewY * radiansPerDegree);
    }
    if (rotationSkewX != 0) {
        now[2] = scaleY * hooks().math.sinf(rotationSkewX * radiansPerDegree);
        now[3] = scaleY * hooks().math.cosf(rotationSkewX * radiansPerDegree);
    }
    store(now, &axes);  // at once, as it is read next
}

Mat4 Node::getNodeToParentTransform() const {
    if (axesDirty) updateAxes();
    const Vec2& anchor = anchorPointInPoints;
    if (!extra || !extra->hasRotation) {
        // The offset is chosen so that the anchor lands on position. With scale 2, anchor (50, 25)
        // and position (200, 100) it is (100, 50), and the anchor goes to 100 + 2 * 50 = 200 and
        // 50 + 2 * 25 = 100.
        const Mat4 own(AffineTransform{axes.xx, axes.xy, axes.yx, axes.yy,
                                       position.x - axes.xx * anchor.x - axes.yx * anchor.y,
                                       position.y - axes.xy * anchor.x - axes.yy * anchor.y});
        return extra ? Mat4(extra->additional) * own : own;
    }
    // The steps apply to a point in reverse order: the anchor moves to the origin, then come
    // scale, rotation, position and last the additional transform. The scale is taken from the
    // fields because the axes have the skews in them.
    Mat4 own(extra->additional);
    own.translate({position.x, position.y, 0});
    own.rotate(extra->rotation);
    own.scale({scaleX, scaleY, 1});
    own.translate({-anchor.x, -anchor.y, 0});
    return own;
}

Mat4 Node::getNodeToWorldTransform() const {
    Mat4 transform = getNodeToParentTransform();
    // Each ancestor multiplies from the left, the root last. The matrices are built anew and not
    // taken from modelView, which is only as recent as the last visit.
    for (const Node* node = parent; node; node = node->parent) transform = node->getNodeToParentTransform() * transform;
    return transform;
}

Vec2 Node::convertToNodeSpace(const Vec2& world) const {
    Mat4 inverse;
    getNodeToWorldTransform().inverse(&inverse);  // flat: NaN, which hits nothing
    return inverse.apply(world);
}

Vec2 Node::convertToWorldSpace(const Vec2& point) const { return getNodeToWorldTransform().apply(point); }
Vec2 Node::convertToNodeSpaceAR(const Vec2& world) const { return convertToNodeSpace(world) - anchorPointInPoints; }
Vec2 Node::convertToWorldSpaceAR(const Vec2& point) const { return convertToWorldSpace(point + anchorPointInPoints); }
Vec2 Node::convertTouchToNodeSpace(Touch* touch) const { return convertToNodeSpace(touch->getLocation()); }

// Covers the node's own content size; children that reach beyond it don't count.
Rect Node::getBoundingBox() const { return getNodeToParentTransform().apply(Rect(Vec2(), contentSize)); }

bool Node::isVisibleInTree() const {
    for (const Node* node = this; node; node = node->parent) {
        if (!node->visible) return false;
    }
    return true;
}

// Colour.

void Node::setOpacity(uint8_t value) {
    opacity = value;
    // The own value stays as set and the displayed one is derived from it, so nothing is lost when
    // a parent fades out and in again.
    updateDisplayedOpacity(parent && parent->cascadeOpacity ? parent->displayedOpacity : 255);
}

void Node::setColor(const Color3& value) {
    color = value;
    updateDisplayedColor(parent && parent->cascadeColor ? parent->displayedColor : white);
}

void Node::setCascadeOpacityEnabled(bool value) {
    if (cascadeOpacity == value) return;
    cascadeOpacity = value;
    // Children get 255 when cascading ends, which gives them back their own value. The index and
    // the size are read anew in each round, as the update is overridable and might change the
    // list.
    for (size_t i = 0; i < children.size(); ++i) {
        children.at(i)->updateDisplayedOpacity(value ? displayedOpacity : 255);
    }
}

void Node::setCascadeColorEnabled(bool value) {
    if (cascadeColor == value) return;
    cascadeColor = value;
    for (size_t i = 0; i < children.size(); ++i) {
        children.at(i)->updateDisplayedColor(value ? displayedColor : white);
    }
}

void Node::updateDisplayedOpacity(uint8_t parentOpacity) {
    displayedOpacity = scaled(opacity, parentOpacity);
    // A node that doesn't cascade stops the descent, and its subtree keeps what it displays.
    if (!cascadeOpacity) return;
    for (size_t i = 0; i < children.size(); ++i) children.at(i)->updateDisplayedOpacity(displayedOpacity);
}

void Node::updateDisplayedColor(const Color3& parentColor) {
    displayedColor = {scaled(color.r, parentColor.r), scaled(color.g, parentColor.g), scaled(color.b, parentColor.b)};
    if (!cascadeColor) return;
    for (size_t i = 0; i < children.size(); ++i) children.at(i)->updateDisplayedColor(displayedColor);
}

void Node::setGLProgram(GLProgram* program) {
    programState = program ? GLProgramState::forProgram(program) : nullptr;
    // The stamp's command holds a copy of the state pointer and would go on drawing with the old
    // one.
    dropStamp();
}
GLProgram* Node::getGLProgram() const { return programState ? programState->getGLProgram() : nullptr; }
void Node::setGLProgramState(GLProgramState* state) {
    programState = state;
    dropStamp();
}

// Children.

void Node::addChild(Node* child) { insertChild(child, child ? child->localZOrder : 0, child ? child->tag : -1); }
// A null child is passed on with a substitute tag, so that insertChild is the one place that
// refuses it.
void Node::addChild(Node* child, int z) { insertChild(child, z, child ? child->tag : -1); }
void Node::addChild(Node* child, int z, int newTag) { insertChild(child, z, newTag); }

void Node::insertChild(Node* child, int z, int newTag) {
    ENGINE_ASSERT(child, "can't add a child that is null");
    if (!child) return;
    bool legal = !child->parent;
    ENGINE_ASSERT(legal, "can't add a child that has a parent");
    // A child without a parent may still be the root above this node. Adding it would close a ring
    // that the walks up the parents never leave.
    for (const Node* node = this; legal && node; node = node->parent) {
        legal = node != child;
        ENGINE_ASSERT(legal, "can't add a node below itself");
    }
    if (!legal) return;

    // One counter for all nodes. A child that is removed and added again gets a higher number and
    // so goes behind its siblings of equal z.
    static uint64_t arrivals = 0;
    const RefPtr<Node> kept(child);  // what is called here may remove it again
    child->localZOrder = z;
    child->tag = newTag;
    child->arrival = ++arrivals;
    // A stamped node isn't visited by its parent's second loop, so the new child would not be
    // drawn.
    dropStamp();
    // Appending keeps the order if z is not below that of the last child, as the newest arrival
    // comes last among equals. After 0, 0, 5 another 5 keeps the flag, while a 3 clears it. A flag
    // already false stays so.
    childrenSorted &= children.empty() || children.at(children.size() - 1)->localZOrder <= z;
    children.pushBack(child);
    child->setParent(this);
    childAttached(child);
    // The second condition is for a child that still shows the tint of a former parent: own 255
    // but displayed 128 goes back to 255 under a parent that doesn't cascade.
    if (cascadeOpacity || child->displayedOpacity != child->opacity) {
        child->updateDisplayedOpacity(cascadeOpacity ? displayedOpacity : 255);
    }
    if (cascadeColor || child->displayedColor != child->color) {
        child->updateDisplayedColor(cascadeColor ? displayedColor : white);
    }
    // Asked again because the overridable calls above may have removed the child or let it enter
    // already.
    if (running && child->parent == this && !child->running) child->onEnter();
}

void Node::detachChild(Node* child, bool cleanup) {
    // Exit and cleanup run while the child still knows its parent. The caller has to hold a
    // reference, since the list no longer does.
    if (child->running) child->onExit();
    if (cleanup) child->cleanup();
    child->setParent(nullptr);
    childDetached(child);
}

void Node::removeChild(Node* child, bool cleanup) {
    const int index = child && child->parent == this ? children.getIndex(child) : -1;
    if (index < 0) return;
    // The list may own the last reference to the child, and the calls in detachChild may drop the
    // last one to this node. Both have to outlast them.
    const RefPtr<Node> kept(child), self(this);
    children.erase(static_cast<size_t>(index));
    detachChild(child, cleanup);
}

void Node::removeChildByTag(int wanted, bool cleanup) {
    for (size_t i = 0; i < children.size(); ++i) {
        if (children.at(i)->tag != wanted) continue;
        const RefPtr<Node> child(children.at(i)), self(this);
        children.erase(i);
        detachChild(child, cleanup);
        return;
    }
}

void Node::removeAllChildrenWithCleanup(bool cleanup) {
    const RefPtr<Node> self(this);
    // Moving the list out leaves this node empty before any child is told. Children that are added
    // meanwhile go into the new list and stay.
    const RefVector<Node> removed = std::move(children);
    childrenSorted = true;
    for (Node* child : removed) detachChild(child, cleanup);
}

void Node::removeFromParentAndCleanup(bool cleanup) {
    // Afterwards this node may be destroyed, if the parent held the only reference.
    if (parent) parent->removeChild(this, cleanup);
}

Node* Node::getChildByTag(int wanted) const {
    for (Node* child : children) {
        if (child->tag == wanted) return child;
    }
    return nullptr;
}

Node* Node::getChildByName(const std::string& wanted) const {
    for (Node* child : children) {
        if (child->name == wanted) return child;
    }
    return nullptr;
}

Node* Node::findByName(const std::string& wanted) const {
    for (Node* child : children) {
        if (child->name == wanted) return child;
        if (Node* found = child->findByName(wanted)) return found;
    }
    return nullptr;
}

Node* Node::findByNodeId(int id) const {
    if (nodeId == id) return const_cast<Node*>(this);
    for (Node* child : children) {
        if (Node* found = child->findByNodeId(id)) return found;
    }
    return nullptr;
}

void Node::setLocalZOrder(int value) {
    if (localZOrder == value) return;
    localZOrder = value;
    // The list is put in order at the next visit, so many changes of z cost one sort.
    if (parent) parent->childrenSorted = false;
}

void Node::sortAllChildren() {
    if (childrenSorted) return;
    childrenSorted = true;
    children.sort([](const Node* a, const Node* b) {
        // Arrival numbers differ, so the order doesn't depend on whether the sort is stable. (z 1,
        // arrival 7), (0, 9), (1, 3) come out as arrivals 9, 3, 7.
        return a->localZOrder != b->localZOrder ? a->localZOrder < b->localZOrder : a->arrival < b->arrival;
    });
}

// Life.

void Node::onEnter() {
    running = true;
    if (!paused) Director::getInstance()->getScheduler()->resumeTarget(this);
    // The copy holds references and stays as it is while onEnter changes the real list. Each child
    // is checked first, and none enters any more once this node has exited.
    const RefVector<Node> entering = children;
    for (Node* child : entering) {
        if (running && child->parent == this && !child->running) child->onEnter();
    }
}

void Node::onExit() {
    running = false;
    // The paused field isn't touched, so a node paused by hand stays paused when it enters again.
    Director::getInstance()->getScheduler()->pauseTarget(this);
    const RefVector<Node> leaving = children;
    for (Node* child : leaving) {
        if (!running && child->parent == this && child->running) child->onExit();
    }
}

void Node::cleanup() {
    stopAllActions();
    unscheduleAll();
    const RefVector<Node> cleaned = children;
    for (Node* child : cleaned) {
        if (child->parent == this) child->cleanup();
    }
}

void Node::pause() {
    paused = true;
    Director::getInstance()->getScheduler()->pauseTarget(this);
}

void Node::resume() {
    paused = false;
    // Outside the running scene only the field is cleared, and onEnter wakes the schedules later.
    if (running) Director::getInstance()->getScheduler()->resumeTarget(this);
}

void Node::update(float) {}

Action* Node::runAction(Action* action) {
    Director::getInstance()->getActionManager()->addAction(action, this);
    return action;
}

void Node::stopAction(Action* action) {
    ActionManager* manager = Director::getInstance()->getActionManager();
    // Null and actions that run on another node are ignored.
    if (action && manager->getNode(action) == this) manager->removeAction(action);
}

void Node::stopAllActions() {
    if (firstAction) Director::getInstance()->getActionManager()->removeAllActionsFromTarget(this);
}

void Node::stopActionByTag(int wanted) { stopAction(getActionByTag(wanted)); }

Action* Node::getActionByTag(int wanted) const {
    return Director::getInstance()->getActionManager()->getActionByTag(wanted, this);
}

void Node::scheduleUpdate() {
    const auto call = [this](float dt) {
        // The update may remove the node from its parent; the reference keeps it alive until the
        // call returns. The schedule itself holds a bare pointer and so doesn't prolong the node's
        // life.
        const RefPtr<Node> kept(this);
        update(dt);
    };
    Director::getInstance()->getScheduler()->scheduleUpdate(call, this, 0, !mayAct());
}

void Node::unscheduleUpdate() { Director::getInstance()->getScheduler()->unscheduleUpdate(this); }

void Node::schedule(std::function<void(float)> function, const std::string& key, float interval) {
    auto call = [this, function = std::move(function)](float dt) {
        const RefPtr<Node> kept(this);
        function(dt);
    };
    Director::getInstance()->getScheduler()->schedule(std::move(call), this, key, interval, Scheduler::forever, 0,
                                                      !mayAct());
}

void Node::unschedule(const std::string& key) { Director::getInstance()->getScheduler()->unschedule(key, this); }
void Node::unscheduleAll() { Director::getInstance()->getScheduler()->unscheduleAllForTarget(this); }
EventDispatcher* Node::getEventDispatcher() const { return Director::getInstance()->getEventDispatcher(); }

// Drawing.

bool Node::updateSpatialModelView(const Mat4& parentTransform) {
    const Mat4 now = parentTransform * getNodeToParentTransform();
    const bool changed = now != modelView;
    modelView = now;
    return changed;
}

// The same without the products that are 0 in a plane.
inline uint32_t Node::updateFlatModelView(const Mat4& parentTransform) {
    const Four own = load(&axes);
    // Holds (xx * ax, xy * ax, yx * ay, yy * ay) for an anchor (ax, ay). The shuffle below brings
    // the last two lanes to the front, so corner gets position minus both products in lanes 0 and
    // 1; its other lanes aren't used.
    const Four toAnchor =
        own * Four{anchorPointInPoints.x, anchorPointInPoints.x, anchorPointInPoints.y, anchorPointInPoints.y};
    const Four corner =
        Four{position.x, position.y} - toAnchor - __builtin_shufflevector(toAnchor, toAnchor, 2, 3, 2, 3);
    const float* in = parentTransform.m;
    float* out = modelView.m;
    const Four right = load(in), up = load(in + 4), origin = load(in + 12);
    // The matrix is stored by columns, so each new column is a sum of the parent's columns
    // weighted by the own axes or the corner. All three calls have to run, because replace also
    // stores.
    const FourBits changes = replace(out, right * own[0] + up * own[1]) |
                             replace(out + 4, right * own[2] + up * own[3]) |
                             replace(out + 12, right * corner[0] + up * corner[1] + origin);
    store(load(in + 8), out + 8);  // never changes alone
    // Twelve results have been merged into four lanes; seen as two 64-bit halves they need a
    // single test against 0.
    const auto halves = reinterpret_cast<TwoBits>(changes);
    const bool changed = resized | ((halves[0] | halves[1]) != 0);
    resized = false;
    return changed ? flagTransform : 0;
}

uint32_t Node::updateModelView(const Mat4& parentTransform, uint32_t) {
    // Has to come first, as the flat path reads the axes without checking them. The parent's flags
    // aren't needed: a parent that moved shows in the product.
    if (axesDirty) updateAxes();
    if (!extra) return updateFlatModelView(parentTransform);
    const bool changed = updateSpatialModelView(parentTransform) | resized;
    resized = false;
    return changed ? flagTransform : 0;
}

void Node::visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) {
    if (!visible) return;
    if (axesDirty || extra || !children.empty()) return visitTree(renderer, parentTransform, parentFlags);
    // Most nodes are leaves that lie flat: the same with less to do.
    const Mat4* outer = Director::exchangeMatrix(&modelView);
    // The matrix is passed by reference, so draw sees the values that the third argument has just
    // written, in whatever order the arguments are evaluated.
    draw(renderer, modelView, updateFlatModelView(parentTransform));
    Director::exchangeMatrix(outer);
}

void Node::visitTree(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags) {
    const uint32_t flags = isSeenByCamera() ? updateModelView(parentTransform, parentFlags) : 0;
    const Mat4* outer = Director::exchangeMatrix(&modelView);
    // The loops below split the list at z 0, which works only on a sorted list.
    sortAllChildren();
    size_t i = 0;  // drawing may change the list
    for (; i < children.size() && children.at(i)->localZOrder < 0; ++i) {
        children.at(i)->visit(renderer, modelView, flags);
    }
    if (isSeenByCamera()) draw(renderer, modelView, flags);
    QuadWriter writer(renderer, modelView);
    for (; i < children.size(); ++i) {
        // Fetches 12 children ahead, so that the memory can arrive before its turn: child 3 asks
        // for child 15.
        if (i + 12 < children.size()) prefetch(children.at(i + 12));
        Node* child = children.at(i);
        // A stamped child costs no overridable call, just its finished quad shifted by its
        // position. Since its visit is left out, visibility is tested here. With trace set, every
        // child is visited.
        if (!child->stamp || renderer->trace) {
            child->visit(renderer, modelView, flags);
        } else if (child->visible) {
            writer.add(&child->stamp->command, child->stamp->quad, child->position);
        }
    }
    Director::exchangeMatrix(outer);
    finishVisit();
}

void Node::draw(Renderer*, const Mat4&, uint32_t) {}

bool Node::makeStamp(Stamp* made, const Quad& quad) {
    // Whatever the stamp contains drops it when it changes, so one that is still there is current.
    if (stamp) return true;
    if (!children.empty() || extra) return false;
    if (axesDirty) updateAxes();
    const Four both = load(&axes);
    const QuadMover mover(both, __builtin_shufflevector(both, both, 2, 3, 2, 3), Four());
    // The corners become relative to position: with scale 2 and anchor (50, 25), the corner (0, 0)
    // becomes (-100, -50), and at position (200, 100) it is drawn at (100, 50). Only the pointer
    // to made is kept, so it has to stay in place while the stamp is in use.
    mover.move(quad, -anchorPointInPoints, &made->quad.tl);
    made->command.globalZ = globalZOrder;
    made->command.state = programState;
    stamp = made;
    // The next visit then reports flagTransform even if the new matrix equals the old modelView.
    resized = true;  // modelView stays behind from now on
    return true;
}

// Scene and layers.

Scene* Scene::create() {
    return createAutoreleased<Scene>([](Scene* scene) { return scene->init(); });
}

bool Scene::init() {
    // Read once; a later change of the window size doesn't reach the scene from here.
    setContentSize(Director::getInstance()->getWinSize());
    return true;
}

void Scene::render(Renderer* renderer) {
    visit(renderer, Mat4(), 0);
    renderer->render();
}

Layer* Layer::create() {
    return createAutoreleased<Layer>([](Layer* layer) { return layer->init(); });
}

bool Layer::onTouchBegan(Touch*, Event*) { return false; }
void Layer::onTouchMoved(Touch*, Event*) {}
void Layer::onTouchEnded(Touch*, Event*) {}
void Layer::onTouchCancelled(Touch*, Event*) {}

ColorLayer* ColorLayer::create(const Color4& color, float width, float height) {
    return createAutoreleased<ColorLayer>(
        [&](ColorLayer* layer) { return layer->initWithColor(color, width, height); });
}

bool ColorLayer::initWithColor(const Color4& value, float width, float height) {
    if (!init()) return false;
    setColor({value.r, value.g, value.b});
    // Alpha becomes the node's opacity, so cascading and later calls of setOpacity apply to the
    // layer as to other nodes.
    setOpacity(value.a);
    setContentSize({width, height});
    return true;
}

void ColorLayer::draw(Renderer* renderer, const Mat4& transform, uint32_t flags) {
    const Size& size = Node::getContentSize();
    const Color3& color = getDisplayedColor();
    // Walks through the four corners, which lie one after another in the quad: top left, bottom
    // left, top right, bottom right. They are rebuilt at each draw, so size and colour are current
    // without a flag, and the colour isn't multiplied by the opacity.
    Vertex* corner = &quad.tl;
    for (const Vec2& place : {Vec2(0, size.height), Vec2(), Vec2(size.width, size.height), Vec2(size.width, 0)}) {
        *corner++ = {place.x, place.y, 0, color.r, color.g, color.b, getDisplayedOpacity(), 0, 0};
    }
    command.init(getGlobalZOrder(), 0, getGLProgramState(), BlendFunc::plain(), {&quad.tl, Quad::indices, 4, 6},
                 transform, flags);
    // The renderer gets a pointer and draws after the visit, so command and quad are members and
    // the layer has to live until then.
    renderer->addCommand(&command);
}

}  // namespace engine
