/*
 * Keeps the windows in a stack, bottom first, with the top kind above the normal one, and lets
 * that order decide who gets input, which shade shows and what is hidden. addWindow asks the
 * delegates, attaches the holder, puts the window in the stack and opens it; removeWindow takes it
 * out, sends it close() and reopens the one below if nothing else takes input. Both then recompute
 * shades and overlap and notify the observers. Since each call to a window, delegate or observer
 * may change the stack, the code holds the windows it works on and looks at the stack again
 * afterwards.
 */
#include "UIExtensions/Windows/WindowManager/WindowManager.h"

#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "QK/QKString.h"

using namespace engine;

namespace {

constexpr int topWindowZOffset = 5000;

bool takesInput(const Window* window) { return window->getButtonsController()->getIsEnabled(); }

std::string describe(const Window* window) {
    return classNameOf(window) + "; isEnabled: " + (takesInput(window) ? "1" : "0");
}

}  // namespace

// The manager keeps bare pointers, so a delegate must take itself out when it dies. delegatesAllow
// relies on this to skip one destroyed during a round.
WindowManagerProtocol::~WindowManagerProtocol() { WindowManager::instance()->removeDelegate(this); }

WindowManager* WindowManager::instance() {
    if (!_instance) _instance = new WindowManager();
    return _instance;
}

WindowManager::WindowManager() : overlayNode(Node::create()) { addChild(overlayNode, overlayZOrder); }

// Adding.

void WindowManager::addWindow(Window* window, bool disablePrevious) {
    if (!window) return QKLog::logError(__FILE__, __func__, 54, "Can't add NULL window");
    const HeldWindow held(window);
    // closeAccepted also turns away a window that closed itself in its own init, before it was
    // ever added.
    const auto isNew = [&] { return !containsWindow(window) && !window->closeAccepted; };
    // Asked twice, as a delegate may have added or closed the window itself.
    if (!isNew() || !delegatesAllow(&WindowManagerProtocol::addingNewWindow, window) || !isNew()) return;

    const auto isTop = [](const Window* other) { return other->kind == WindowKind::Top; };
    window->getWindowNode()->removeFromParent();
    ++zOrderCounter;
    logWindowManagerState();
    QK_LOG("WINDOW_MANAGER", "Adding window " << classNameOf(window));
    // If a top window is added first it gets 11 + 5000 = 5011, and a normal one after it gets 12
    // and is drawn below.
    addChild(window->getWindowNode(), zOrderCounter + (isTop(window) ? topWindowZOffset : 0));

    const Window* top = lastStackWindow();  // if there is any window of the top kind, this is one
    if (isTop(window) || !top || !isTop(top)) {
        pushWindow(window, disablePrevious);
    } else if (!insertBelowTopWindows(window)) {
        return QKLog::logError(
            __FILE__, __func__, 121,
            "Window manager error- can't add non TOP window because only TOP windows wass added before");
    }
    checkForTopShadow();
    checkFullOverlap();
    Observer<WindowProtocol>::notify(this, &WindowProtocol::windowOpened, window->windowId);
}

void WindowManager::pushWindow(Window* window, bool disablePrevious) {
    if (const HeldWindow previous = lastStackWindow(); previous && disablePrevious) previous->disableButtons();
    QK_LOG("WINDOW_MANAGER", "addObject");
    stack.addObject(window);
    // The window is in the stack before it opens, so if it closes itself here, removeWindow finds
    // it.
    window->open();
    if (lockAllWindows) {
        // open() has just enabled the buttons, so the lock must be applied again.
        window->disableButtons();
    } else {
        activate(window);
    }
}

// With A normal and T top in the stack, a normal B starts at place 2, steps below T to 1, and the
// order becomes A, B, T. When only top windows are there, place falls to 0 and the window is
// refused.
bool WindowManager::insertBelowTopWindows(Window* window) {
    int place = stack.count();
    while (place > 0 && stack.objectAtIndex(place - 1)->kind == WindowKind::Top) --place;
    if (place == 0) return false;
    QK_LOG("WINDOW_MANAGER", "insertObject\n");
    stack.insertObject(window, static_cast<unsigned>(place));
    window->open();
    if (window != lastStackWindow()) window->disableButtons();  // unless its opening closed all above it
    return true;
}

