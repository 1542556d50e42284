#include "QK/UniqData/JavaCall.h"

#include "java/JniHelper.h"

using java::JniHelper;
using java::JniMethodInfo;

bool callJava(const char* classPath, const char* method, std::string& result) {
    JniMethodInfo info;
    if (!JniHelper::getStaticMethodInfo(info, classPath, method, "()Ljava/lang/String;")) return false;
    const auto text = static_cast<jstring>(info.env->CallStaticObjectMethod(info.classID, info.methodID));
    result = JniHelper::jstring2string(text);
    info.env->DeleteLocalRef(text);
    info.env->DeleteLocalRef(info.classID);
    return true;
}

bool callJava(const char* classPath, const char* method, int& result) {
    JniMethodInfo info;
    if (!JniHelper::getStaticMethodInfo(info, classPath, method, "()I")) return false;
    result = info.env->CallStaticIntMethod(info.classID, info.methodID);
    info.env->DeleteLocalRef(info.classID);
    return true;
}

bool callJava(const char* classPath, const char* method, float& result) {
    JniMethodInfo info;
    if (!JniHelper::getStaticMethodInfo(info, classPath, method, "()F")) return false;
    result = info.env->CallStaticFloatMethod(info.classID, info.methodID);
    info.env->DeleteLocalRef(info.classID);
    return true;
}
