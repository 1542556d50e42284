// The native methods of Phone: they do inside the library what the game would do in its frames, which nobody runs here.

#include <jni.h>

#include <iostream>
#include <thread>

#include "QK/Debug/QKLog.h"
#include "QK/KORV/android/KORVBilling.h"
#include "QK/KORV/android/KORVDeviceInfo.h"
#include "QK/KORV/android/KORVNotificationService.h"
#include "QK/KORV/android/KORVUser.h"
#include "QK/KORV/android/KorvService.h"
#include "QK/QKBase64.h"
#include "QK/ThreadManager/MainThread.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "engine/Files.h"
#include "java/JniHelper.h"

using namespace korv;

extern "C" {

// Without one of its own, Java would find the game's through this library and call it a second time.
JNIEXPORT jint JNICALL JNI_OnLoad(JavaVM*, void*) { return JNI_VERSION_1_4; }

JNIEXPORT void JNICALL Java_Phone_startLog(JNIEnv*, jclass, jstring folder) {
    engine::FileUtils::getInstance()->setWritablePath(java::JniHelper::jstring2string(folder));
    QKLog::initQKLogFileStream("");
    QKLog::allChanelsEnabled = true;
    QKLog::enableLoggingToConsole = true;
    QKLog::setEnableLogging(true);  // also when the game opens its log anew
}

JNIEXPORT void JNICALL Java_Phone_stepMainThread(JNIEnv*, jclass) {
    std::thread([] { handToMainThread([] { std::cout << QKLog::printStacktrace() << std::endl; }); }).join();
    ThreadManager::instance()->mainThreadRunloop(0);
}

JNIEXPORT void JNICALL Java_Phone_callJava(JNIEnv*, jclass) {
    KorvService::flurryEvent("e", {{"a", "1"}});
    KORVBilling::getProductsInfo({{"caps", "x"}});
    KORVBilling::restoreTransaction();  // which this phone lacks

    // More of them than a native method may hold references.
    for (int id = 0; id < 100; ++id) {
        KORVNotification notification(id, "😀", 5000000000);
        notification.groupId = 3;
        notification.sound = "bell";
        KORVNotificationService::addLocalNotification(notification);
    }
    std::vector<KORVNotification> all;
    KORVNotificationService::getAllLocalNotifications(all);
    KORVNotification last;
    KORVNotificationService::getLocalNotification(99, last);
    std::cout << "Probe: " << all.size() << " notifications, the last " << last.id << " " << last.message << " "
              << last.unixTimeStamp << " in group " << last.groupId << std::endl;

    std::thread([] {  // one that Java does not know
        const std::string country = KORVDeviceInfo::getCountry();
        const std::string user = KORVUser::getLastAuthorizedUserId();  // throws
        std::cout << "Probe: country '" << country << "', user '" << user << "'" << std::endl;
    })
        .join();
}

JNIEXPORT void JNICALL Java_Phone_crash(JNIEnv*, jclass) {
    unsigned length = 0;
    QKBase64::encode(reinterpret_cast<const unsigned char*>(0x10), 1, &length);
}

}  // extern "C"
