/*
 * Builds a window inside its holder node, hands it to the WindowManager and takes it down again.
 * showInitialised leads through show() to WindowManager::addWindow, which calls open() once the
 * window is in the stack. A close request runs the other way: clcClose calls removeWindow, which
 * sends close() back, and then the window leaves its holder and gives up the reference it was
 * created with. Subclasses and callbacks may close the window at nearly any step, so the methods
 * here hold it or set their flags first. Open callbacks and the back key wait for the next frame.
 */
#include "UIExtensions/Windows/Window/Window.h"

#include <algorithm>

#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/Screen/QKDefine.h"
#include "UIExtensions/InterfaceServer/InterfaceServer.h"
#include "UIExtensions/Windows/WindowManager/WindowManager.h"
#include "engine/Director.h"

using namespace engine;

namespace {

void dropUnusedTextures() { Director::getInstance()->getTextureCache()->removeUnusedTextures(); }

}  // namespace

Window::Window() {
    closeFunctor = QKFuncCreate(this, &Window::clcClose, this);
    setVisible(false);

    buttonsController = ButtonsController::create(this, true, ButtonsController::defaultPriority);
    buttonsController->setManaged(this);
    addChild(buttonsController, 1);
    // This needs buttonsController, so it comes after its creation. The class is named because a
    // virtual call in a constructor would not reach a subclass anyway.
    Window::disableButtons();
    setCascadeOpacityEnabled(true);

    windowNode = Node::create();
    windowNode->addChild(this);
}

Window::~Window() {
    windowNode->removeAllChildren();
    // clcClose empties the holder but leaves it attached to the manager, so this is where it is
    // detached.
    windowNode->removeFromParent();
    windowNode = nullptr;
    dropUnusedTextures();
    // A delegate may have kept close() from running, and controllers can outlive their owner in the autorelease pool.
    if (buttonsController->getIsEnabled()) buttonsController->setIsEnabled(false, ButtonsControllerEnableFlag::Window);
    buttonsController->stopManage();
}

bool Window::init() {
    if (!Widget::init()) return false;
    setKeyboardEnabled(true);
    return true;
}

// The window arrives with an extra reference from construct. If it closed itself during init or
// opening, clcClose has already given up the reference of creation, and the extra one is
// autoreleased so that the caller can still use the result in this frame. Otherwise the extra one
// is dropped at once and the reference of creation stays.
bool Window::showInitialised(Window* window, bool initialised, const char* func, int line) {
    if (!initialised) {
        QKLog::logError(__FILE__, func, line, "Init method returned false, aborting");
        delete window;
        return false;
    }
    window->show();
    if (window->closeAccepted) {
        window->autorelease();
    } else {
        window->release();
    }
    return true;
}

void Window::show() { WindowManager::instance()->addWindow(this); }

// Opening and closing.

void Window::open() {
    if (openSoundFunc) openSoundFunc(this);
    enableButtons();
    setVisible(true);
    InterfaceServer::instance()->sendTopWindowInfo();
    QKSingleton<QKCallManager>::instance()->performInNextFrame(QKFuncCreate(this, &Window::onOpen));
}

void Window::addOpenCallbackOnce(std::function<void()> callback) {
    if (openCallback) qkAssertFailed(__FILE__, __func__, 130, "more than 1 Window::openCallback");
    openCallback = std::move(callback);
}

void Window::onOpen() {
    if (!openCallback) return;
    // The callback may close the window, or replace itself.
    const RefPtr<Window> self(this);
    const std::function<void()> callback = openCallback;
    callback();
    openCallback = nullptr;
}

void Window::close() {
    disableButtons();
    setVisible(false);
    dropUnusedTextures();
}

// Closing for good, while close() only switches off and hides. The local reference keeps the
// members valid until the end, although release() may give up the last other one.
void Window::clcClose(Node*) {
    const RefPtr<Window> self(this);
    if (closeSoundFunc) closeSoundFunc(this);
    if (closeAccepted) {
        QK_LOG("UNKNOWN", "clcClose already accepted");
        return;
    }
    closeAccepted = true;  // first: whoever hears of the removal may ask to close again
    WindowManager::instance()->removeWindow(this);
    removeFromParent();
    // A bare pointer to a child of the holder, so it is cleared before the holder drops its
    // children.
    background = nullptr;
    getWindowNode()->removeAllChildren();
    release();
}

