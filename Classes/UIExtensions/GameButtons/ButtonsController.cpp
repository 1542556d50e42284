/*
 * Turns the touches that one layer hears into pushes, releases and clicks of its child buttons.
 * The beginning of a touch looks for a button whose pressed state the point changes; the end
 * releases buttons from the top down until one proves to be clicked. Static flags, shared by all
 * controllers, keep several that hear the same event from each acting on it. Locks are bits of a
 * mask that a controller hands on to its observers, and the lists observers and observed mirror
 * each other so that either side can die first.
 */
#include "UIExtensions/GameButtons/ButtonsController.h"

#include <algorithm>

#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "QK/QKString.h"
#include "UIExtensions/GameButtons/TouchCountManager.h"

using namespace engine;

namespace {

constexpr int windowBit = static_cast<int>(ButtonsControllerEnableFlag::Window);

void logStep(const char* step, const Node* node, const char* stage) {
    QK_LOG("BUTTONS_CONTROLLER",
           "ButtonsController " << step << " " << node << ", " << node->getName() << " " << stage);
}

// Does nothing when the controller is not in the list, so forget needs no check.
void erase(std::vector<ButtonsController*>& list, const ButtonsController* controller) {
    list.erase(std::remove(list.begin(), list.end(), controller), list.end());
}

}  // namespace

ButtonsController* ButtonsController::create(ButtonsProtocol* owner, bool selfHandleTouches, int priority) {
    QK_ASSERT(priority != 0, "priority must be not 0!");
    curAddinTouchDelegatePriority = priority;
    auto* controller = new ButtonsController();
    controller->initBc(owner, selfHandleTouches, priority);
    controller->autorelease();
    return controller;
}

ButtonsController::ButtonsController() {
    setCascadeColorEnabled(true);
    setCascadeOpacityEnabled(true);
    Observer<TouchesHandler>::add(this);
    TouchCountManager::instance();  // one that is made during a touch misses that touch
}

void ButtonsController::initBc(ButtonsProtocol* newOwner, bool selfHandle, int newPriority) {
    setSelfHandleTouches(selfHandle);
    owner = newOwner;
    priority = newPriority;

    touchListener = TouchListener::create();
    // The four lambdas hold a bare this, so the listener must not outlive the controller; the
    // destructor removes it.
    touchListener->onTouchBegan = [this](Touch* touch, Event* event) { return onTouchBegan(touch, event); };
    touchListener->onTouchMoved = [this](Touch* touch, Event* event) { onTouchMoved(touch, event); };
    touchListener->onTouchEnded = [this](Touch* touch, Event* event) { onTouchEnded(touch, event); };
    touchListener->onTouchCancelled = [this](Touch* touch, Event* event) { onTouchCancelled(touch, event); };
    getEventDispatcher()->addFixedListener(touchListener, priority, this);

    ownerObject = dynamic_cast<RefCounted*>(owner);
    QK_ASSERT(ownerObject, "target should be UiObject inheritant but target type is (in release)");
}

ButtonsController::~ButtonsController() {
    expectedBtn = nullptr;
    // A managing controller takes us off its list here. The loop after it covers controllers that
    // list us without being our manager.
    stopManage();
    while (!observed.empty()) observed.back()->forget(this);
    while (!observers.empty()) {
        ButtonsController* observer = observers.back();
        // An observer may have another manager, as setManaged keeps the first one; only a link to
        // us is cut. forget then shortens the list, which ends the loop.
        if (observer->manager == this) observer->setManaged(nullptr);
        forget(observer);
    }
    getEventDispatcher()->removeListener(touchListener);
}

void ButtonsController::setPriority(int value) {
    priority = value;
    getEventDispatcher()->setPriority(touchListener, value);
}

// Buttons.

AButton* ButtonsController::addButton(AButton* button) {
    if (!button || button->getParent() != this) addChild(button, 0);
    return button;
}

std::vector<ButtonsController::HeldButton> ButtonsController::buttons() const {
    std::vector<HeldButton> found;
    for (Node* child : getChildren()) {
        if (auto* button = dynamic_cast<AButton*>(child)) found.emplace_back(button);
    }
    return found;
}

bool ButtonsController::canReact(const AButton& button) const {
    // The parent is checked because callers walk a copy of the children: feedback of one button
    // may have removed the next one from this controller.
    return button.getParent() == this && button.isVisible() && button.isEnabled;
}

AButton* ButtonsController::getButtonByTag(int tag) const {
    for (AButton* button : buttons()) {
        if (button->getTag() == tag) return button;
    }
    return nullptr;
}

AButton* ButtonsController::getButtonAtTouch(Touch* touch) const {
    const Vec2 point = touch->getLocation();
    for (AButton* button : buttons()) {
        if (canReact(*button) && button->isTouchAtButton(point) && button->isTouchAtParentVisiblePart(point)) {
            return button;
        }
    }
    return nullptr;
}

