/*
 * Drives the static notification calls against a simulated Java side and compares what reaches the
 * SDK, what is logged and what comes back. A test may first replace a Java answer through
 * machine.on, then calls the service, then reads called() or logged(), which give only what came
 * since their last use. The closing test does without the fixture and expects the calls to leave
 * their arguments alone.
 */
#include "KorvTest.h"
#include "QK/KORV/android/KORVNotificationService.h"

using namespace korv;

namespace {

using Service = KORVNotificationService;
using KorvNotifications = KorvTest;

TEST_F(KorvNotifications, JavaIsToldOfSoundAndGroupOnlyWhenThereAreSome) {
    machine.on("com/kq/utils/Utils", "getSoundResourceIdByName", "(Ljava/lang/String;)Ljava/lang/String;",
               [](auto, auto arguments) { return "raw/" + java::text(arguments[0]); });
    KORVNotification notification(7, "😀", 5000000000);
    notification.groupTitle = "gt";
    notification.groupMessage = "gm";
    Service::addLocalNotification(notification);
    EXPECT_EQ(
        called(),
        R"(addLocalPush({GroupId: -1, Id: 7, LargeIcon: "", Message: "😀", Title: "", UnixTimeStamp: 5000000000}))");
    EXPECT_EQ(logged(), "KORV: KORVNotificationService::addLocalNotification(7, '😀', 5000000000)\n");

    // Group 0 is already a group: its title and message are passed on from here, whereas with the
    // -1 above they were left out although both were set.
    notification.groupId = 0;
    notification.largeIcon = "i";
    notification.title = "t";
    notification.sound = "bell";
    Service::addLocalNotification(notification);
    EXPECT_EQ(called(), R"(addLocalPush({GroupId: 0, GroupMessage: "gm", GroupTitle: "gt", Id: 7, LargeIcon: "i", )"
                        R"(Message: "😀", Sound: "raw/bell", Title: "t", UnixTimeStamp: 5000000000}))");
}

TEST_F(KorvNotifications, ComeBackUntilTheyAreRemoved) {
    KORVNotification grouped(1, "one", 5000000000);
    grouped.groupId = 9;
    for (const auto& one : {grouped, {2, "two", 20}, {3, "three", 30}}) Service::addLocalNotification(one);
    Service::removeLocalNotification(2);

    // The title is preset to show that a lookup doesn't touch it.
    KORVNotification found;
    found.title = "mine";
    const auto state = [&] {
        return std::tuple(found.id, found.message, found.unixTimeStamp, found.groupId, found.title);
    };
    Service::getLocalNotification(1, found);
    EXPECT_EQ(state(), std::tuple(1, "one", 5000000000, 9, "mine"));
    // An unknown id only sets id to -1; the other fields still hold what the lookup of 1 left
    // there.
    Service::getLocalNotification(2, found);
    EXPECT_EQ(state(), std::tuple(-1, "one", 5000000000, 9, "mine"));

    // Results are appended, so the old entry must stay in front.
    std::vector<KORVNotification> all{{8, "old", 0}};
    Service::getAllLocalNotifications(all);
    std::string messages;
    for (const auto& one : all) messages += one.message + " ";
    EXPECT_EQ(messages, "old one three ");
}

TEST_F(KorvNotifications, WhatJavaFailsToGiveIsNotUsed) {
    machine.on("xy/lynx/korvservice/KORVPushNotification", "create",
               "(Ljava/lang/String;IJ)Lxy/lynx/korvservice/KORVPushNotification;", {});
    machine.on(service, "getAllLocalPushes", "()Ljava/util/List;",
               [](auto, auto) -> java::Value { throw java::Exception(); });
    // Without a created Java object no addLocalPush may appear, and the exception from
    // getAllLocalPushes must not keep the following removal from Java.
    std::vector<KORVNotification> all;
    Service::addLocalNotification({1, "one", 10});
    Service::getAllLocalNotifications(all);
    Service::removeLocalNotification(1);
    EXPECT_EQ(called(), "getAllLocalPushes()removeLocalPush(1)");
    EXPECT_TRUE(all.empty());
}

TEST(KorvWithoutJava, ANotificationStaysAsItWas) {
    std::vector<KORVNotification> all{{5, "five", 50}};
    Service::addLocalNotification(all[0]);
    Service::getLocalNotification(1, all[0]);
    Service::getAllLocalNotifications(all);
    ASSERT_EQ(all.size(), 1u);
    EXPECT_EQ(all[0].id, 5);
}

}  // namespace
