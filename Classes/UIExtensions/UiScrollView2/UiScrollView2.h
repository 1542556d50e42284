#pragma once

#include <string>

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "UI/CommonWidgets/ScissorBox/ScissorCommands.h"
#include "UIExtensions/GameButtons/ButtonsController.h"
#include "UIExtensions/GameButtons/ButtonsProtocol.h"
#include "UIExtensions/UiScrollView2/SoftBoundedXY.h"
#include "engine/Node.h"

class UiScrollView2;

// Hears where a scroll view is. It may change the view, or free it.
class UiScrollView2Protocol {
public:
    virtual ~UiScrollView2Protocol() = default;
    virtual void scrollViewDidScroll(UiScrollView2*, engine::Vec2 /*offset*/) {}
    virtual void scrollViewDidEndDecelerating() {}  // the view sends neither of these by itself
    virtual void scrollViewDidFinished() {}
};

// A rectangle through which a larger content shows, and follows the finger. Main thread only.
//
//     the view        clips; its origin is its lower-left corner
//       topLeftNode   at its upper-left corner
//         container   as large as the content; its position is the "offset"
//           contentNode   at the content's upper-left corner, so the items lie at negative y
//             buttons, items
//
// In a vertical view the offset's y runs from -content height (the start) to -view height (the end). The view owns the
// visibility of its items: it hides those that are far out of sight, and shows all others.
class UiScrollView2 : public engine::Layer, public ButtonsProtocol, public QKCallableProtocol {
public:
    enum ShadowType { NONE, FLAT, ROUND };

    static UiScrollView2* create(const engine::Size& viewSize, ScrollingDirection direction);
    ~UiScrollView2() override;
    UiScrollView2* initWithViewSize(const engine::Size& viewSize, ScrollingDirection direction);

    // Place and size. These two forms speak of the view's centre; all that the engine has besides, the const getter
    // among them, speak of its corner.
    using Node::getPosition;
    using Node::setPosition;
    void setPosition(const engine::Vec2& center) override;
    virtual const engine::Vec2& getPosition() { return centerPosition; }
    void setViewSize(const engine::Size& size);
    virtual engine::Size getViewSize() const { return viewSize; }
    void setContentSize(const engine::Size& size) override;  // scrolls to the start
    const engine::Size& getContentSize() const override { return container->getContentSize(); }
    void updateScrollBounds();  // the axes go to the start; the content follows with the next frame
    engine::Rect getBoundingBox() const override;
    engine::Rect getViewRect() const;    // in the world
    engine::Vec2 getWorldCoord() const;  // of the lower-left corner; (-1, -1) without a parent
    virtual engine::Vec2 convertToWorldSpaceAR(const engine::Vec2&) const { return getWorldCoord(); }
    engine::Vec2 convertToScrollSpace(const engine::Vec2& world) const;  // to where the items are

    // The offset.
    virtual void setContentOffset(engine::Vec2 offset);  // ends every movement
    virtual void scrollToRaw(engine::Vec2 offset) { setContentOffset(offset); }
    engine::Vec2 getContentOffset() const { return container->getPosition(); }
    engine::Vec2 minContainerOffset() const;
    engine::Vec2 maxContainerOffset() const { return {0, -viewSize.height}; }
    engine::Vec2 getBeginingContainerPosition() const { return {0, -getContentSize().height}; }
    engine::Vec2 minInset() const;
    engine::Vec2 maxInset() const;
    float getContentOffsetRelative(bool vertical) const;  // from 1 at the top to 0; from 0 at the left to 1
    engine::Vec2 getChildPositionRelativeToScroll(const Node* child) const;
    bool isPointVisible(const engine::Vec2& point) const;            // of the container
    void setPointVisible(const engine::Vec2& point, bool animated);  // moves only sideways, and always at once

    // Bringing a point of the content as near to the centre of the view as it can get.
    engine::Vec2 getContentOffsetForNodePosition(const engine::Vec2& point) const;
    void focusToPoint(const engine::Vec2& point);
    void focusToNodeByTag(int tag);
    void focusToNodeByName(const std::string& name);

    // Moves to an offset. Times are seconds.
    void niceMoveTo(const engine::Vec2& offset, float duration);
    void niceMoveTo(const Node* item, float duration, float extraY);
    void stopNiceMove();
    void scrollToWithFixSpeed(const engine::Vec2& offset, float speed);  // waits for the first touch or eased move
    void scrollTo(const engine::Vec2& offset, float duration);           // holds only before the first of those

