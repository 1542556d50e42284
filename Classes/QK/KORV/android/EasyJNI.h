#pragma once

#include <string>
#include <type_traits>
#include <vector>

#include "java/JniHelper.h"

// Calls static methods of the application's Java classes with ordinary values: bool, int, float, double and texts. The
// types of the values choose the Java method. When there is none, or it throws, the result is 0, false or "".
//     EasyJNI::callStaticBooleanMethod("com/kq/utils/Utils", "canOpenURL", url);
// Whoever includes this links the library java.
class EasyJNI {
public:
    template <class... Args>
    static void callStaticVoidMethod(const std::string& classPath, const std::string& method, Args... args) {
        Call call(classPath, method, getJNISignature(args...), "V");
        if (call.found) call.env->CallStaticVoidMethod(call.classID, call.methodID, call.convert(args)...);
    }

    template <class... Args>
    static bool callStaticBooleanMethod(const std::string& classPath, const std::string& method, Args... args) {
        Call call(classPath, method, getJNISignature(args...), "Z");
        return call.found &&
               call.env->CallStaticBooleanMethod(call.classID, call.methodID, call.convert(args)...) == JNI_TRUE;
    }

    template <class... Args>
    static int callStaticIntMethod(const std::string& classPath, const std::string& method, Args... args) {
        Call call(classPath, method, getJNISignature(args...), "I");
        return call.found ? call.env->CallStaticIntMethod(call.classID, call.methodID, call.convert(args)...) : 0;
    }

    template <class... Args>
    static float callStaticFloatMethod(const std::string& classPath, const std::string& method, Args... args) {
        Call call(classPath, method, getJNISignature(args...), "F");
        return call.found ? call.env->CallStaticFloatMethod(call.classID, call.methodID, call.convert(args)...) : 0;
    }

    template <class... Args>
    static std::string callStaticStringMethod(const std::string& classPath, const std::string& method, Args... args) {
        Call call(classPath, method, getJNISignature(args...), "Ljava/lang/String;");
        if (!call.found) return "";
        return call.take(call.env->CallStaticObjectMethod(call.classID, call.methodID, call.convert(args)...));
    }

    // "ZLjava/lang/String;" for (true, "text"): only the types matter.
    template <class... Args>
    static std::string getJNISignature(const Args&...) {
        return (std::string() + ... + letterOf<std::decay_t<Args>>());
    }

    EasyJNI() = delete;

private:
    // One call: the method that was found, and the references that are to be freed after it.
    struct Call : java::JniMethodInfo {
        Call(const std::string& classPath, const std::string& method, const std::string& arguments, const char* result);
        ~Call();
        Call(const Call&) = delete;
        Call& operator=(const Call&) = delete;

        template <class Number>
        Number convert(Number value) {
            return value;
        }
        jstring convert(const char* text) { return convert(std::string(text ? text : "")); }
        jstring convert(const std::string& text);
        std::string take(jobject text);
        void deleteLocalRefs();

        bool found;
        std::vector<jobject> localRefs;
    };

    static void reportError(const std::string& classPath, const std::string& method, const std::string& signature);

    template <class T>
    static const char* letterOf() {
        if constexpr (std::is_same_v<T, bool>) {
            return "Z";
        } else if constexpr (std::is_same_v<T, int>) {
            return "I";
        } else if constexpr (std::is_same_v<T, float>) {
            return "F";
        } else if constexpr (std::is_same_v<T, double>) {
            return "D";
        } else {
            static_assert(std::is_convertible_v<T, std::string>, "no Java method takes such an argument");
            return "Ljava/lang/String;";
        }
    }
};
