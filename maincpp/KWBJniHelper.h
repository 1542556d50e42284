#pragma once

#include <jni.h>

#include <string>

namespace kinweb {

struct KWBJniMethodInfo_ {
    JNIEnv* env;
    jclass classID;  // a local reference, to be deleted by who asked
    jmethodID methodID;
};

// The social library's way to Java. Any thread: one that Java does not know yet is attached until it ends. What fails
// gives false, null or "", with a line in the device's log, and leaves no exception pending.
class KWBJniHelper {
public:
    static void setJavaVM(JavaVM* machine) { m_psJavaVM = machine; }  // the engine's, when the library is loaded
    static JavaVM* getJavaVM() { return m_psJavaVM; }
    static bool getEnv(JNIEnv** env);

    static jclass getClassID(const char* className);  // a local reference
    static bool getStaticMethodInfo(KWBJniMethodInfo_& info, const char* className, const char* method,
                                    const char* signature);
    static bool getMethodInfo(KWBJniMethodInfo_& info, const char* className, const char* method,
                              const char* signature);
    static std::string jstring2string(jstring text);  // modified UTF-8; "" for null

private:
    static void detach_current_thread(void*);

    inline static JavaVM* m_psJavaVM = nullptr;
};

}  // namespace kinweb
