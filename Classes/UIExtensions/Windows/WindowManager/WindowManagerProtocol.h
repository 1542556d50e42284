#pragma once

#include "QK/Observer/BaseObserverProtocol.h"

class Window;

// A delegate of the WindowManager. All delegates are asked, also after one has said no.
class WindowManagerProtocol {
public:
    virtual bool addingNewWindow(Window*) { return true; }  // false: it stays with its creator
    virtual bool removingWindow(Window*) { return true; }   // false: it goes without its close()
    virtual ~WindowManagerProtocol();                       // leaves the manager
};

// For Observer<WindowProtocol>: told when the stack has changed.
class WindowProtocol : public BaseObserverProtocol {
public:
    virtual void windowOpened(int /*windowId*/) {}
    virtual void windowClosed(int /*windowId*/) {}
};

// For Observer<WindowManagerModernProtocol>.
class WindowManagerModernProtocol : public BaseObserverProtocol {
public:
    virtual void windowActivated(Window*) {}  // it has become the top window that takes the input
};
