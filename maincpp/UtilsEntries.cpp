// What Java's utilities class may ask of the game, on any thread.

#include <jni.h>

#include <cstdlib>
#include <memory>
#include <string>

#include "QK/QKBase64.h"
#include "QK/QKSettings.h"
#include "Utils/GameUtils/GameUtils.h"
#include "android/log.h"

extern "C" {

JNIEXPORT jstring JNICALL Java_com_kq_utils_Utils_getUID(JNIEnv* env, jclass) {
    return env->NewStringUTF(std::to_string(QKSettings::instance()->intForKey("lastUID")).c_str());
}

// The log of the run before, in Base64. It stays enciphered.
JNIEXPORT jstring JNICALL Java_com_kq_utils_Utils_getLog(JNIEnv* env, jclass) {
    __android_log_print(ANDROID_LOG_DEBUG, "main", "%s", __func__);
    const std::string log = GameUtils::getEncryptedCuttedPrevSessionLog("prevSessionLogName");
    __android_log_print(ANDROID_LOG_DEBUG, "main", "Log size: %d", static_cast<int>(log.size()));

    unsigned length = 0;
    const std::unique_ptr<char, void (*)(void*)> text(
        QKBase64::encode(reinterpret_cast<const unsigned char*>(log.data()), log.size(), &length), std::free);
    return env->NewStringUTF(text ? std::string(text.get(), length).c_str() : "");
}

}  // extern "C"
