#include "QK/KORV/android/ServiceCall.h"

#include <utility>

namespace korv {

namespace {

using java::JniHelper;

// An exception left pending would end the application at the next call of Java.
bool threw(JNIEnv* env) {
    if (!env->ExceptionCheck()) return false;
    env->ExceptionClear();
    return true;
}

// Deletes a local reference at the end of its scope: a thread has room for only a few hundred.
class Local {
public:
    Local(JNIEnv* env, jobject result) : env(env), reference(threw(env) ? nullptr : result) {}
    Local(JNIEnv* env, const std::string& text) : Local(env, JniHelper::newString(env, text)) {}
    ~Local() {
        if (reference) env->DeleteLocalRef(reference);
    }
    Local(const Local&) = delete;
    Local& operator=(const Local&) = delete;

    jobject get() const { return reference; }  // null when the call that gave it threw
    jobject release() { return std::exchange(reference, nullptr); }

    // Of a class
    jmethodID method(const char* name, const char* signature) const {
        if (!reference) return nullptr;
        const jmethodID found = env->GetMethodID(static_cast<jclass>(reference), name, signature);
        return threw(env) ? nullptr : found;
    }
    template <class... Args>
    Local construct(const char* signature, Args... args) const {
        const jmethodID constructor = method("<init>", signature);
        return {env, constructor ? env->NewObject(static_cast<jclass>(reference), constructor, args...) : nullptr};
    }

private:
    JNIEnv* const env;
    jobject reference;
};

jobject toPairList(JNIEnv* env, const std::map<std::string, std::string>& entries) {
    const Local listClass(env, env->FindClass("java/util/ArrayList"));
    const Local pairClass(env, env->FindClass("android/util/Pair"));
    const jmethodID add = listClass.method("add", "(Ljava/lang/Object;)Z");
    Local list = listClass.construct("(I)V", static_cast<jint>(entries.size()));
    if (!add || !list.get()) return nullptr;
    for (const auto& entry : entries) {
        const Local key(env, entry.first), value(env, entry.second);
        const Local pair = pairClass.construct("(Ljava/lang/Object;Ljava/lang/Object;)V", key.get(), value.get());
        if (!pair.get()) return nullptr;
        env->CallBooleanMethod(list.get(), add, pair.get());
        if (threw(env)) return nullptr;
    }
    return list.release();
}

}  // namespace

jobject stdMapToJavaMap(JNIEnv* env, const std::map<std::string, std::string>& entries) {
    const Local mapClass(env, env->FindClass("java/util/HashMap"));
    const jmethodID put = mapClass.method("put", "(Ljava/lang/Object;Ljava/lang/Object;)Ljava/lang/Object;");
    Local map = mapClass.construct("()V");
    if (!put || !map.get()) return nullptr;
    for (const auto& entry : entries) {
        const Local key(env, entry.first), value(env, entry.second);
        env->CallObjectMethod(map.get(), put, key.get(), value.get());  // gives null: no key comes twice
        if (threw(env)) return nullptr;
    }
    return map.release();
}

ServiceCall::ServiceCall(const char* method, const char* signature)
    : found(JniHelper::getStaticMethodInfo(info, serviceClass, method, signature)) {
    if (found) localRefs.push_back(info.classID);
}

ServiceCall::~ServiceCall() {
    if (!found) return;
    threw(info.env);
    for (jobject reference : localRefs) info.env->DeleteLocalRef(reference);
}

jobject ServiceCall::convert(const std::string& text) { return keep(Local(info.env, text).release()); }

jobject ServiceCall::convert(const std::map<std::string, std::string>& entries) {
    return keep(stdMapToJavaMap(info.env, entries));
}

jobject ServiceCall::convert(const PairList& list) { return keep(toPairList(info.env, list.entries)); }

jobject ServiceCall::keep(jobject argument) {
    if (argument) {
        localRefs.push_back(argument);
    } else {
        complete = false;
    }
    return argument;
}

}  // namespace korv