bool ButtonsController::isTouchAtAnyButton(Touch* touch, bool checkButtons) const {
    if (!checkButtons) return getIsEnabled();
    // A lock by the window alone does not count here: mask 8 leaves 0 and the buttons are asked,
    // while mask 9 leaves 1 and the answer is false.
    if (disableMask & ~windowBit) return false;
    return getButtonAtTouch(touch) || std::any_of(observers.begin(), observers.end(), [touch](const auto* observer) {
               return observer->isTouchAtAnyButton(touch, true);
           });
}

// Switches the buttons themselves and leaves the controller's disable mask alone. An observer that
// gets tag 8 passes it on to its own observers, while tag 0 stays within this controller.
void ButtonsController::setButtonEnabled(int tag, bool enabled) {
    constexpr int anyTag = 0, tagPassedDown = 8;
    for (AButton* button : buttons()) {
        if (tag == anyTag || button->getTag() == tag) button->isEnabled = enabled;
    }
    if (tag != tagPassedDown) return;
    for (ButtonsController* observer : observers) observer->setButtonEnabled(tag, enabled);
}

bool ButtonsController::setExpectedBtn(AButton* button) {
    QK_ASSERT(button, "ButtonsController::setExpectedBtn error, btn is null");
    if (!button) return false;
    QK_ASSERT(!expectedBtn, "ButtonsController::setExpectedBtn error, btn is set already");
    // The first expected button keeps its place. It is cleared by onTouchEnded when a click comes,
    // or by castTouchedButton when the button has left this controller.
    if (expectedBtn) return false;
    expectedBtn = button;
    return true;
}

bool ButtonsController::setExpectedBtnType(ExpectedButtonType type) {
    return std::exchange(expectedBtnType, type) != type;
}

// Locking.

void ButtonsController::setIsEnabled(bool enabled, ButtonsControllerEnableFlag flag) {
    const int bit = static_cast<int>(flag);
    // Each flag changes its own bit only: with both locks set the mask is 9, and when the window
    // unlocks it becomes 1, so the controller stays disabled until the scroll view unlocks it as
    // well.
    disableMask = enabled ? disableMask & ~bit : disableMask | bit;
    if (!getIsEnabled()) castPressedButton(Vec2());  // the end of the touch will not be heard: let go now
    touchListener->setEnabled(getIsEnabled());

    // Letting go of a button in a follower runs its feedback, which may change the list or free a
    // follower, so the loop runs over a copy that holds them.
    const std::vector<RefPtr<ButtonsController>> followers(observers.begin(), observers.end());
    for (ButtonsController* observer : followers) observer->setIsEnabled(enabled, flag);
}

void ButtonsController::addButtonStateObserver(ButtonsController* observer) {
    if (observer == this || std::count(observers.begin(), observers.end(), observer)) return;
    // This is refused when the observer already has a manager. It is listed all the same, and then
    // follows the locks of both.
    observer->setManaged(this);
    observers.push_back(observer);
    observer->observed.push_back(this);
    // This works both ways: without a window lock here, one that the observer brought along is
    // cleared.
    observer->setIsEnabled(!(disableMask & windowBit), ButtonsControllerEnableFlag::Window);
}

void ButtonsController::removeButtonStateObserver(ButtonsController* observer) {
    observer->setManaged(nullptr);
    forget(observer);
}

// Both lists must change together. The destructor finds through them everyone who still points to
// this controller, so an entry missing on one side would leave a dangling pointer on the other.
void ButtonsController::forget(ButtonsController* observer) {
    erase(observers, observer);
    erase(observer->observed, this);
}

void ButtonsController::setManaged(ButtonsControllerStateManagerProtocol* value) {
    const bool taken = manager && value;
    QK_ASSERT(!taken, "ButtonsController already managed");
    if (!taken) manager = value;
}

void ButtonsController::stopManage() {
    // The manager is cleared before the call, because a managing controller answers with
    // removeButtonStateObserver, which comes back to this object.
    if (auto* former = std::exchange(manager, nullptr)) former->detouchButtonsController(this);
}

ButtonsController* ButtonsController::getManagingController() const {
    return dynamic_cast<ButtonsController*>(manager);
}

// Touches.

void ButtonsController::beginTouchesHandling() {
    // These two flags last for one event. The external one must survive the moves of a drag, so it
    // is reset in onTouchBegan instead.
    isAlreadyReactedToTouchBeginInternal = false;
    isAlreadyReactedToTouchEndInternal = false;
}

bool ButtonsController::onTouchBegan(Touch* touch, Event*) {
    logStep("onTouchBegan", this, "BEGIN");
    if (TouchCountManager::instance()->isNotFirstTouch()) {
        QK_LOG("UNKNOWN", "ButtonsController::onTouchBegan, more than one touch in current frame. IGNORING this event");
        return true;
    }
    if (!getIsEnabled() || !isVisible()) return true;
    QK_ASSERT(manager, "Current buttons controller is unmanaged!\nParent is '"
                           << classNameOf(owner)
                           << "'.\nNobody will control it's locking! This is most possible error.\n"
                              "Use Window::addButtonStateObserver or ButtonsController::setIsManaged(true) for manage "
                              "it by yourself. Happy debugging!");

    const RefPtr<RefCounted> self(this), heldOwner(ownerObject);
    // A new touch begins, so a drag during the last one no longer blocks clicks.
    isAlreadyReactedToTouchEndExternal = false;
    // When another controller has already pushed a button in this event, this one stays out.
    if (owner && !isAlreadyReactedToTouchBeginInternal) processButtonsTouch(touch->getLocation());
    logStep("onTouchBegan", this, "END");
    return true;
}

