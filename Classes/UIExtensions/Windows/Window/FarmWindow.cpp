/*
 * Runs a popup through opening, being open and closing, with or without animation, and closes it
 * on touches outside when its flags allow that. As a delegate of the window manager it starts its
 * own opening animation when it is added, and cuts its closing short when another window comes.
 * clcClose leads to baseClcClose, directly or after the closing animation, and that tears down the
 * content and hands over to the base class. isClosing covers the time between, in which buttons
 * stay off. Outside touches are judged from where they began and where they ended.
 */
#include "UIExtensions/Windows/Window/FarmWindow.h"

#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/Screen/QKDefine.h"
#include "UIExtensions/GameButtons/InterfaceSprite.h"
#include "UIExtensions/GameButtons/TouchCountManager.h"
#include "UIExtensions/Windows/WindowManager/WindowManager.h"
#include "engine/Actions.h"
#include "engine/Director.h"

using namespace engine;

namespace {

// Seconds.
constexpr float openingDelay = 0.075f;
constexpr float openingTime = 0.25f;
constexpr float closingTime = 0.15f;

constexpr float smallScale = 0.8f;  // where the opening starts and the closing ends
constexpr uint8_t shadeOpacity = 178;
constexpr int shadeTag = 45387;
constexpr int shadeZOrder = -1000;
constexpr int touchPriority = 1;  // after all buttons

IntervalAction* eased(IntervalAction* action) { return EaseIn::create(action, 0.2f); }

// The nodes of a layout keep their opacity from their children, and would stop the popup's fade at the root. So the
// children of such nodes are handed the fade alone, which leaves each as it was made once the popup is opaque.
void passFadeDown(const Node* node, uint8_t fade) {
    for (Node* child : node->getChildren()) {
        // Where opacity cascades, the child has its value already. The same fade goes down to
        // every level, so a half transparent parent that does not cascade does not dim what lies
        // below it.
        if (!node->isCascadeOpacityEnabled()) child->updateDisplayedOpacity(fade);
        passFadeDown(child, fade);
    }
}

}  // namespace

FarmWindow::FarmWindow() {
    WindowManager::instance()->addDelegate(this);

    touchListener = TouchListener::create();
    touchListener->onTouchBegan = [this](Touch* touch, Event* event) { return onTouchBegan(touch, event); };
    touchListener->onTouchMoved = [this](Touch* touch, Event* event) { onTouchMoved(touch, event); };
    touchListener->onTouchEnded = [this](Touch* touch, Event* event) { onTouchEnded(touch, event); };
    getEventDispatcher()->addFixedListener(touchListener, touchPriority, this);
}

// The listener's callbacks hold a bare pointer to this popup, so it must not outlive it.
FarmWindow::~FarmWindow() { getEventDispatcher()->removeListener(touchListener); }

// Opening.

bool FarmWindow::addingNewWindow(Window* window) {
    if (window == this) {
        if (withAnimation) startAddingAnimation();
    } else if (isClosing) {
        // Ends the fade and the shrinking where they are and finishes the closing at once, before
        // the other window is added.
        stopAllActions();
        baseClcClose();
    }
    return true;
}

void FarmWindow::startAddingAnimation() {
    isOpening = true;
    setOpacity(0);
    setScale(0);
    runAction(Sequence::create({Delay::create(openingDelay), eased(FadeIn::create(openingTime))}));
    // Scale 0 hides the popup during the delay. It then jumps to 0.8 in no time, grows to 1, and
    // counts as opened after 0.075 + 0.25 = 0.325 seconds.
    runAction(
        Sequence::create({Delay::create(openingDelay), ScaleTo::create(0, smallScale),
                          eased(ScaleTo::create(openingTime, 1)), CallFunction::create([this] { windowOpened(); })}));
}

void FarmWindow::open() {
    addWindowBackground();
    Window::open();
    // With animation this call is left to the end of the opening sequence.
    if (!withAnimation) windowOpened();
}

void FarmWindow::addWindowBackground() {
    if (withBackground) setBackgroundWithFunc([this](Window*) { return findOrAddShade(); });
}

Node* FarmWindow::findOrAddShade() {
    Node* holder = getWindowNode();
    // The tag marks the shade, so a repeated call returns the one in place instead of stacking a
    // second, darker layer.
    if (Node* earlier = holder->getChildByTag(shadeTag)) return earlier;

    Sprite* shade = interfaceSprite("white_2x2.png");
    // Divided by the holder's scale, which the shade inherits: at 0.8 a screen 1000 wide becomes
    // 1250 here and covers 1000 again.
    const Size screen = Director::getInstance()->getWinSize() * (1 / holder->getScale());
    shade->setColor({0, 0, 0});
    shade->setScale(screen.width, screen.height);
    // Where it takes over from another shade, a fade would let the screen flash up.
    if (withAnimation && !WindowManager::instance()->getIsAnyBgAlreadyShowen()) {
        shade->setOpacity(0);
        shade->runAction(eased(FadeTo::create(openingTime, shadeOpacity)));
    } else {
        shade->setOpacity(shadeOpacity);
    }
    holder->addChild(shade, shadeZOrder, shadeTag);
    return shade;
}

