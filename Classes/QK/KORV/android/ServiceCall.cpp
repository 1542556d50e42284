/*
 * Builds the Java arguments of one static call and owns their local references until the call is
 * over. The conversions here hand their result to keep, which records it for the destructor or
 * marks the call incomplete, so that with and objectWith call nothing.
 */
#include "QK/KORV/android/ServiceCall.h"

namespace korv {

namespace {

jobject toPairList(JNIEnv* env, const std::map<std::string, std::string>& entries) {
    const LocalRef listClass(env, env->FindClass("java/util/ArrayList"));
    const LocalRef pairClass(env, env->FindClass("android/util/Pair"));
    const jmethodID add = listClass.method("add", "(Ljava/lang/Object;)Z");
    LocalRef list = listClass.construct("(I)V", static_cast<jint>(entries.size()));
    // A missing Pair class shows only at the first pair; an empty list can do without it.
    if (!add || !list.get()) return nullptr;
    for (const auto& entry : entries) {
        const LocalRef key(env, entry.first), value(env, entry.second);
        const LocalRef pair = pairClass.construct("(Ljava/lang/Object;Ljava/lang/Object;)V", key.get(), value.get());
        if (!pair.get()) return nullptr;
        env->CallBooleanMethod(list.get(), add, pair.get());
        if (threw(env)) return nullptr;
    }
    // Hands the reference to the caller; otherwise the destructor of list would delete it on
    // return.
    return list.release();
}

}  // namespace

jobject stdMapToJavaMap(JNIEnv* env, const std::map<std::string, std::string>& entries) {
    const LocalRef mapClass(env, env->FindClass("java/util/HashMap"));
    const jmethodID put = mapClass.method("put", "(Ljava/lang/Object;Ljava/lang/Object;)Ljava/lang/Object;");
    LocalRef map = mapClass.construct("()V");
    if (!put || !map.get()) return nullptr;
    for (const auto& entry : entries) {
        const LocalRef key(env, entry.first), value(env, entry.second);
        env->CallObjectMethod(map.get(), put, key.get(), value.get());  // gives null: no key comes twice
        if (threw(env)) return nullptr;
    }
    return map.release();
}

ServiceCall::ServiceCall(const char* method, const char* signature, const char* className)
    : found(java::JniHelper::getStaticMethodInfo(info, className, method, signature)) {
    if (found) localRefs.push_back(info.classID);
}

ServiceCall::~ServiceCall() {
    if (!found) return;
    // The method may have thrown in with, which does not ask, so the exception can still be
    // pending here.
    threw(info.env);
    for (jobject reference : localRefs) info.env->DeleteLocalRef(reference);
}

jobject ServiceCall::convert(const std::string& text) { return keep(LocalRef(info.env, text).release()); }

jobject ServiceCall::convert(const std::map<std::string, std::string>& entries) {
    return keep(stdMapToJavaMap(info.env, entries));
}

jobject ServiceCall::convert(const PairList& list) { return keep(toPairList(info.env, list.entries)); }

jobject ServiceCall::keep(jobject argument) {
    if (argument) {
        localRefs.push_back(argument);
    } else {
        // Only a failed conversion ends here. A nullptr passed on purpose takes another overload
        // and leaves the call complete.
        complete = false;
    }
    return argument;
}

}  // namespace korv
