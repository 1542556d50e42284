package org.vexel.lib;

public class VexelRenderer {
    public static native void nativeSurfaceCreated();
    public static native void nativeStartGame();
    public static native void nativeStopGame();
}