// Both do nothing for a window that, while it was opened, has closed itself or shown another one.
void WindowManager::activate(Window* window) {
    if (window != lastStackWindow()) return;
    window->enableButtons();
    notifyActivated(window);
}

void WindowManager::notifyActivated(Window* window) {
    // Checked here as well, because removeWindow comes straight from open() without passing
    // through activate.
    if (window != lastStackWindow()) return;
    const HeldWindow held(window);
    Observer<WindowManagerModernProtocol>::notify(this, &WindowManagerModernProtocol::windowActivated, window);
}

// Removing.

void WindowManager::removeWindow(Window* window) {
    logWindowManagerState();
    if (!window) return QKLog::logError(__FILE__, __func__, 183, "window == NULL. Window can't be NULL!");
    const HeldWindow held(window);
    if (stack.getObject(window)) {
        // Out of the stack before close() is sent, so that whoever is called meanwhile sees the
        // stack without it.
        stack.removeObjectAtIntex(stack.indexOfObject(window));
        sendCloseToWindow(window);
        // Nothing is reopened while some window still takes input, as when one below the top is
        // closed, or when the window below was left enabled through disablePrevious.
        if (const HeldWindow top = lastStackWindow(); top && !lastEnabledWindow()) {
            top->open();
            notifyActivated(top);
        }
    } else {
        // Also reached from safeRemoveAllWindowsAfter, which empties the stack itself. The window
        // then gets no second close(), but the checks and windowClosed still follow.
        QK_LOG("UNKNOWN", "Window manager error: window " << window << " (" << classNameOf(window)
                                                          << ") is not found in manager, but you trying to it.");
    }
    checkForTopShadow();
    checkFullOverlap();
    logWindowManagerState();
    Observer<WindowProtocol>::notify(this, &WindowProtocol::windowClosed, window->windowId);
}

void WindowManager::sendCloseToWindow(Window* window) {
    const HeldWindow held(window);
    if (window && delegatesAllow(&WindowManagerProtocol::removingWindow, window)) window->close();
}

void WindowManager::closeWindowById(int id) {
    for (int index = 0; index < stack.count(); ++index) {
        Window* window = stack.objectAtIndex(index);
        // Returns at once, because clcClose may change the stack under this loop; ids are unique,
        // so there is no further match.
        if (window->windowId == id) return window->clcClose(nullptr);
    }
}

void WindowManager::closeAllOnTop(Window* window) {
    // For a window outside the stack the floor is null, and the loop runs until the stack is
    // empty.
    const HeldWindow floor(containsWindow(window) ? window : nullptr);
    while (const HeldWindow top = lastStackWindow()) {
        if (top == floor) return;
        top->clcClose(window);
        // A popup that first plays its closing animation is still on top here; without this check
        // the loop would never end.
        if (lastStackWindow() == top) return;
    }
}

void WindowManager::safeRemoveAllWindowsAfter(Window* after) {
    // A window being removed may ask for the same again; the outer loop is still running and takes
    // the new top at each turn.
    if (isSafeRemoving) {
        QK_LOG("WINDOW_MANAGER", "Already safe removing");
        return;
    }
    QK_LOG("WINDOW_MANAGER", "Safe removing");
    isSafeRemoving = true;
    logWindowManagerState();

    const HeldWindow floor(containsWindow(after) ? after : nullptr);  // any other may be dead
    while (const HeldWindow top = lastStackWindow()) {
        if (top == floor) break;
        // The cast gives null for a window that is no delegate, and erasing null changes nothing.
        // A popup is thus not asked about its own removal.
        removeDelegate(dynamic_cast<WindowManagerProtocol*>(top.get()));
        // Out of the stack first, so that its removal reopens nothing.
        QK_LOG(
            "UNKNOWN",
            "Method safeRemove of each window must provide deleting from WindowManager. Deleting window now manually ("
                << classNameOf(top.get()) << ")");
        stack.takeObject();
        QK_LOG("UNKNOWN", "\t--->>> " << classNameOf(top.get()));
        sendCloseToWindow(top);
        top->safeRemove();
    }
    // The floor never left the stack through this loop, so it only gets its buttons back and is
    // not opened anew.
    if (floor && !lockAllWindows) activate(floor);
    logWindowManagerState();
    isSafeRemoving = false;
}

