/*
 * Loads the built library and looks up by name the functions that Java calls in it. Java finds a
 * native method by a name made of its package, class and method, so a renamed or unexported
 * function would otherwise show up as late as its first call.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

TEST(Library, LacksNothingAndExportsAllThatJavaLooksFor) {
    // RTLD_NOW resolves the functions that the library needs at once, so a missing one fails here
    // and not when it is first called.
    void* library = dlopen(LIBRARY, RTLD_NOW);
    // Has to stop the test: dlsym with a null handle could search the whole program instead.
    ASSERT_TRUE(library) << dlerror();

    const std::pair<std::string, std::vector<std::string>> entries[] = {
        {"JNI", {"OnLoad"}},
        {"Java_com_kq_gravetide_Gravetide", {"setUpBreakpad", "nativeCheckLibrary", "nativeSetNotificationID"}},
        {"Java_com_kq_gravetide_NativeKeyboardDlg",
         {"onTextChanged", "onEditingFinished", "onKeyboardDidShow", "onKeyboardDidHide", "onKeyboardResized",
          "onKeyboardDialogClosed"}},
        {"Java_com_kq_gravetide_PopupNotificationActivity", {"onQuickReply"}},
        {"Java_com_kq_utils_Utils", {"getUID", "getLog"}},
        {"Java_org_vexel_lib_VexelRenderer", {"nativeStartGame", "nativeStopGame", "nativeSurfaceCreated"}},
        {"Java_xy_lynx_korvservice_KorvServiceCpp",
         {"onLoadServerDataDidFinished", "onLoadPromoBannersDidFinished", "onLoadProductsDidFinished",
          "onPurchaseComplete", "onPurchaseFail", "onReceivedNotification", "onClickOnNotification",
          "onKorvAdvertisingLoaded", "onKorvAdvertisingFinished", "onVitrineLoadComplete", "onVitrineViewComplete",
          "onVitrineNoAd", "onQuilloSupportError", "onQuilloSupportClose", "onQuilloSupportTicketResponse"}},
    };
    for (const auto& [owner, methods] : entries) {
        // The parts are joined with an underscore, so JNI and OnLoad make JNI_OnLoad. A failed
        // lookup does not end the loop, and one run lists what is missing.
        for (const std::string& method : methods)
            EXPECT_TRUE(dlsym(library, (owner + "_" + method).c_str())) << dlerror();
    }
}
