// Where a game begins that is a shared library, as host/main.cpp is for a program.

#include "java/JniHelper.h"

extern "C" {

void applicationEntry();  // the game's: makes the engine::Application

JNIEXPORT jint JNICALL JNI_OnLoad(JavaVM* machine, void*) {
    java::JniHelper::setJavaVM(machine);
    applicationEntry();
    return JNI_VERSION_1_4;
}

}  // extern "C"
