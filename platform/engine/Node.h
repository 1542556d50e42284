#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "engine/Base.h"
#include "engine/Geometry.h"
#include "engine/Render.h"

namespace engine {

class Action;
class ActionManager;
class Event;
class EventDispatcher;
class Touch;

// A place in the tree that is drawn, with its transform, colour and children. The parent holds a reference to each
// child; nothing else does: actions, schedules and listeners of a node go with it.
//
// Overridable operations write this node's fields and never call another overridable form, so an override may route one
// form into another. Whoever overrides one form of an overloaded name adds `using Node::setPosition;` and the like.
// Transforms, bounding boxes and hit tests read the fields, never overridable getters.
class alignas(64) Node : public RefCounted {
public:
    static Node* create();
    Node();
    ~Node() override;
    virtual bool init();  // may run twice, and after children exist

    // Where the anchor point lies in the parent; points, y up, from the parent's lower-left corner.
    virtual void setPosition(const Vec2& value);
    virtual void setPosition(float x, float y);
    virtual const Vec2& getPosition() const { return position; }
    void setPositionX(float x);
    float getPositionX() const { return position.x; }
    void setPositionY(float y);
    float getPositionY() const { return position.y; }

    virtual void setContentSize(const Size& value);  // moves the anchor in points along
    virtual const Size& getContentSize() const { return contentSize; }
    virtual void setAnchorPoint(const Vec2& value);  // in parts of the content size
    virtual const Vec2& getAnchorPoint() const { return anchorPoint; }
    virtual void setAnchorPointInPoints(const Vec2& value);  // leaves the anchor in parts alone
    virtual const Vec2& getAnchorPointInPoints() const { return anchorPointInPoints; }

    virtual void setScale(float value);
    virtual void setScale(float x, float y);
    virtual float getScale() const { return scaleX; }
    virtual void setScaleX(float value);
    virtual float getScaleX() const { return scaleX; }
    virtual void setScaleY(float value);
    virtual float getScaleY() const { return scaleY; }

    // Degrees, clockwise. The two skews turn the node's axes apart; equal ones rotate it.
    virtual void setRotation(float value);
    virtual float getRotation() const { return rotationSkewX; }
    virtual void setRotationSkewX(float value);
    virtual float getRotationSkewX() const { return rotationSkewX; }
    virtual void setRotationSkewY(float value);
    virtual float getRotationSkewY() const { return rotationSkewY; }
    virtual void setRotationQuat(const Quaternion& value);  // instead of the skews, until the next setRotation
    virtual const Quaternion& getRotationQuat() const;
    virtual void setAdditionalTransform(const AffineTransform* transform);  // after all others; null: none

    virtual Rect getBoundingBox() const;  // in the parent
    virtual void setVisible(bool value) { visible = value; }
    virtual bool isVisible() const { return visible; }
    bool isVisibleInTree() const;  // with all its ancestors

    // What is displayed is the own value times the parent's displayed one, if the parent cascades.
    virtual void setOpacity(uint8_t value);
    virtual uint8_t getOpacity() const { return opacity; }
    virtual void setColor(const Color3& value);
    virtual const Color3& getColor() const { return color; }
    virtual void setCascadeOpacityEnabled(bool value);
    virtual bool isCascadeOpacityEnabled() const { return cascadeOpacity; }
    virtual void setCascadeColorEnabled(bool value);
    virtual bool isCascadeColorEnabled() const { return cascadeColor; }
    virtual void setOpacityModifyRGB(bool value) { opacityModifyRGB = value; }
    virtual bool isOpacityModifyRGB() const { return opacityModifyRGB; }
    uint8_t getDisplayedOpacity() const { return displayedOpacity; }
    const Color3& getDisplayedColor() const { return displayedColor; }
    virtual void updateDisplayedOpacity(uint8_t parentOpacity);
    virtual void updateDisplayedColor(const Color3& parentColor);

    // Null until one is set.
    virtual void setGLProgram(GLProgram* program);  // with the state shared by all users of the program
    virtual GLProgram* getGLProgram() const;
    virtual void setGLProgramState(GLProgramState* state);
    virtual GLProgramState* getGLProgramState() const { return programState; }

    // Children draw by (z, arrival): below 0 before this node, the others after it. A child with a parent is refused.
    virtual void addChild(Node* child);         // keeps the child's z and tag
    virtual void addChild(Node* child, int z);  // keeps the child's tag
    virtual void addChild(Node* child, int z, int tag);
    virtual Node* getChildByTag(int tag) const;  // the first direct child with it
    virtual Node* getChildByName(const std::string& name) const;
    virtual void removeChild(Node* child, bool cleanup = true);
    virtual void removeChildByTag(int tag, bool cleanup = true);
    virtual void removeAllChildrenWithCleanup(bool cleanup);
    void removeAllChildren() { removeAllChildrenWithCleanup(true); }
    void removeFromParent() { removeFromParentAndCleanup(true); }
    virtual void removeFromParentAndCleanup(bool cleanup);
    virtual void setParent(Node* value) { parent = value; }
    Node* getParent() const { return parent; }
    const RefVector<Node>& getChildren() const { return children; }  // in drawing order after sortAllChildren
    void sortAllChildren();                                          // visit does
    Node* findByName(const std::string& name) const;                 // below this node, depth first
    Node* findByNodeId(int id) const;                                // this node too; it is not changed

    virtual void setLocalZOrder(int value);
    virtual int getLocalZOrder() const { return localZOrder; }
    void setGlobalZOrder(float value) {
        globalZOrder = value;
        dropStamp();
    }
    float getGlobalZOrder() const { return globalZOrder; }
    virtual void setName(const std::string& value) { name = value; }
    virtual const std::string& getName() const { return name; }
    virtual void setTag(int value) { tag = value; }
    virtual int getTag() const { return tag; }
    virtual void setNodeId(int value) { nodeId = value; }
    virtual int getNodeId() const { return nodeId; }

