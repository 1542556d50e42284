// A crash leaves a dump in the folder that the activity names.

#include <jni.h>

#include <atomic>
#include <string>

#include "android/log.h"
#include "client/linux/handler/exception_handler.h"
#include "java/JniHelper.h"

using google_breakpad::ExceptionHandler;
using google_breakpad::MinidumpDescriptor;

namespace {

std::atomic<ExceptionHandler*> crashHandler{nullptr};  // the newest, which is asked first; none is ever deleted

bool DumpCallback(const MinidumpDescriptor& descriptor, void*, bool succeeded) {
    __android_log_print(ANDROID_LOG_DEBUG, "main", "Dump path: %s\n", descriptor.path());
    return succeeded;
}

}  // namespace

extern "C" JNIEXPORT void JNICALL Java_com_kq_gravetide_Gravetide_setUpBreakpad(JNIEnv*, jobject, jstring path) {
    __android_log_print(ANDROID_LOG_DEBUG, "main", "Native setUpBreakpad!");
    const std::string folder = java::JniHelper::jstring2string(path);
    __android_log_print(ANDROID_LOG_DEBUG, "main", "Init filepath: %s\n", folder.c_str());
    if (folder.empty()) return;  // nowhere to write to; the descriptor would end the process for it

    constexpr int noDumpServer = -1;
    crashHandler = new ExceptionHandler(MinidumpDescriptor(folder), /*filter=*/nullptr, DumpCallback,
                                        /*callback_context=*/nullptr, /*install_handler=*/true, noDumpServer);
}
