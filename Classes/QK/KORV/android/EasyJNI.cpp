/*
 * Carries a single static Java call from lookup to cleanup: the constructor finds the method,
 * convert makes the arguments, and the destructor frees the references after the call.
 */
#include "QK/KORV/android/EasyJNI.h"

#include "QK/KORV/android/LocalRef.h"
#include "android/log.h"

EasyJNI::Call::Call(const std::string& classPath, const std::string& method, const std::string& arguments,
                    const char* result) {
    const std::string signature = "(" + arguments + ")" + result;
    found = java::JniHelper::getStaticMethodInfo(*this, classPath.c_str(), method.c_str(), signature.c_str());
    if (found) {
        // The class is a local reference too, so it is freed along with the converted texts.
        localRefs.push_back(classID);
    } else {
        reportError(classPath, method, signature);
    }
}

EasyJNI::Call::~Call() {
    // Without a method the header's templates convert nothing, so there is no reference to free.
    if (!found) return;
    korv::threw(env);
    deleteLocalRefs();
}

void EasyJNI::Call::deleteLocalRefs() {
    for (jobject reference : localRefs) env->DeleteLocalRef(reference);
    localRefs.clear();
}

jstring EasyJNI::Call::convert(const std::string& text) {
    const jstring javaText = java::JniHelper::newString(env, text);
    // Kept until the Call ends, as Java still needs the text during the call.
    localRefs.push_back(javaText);
    return javaText;
}

std::string EasyJNI::Call::take(jobject text) { return korv::LocalRef(env, text).text(); }

void EasyJNI::reportError(const std::string& classPath, const std::string& method, const std::string& signature) {
    __android_log_print(ANDROID_LOG_ERROR, "EasyJNI",
                        "Failed to find static java method. Class name: %s, method name: %s, signature: %s ",
                        classPath.c_str(), method.c_str(), signature.c_str());
}
