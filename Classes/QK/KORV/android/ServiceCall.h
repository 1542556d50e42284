#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <vector>

#include "QK/KORV/android/LocalRef.h"
#include "java/JniHelper.h"

// For the bridge's own files: how they reach the Java side of the games-service SDK.
namespace korv {

constexpr const char* serviceClass = "xy/lynx/korvservice/KorvServiceCpp";

// A new local reference to a HashMap. Null when Java could not make it; no exception is left pending.
jobject stdMapToJavaMap(JNIEnv* env, const std::map<std::string, std::string>& entries);

// One call of a static method, with arguments or a result that EasyJNI does not know. When the method is
// missing, or an argument can't be made, nothing is called; what the method throws is dropped.
//     ServiceCall("flurryEvent", "(Ljava/lang/String;Ljava/util/Map;)V").with(name, params);
class ServiceCall {
public:
    // Becomes an ArrayList of Pairs, where a map by itself becomes a HashMap.
    struct PairList {
        const std::map<std::string, std::string>& entries;
    };

    ServiceCall(const char* method, const char* signature, const char* className = serviceClass);
    ~ServiceCall();
    ServiceCall(const ServiceCall&) = delete;
    ServiceCall& operator=(const ServiceCall&) = delete;

    bool isFound() const { return found; }
    JNIEnv* getEnv() const { return info.env; }  // of a method that was found

    template <class... Args>
    void with(const Args&... args) {
        if (!found) return;
        const auto call = [this](auto... values) {
            if (complete) info.env->CallStaticVoidMethod(info.classID, info.methodID, values...);
        };
        call(convert(args)...);
    }

    template <class... Args>
    LocalRef objectWith(const Args&... args) {
        if (!found) return {};
        const auto call = [this](auto... values) {
            return complete ? info.env->CallStaticObjectMethod(info.classID, info.methodID, values...) : nullptr;
        };
        return {info.env, call(convert(args)...)};
    }

private:
    static jint convert(int number) { return number; }
    static jlong convert(long long number) { return number; }
    static jdouble convert(double number) { return number; }
    static jobject convert(std::nullptr_t) { return nullptr; }
    static jobject convert(const LocalRef& object) { return object.get(); }
    jobject convert(const std::string& text);
    jobject convert(const std::map<std::string, std::string>& entries);
    jobject convert(const PairList& list);
    jobject keep(jobject argument);

    java::JniMethodInfo info{};
    const bool found;
    bool complete = true;  // every argument could be made
    std::vector<jobject> localRefs;
};

}  // namespace korv
