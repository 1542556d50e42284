/*
 * Bridges the game's text input to a Java dialog, in both directions. Requests go out as static
 * Java calls on one class; the question methods return what Java answers at that moment, as
 * nothing is cached here. Events come back through the exported functions, which forward them by
 * tellOnMainThread() to the one receiver in NativeKeyboardDlg::delegate. That pointer is the only
 * state on this side and also marks who may close the dialog.
 */
#include "NativeKeyboardDlg.h"

#include "QK/KORV/android/EasyJNI.h"
#include "QK/ThreadManager/MainThread.h"

namespace {

// The slashed form that JNI wants. It has to agree with the package and class spelled in the
// exported names below.
const char* const dialog = "com/kq/gravetide/NativeKeyboardDlg";

}  // namespace

// The derived part is gone by now, so an override of closeKeyboardIfOwner() is not run from here.
NativeKeyboardDlgDelegate::~NativeKeyboardDlgDelegate() { NativeKeyboardDlgDelegate::closeKeyboardIfOwner(); }

void NativeKeyboardDlgDelegate::closeKeyboardIfOwner() {
    // A receiver that has been replaced must not close the dialog of its successor.
    if (NativeKeyboardDlg::delegate != this) return;
    NativeKeyboardDlg::delegate = nullptr;  // first: hiding may call back
    NativeKeyboardDlg::remove();
}

void NativeKeyboardDlg::init(const KBSettings& settings) {
    // Java takes showFlag1 first, while the struct declares showFlag2 first; keep this in mind
    // when filling KBSettings by position.
    EasyJNI::callStaticVoidMethod(dialog, "show", settings.showFlag1, settings.showFlag2, settings.showValue);
    // Only 0 is held back; a negative limit would go to Java as it is.
    if (settings.maxSymbols != 0) EasyJNI::callStaticVoidMethod(dialog, "setMaxSymbols", settings.maxSymbols);
    if (settings.maxLines != 0) EasyJNI::callStaticVoidMethod(dialog, "setMaxLines", settings.maxLines);
}

void NativeKeyboardDlg::setText(const std::string& text) { EasyJNI::callStaticVoidMethod(dialog, "setText", text); }

void NativeKeyboardDlg::setRect(float x, float y, float width, float height) {
    EasyJNI::callStaticVoidMethod(dialog, "setRect", x, y, width, height);
}

bool NativeKeyboardDlg::setKeyboardVisible(bool visible, bool) {
    if (!visible) EasyJNI::callStaticVoidMethod(dialog, "hideKeyboardOnly");
    return true;
}

void NativeKeyboardDlg::remove() { EasyJNI::callStaticVoidMethod(dialog, "hide"); }

bool NativeKeyboardDlg::isVisible() { return EasyJNI::callStaticBooleanMethod(dialog, "isVisible"); }
bool NativeKeyboardDlg::isKeyboardVisible() { return EasyJNI::callStaticBooleanMethod(dialog, "isKeyboardVisible"); }
int NativeKeyboardDlg::getLinesCount() { return EasyJNI::callStaticIntMethod(dialog, "getLinesCount"); }
float NativeKeyboardDlg::getKeyboardHeight() { return EasyJNI::callStaticFloatMethod(dialog, "getKBHeight"); }
int NativeKeyboardDlg::getStatusBarHeight() { return EasyJNI::callStaticIntMethod(dialog, "getStatusBarHeight"); }
// Java spells this name with a small b in "buttons" and "bar"; methods are looked up by exact
// name.
int NativeKeyboardDlg::getSoftButtonsBarWidth() {
    return EasyJNI::callStaticIntMethod(dialog, "getSoftbuttonsbarWidth");
}
int NativeKeyboardDlg::getSoftButtonsBarHeight() {
    return EasyJNI::callStaticIntMethod(dialog, "getSoftbuttonsbarHeight");
}

// Java calls these on any thread, where the pointer to the receiver must not even be read.
extern "C" {

// The virtual machine finds these functions by their names, so renaming the Java package, class or
// method means renaming them too.
JNIEXPORT void JNICALL Java_com_kq_gravetide_NativeKeyboardDlg_onTextChanged(JNIEnv*, jclass, jstring text) {
    // The text is converted before the hop, because a jstring argument is a local reference, valid
    // only on this thread and during this call.
    tellOnMainThread(NativeKeyboardDlg::delegate, &NativeKeyboardDlgDelegate::onTextChanged,
                     java::JniHelper::jstring2string(text));
}

JNIEXPORT void JNICALL Java_com_kq_gravetide_NativeKeyboardDlg_onEditingFinished(JNIEnv*, jclass, jstring text) {
    tellOnMainThread(NativeKeyboardDlg::delegate, &NativeKeyboardDlgDelegate::onEditingFinished,
                     java::JniHelper::jstring2string(text));
}

JNIEXPORT void JNICALL Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardDidShow(JNIEnv*, jclass) {
    tellOnMainThread(NativeKeyboardDlg::delegate, &NativeKeyboardDlgDelegate::onKeyboardDidShow);
}

JNIEXPORT void JNICALL Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardDidHide(JNIEnv*, jclass) {
    tellOnMainThread(NativeKeyboardDlg::delegate, &NativeKeyboardDlgDelegate::onKeyboardDidHide);
}

JNIEXPORT void JNICALL Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardResized(JNIEnv*, jclass) {
    tellOnMainThread(NativeKeyboardDlg::delegate, &NativeKeyboardDlgDelegate::onKeyboardResized);
}

// The delegate pointer stays set here, so a receiver destroyed later still calls remove().
JNIEXPORT void JNICALL Java_com_kq_gravetide_NativeKeyboardDlg_onKeyboardDialogClosed(JNIEnv*, jclass) {
    tellOnMainThread(NativeKeyboardDlg::delegate, &NativeKeyboardDlgDelegate::onKeyboardDialogClosed);
}

// A reply typed into a notification. The game has no chat to send it to.
JNIEXPORT void JNICALL Java_com_kq_gravetide_PopupNotificationActivity_onQuickReply(JNIEnv*, jclass, jstring, jstring) {
}

}  // extern "C"
