#pragma once

#include <jni.h>

#include <string>
#include <utility>

namespace korv {

// Whether the last call of Java threw; what it threw is dropped. Ask after every one: an exception left pending would
// end the application at the next.
bool threw(JNIEnv* env);

// Deletes a local reference at the end of its scope: a thread has room for only a few hundred.
class LocalRef {
public:
    LocalRef() = default;
    LocalRef(JNIEnv* env, jobject result) : env(env), reference(threw(env) ? nullptr : result) {}
    LocalRef(JNIEnv* env, const std::string& text);
    ~LocalRef();
    LocalRef(const LocalRef&) = delete;
    LocalRef& operator=(const LocalRef&) = delete;

    jobject get() const { return reference; }  // null when the call that gave it threw
    jobject release() { return std::exchange(reference, nullptr); }

    std::string text() const;  // of a string; "" for null

    // Of a class; null for what it lacks.
    jmethodID method(const char* name, const char* signature) const;
    jfieldID field(const char* name, const char* signature) const;
    template <class... Args>
    LocalRef construct(const char* signature, Args... args) const {
        const jmethodID constructor = method("<init>", signature);
        return {env, constructor ? env->NewObject(static_cast<jclass>(reference), constructor, args...) : nullptr};
    }

private:
    JNIEnv* const env = nullptr;
    jobject reference = nullptr;
};

}  // namespace korv
