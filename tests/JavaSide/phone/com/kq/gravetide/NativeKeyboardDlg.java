package com.kq.gravetide;

public class NativeKeyboardDlg {
    public static native void onTextChanged(String text);
    public static native void onEditingFinished(String text);
    public static native void onKeyboardDidShow();
    public static native void onKeyboardDidHide();
    public static native void onKeyboardResized();
    public static native void onKeyboardDialogClosed();
}
