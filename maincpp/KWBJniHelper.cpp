/*
 * Wraps the JNI calls that native code needs to reach Java: the environment of the current thread,
 * classes, method ids and strings. Everything starts with getEnv, which attaches a thread on first
 * use and arranges for its detachment when it ends. Failures are reported by the return value, and
 * the Java exception of a failed lookup is cleared, so that it doesn't disturb later JNI calls.
 */
#include "KWBJniHelper.h"

#include <pthread.h>

#include "android/log.h"

#define LOG_FAILURE(...) __android_log_print(ANDROID_LOG_DEBUG, "KWBJniHelper", __VA_ARGS__)

namespace kinweb {

namespace {

using MethodLookup = jmethodID (JNIEnv::*)(jclass, const char*, const char*);

// Serves both kinds of method: lookUp is the JNIEnv member that finds the id, and kind only words
// the log. On failure info stays untouched.
bool findMethod(KWBJniMethodInfo_& info, const char* className, const char* method, const char* signature,
                MethodLookup lookUp, const char* kind) {
    JNIEnv* env = nullptr;
    if (!KWBJniHelper::getEnv(&env)) return false;
    const jclass owner = KWBJniHelper::getClassID(className);
    if (!owner) return false;
    const jmethodID id = (env->*lookUp)(owner, method, signature);
    if (!id) {
        // The failed lookup has left an exception pending, and most JNI functions must not be
        // called until it is cleared.
        env->ExceptionClear();
        env->DeleteLocalRef(owner);
        LOG_FAILURE("Failed to find %s id of %s", kind, method);
        return false;
    }
    // The caller takes over owner, a local reference, and has to delete it. Both it and env are
    // valid on this thread only.
    info = {env, owner, id};
    return true;
}

}  // namespace

bool KWBJniHelper::getEnv(JNIEnv** env) {
    void** const result = reinterpret_cast<void**>(env);
    // Without a VM this counts as an error, so it is logged and nothing gets attached.
    const jint state = m_psJavaVM ? m_psJavaVM->GetEnv(result, JNI_VERSION_1_4) : JNI_ERR;
    if (state == JNI_OK) return true;
    if (state != JNI_EDETACHED) {
        LOG_FAILURE("Failed to get the environment using GetEnv()");
        return false;
    }
    if (m_psJavaVM->AttachCurrentThread(result, nullptr) != JNI_OK) {
        LOG_FAILURE("Failed to get the environment using AttachCurrentThread()");
        return false;
    }

    // One key serves all threads: a process has only so many.
    static const pthread_key_t s_threadKey = [] {
        pthread_key_t key;
        pthread_key_create(&key, detach_current_thread);
        return key;
    }();
    // The key's destructor runs at thread exit only for a value that isn't null. Threads that were
    // attached already have returned above, so those of Java itself are never detached from here.
    pthread_setspecific(s_threadKey, *env);
    return true;
}

// Runs on the ending thread itself, as DetachCurrentThread requires. Android's runtime aborts when
// a thread exits while still attached.
void KWBJniHelper::detach_current_thread(void*) { m_psJavaVM->DetachCurrentThread(); }

jclass KWBJniHelper::getClassID(const char* className) {
    JNIEnv* env = nullptr;
    if (!getEnv(&env)) return nullptr;
    // On a thread attached from native code, with no Java frame below, Android searches the system
    // class loader, which doesn't know the app's own classes.
    const jclass found = env->FindClass(className);
    if (!found) {
        env->ExceptionClear();
        LOG_FAILURE("Failed to find class of %s", className);
    }
    return found;
}

bool KWBJniHelper::getStaticMethodInfo(KWBJniMethodInfo_& info, const char* className, const char* method,
                                       const char* signature) {
    return findMethod(info, className, method, signature, &JNIEnv::GetStaticMethodID, "static method");
}

bool KWBJniHelper::getMethodInfo(KWBJniMethodInfo_& info, const char* className, const char* method,
                                 const char* signature) {
    return findMethod(info, className, method, signature, &JNIEnv::GetMethodID, "method");
}

std::string KWBJniHelper::jstring2string(jstring text) {
    JNIEnv* env = nullptr;
    // An empty result can thus mean a null reference, a failure or a string that is empty.
    if (!text || !getEnv(&env)) return "";
    const char* characters = env->GetStringUTFChars(text, nullptr);
    if (!characters) {
        env->ExceptionClear();
        return "";
    }
    // Copied before the release, after which the characters are no longer valid. They are in JNI's
    // modified UTF-8.
    const std::string copy = characters;
    env->ReleaseStringUTFChars(text, characters);
    return copy;
}

}  // namespace kinweb
