#include "UI/CommonWidgets/LongTouchButton/LongTouchButton.h"

#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"

using namespace engine;

namespace {

constexpr float firstDelay = 0.5f;  // seconds
constexpr float repeatDelay = 0.1f;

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
    return ready;
}

void LongTouchButton::pushButton() {
    ScaleButton::pushButton();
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

void LongTouchButton::processLongTouch() {
    // The controller tells a disabled or hidden button nothing, not even that the finger has lifted.
    if (repeatFunctor && !(isEnabled && isVisibleInTree())) {
        processRelease({});
        return stopRepeating();
    }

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
}

void LongTouchButton::stopRepeating() {
    if (repeatFunctor) QKSingleton<QKCallManager>::instance()->breakByFunction(repeatFunctor);
    repeatFunctor = {};
}
