/*
 * Each overload finds a static method by its name and a signature without parameters, calls it,
 * and lets answered() deal with an exception before the result is written. The return type in the
 * signature must match the Call function used: "()I" goes with CallStaticIntMethod.
 */
#include "QK/UniqData/JavaCall.h"

#include "java/JniHelper.h"

using java::JniHelper;
using java::JniMethodInfo;

namespace {

// Whether the method gave an answer. An exception left pending would end the application at the next call of Java.
bool answered(const JniMethodInfo& info) {
    // The class reference is released on both paths. DeleteLocalRef is one of the few JNI calls
    // allowed while an exception is pending, so it may come before the check.
    info.env->DeleteLocalRef(info.classID);
    if (!info.env->ExceptionCheck()) return true;
    info.env->ExceptionClear();
    return false;
}

}  // namespace

bool callJava(const char* classPath, const char* method, std::string& result) {
    JniMethodInfo info;
    if (!JniHelper::getStaticMethodInfo(info, classPath, method, "()Ljava/lang/String;")) return false;
    const auto text = static_cast<jstring>(info.env->CallStaticObjectMethod(info.classID, info.methodID));
    // After an exception the returned value means nothing, so it must not be converted or stored.
    if (!answered(info)) return false;
    result = JniHelper::jstring2string(text);
    // Local references otherwise stay until the native call returns to Java, and on a long-running
    // native thread they would pile up.
    info.env->DeleteLocalRef(text);
    return true;
}

bool callJava(const char* classPath, const char* method, int& result) {
    JniMethodInfo info;
    if (!JniHelper::getStaticMethodInfo(info, classPath, method, "()I")) return false;
    const int number = info.env->CallStaticIntMethod(info.classID, info.methodID);
    if (!answered(info)) return false;
    result = number;
    return true;
}

bool callJava(const char* classPath, const char* method, float& result) {
    JniMethodInfo info;
    if (!JniHelper::getStaticMethodInfo(info, classPath, method, "()F")) return false;
    const float number = info.env->CallStaticFloatMethod(info.classID, info.methodID);
    if (!answered(info)) return false;
    result = number;
    return true;
}
