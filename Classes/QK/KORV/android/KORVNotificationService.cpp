/*
 * Schedules, removes and reads local notifications through the SDK's Java class, and logs those
 * that the callbacks report. A notification goes out as a Java KORVPushNotification, built by
 * create and completed by setters, and comes back through fillPush. No copy is kept here, so what
 * Java holds is the only record.
 */
#include "QK/KORV/android/KORVNotificationService.h"

#include "QK/KORV/android/EasyJNI.h"
#include "QK/KORV/android/JavaObject.h"
#include "QK/KORV/android/KORVLog.h"
#include "QK/KORV/android/ServiceCall.h"

namespace korv {

// Overwrites four fields and leaves the rest as they were, so a notification object used before
// keeps its old title, sound and icon.
void fillPush(JNIEnv* env, jobject push, KORVNotification& notification) {
    const JavaObject source(env, push);
    notification.id = source.getInt("getId");
    notification.message = source.getText("getMessage");
    notification.unixTimeStamp = source.getLong("getUnixTimeStamp");
    notification.groupId = source.getInt("getGroupId");
}

void KORVNotificationServiceDelegate::clickOnNotification(int id, const std::string& message,
                                                          const std::string& details, bool local, const std::string&) {
    KORVLOG("KORVNotificationServiceDelegate::clickOnNotification(%d, '%s', '%s', %s)", id, message.c_str(),
            details.c_str(), local ? "local" : "server");
}

void KORVNotificationServiceDelegate::receivedNotification(int id, const std::string& message,
                                                           const std::string& details, bool local) {
    KORVLOG("KORVNotificationServiceDelegate::receivedNotification(%d, '%s', '%s', %s)", id, message.c_str(),
            details.c_str(), local ? "local" : "server");
}

void KORVNotificationService::addLocalNotification(const KORVNotification& notification) {
    KORVLOG("KORVNotificationService::addLocalNotification(%d, '%s', %lld)", notification.id,
            notification.message.c_str(), notification.unixTimeStamp);
    ServiceCall create("create", "(Ljava/lang/String;IJ)Lxy/lynx/korvservice/KORVPushNotification;",
                       "xy/lynx/korvservice/KORVPushNotification");
    const LocalRef made = create.objectWith(notification.message, notification.id, notification.unixTimeStamp);
    if (!made.get()) return;

    const JavaObject push(create.getEnv(), made.get());
    push.set("setLargeIcon", notification.largeIcon);
    push.set("setTitle", notification.title);
    // The setter gets what Utils returns for the name, not the name itself. Without a name neither
    // is called.
    if (!notification.sound.empty()) {
        push.set("setSound",
                 EasyJNI::callStaticStringMethod("com/kq/utils/Utils", "getSoundResourceIdByName", notification.sound));
    }
    // The three group values go together: with groupId -1, a group title or message is not sent
    // even if it is set, while 0 counts as a group.
    if (notification.groupId != -1) {
        push.set("setGroupId", notification.groupId);
        push.set("setGroupTitle", notification.groupTitle);
        push.set("setGroupMessage", notification.groupMessage);
    }
    ServiceCall("addLocalPush", "(Lxy/lynx/korvservice/KORVPushNotification;)V").with(made);
}

void KORVNotificationService::removeLocalNotification(int id) {
    KORVLOG("KORVNotificationService::removeLocalNotification(%d)", id);
    ServiceCall("removeLocalPush", "(I)V").with(id);
}

void KORVNotificationService::getLocalNotification(int id, KORVNotification& notification) {
    KORVLOG("KORVNotificationService::getLocalNotification(%d)", id);
    ServiceCall call("getLocalPush", "(I)Lxy/lynx/korvservice/KORVPushNotification;");
    // Keeps a missing Java method, which changes nothing, apart from a null answer, which sets the
    // id to -1.
    if (!call.isFound()) return;
    const LocalRef push = call.objectWith(id);
    if (push.get()) {
        fillPush(call.getEnv(), push.get(), notification);
    } else {
        notification.id = -1;
    }
}

void KORVNotificationService::getAllLocalNotifications(std::vector<KORVNotification>& notifications) {
    KORVLOG("KORVNotificationService::getAllLocalNotifications()");
    ServiceCall call("getAllLocalPushes", "()Ljava/util/List;");
    if (!call.isFound()) return;
    const LocalRef list = call.objectWith();
    JavaObject(call.getEnv(), list.get()).forEach([&](jobject push, int) {
        // Adds to what the vector already holds: two calls in a row on the same vector list each
        // notification twice if Java's list has not changed.
        fillPush(call.getEnv(), push, notifications.emplace_back());
    });
}

}  // namespace korv
