// The library's doors for its Java side. They log, convert and forward.

#include <jni.h>

#include "KWBJniHelper.h"
#include "QK/Debug/QKLog.h"
#include "System/GameApplication.h"
#include "android/log.h"
#include "java/JniHelper.h"

#define TRACE_ENTRY() QK_LOG("UNKNOWN", "FUNC: " << __FILE__ << "::" << __func__)

extern "C" {

// The engine calls it once, on the thread that loads the library, when it knows the virtual machine.
void applicationEntry() {
    __android_log_print(ANDROID_LOG_DEBUG, "main", "%s", __func__);
    kinweb::KWBJniHelper::setJavaVM(java::JniHelper::getJavaVM());
    new GameApplication;  // the engine's from now on
}

// --- of the activity; any thread

JNIEXPORT void JNICALL Java_com_kq_gravetide_Gravetide_nativeCheckLibrary(JNIEnv*, jobject) {
    __android_log_print(ANDROID_LOG_DEBUG, "main", "nativeCheckLibrary!");
}

JNIEXPORT void JNICALL Java_com_kq_gravetide_Gravetide_nativeSetNotificationID(JNIEnv*, jobject) {}

// --- of the renderer; the thread of the frames

JNIEXPORT void JNICALL Java_org_vexel_lib_VexelRenderer_nativeSurfaceCreated(JNIEnv*, jclass) { TRACE_ENTRY(); }

JNIEXPORT void JNICALL Java_org_vexel_lib_VexelRenderer_nativeStartGame(JNIEnv*, jclass) {
    TRACE_ENTRY();
    engine::Application::getInstance()->startGame();
}

JNIEXPORT void JNICALL Java_org_vexel_lib_VexelRenderer_nativeStopGame(JNIEnv*, jclass) {
    TRACE_ENTRY();
    engine::Application::getInstance()->stopGame();
}

}  // extern "C"
