#pragma once

#include <jni.h>

#include <string>

namespace java {

struct JniMethodInfo {
    JNIEnv* env;
    jclass classID;  // a local reference, to be deleted by who asked
    jmethodID methodID;
};

// Native code's way to Java. Any thread: one that Java does not know yet is attached, and detached when it ends.
struct JniHelper {
    static void setJavaVM(JavaVM*);  // at start, before anything else here
    static JavaVM* getJavaVM();
    static JNIEnv* getEnv();  // of the calling thread; null without a virtual machine

    static std::string jstring2string(jstring);  // UTF-8; "" for null
    // Any text, while the environment's own NewStringUTF refuses characters of four bytes. A local reference.
    static jstring newString(JNIEnv*, const std::string& utf8);

    // False, with a line in the device's log, when there is no such method; no exception is left pending.
    static bool getStaticMethodInfo(JniMethodInfo&, const char* className, const char* method, const char* signature);
};

}  // namespace java
