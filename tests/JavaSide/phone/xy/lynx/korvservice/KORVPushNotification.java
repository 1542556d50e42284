package xy.lynx.korvservice;

public class KORVPushNotification {
    private String message;
    private int id, groupId = -1;
    private long time;

    static KORVPushNotification create(String message, int id, long time) {
        KORVPushNotification push = new KORVPushNotification();
        push.message = message;
        push.id = id;
        push.time = time;
        return push;
    }

    int getId() { return id; }
    String getMessage() { return message; }
    long getUnixTimeStamp() { return time; }
    int getGroupId() { return groupId; }

    void setGroupId(int value) { groupId = value; }
    void setGroupTitle(String text) {}
    void setGroupMessage(String text) {}
    void setLargeIcon(String name) {}
    void setTitle(String text) {}
    void setSound(String resource) {}
}