    // Enter and exit run through the subtree, this node first.
    virtual void onEnter();
    virtual void onExit();
    virtual void cleanup();  // stops the actions and schedules of the whole subtree
    virtual void pause();    // of this node alone, like resume
    virtual void resume();
    virtual void update(float dt);  // called only after scheduleUpdate
    bool isRunning() const { return running; }

    // Actions and schedules run while the node is in the running scene and not paused, hidden or not.
    Action* runAction(Action* action);  // starts it at once and returns it
    void stopAction(Action* action);
    void stopAllActions();
    void stopActionByTag(int tag);
    Action* getActionByTag(int tag) const;
    void scheduleUpdate();
    void unscheduleUpdate();
    void schedule(std::function<void(float)> function, const std::string& key, float interval = 0);
    void unschedule(const std::string& key);
    void unscheduleAll();
    EventDispatcher* getEventDispatcher() const;

    // From the fields of the ancestors as they are now. "AR" is relative to this node's anchor point.
    Mat4 getNodeToParentTransform() const;
    Mat4 getNodeToWorldTransform() const;
    Vec2 convertToNodeSpace(const Vec2& world) const;
    Vec2 convertToWorldSpace(const Vec2& point) const;
    Vec2 convertToNodeSpaceAR(const Vec2& world) const;
    Vec2 convertToWorldSpaceAR(const Vec2& point) const;
    Vec2 convertTouchToNodeSpace(Touch* touch) const;

    // Records the drawing commands of the subtree.
    virtual void visit(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags);
    virtual void draw(Renderer* renderer, const Mat4& transform, uint32_t flags);
    static constexpr uint32_t flagTransform = 1;  // moved or resized since this node was last drawn

protected:
    // The steps of visit, for those who visit children in their own way.
    bool isSeenByCamera() const { return true; }                                  // one camera sees everything
    uint32_t updateModelView(const Mat4& parentTransform, uint32_t parentFlags);  // returns the flags for draw
    void finishVisit() {}

    // For a node that draws this quad and nothing else. Until anything but its position changes, its parent draws the
    // stamp and does not visit it. False when it can't be: with children, or turned in space.
    bool makeStamp(Stamp* made, const Quad& quad);
    void dropStamp() { stamp = nullptr; }  // what the node draws changed

    virtual void childAttached(Node*) {}  // for batch nodes
    virtual void childDetached(Node*) {}

private:
    friend class ActionManager;

    // A rotation in space and an additional transform: few nodes have them.
    struct Extra {
        bool hasRotation = false;  // instead of the skews
        Quaternion rotation;
        AffineTransform additional;
    };

    void insertChild(Node* child, int z, int newTag);
    void detachChild(Node* child, bool cleanup);  // it is no longer in the list
    void reshape();                               // scale or skews changed
    void updateAxes() const;
    bool updateSpatialModelView(const Mat4& parentTransform);  // with all its dimensions; whether it changed
    uint32_t updateFlatModelView(const Mat4& parentTransform);
    void visitTree(Renderer* renderer, const Mat4& parentTransform, uint32_t parentFlags);
    bool mayAct() const { return running && !paused; }

    // What every frame needs of every node stands together, within 64 bytes.
    Vec2 position;           // of the anchor point in the parent
    Stamp* stamp = nullptr;  // the subclass's; or null
    bool visible = true;
    bool running = false;
    bool paused = false;
    bool childrenSorted = true;
    bool resized = true;  // since it was last drawn
    mutable bool axesDirty = false;
    RefVector<Node> children;

    struct alignas(16) Axes {
        float xx = 1, xy = 0, yx = 0, yy = 1;
    };
    mutable Axes axes;  // the node's axes in the parent, scaled
    Vec2 anchorPointInPoints;
    mutable std::unique_ptr<Extra> extra;

protected:
    Mat4 modelView;  // of the last visit

private:
    RefPtr<GLProgramState> programState;
    float globalZOrder = 0;
    int localZOrder = 0;
    uint64_t arrival = 0;  // orders children of equal z
    Size contentSize;
    uint8_t displayedOpacity = 255;
    Color3 displayedColor{255, 255, 255};
    uint8_t opacity = 255;
    Color3 color{255, 255, 255};

    float scaleX = 1, scaleY = 1;
    float rotationSkewX = 0, rotationSkewY = 0;
    Vec2 anchorPoint;
    Node* parent = nullptr;         // not retained
    Action* firstAction = nullptr;  // of a list that the action manager keeps
    int tag = -1, nodeId = -1;
    bool opacityModifyRGB = false;
    bool cascadeOpacity = false, cascadeColor = false;
    std::string name;
};

// The root of what is shown.
class Scene : public Node {
public:
    static Scene* create();
    bool init() override;  // as large as the window

    void render(Renderer* renderer);  // visit and draw, also outside the main loop
};

// A node for groups of others. The touch operations are for those who register a listener themselves.
class Layer : public Node {
public:
    static Layer* create();

    virtual bool onTouchBegan(Touch* touch, Event* event);
    virtual void onTouchMoved(Touch* touch, Event* event);
    virtual void onTouchEnded(Touch* touch, Event* event);
    virtual void onTouchCancelled(Touch* touch, Event* event);
};

// A rectangle of one colour, as large as its content size.
class ColorLayer : public Layer {
public:
    static ColorLayer* create(const Color4& color, float width, float height);
    bool initWithColor(const Color4& color, float width, float height);

    void draw(Renderer* renderer, const Mat4& transform, uint32_t flags) override;

private:
    Quad quad;
    TrianglesCommand command;
};

}  // namespace engine