    // Items. A button goes to the view's controller, which takes neither z nor tag; null is ignored.
    void addChild(Node* child) override;
    void addChild(Node* child, int z) override;
    void addChild(Node* child, int z, int tag) override;
    void addChildAtPos(Node* child, const engine::Vec2& position);  // on whole points
    void removeChild(Node* child, bool cleanup = true) override;
    void removeChildByTag(int tag, bool cleanup = true) override;
    void removeAllChildrenWithCleanup(bool cleanup) override;
    Node* getChildByTag(int tag) const override;
    Node* getChildByName(const std::string& name) const override;
    engine::RefVector<Node> getItems() const;  // without the buttons

    // Buttons.
    virtual AButton* getChildButtonByTag(int tag) const;
    virtual Node* getButtonByWorldPos(const engine::Vec2& world) const;  // the nearest one
    bool isTouchAtRegion(const engine::Vec2& world) override { return getViewRect().containsPoint(world); }
    void disableButtons() override { setButtonsEnabled(false); }  // scrolling, too
    void enableButtons() override { setButtonsEnabled(true); }

    // For subclasses to fill; here they say nothing about the view, whose switches are the fields below.
    virtual ButtonsController* getButtons() const { return nullptr; }
    virtual void setButtons(ButtonsController*) {}
    virtual bool getIsEnabled() const { return false; }
    virtual void setIsEnabled(bool) {}
    virtual bool getIsScrollEnabled() const { return false; }
    virtual void setIsScrollEnabled(bool) {}

    // Touches, and the frames between them.
    bool onTouchBegan(engine::Touch* touch, engine::Event* event) override;
    void onTouchMoved(engine::Touch* touch, engine::Event* event) override;
    void onTouchEnded(engine::Touch* touch, engine::Event* event) override;
    void onTouchCancelled(engine::Touch* touch, engine::Event* event) override { onTouchEnded(touch, event); }
    void scheduleScroll();  // it is from the start, also outside the scene and after a clean-up
    void unscheduleScroll();

    // Telling the delegate.
    void updateProtocolState();  // of the offset, if that has changed
    void scrollViewDidScroll(UiScrollView2* view, engine::Vec2 offset);
    void scrollViewDidEndDecelerating();

    // Looks.
    void setShadowType(ShadowType type);  // at each edge behind which there is more
    void updateShadows();
    void enableDebugLayer(bool enable);
    bool isDebugLayerEnabled() const { return debugLayer != nullptr; }
    void setCascadeOpacityEnabled(bool enabled) override;
    void updateDisplayedOpacity(uint8_t parentOpacity) override;
    void visit(engine::Renderer* renderer, const engine::Mat4& parentTransform, uint32_t parentFlags) override;

    UiScrollView2Protocol* delegate = nullptr;  // not ours
    engine::RefPtr<ButtonsController> buttons;  // from initWithViewSize on; somebody must manage it
    bool buttonsEnabled = true;                 // the finger scrolls only while both are set
    bool scrollEnabled = true;

protected:
    ScrollingDirection direction = ScrollingDirection::VERTICAL;

private:
    static constexpr int noTouch = -1;
    static constexpr int neverTouched = -2;  // the axes don't run yet

    void listenToTouches();
    bool acceptsTouches() const;
    void setButtonsEnabled(bool enabled);
    void deaccelerateScrolling(float dt);
    engine::Vec2 offsetOfAxes() const;
    void moveContainer(const engine::Vec2& offset);
    void performedAnimatedScroll();
    void stoppedAnimatedScroll();
    void cullItems();

    engine::Size viewSize;
    engine::Vec2 centerPosition;  // in the parent
    const engine::RefPtr<Node> topLeftNode = Node::create();
    const engine::RefPtr<Layer> container = Layer::create();
    const engine::RefPtr<Node> contentNode = Node::create();
    bool itemsDirty = false;  // they are culled after the next visit

    InertialSoftBoundedValue axisX, axisY;  // they lead, the container follows
    int touchId = neverTouched;             // of the finger that drags
    bool isScrolling = false;               // it has come far enough to be no tap
    bool scrollScheduled = false;           // its address is the scheduler's target
    engine::Vec2 lastOffset;                // that the delegate knows of

    ShadowType shadowType = NONE;
    engine::RefPtr<Node> topShadow, bottomShadow;
    engine::RefPtr<engine::ColorLayer> debugLayer;
    ScissorCommands scissor;
};
