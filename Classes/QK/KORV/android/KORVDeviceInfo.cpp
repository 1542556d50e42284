/*
 * Asks the SDK's Java class for facts about the device, anew at each call.
 */
#include "QK/KORV/android/KORVDeviceInfo.h"

#include "QK/Debug/QKLog.h"
#include "QK/KORV/android/ServiceCall.h"
#include "QK/UniqData/JavaCall.h"

namespace korv {

namespace {

// text starts empty, so a call that fills nothing in gives "". This function reports no failure,
// unlike getReachability.
std::string textOf(const char* method) {
    std::string text;
    callJava(serviceClass, method, text);
    return text;
}

}  // namespace

std::string KORVDeviceInfo::getOpenUDID() { return textOf("getOpenUDID"); }
std::string KORVDeviceInfo::getCountry() { return textOf("getCountry"); }
std::string KORVDeviceInfo::getAdvertisingIdentifier() { return textOf("getAdvertisingIdentifier"); }

int KORVDeviceInfo::getReachability() {
    // A failed call that leaves code alone returns this 0, which callers read as no network.
    int code = 0;
    if (!callJava(serviceClass, "getReachability", code)) {
        // The whole bridge to the SDK reports under one name.
        QKLog::logError("Classes/QK/KORV/android/KORV_android.cpp", __func__, 426,
                        "Error during requesting method from java!");
    }
    return code;
}

}  // namespace korv
