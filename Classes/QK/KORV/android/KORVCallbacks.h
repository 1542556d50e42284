#pragma once

#include <jni.h>

// The native methods of the games-service SDK's Java class. Java calls them on any thread; there they only convert
// their arguments, and the service's delegate hears of it on the main thread.
#define KORV_CALLBACK(name) Java_xy_lynx_korvservice_KorvServiceCpp_##name

extern "C" {

JNIEXPORT void KORV_CALLBACK(onLoadServerDataDidFinished)(JNIEnv*, jclass, jstring data);
JNIEXPORT void KORV_CALLBACK(onLoadPromoBannersDidFinished)(JNIEnv*, jclass, jstring data);

JNIEXPORT void KORV_CALLBACK(onLoadProductsDidFinished)(JNIEnv*, jclass, jobject list);
JNIEXPORT void KORV_CALLBACK(onPurchaseComplete)(JNIEnv*, jclass, jstring product, jstring details, jstring extra);
JNIEXPORT void KORV_CALLBACK(onPurchaseFail)(JNIEnv*, jclass, jstring product, jstring details);

JNIEXPORT void KORV_CALLBACK(onReceivedNotification)(JNIEnv*, jclass, jint id, jstring message, jstring details,
                                                     jboolean local);
JNIEXPORT void KORV_CALLBACK(onClickOnNotification)(JNIEnv*, jclass, jint id, jstring message, jstring details,
                                                    jboolean local, jstring extra);

// These two have no delegate: they go to the observers of KORVProtocol.
JNIEXPORT void KORV_CALLBACK(onKorvAdvertisingLoaded)(JNIEnv*, jclass);
JNIEXPORT void KORV_CALLBACK(onKorvAdvertisingFinished)(JNIEnv*, jclass, jboolean success);

JNIEXPORT void KORV_CALLBACK(onVitrineLoadComplete)(JNIEnv*, jclass, jint type, jboolean success, jobject list);
JNIEXPORT void KORV_CALLBACK(onVitrineViewComplete)(JNIEnv*, jclass, jint type);
JNIEXPORT void KORV_CALLBACK(onVitrineNoAd)(JNIEnv*, jclass, jint type);

JNIEXPORT void KORV_CALLBACK(onQuilloSupportError)(JNIEnv*, jclass, jstring message);
JNIEXPORT void KORV_CALLBACK(onQuilloSupportClose)(JNIEnv*, jclass);
JNIEXPORT void KORV_CALLBACK(onQuilloSupportTicketResponse)(JNIEnv*, jclass, jboolean answered);

}  // extern "C"