void FarmWindow::windowOpened() {
    isOpening = false;
    isOpened = true;
}

// Closing.

void FarmWindow::clcClose(Node*) {
    // Comes before the animation, so that no further tap is taken while the popup fades out.
    disableButtons();
    if (withAnimation) {
        startRemovingAnimation();
    } else {
        baseClcClose();
    }
}

void FarmWindow::startRemovingAnimation() {
    isClosing = true;
    runAction(eased(FadeOut::create(closingTime)));
    runAction(eased(ScaleTo::create(closingTime, smallScale)));
    QKSingleton<QKCallManager>::instance()->perform(QKFuncCreate(this, &FarmWindow::baseClcClose), closingTime);
}

void FarmWindow::baseClcClose() {
    // The base class may give up the last reference to the popup, while the delegate still has to
    // be removed after it.
    const RefPtr<FarmWindow> self(this);
    // The shade is a child of the window node, so the pointer is cleared before that node is
    // emptied.
    background = nullptr;
    windowNode->removeAllChildren();
    windowNode->removeFromParent();
    isClosing = false;
    isClosed = true;
    Window::clcClose(this);
    WindowManager::instance()->removeDelegate(this);
}

void FarmWindow::safeRemove() {
    if (closeAccepted) return;
    closeAccepted = true;  // first: whoever hears of the removal may ask to close again
    disableButtons();
    hideBackground();
    removeFromParent();
    removeAllChildren();
    WindowManager::instance()->removeWindow(this);
    // Last, as it may destroy the popup. closeAccepted also sees to it that this reference is
    // given up only once.
    release();
}

void FarmWindow::updateDisplayedOpacity(uint8_t parentOpacity) {
    Window::updateDisplayedOpacity(parentOpacity);
    // After the base class, which works out the displayed opacity that is passed on here.
    passFadeDown(this, getDisplayedOpacity());
}

// Among other windows.

void FarmWindow::setVisible(bool value) {
    if (windowNode) windowNode->setVisible(value);
    Window::setVisible(value);
}

void FarmWindow::enableButtons() {
    if (isClosing) return;  // reopened while it fades out: a second tap must not buy again
    Window::enableButtons();
    touchListener->setEnabled(true);
}

void FarmWindow::disableButtons() {
    Window::disableButtons();
    touchListener->setEnabled(false);
}

// Clicks beside the popup.

void FarmWindow::setWindowRect(const Rect& rect) {
    const float scale = getLocalWindowScale();
    // The given rectangle is unscaled and relative to the screen centre. At scale 0.5, -200, -150
    // with 400 by 300 is kept as -100, -75 with 200 by 150; around a centre of 480, 320 it covers
    // 380 to 580 across and 245 to 395 up.
    windowRect = Rect(rect.origin * scale, rect.size * scale);
}

bool FarmWindow::isOutsideWindowRect(Touch* touch) const {
    // An unset rectangle has no outside, and a popup below another window does not react.
    if (windowRect == Rect() || WindowManager::instance()->lastStackWindow() != this) return false;
    return !Rect(windowRect.origin + QKDefine::getScreenCenter(), windowRect.size).containsPoint(touch->getLocation());
}

bool FarmWindow::onTouchBegan(Touch* touch, Event*) {
    // Leaves before the flags are written, so a further finger does not change what was noted for
    // the first.
    if (TouchCountManager::instance()->isNotFirstTouch()) {
        QK_LOG("UNKNOWN", "FarmWindow::onTouchBegan, more than one touch in current frame. IGNORING this event");
        return true;
    }
    if (!buttonsController->getIsEnabled()) return true;
    touchBeganOutsideWindowRect = isOutsideWindowRect(touch) && !isAtButton(touch);
    if (closeByClickOutsideAnyButton) touchBeganOutsideAnyButton = !isAtButton(touch);
    return true;
}

void FarmWindow::onTouchEnded(Touch* touch, Event*) {
    // Both ends of the touch must lie outside, so a drag that starts on the popup and leaves it
    // does not close it.
    if (touchBeganOutsideWindowRect && isOutsideWindowRect(touch)) {
        clickOutsideWindow();
        touchBeganOutsideWindowRect = false;
    }
    if (closeByClickOutsideAnyButton && touchBeganOutsideAnyButton && !isAtButton(touch)) onClickOutsideAnyButton();
}

void FarmWindow::clickOutsideWindow() {
    if (closeByOutsideWindowRectClick) closeInNextFrame();
}

void FarmWindow::onClickOutsideAnyButton() {
    if (closeByClickOutsideAnyButton) closeInNextFrame();
}

void FarmWindow::closeInNextFrame() {
    // Put off by a frame because clcClose without animation tears the popup down at once, which
    // would happen inside its own touch callback.
    QKSingleton<QKCallManager>::instance()->performInNextFrame(QKFuncCreate(this, &FarmWindow::clcClose, nullptr));
}
