#pragma once

#include <string>

#include "UIExtensions/Windows/Window/Window.h"
#include "UIExtensions/Windows/WindowManager/WindowManagerProtocol.h"

// The base of popups: a window that grows and fades in over a dark shade, shrinks and fades out before it really
// closes, and can be closed by a click beside it. It is a delegate of the manager so as to hear of new windows: its own
// addition starts the opening, and that of another one cuts its closing short.
class FarmWindow : public Window, public WindowManagerProtocol {
public:
    FarmWindow();
    ~FarmWindow() override;

    // Opening.
    bool addingNewWindow(Window* window) override;
    virtual void startAddingAnimation();
    void open() override;
    virtual void addWindowBackground();
    virtual void windowOpened();  // the animation is over; without one, at every opening

    // Closing.
    void clcClose(engine::Node* sender) override;
    virtual void startRemovingAnimation();
    void baseClcClose();  // the real close, which follows the animation
    void safeRemove() override;
    bool isOpen() const override { return Window::isOpen() && !isClosing; }

    // Names for whoever wants to play them; the popup itself is silent.
    virtual std::string openingWindowSound() const { return "OpeningWindow"; }
    virtual std::string closingWindowSound() const { return "ClosingWindow"; }

    void updateDisplayedOpacity(uint8_t parentOpacity) override;  // reaches all that the popup shows

    void setVisible(bool value) override;  // the shade, too
    void enableButtons() override;
    void disableButtons() override;

    // Clicks beside the popup. Both kinds close it in the next frame, if they are switched on.
    void setWindowRect(const engine::Rect& rect);  // in the window's points, from the centre of the screen
    bool onTouchBegan(engine::Touch* touch, engine::Event* event) override;
    void onTouchEnded(engine::Touch* touch, engine::Event* event) override;
    virtual void clickOutsideWindow();
    virtual void onClickOutsideAnyButton();

    virtual bool getIsOpening() const { return isOpening; }
    virtual void setIsOpening(bool value) { isOpening = value; }
    virtual bool getIsOpened() const { return isOpened; }
    virtual void setIsOpened(bool value) { isOpened = value; }
    virtual bool getIsClosing() const { return isClosing; }
    virtual void setIsClosing(bool value) { isClosing = value; }
    virtual bool getIsClosed() const { return isClosed; }
    virtual void setIsClosed(bool value) { isClosed = value; }
    virtual bool getCloseByOutsideWindowRectClick() const { return closeByOutsideWindowRectClick; }
    virtual void setCloseByOutsideWindowRectClick(bool value) { closeByOutsideWindowRectClick = value; }
    virtual bool getCloseByClickOutsideAnyButton() const { return closeByClickOutsideAnyButton; }
    virtual void setCloseByClickOutsideAnyButton(bool value) { closeByClickOutsideAnyButton = value; }

protected:
    bool isOpening = false;
    bool isOpened = false;  // stays true after closing
    bool isClosing = false;
    bool isClosed = false;
    bool closeByOutsideWindowRectClick = false;
    bool closeByClickOutsideAnyButton = false;
    bool withBackground = true;  // subclasses set both before the popup is shown
    bool withAnimation = true;

private:
    engine::Node* findOrAddShade();
    bool isOutsideWindowRect(engine::Touch* touch) const;
    bool isAtButton(engine::Touch* touch) const { return buttonsController->isTouchAtAnyButton(touch, true); }
    void closeInNextFrame();

    engine::RefPtr<engine::TouchListener> touchListener;
    bool touchBeganOutsideAnyButton = false;   // of the last touch that counted
    bool touchBeganOutsideWindowRect = false;  // and on no button
    engine::Rect windowRect;                   // in points of the screen, from its centre; all zero: none
};
