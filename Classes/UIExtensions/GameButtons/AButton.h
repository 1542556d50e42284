#pragma once

#include <functional>

#include "UIExtensions/GameButtons/OverlapRule.h"
#include "engine/Node.h"

// The base of the game's buttons: a touch rectangle, a pressed state and what a click calls. It does not listen itself;
// its parent, a ButtonsController, feeds it touch points and decides about clicks.
class AButton : public engine::Node {
public:
    using Callback = std::function<void(engine::RefCounted* button)>;
    using ClickSound = void (*)(AButton*);
    enum StateChange { Unchanged = 0, Pushed = 2, Released = 4 };

    AButton();

    // A click calls the selector on the target; without both, the callback; without that, the controller's owner.
    virtual engine::RefCounted* getTarget() const { return target; }
    virtual void setTarget(engine::RefCounted* value) { target = value; }
    virtual engine::Selector getSelector() const { return selector; }
    virtual void setSelector(engine::Selector value) { selector = value; }
    virtual engine::Selector getTouchSelector() const { return touchSelector; }
    virtual void setTouchSelector(engine::Selector value) { touchSelector = value; }
    virtual Callback getCallback() const { return callback; }
    virtual void setCallback(Callback value) { callback = std::move(value); }
    virtual void* getSomeDataVoid() const { return someData; }
    virtual void setSomeDataVoid(void* value) { someData = value; }
    virtual bool getIsReactToTouch() const { return isReactToTouch; }
    virtual void setIsReactToTouch(bool value) { isReactToTouch = value; }

    // The feedback of a press; each change of the pressed state calls one of them once.
    virtual void pushButton() {}
    virtual void releaseButton() {}
    void setIsPushed(bool value) { isPushed = value; }  // without feedback

    // The size that is touched, in whole points. Through a Node or a const button, getContentSize is still the node's.
    virtual int getWidth() const { return wholePoints(width); }
    virtual int getHeight() const { return wholePoints(height); }
    using Node::getContentSize;
    virtual const engine::Size& getContentSize();
    virtual void setWidth(float value) { width = value; }
    virtual void setHeight(float value) { height = value; }

    static void setDefaultClickSound(ClickSound sound) { defaultClickSound = sound; }  // for buttons made from now on
    void setClickSound(ClickSound sound) { clickSound = sound; }
    void playClickSound();
    void playDefaultClickSound();

    // The touch rules, for points of the world.
    bool isTouchAtButton(const engine::Vec2& point) const;
    bool isTouchAtParentVisiblePart(const engine::Vec2& point) const;
    StateChange processTouchMove(const engine::Vec2& point);  // pushed under the point, released beside it
    StateChange processRelease(const engine::Vec2& point);    // wherever the point is

protected:
    static int wholePoints(float length);  // toward zero; 0 for what no int holds

    bool isEnabled = true;  // only ButtonsController::setButtonEnabled writes it

private:
    friend class ButtonsController;

    inline static ClickSound defaultClickSound = nullptr;

    engine::RefCounted* target = nullptr;  // not ours: whoever sets it outlives the clicks
    engine::Selector selector = nullptr;
    engine::Selector touchSelector = nullptr;  // called at the beginning of a touch, with isReactToTouch
    Callback callback;
    void* someData = nullptr;  // the creator's
    bool isReactToTouch = false;
    engine::Size wholeSize;  // what getContentSize answered last
    ClickSound clickSound = defaultClickSound;
    OverlapRule rule;
    bool isPushed = false;
    float width = 0, height = 0;
};
