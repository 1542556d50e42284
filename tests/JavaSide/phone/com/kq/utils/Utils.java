package com.kq.utils;

public class Utils {
    public static native String getUID();
    public static native String getLog();

    static String getSoundResourceIdByName(String name) { return "raw/" + name; }
}
