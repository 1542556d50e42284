/*
 * Gives native code on any thread the JNI environment, and builds text conversion and the lookup
 * of static methods on it. The virtual machine is one atomic pointer for the whole process, set
 * once before use; an environment belongs to the thread that asked for it and must not be passed
 * to another.
 */
#include "java/JniHelper.h"

#include <pthread.h>

#include <atomic>

#include "java/Utf16.h"
#include "java/android/log.h"

namespace java {
namespace {

std::atomic<JavaVM*> javaVm{nullptr};

// Its value is the virtual machine that the thread has to leave when it ends.
pthread_key_t threadKey() {
    static const pthread_key_t key = [] {
        pthread_key_t made;
        // pthread calls this at the end of a thread, and only where the value is not null.
        pthread_key_create(&made, [](void* vm) { static_cast<JavaVM*>(vm)->DetachCurrentThread(); });
        return made;
    }();
    return key;
}

}  // namespace

void JniHelper::setJavaVM(JavaVM* vm) { javaVm = vm; }

JavaVM* JniHelper::getJavaVM() { return javaVm; }

JNIEnv* JniHelper::getEnv() {
    JavaVM* vm = javaVm;
    if (!vm) return nullptr;
    void* env = nullptr;
    const jint state = vm->GetEnv(&env, JNI_VERSION_1_4);
    if (state == JNI_OK) return static_cast<JNIEnv*>(env);
    if (state != JNI_EDETACHED || vm->AttachCurrentThread(&env, nullptr) != JNI_OK) {
        __android_log_print(ANDROID_LOG_ERROR, "JniHelper", "Failed to get the environment of this thread");
        return nullptr;
    }
    // Reached only when the thread was attached just above. A thread attached by somebody else is
    // left for them to detach.
    pthread_setspecific(threadKey(), vm);
    return static_cast<JNIEnv*>(env);
}

std::string JniHelper::jstring2string(jstring text) {
    JNIEnv* env = text ? getEnv() : nullptr;
    if (!env) return "";
    const jsize length = env->GetStringLength(text);
    const jchar* units = env->GetStringChars(text, nullptr);
    if (!units) return "";
    std::string utf8 = toUtf8(units, static_cast<size_t>(length));
    env->ReleaseStringChars(text, units);
    return utf8;
}

jstring JniHelper::newString(JNIEnv* env, const std::string& utf8) {
    const std::vector<jchar> units = toUtf16(utf8);
    static const jchar none = 0;  // an empty vector's data may be null
    return env->NewString(units.empty() ? &none : units.data(), static_cast<jsize>(units.size()));
}

bool JniHelper::getStaticMethodInfo(JniMethodInfo& info, const char* className, const char* method,
                                    const char* signature) {
    JNIEnv* env = getEnv();
    if (!env) return false;
    jclass classID = env->FindClass(className);
    jmethodID methodID = classID ? env->GetStaticMethodID(classID, method, signature) : nullptr;
    if (!methodID) {
        // A failed lookup leaves an exception pending, and further lookups and calls would be
        // refused until it is cleared.
        env->ExceptionClear();
        if (classID) env->DeleteLocalRef(classID);
        __android_log_print(ANDROID_LOG_ERROR, "JniHelper", "Failed to find static method %s.%s%s", className, method,
                            signature);
        return false;
    }
    // From here on the caller owns the class reference; on failure it was deleted above.
    info = {env, classID, methodID};
    return true;
}

}  // namespace java
