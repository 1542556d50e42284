#include "UI/CommonWidgets/LongTouchButton/LongTouchButton.h"

#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "UIExtensions/GameButtons/ButtonsController.h"

using namespace engine;

namespace {

constexpr float firstDelay = 0.5f;  // seconds
constexpr float repeatDelay = 0.1f;
const char* const watchKey = "held";

}  // namespace

LongTouchButton* LongTouchButton::create(Node* sprite, RefCounted* target, Selector selector) {
    return createAutoreleased<LongTouchButton>([&](LongTouchButton* button) {
        button->setTarget(target);
        button->setSelector(selector);
        return button->init(sprite);
    });
}

bool LongTouchButton::init(Node* sprite) {
    const bool ready = initWithSprite(sprite);
    QK_ASSERT(ready, "LongTouchButton::init() failed!");
    listenToMoves();
    return ready;
}

// The controller tells its buttons of no moves. We hear each touch before it does, so pushButton knows the finger.
void LongTouchButton::listenToMoves() {
    TouchListener* listener = TouchListener::create();
    listener->onTouchBegan = [this](Touch* touch, Event*) {
        lastFinger = touch->getID();
        return true;
    };
    listener->onTouchMoved = [this](Touch* touch, Event*) {
        if (repeatFunctor && touch->getID() == holdingFinger && !isTouchAtButton(touch->getLocation())) releaseButton();
    };
    getEventDispatcher()->addFixedListener(listener, ButtonsController::defaultPriority - 1, this);
}

void LongTouchButton::pushButton() {
    ScaleButton::pushButton();
    holdingFinger = lastFinger;
    repeatAfter(firstDelay);
}

void LongTouchButton::releaseButton() {
    stopRepeating();
    ScaleButton::releaseButton();
}

void LongTouchButton::setVisible(bool value) {
    ScaleButton::setVisible(value);
    if (!value) releaseButton();
}

// Nobody tells a button that is disabled, hidden or behind a screen lock that the finger has lifted.
bool LongTouchButton::releaseIfDeaf() {
    if (!repeatFunctor || (isEnabled && isVisibleInTree() && getEventDispatcher()->isEnabled())) return false;
    processRelease({});
    stopRepeating();
    return true;
}

void LongTouchButton::processLongTouch() {
    if (releaseIfDeaf()) return;

    // The action may close the window, and with it free both.
    const RefPtr<LongTouchButton> alive = this;
    const RefPtr<RefCounted> receiver = getTarget();
    if (const Selector action = getSelector(); receiver && action) (receiver.get()->*action)(this);
    if (repeatFunctor) repeatAfter(repeatDelay);
}

void LongTouchButton::repeatAfter(float seconds) {
    stopRepeating();
    repeatFunctor = QKFuncCreate(this, &LongTouchButton::processLongTouch);
    QKSingleton<QKCallManager>::instance()->perform(repeatFunctor, seconds);
    schedule([this](float) { releaseIfDeaf(); }, watchKey);  // a lock may be over before the next repeat
}

void LongTouchButton::stopRepeating() {
    if (repeatFunctor) QKSingleton<QKCallManager>::instance()->breakByFunction(repeatFunctor);
    repeatFunctor = {};
    unschedule(watchKey);
}
