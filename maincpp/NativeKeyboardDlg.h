#pragma once

#include <string>

// Hears, on the main thread, what happens in the keyboard dialog while NativeKeyboardDlg::delegate points to it.
class NativeKeyboardDlgDelegate {
public:
    virtual ~NativeKeyboardDlgDelegate();  // closes the dialog if it is this one's

    virtual void onTextChanged(const std::string& /*text*/) {}
    virtual void onEditingFinished(const std::string& /*text*/) {}
    virtual void onKeyboardWillShow() {}  // not on this platform
    virtual void onKeyboardDidShow() {}
    virtual void onKeyboardWillHide() {}  // not on this platform
    virtual void onKeyboardDidHide() {}
    virtual void onKeyboardResized() {}
    virtual void onKeyboardDialogClosed() {}

    virtual void closeKeyboardIfOwner();  // it hears nothing of that closing
};

// Java's dialog for typing a text with the device's soft keyboard. All its state is on that side, and so is the meaning
// of flags and sizes. A question that Java can't answer gives 0 or false.
class NativeKeyboardDlg {
public:
    struct KBSettings {
        bool showFlag2 = false;
        bool showFlag1 = false;
        int maxSymbols = 0;  // 0: Java is told no limit
        int maxLines = 0;    // likewise
        float showValue = 0;
    };

    static void init(const KBSettings& settings);  // opens it
    static void setText(const std::string& text);
    static void setRect(float x, float y, float width, float height);
    static bool setKeyboardVisible(bool visible, bool animated);  // can only hide, and says true
    static void remove();

    static bool isVisible();
    static bool isKeyboardVisible();
    static int getLinesCount();
    static float getKeyboardHeight();
    static int getStatusBarHeight();
    static int getSoftButtonsBarWidth();
    static int getSoftButtonsBarHeight();
    static float getScaleFactor() { return 1; }

    inline static NativeKeyboardDlgDelegate* delegate = nullptr;  // not owned; set by whoever opens the dialog

    NativeKeyboardDlg() = delete;
};