// The rules of the stack.

void WindowManager::setLockAllWindow(bool lock) {
    lockAllWindows = lock;
    const HeldWindow top = lastStackWindow();
    if (!top) return;
    if (lock) {
        top->disableButtons();
    } else {
        // Unlocking also tells the observers again that the top window is active.
        activate(top);
    }
}

// Walks from the top and shows the first shade it meets. If A and C have shades in the stack A, B,
// C, D, that of C shows and that of A is hidden.
void WindowManager::checkForTopShadow() {
    isAnyBgAlreadyShowen = false;
    for (Window* window : fromTopDown()) {
        if (window->background && !isAnyBgAlreadyShowen) {
            window->showBackground();
            isAnyBgAlreadyShowen = true;
        } else {
            window->hideBackground();
        }
    }
}

void WindowManager::checkFullOverlap() {
    for (Window* window : fromTopDown()) {
        if (!containsWindow(window)) continue;  // a window that was told has changed the stack
        const bool covered = isCovered(window);
        if (window->fullOverlapped == covered) continue;
        window->fullOverlapedChanged(covered);
        QK_LOG("WINDOW_MANAGER", (covered ? "Full overlapped " : "Not full overlapped ") << classNameOf(window));
    }
}

// One covering window hides all below it, not just its neighbour; a window never covers itself.
bool WindowManager::isCovered(const Window* window) const {
    for (int above = stack.indexOfObject(window) + 1; above < stack.count(); ++above) {
        if (stack.objectAtIndex(above)->coversWindowsBelow) return true;
    }
    return false;
}

// A copy with references, so callers can loop while windows close. An entry may have left the
// stack by the time its turn comes.
std::vector<WindowManager::HeldWindow> WindowManager::fromTopDown() const {
    std::vector<HeldWindow> windows;
    for (int index = stack.count() - 1; index >= 0; --index) windows.emplace_back(stack.objectAtIndex(index));
    return windows;
}

// The count is checked first because getObject logs an error on an empty stack, which is a normal
// state here.
Window* WindowManager::lastStackWindow() const { return stack.count() > 0 ? stack.getObject() : nullptr; }

Window* WindowManager::lastEnabledWindow() const {
    for (Window* window : fromTopDown()) {
        if (takesInput(window)) return window;
    }
    return nullptr;
}

// Delegates.

void WindowManager::addDelegate(WindowManagerProtocol* delegate) {
    if (delegate) delegates.insert(delegate);
}

bool WindowManager::delegatesAllow(bool (WindowManagerProtocol::*question)(Window*), Window* window) {
    bool allowed = true;
    // Walks a copy, since an answer may add or remove delegates. One added during the round is not
    // asked, and a refusal does not end it, because popups use the question to hear of new
    // windows.
    const std::set<WindowManagerProtocol*> asked = delegates;
    for (WindowManagerProtocol* delegate : asked) {
        if (!delegates.count(delegate)) continue;  // an earlier answer may have destroyed it
        if (!(delegate->*question)(window)) allowed = false;
    }
    return allowed;
}

// For the log.

void WindowManager::logWindowManagerState() const {
    if (!QKLog::enableLogging) return;
    QK_LOG("WINDOW_MANAGER", "Window manager contain:");
    for (const Window* window : stack.getObjects()) QK_LOG("WINDOW_MANAGER", "\t" << describe(window));
}

std::string WindowManager::getWindowManagerState() const {
    std::string state;
    for (const Window* window : stack.getObjects()) state += describe(window) + "\n";
    return state;
}
