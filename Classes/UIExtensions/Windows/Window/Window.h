#pragma once

#include <cstring>
#include <functional>
#include <new>
#include <utility>

#include "QK/QKCallManager/QKFunctor.h"
#include "UIExtensions/GameButtons/ButtonsController.h"
#include "UIExtensions/ScreenLock/ScreenLocker.h"
#include "engine/Widget.h"

enum class WindowKind { Normal = 0, Top = 1 };  // top windows stay above all normal ones

// The base of every screen and popup. It lives in a holder node that carries its scale and whose origin is the centre
// of the screen, and it is hidden, with its buttons off, until the WindowManager opens it.
//
// The reference that a window is created with belongs to the window system, and clcClose gives it up: never autorelease
// a window, and touch nothing of it after closing it unless you hold it yourself. Main thread only.
class Window : public engine::Widget,
               public ButtonsProtocol,
               public QKCallableProtocol,
               public ButtonsControllerStateManagerProtocol,
               public virtual ScreenLocker {
public:
    using SoundFunc = void (*)(Window*);
    inline static SoundFunc defaultOpenSoundFunc = nullptr;  // for windows made from now on
    inline static SoundFunc defaultCloseSoundFunc = nullptr;

    // Makes a T, calls its init with the arguments and shows it; null when init fails. The result can be used until the
    // end of the frame even if the window closed itself on the way.
    template <class T, class... Args>
    static T* show(Args&&... args) {
        T* window = construct<T>();
        return showInitialised(window, window->init(std::forward<Args>(args)...), "show", 60) ? window : nullptr;
    }
    template <class T, class Init, class... Args>
    static T* showExt(Init init, Args&&... args) {  // with another member function for init
        T* window = construct<T>();
        return showInitialised(window, (window->*init)(std::forward<Args>(args)...), "showExt", 72) ? window : nullptr;
    }

    Window();
    ~Window() override;
    bool init() override;  // every screen's own init calls it
    void show();

    // The manager calls these. It opens a window again each time the windows above it are gone.
    virtual void open();
    virtual void close();
    virtual void fullOverlapedChanged(bool covered);
    void enableButtons() override;
    void disableButtons() override;
    virtual void showBackground();
    virtual void hideBackground();

    void addOpenCallbackOnce(std::function<void()> callback);  // for the frame after the next opening
    void setBackgroundWithFunc(const std::function<engine::Node*(Window*)>& makeShade);

    static float getWindowScale();  // fits the design size into the screen; decided at the first call
    float getLocalWindowScale() const;
    void setLocalWindowScale(float scale);
    engine::Size getWindowSize() const;     // the screen in the window's own points
    virtual engine::Node* getWindowNode();  // the holder, with the scale applied

    virtual void clcClose(engine::Node* sender);  // the way to close a window; a second request does nothing
    virtual void safeRemove();                    // at once, without animation
    virtual bool isOpen() const { return windowNode->getParent(); }

    ButtonsController* getButtonsController() const { return buttonsController; }
    engine::Node* getCloseButtonNode() const { return closeButton; }
    void addButtonStateObserver(ButtonsController* controller);  // it is locked and unlocked with the window
    void removeButtonStateObserver(ButtonsController* controller);
    void detouchButtonsController(ButtonsController* controller) override { removeButtonStateObserver(controller); }

    // The back key. It acts in the next frame, and only on a window whose buttons are enabled.
    void SetCloseByBackBtnAllowed(bool allowed);
    virtual void setKeyboardEnabled(bool enabled);
    virtual void onBackClickWrap();
    virtual void onBackClick() { clcClose(this); }
    virtual void onKeyReleased(int keyCode, engine::Event* event);

    const int windowId = ++uniqCounter;  // from 1, never used again
    QKFunctorT<void> closeFunctor;       // calls clcClose; for close buttons

protected:
    SoundFunc openSoundFunc = defaultOpenSoundFunc;
    SoundFunc closeSoundFunc = defaultCloseSoundFunc;
    bool closeAccepted = false;  // the reference of creation is given up, or about to be
    engine::RefPtr<engine::Node> windowNode;
    engine::RefPtr<ButtonsController> buttonsController;
    engine::Node* background = nullptr;  // the shade, a child of the holder; or null
    WindowKind kind = WindowKind::Normal;
    bool fullOverlapped = true;           // hidden by a window above; the manager keeps it up to date
    bool coversWindowsBelow = false;      // they are not drawn
    engine::Node* closeButton = nullptr;  // not ours; shown and hidden with the buttons

private:
    friend class WindowManager;

    template <class T>
    static T* construct() {
        void* storage = ::operator new(sizeof(T), std::align_val_t(alignof(T)));
        T* window = new (std::memset(storage, 0, sizeof(T))) T();
        window->retain();  // until showInitialised: its init may close it
        return window;
    }
    static bool showInitialised(Window* window, bool initialised, const char* func, int line);
    static float calcWindowScale();
    void onOpen();

    static constexpr float undecidedScale = -1;
    inline static int uniqCounter = 0;
    inline static float windowScale = undecidedScale;

    mutable float localWindowScale = undecidedScale;
    std::function<void()> openCallback;
    bool closeByBackBtnAllowed = true;
    bool keyboardEnabled = false;
    engine::RefPtr<engine::KeyListener> keyboardListener;
    bool backClickPending = false;  // onBackClickWrap is queued
};