void ButtonsController::processButtonsTouch(const Vec2& point) {
    const HeldButton button = castTouchedButton(point);
    if (!button) return;
    if (button->getTouchSelector() && button->getTarget() && button->getIsReactToTouch()) {
        (button->getTarget()->*button->getTouchSelector())(button);
    }
    // The beginning of a touch can also release: a button that was still pushed and does not lie
    // under the point is let go, and the owner hears of that instead.
    if (isTouchBegin) {
        owner->ButtonPushed(button);
    } else {
        owner->ButtonReleased(button);
    }
}

bool ButtonsController::changesState(AButton& button, const Vec2& point) {
    if (!canReact(button)) return false;
    const AButton::StateChange change = button.processTouchMove(point);
    if (change == AButton::Unchanged) return false;
    isTouchBegin = change == AButton::Pushed;
    // Only a push uses up the event; after a release another button may still be pushed.
    if (isTouchBegin) isAlreadyReactedToTouchBeginInternal = true;
    return true;
}

// This is more than a search: a button found by its change of state has already changed it and
// given its feedback. One call changes one button at most, so when the point goes from one button
// to another, the release and the push take two calls.
ButtonsController::HeldButton ButtonsController::castTouchedButton(const Vec2& point) {
    logStep("castTouchedButton", this, "BEGIN");
    if (expectedBtn && expectedBtn->getParent() != this) {
        QK_ASSERT(false, "ButtonsController::castTouchedButton expectedBtn error, incorrect parent");
        // An expected button that has moved to another parent is dropped, and the touch goes on as
        // if none were expected.
        expectedBtn = nullptr;
    }
    if (HeldButton expected = expectedBtn) {
        if (expectedBtnType == ExpectedButtonType::TakesEveryTouch) return expected;
        if (changesState(*expected, point)) {
            logStep("castTouchedButton butt expected", expected, "END");
            return expected;
        }
        if (expectedBtnType == ExpectedButtonType::TriedAlone) return nullptr;
    }

    const std::vector<HeldButton> all = buttons();
    // Backwards through the child order, so that the top-most of overlapping buttons gets the
    // point; getButtonAtTouch walks the other way.
    for (auto button = all.rbegin(); button != all.rend(); ++button) {
        if (!changesState(**button, point)) continue;
        logStep("castTouchedButton butt", *button, "END");
        return *button;
    }
    logStep("castTouchedButton", this, "END (nullptr)");
    return nullptr;
}

void ButtonsController::onTouchEnded(Touch* touch, Event*) {
    if (!getIsEnabled() || !isVisible() || !owner) return;
    const RefPtr<RefCounted> self(this), heldOwner(ownerObject);
    const HeldButton button = castPressedButton(touch->getLocation());
    if (!button) return;
    QK_ASSERT(!expectedBtn || expectedBtn == button, "just a warning: why it's possible to tap not expected button? ");
    // Cleared before the click, since setExpectedBtn refuses a second button and the handler may
    // want to set the next one. A touch that clicks nothing leaves the expectation in place.
    expectedBtn = nullptr;
    click(button);
}

// Releases each button in turn and then tries a new touch at the end point. If A was pushed and
// the finger lifts on A, the trial pushes A again and A is clicked. If it lifts beside A, or where
// B covers A, the trial finds nothing or B, and A is only released.
ButtonsController::HeldButton ButtonsController::castPressedButton(const Vec2& point) {
    const std::vector<HeldButton> all = buttons();
    for (auto place = all.rbegin(); place != all.rend(); ++place) {
        AButton* button = *place;
        if (!canReact(*button)) continue;
        // It is clicked if it was pushed, and a touch that began at the end point would push it again.
        const bool wasPushed = button->processRelease(point) == AButton::Released;
        const HeldButton touched = castTouchedButton(point);
        // Takes the trial push back, so that it leaves no button pushed.
        if (touched) touched->processRelease(point);
        // When a flag says that the end of the touch is taken, buttons are still released, but
        // none is clicked.
        if (touched == button && wasPushed && !getIsAlreadyReactedToTouchEnd()) {
            isAlreadyReactedToTouchEndInternal = true;
            button->playClickSound();
            return button;
        }
    }
    return nullptr;
}

// Relies on onTouchEnded, which holds the button, this controller and the owner: ButtonReleased
// may let go of them before ButtonClicked is called.
void ButtonsController::click(AButton* button) {
    if (button->getSelector() && button->getTarget()) {
        (button->getTarget()->*button->getSelector())(button);
    } else if (const AButton::Callback callback = button->getCallback()) {  // a copy: it may set another one
        callback(button);
    } else {
        // At the end of a touch the owner hears of a release only on this path; castPressedButton
        // reports nothing to it.
        owner->ButtonReleased(button);
        owner->ButtonClicked(button);
    }
}
