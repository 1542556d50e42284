/*
 * Turns the outcome of JNI calls into plain values: a pending exception is cleared and shows up as
 * null, so callers test one pointer.
 */
#include "QK/KORV/android/LocalRef.h"

#include "java/JniHelper.h"

namespace korv {

bool threw(JNIEnv* env) {
    if (!env->ExceptionCheck()) return false;
    env->ExceptionClear();
    return true;
}

LocalRef::LocalRef(JNIEnv* env, const std::string& text) : LocalRef(env, java::JniHelper::newString(env, text)) {}

LocalRef::~LocalRef() {
    if (reference) env->DeleteLocalRef(reference);
}

std::string LocalRef::text() const { return java::JniHelper::jstring2string(static_cast<jstring>(reference)); }

jmethodID LocalRef::method(const char* name, const char* signature) const {
    // A class that was not found has no methods either: the null passes on through construct,
    // which then makes no object.
    if (!reference) return nullptr;
    const jmethodID found = env->GetMethodID(static_cast<jclass>(reference), name, signature);
    return threw(env) ? nullptr : found;
}

jfieldID LocalRef::field(const char* name, const char* signature) const {
    if (!reference) return nullptr;
    const jfieldID found = env->GetFieldID(static_cast<jclass>(reference), name, signature);
    return threw(env) ? nullptr : found;
}

}  // namespace korv
