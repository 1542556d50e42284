#pragma once

#include <jni.h>

#include <map>
#include <string>
#include <vector>

namespace korv {

// A notification that the device shows by itself when its time has come.
struct KORVNotification {
    KORVNotification() = default;
    KORVNotification(int id, const std::string& message, long long unixTimeStamp)
        : id(id), message(message), unixTimeStamp(unixTimeStamp) {}

    int id = -1;  // -1: the SDK has no such notification
    std::string message;
    long long unixTimeStamp = -1;
    int groupId = -1;  // -1: in no group
    std::string groupTitle;
    std::string groupMessage;
    std::string largeIcon;
    std::string title;
    std::string sound;  // by its name; "": none of its own

    // Not on this platform:
    std::string category;
    std::string action;
    std::map<std::string, std::string> params;
};

// Reads id, message, time and group; the SDK gives nothing else back.
void fillPush(JNIEnv* env, jobject push, KORVNotification& notification);

// Hears of notifications, the device's own (local) and the server's, on the main thread. By itself it only logs.
class KORVNotificationServiceDelegate {
public:
    virtual ~KORVNotificationServiceDelegate() = default;

    virtual void clickOnNotification(int id, const std::string& message, const std::string& details, bool local,
                                     const std::string& extra);
    virtual void receivedNotification(int id, const std::string& message, const std::string& details, bool local);
};

// Local notifications, kept by the games-service SDK. What is asked for stays as it was when Java lacks the method.
struct KORVNotificationService {
    static void addLocalNotification(const KORVNotification& notification);
    static void removeLocalNotification(int id);
    static void getLocalNotification(int id, KORVNotification& notification);  // not found: only its id changes, to -1
    static void getAllLocalNotifications(std::vector<KORVNotification>& notifications);  // appends

    static KORVNotificationServiceDelegate* delegate;  // not owned
};

}  // namespace korv
