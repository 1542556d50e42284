#pragma once

#include <set>
#include <string>
#include <vector>

#include "UIExtensions/Windows/WindowManager/WindowManagerProtocol.h"
#include "UIExtensions/Windows/WindowManager/WindowStack.h"

// The one node under which all windows live; the application puts it in the centre of its scene. It gives the input to
// the top window, shows only the top-most shade, hides what a full-screen window covers, and carries the overlays.
//
// Windows, delegates and observers are called synchronously, and each of them may show and close any window.
// Main thread only.
class WindowManager : public engine::Node, public QKCallableProtocol {
public:
    static WindowManager* instance();  // made at the first call, never destroyed

    void addWindow(Window* window, bool disablePrevious = true);
    void removeWindow(Window* window);  // for the window itself; others call its clcClose
    void sendCloseToWindow(Window* window);

    void closeWindowById(int id);
    void closeAllOnTop(Window* window);  // stops at one that does not go at once
    // Without animations and without reopening anything on the way. All of them when `after` is not in the stack.
    void safeRemoveAllWindowsAfter(Window* after);

    void setLockAllWindow(bool lock);  // also keeps new windows disabled
    void checkForTopShadow();
    void checkFullOverlap();
    virtual bool getIsAnyBgAlreadyShowen() const { return isAnyBgAlreadyShowen; }

    Window* lastStackWindow() const;    // the top one, or null
    Window* lastEnabledWindow() const;  // the highest whose buttons are enabled, or null
    bool containsWindow(const Window* window) const { return stack.checkForObject(window); }

    void addDelegate(WindowManagerProtocol* delegate);
    void removeDelegate(WindowManagerProtocol* delegate) { delegates.erase(delegate); }

    // Nodes above all windows. They stay until they are removed.
    void addOverlay(engine::Node* node, int z) { overlayNode->addChild(node, z); }
    void removeOverlays() { overlayNode->removeAllChildren(); }
    const engine::RefVector<engine::Node>& getOverlays() const { return overlayNode->getChildren(); }

    void logWindowManagerState() const;
    std::string getWindowManagerState() const;  // a line for each window, bottom first

    static constexpr int overlayZOrder = (1 << 30) - 1;

    WindowStack stack;  // for others to read

private:
    using HeldWindow = engine::RefPtr<Window>;

    WindowManager();

    bool delegatesAllow(bool (WindowManagerProtocol::*question)(Window*), Window* window);
    void pushWindow(Window* window, bool disablePrevious);
    bool insertBelowTopWindows(Window* window);
    void activate(Window* window);
    void notifyActivated(Window* window);
    bool isCovered(const Window* window) const;
    std::vector<HeldWindow> fromTopDown() const;

    inline static WindowManager* _instance = nullptr;

    bool isAnyBgAlreadyShowen = false;  // as checkForTopShadow left it
    int zOrderCounter = 10;             // of the window added last
    bool isSafeRemoving = false;
    std::set<WindowManagerProtocol*> delegates;  // not ours
    engine::Node* overlayNode;                   // a child
    bool lockAllWindows = false;
};
