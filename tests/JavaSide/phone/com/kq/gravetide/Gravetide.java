package com.kq.gravetide;

public class Gravetide {
    public native void setUpBreakpad(String folder);
    public native void nativeCheckLibrary();
    public native void nativeSetNotificationID(int id);

    static String getAssetsStorageLocation() { return ""; }
}
