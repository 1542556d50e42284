package com.kq.gravetide;

public class PopupNotificationActivity {
    public static native void onQuickReply(String first, String second);
}