void Window::safeRemove() { clcClose(this); }

// Among other windows.

void Window::fullOverlapedChanged(bool covered) {
    // The manager compares this flag with isCovered and calls only on a difference. It starts as
    // true, so the first check of an uncovered new window makes it visible.
    fullOverlapped = covered;
    setVisible(!covered);
}

void Window::enableButtons() {
    buttonsController->setIsEnabled(true, ButtonsControllerEnableFlag::Window);
    setEnabled(true);
    if (closeButton) closeButton->setVisible(true);
}

void Window::disableButtons() {
    buttonsController->setIsEnabled(false, ButtonsControllerEnableFlag::Window);
    setEnabled(false);
    if (closeButton) closeButton->setVisible(false);
}

void Window::addButtonStateObserver(ButtonsController* controller) {
    buttonsController->addButtonStateObserver(controller);
}

void Window::removeButtonStateObserver(ButtonsController* controller) {
    buttonsController->removeButtonStateObserver(controller);
}

// Only the pointer is kept; makeShade itself has to add the node to the holder.
void Window::setBackgroundWithFunc(const std::function<Node*(Window*)>& makeShade) { background = makeShade(this); }

void Window::showBackground() {
    if (background) background->setVisible(true);
}

void Window::hideBackground() {
    if (background) background->setVisible(false);
}

// Scale.

float Window::calcWindowScale() {
    const Size screen = Director::getInstance()->getWinSize();
    const Size design = QKDefine::forDevice(Size(540, 960), Size(702, 1248), Size(1080, 1920));
    // The smaller ratio lets the whole design fit: with a design of 540 x 960, a screen of 1080 x
    // 2400 gives min(2, 2.5) = 2.
    return std::min(screen.width / design.width, screen.height / design.height);
}

float Window::getWindowScale() {
    if (windowScale == undecidedScale) windowScale = calcWindowScale();
    return windowScale;
}

float Window::getLocalWindowScale() const {
    // Taken over from the shared scale at the first use, unless setLocalWindowScale has come
    // before.
    if (localWindowScale == undecidedScale) localWindowScale = getWindowScale();
    return localWindowScale;
}

void Window::setLocalWindowScale(float scale) {
    localWindowScale = scale;
    // Called for its side effect, which puts the new scale on the holder at once.
    getWindowNode();
}

// At scale 2 a screen of 1080 x 2400 measures 540 x 1200 here.
Size Window::getWindowSize() const { return Director::getInstance()->getWinSize() / getLocalWindowScale(); }

Node* Window::getWindowNode() {
    windowNode->setScale(getLocalWindowScale());
    return windowNode;
}

// The back key.

void Window::SetCloseByBackBtnAllowed(bool allowed) {
    if (allowed == closeByBackBtnAllowed) return;
    closeByBackBtnAllowed = allowed;
    QK_LOG("UNKNOWN", "Window::SetCloseByBackBtnAllowed " << allowed);
}

void Window::setKeyboardEnabled(bool enabled) {
    if (enabled == keyboardEnabled) return;
    keyboardEnabled = enabled;
    if (!enabled) {
        getEventDispatcher()->removeListener(keyboardListener);
        keyboardListener = nullptr;
        return;
    }
    keyboardListener = KeyListener::create();
    keyboardListener->onKeyReleased = [this](int keyCode, Event* event) { onKeyReleased(keyCode, event); };
    getEventDispatcher()->addSceneListener(keyboardListener, this);
}

void Window::onKeyReleased(int keyCode, Event*) {
    if (keyCode != EventDispatcher::keyBack || !closeByBackBtnAllowed) return;
    // A second release before the next frame is dropped, so one queued call answers both.
    if (backClickPending || !buttonsController->getIsEnabled()) return;
    // Not now: the window below would be enabled in time to hear the same key.
    backClickPending = true;
    QKSingleton<QKCallManager>::instance()->performInNextFrame(QKFuncCreate(this, &Window::onBackClickWrap));
}

void Window::onBackClickWrap() {
    // Cleared before acting, so that a window which stays open can hear the key again.
    backClickPending = false;
    if (buttonsController->getIsEnabled()) onBackClick();  // no other window has opened above it meanwhile
}
