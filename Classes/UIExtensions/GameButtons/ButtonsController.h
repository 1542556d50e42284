#pragma once

#include <vector>

#include "QK/Observer/TouchesHandler.h"
#include "UIExtensions/GameButtons/AButton.h"
#include "UIExtensions/GameButtons/ButtonsProtocol.h"
#include "engine/Event.h"
#include "engine/Node.h"

class ButtonsController;

// Who may switch a controller off. Each has a bit of the disable mask, so that none undoes the other's lock.
enum class ButtonsControllerEnableFlag { ScrollView = 1, Window = 8 };

// Whoever controls a controller's locking: a window, or another controller. It lets the controller go before it dies.
class ButtonsControllerStateManagerProtocol {
public:
    virtual void detouchButtonsController(ButtonsController* controller) = 0;  // it wants to be managed no longer
    virtual ~ButtonsControllerStateManagerProtocol() = default;
};

// The layer whose children are buttons. It hears touches and decides which button is pushed and which is clicked. All
// controllers hear the same touch; flags that they share see to it that it pushes one button and clicks one at most.
//
// A handler may free its button, this controller and the owner: all three are held until the step is over. Children
// that are no buttons are only drawn. Main thread only.
class ButtonsController : public engine::Layer, public TouchesHandler, public ButtonsControllerStateManagerProtocol {
public:
    // What the expected button does to a touch.
    enum class ExpectedButtonType {
        TriedFirst = 0,
        TriedAlone = 1,
        TakesEveryTouch = 2,  // without a hit test, and without being pushed
    };
    static constexpr int defaultPriority = -1;  // before the listeners of the scene

    // The owner must be a counted object that outlives the controller's touches.
    static ButtonsController* create(ButtonsProtocol* owner, bool selfHandleTouches, int priority);
    ~ButtonsController() override;

    virtual ButtonsProtocol* getTarget() const { return owner; }
    virtual engine::RefCounted* getTargetUiObject() const { return ownerObject; }
    virtual bool getSelfHandleTouches() const { return selfHandleTouches; }
    virtual void setSelfHandleTouches(bool value) { selfHandleTouches = value; }
    int getPriority() const { return priority; }
    void setPriority(int value);

    // Buttons.
    AButton* addButton(AButton* button);
    AButton* getButtonByTag(int tag) const;
    AButton* getButtonAtTouch(engine::Touch* touch) const;  // the lowest one, where several overlap
    // On a button of this controller or of its observers, though the window may have locked it. Without checkButtons:
    // whether the controller is enabled.
    bool isTouchAtAnyButton(engine::Touch* touch, bool checkButtons) const;
    void setButtonEnabled(int tag, bool enabled);      // tag 0: all of them; tag 8: in the observers, too
    bool setExpectedBtn(AButton* button);              // until the next click; false when refused
    bool setExpectedBtnType(ExpectedButtonType type);  // whether it changed

    // Locking. Observers follow every change of a bit, and take over the window's bit when they are added.
    void setIsEnabled(bool enabled, ButtonsControllerEnableFlag flag);
    bool getIsEnabled() const { return disableMask == 0; }
    int getDisableMask() const { return disableMask; }
    void addButtonStateObserver(ButtonsController* observer);
    void removeButtonStateObserver(ButtonsController* observer);
    void detouchButtonsController(ButtonsController* controller) override { removeButtonStateObserver(controller); }
    void setManaged(ButtonsControllerStateManagerProtocol* value);  // the first manager stays, until null is set
    void stopManage();
    ButtonsController* getManagingController() const;  // the manager, if it is a controller

    // Touches.
    void beginTouchesHandling() override;
    bool onTouchBegan(engine::Touch* touch, engine::Event* event) override;
    void onTouchEnded(engine::Touch* touch, engine::Event* event) override;
    void onTouchCancelled(engine::Touch* touch, engine::Event* event) override { onTouchEnded(touch, event); }

    static bool getIsAlreadyReactedToTouchBeginInternal() { return isAlreadyReactedToTouchBeginInternal; }
    static void setIsAlreadyReactedToTouchBeginInternal(bool value) { isAlreadyReactedToTouchBeginInternal = value; }
    static void setIsAlreadyReactedToTouchEndInternal(bool value) { isAlreadyReactedToTouchEndInternal = value; }
    // A scroll view that is dragged takes the end of the touch away from all buttons.
    static void setIsAlreadyReactedToTouchEndExternal(bool value) { isAlreadyReactedToTouchEndExternal = value; }
    static bool getIsAlreadyReactedToTouchEnd() {
        return isAlreadyReactedToTouchEndExternal || isAlreadyReactedToTouchEndInternal;
    }
    static bool getIsTouchBegin() { return isTouchBegin; }
    static void setIsTouchBegin(bool value) { isTouchBegin = value; }

private:
    using HeldButton = engine::RefPtr<AButton>;

    ButtonsController();
    void initBc(ButtonsProtocol* newOwner, bool selfHandle, int newPriority);

    std::vector<HeldButton> buttons() const;  // in child order; a copy, as feedback may change the children
    bool canReact(const AButton& button) const;
    void processButtonsTouch(const engine::Vec2& point);
    bool changesState(AButton& button, const engine::Vec2& point);
    HeldButton castTouchedButton(const engine::Vec2& point);  // the top-most one whose pressed state the point changes
    HeldButton castPressedButton(const engine::Vec2& point);  // releases all; the one that a touch ending there clicks
    void click(AButton* button);
    void forget(ButtonsController* observer);

    inline static bool isAlreadyReactedToTouchBeginInternal = false;  // this event has pushed a button
    inline static bool isAlreadyReactedToTouchEndInternal = false;    // this event has clicked one
    inline static bool isAlreadyReactedToTouchEndExternal = false;    // lasts for the whole touch
    inline static bool isTouchBegin = false;                          // the last change of a pressed state was a push
    inline static int curAddinTouchDelegatePriority = 0;              // of the controller made last

    ButtonsProtocol* owner = nullptr;           // not ours; null for a layout that was read without a window
    engine::RefCounted* ownerObject = nullptr;  // the same object
    bool selfHandleTouches = true;
    int disableMask = 0;  // of ButtonsControllerEnableFlag
    engine::RefPtr<engine::TouchListener> touchListener;
    HeldButton expectedBtn;
    ExpectedButtonType expectedBtnType = ExpectedButtonType::TriedFirst;
    int priority = 0;
    ButtonsControllerStateManagerProtocol* manager = nullptr;  // not ours
    std::vector<ButtonsController*> observers;                 // not ours; in the order in which they were added
    std::vector<ButtonsController*> observed;  // all whose observers include us, though only one can be the manager
};
