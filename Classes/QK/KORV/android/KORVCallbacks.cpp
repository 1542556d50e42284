/*
 * Receives the calls of the SDK's Java class and hands each result over to the main thread. The
 * arguments become C++ values first, on the calling thread, because JNI's local references end
 * when the native method returns. The results then go to the delegate of their service, save the
 * two advertising events, which go to the observers of KORVProtocol.
 */
#include "QK/KORV/android/KORVCallbacks.h"

#include "QK/KORV/android/JavaObject.h"
#include "QK/KORV/android/KORVBilling.h"
#include "QK/KORV/android/KORVNotificationService.h"
#include "QK/KORV/android/KORVProtocol.h"
#include "QK/KORV/android/KORVQuilloSupport.h"
#include "QK/KORV/android/KORVVitrine.h"
#include "QK/KORV/android/KorvService.h"
#include "QK/Observer/Observer.h"
#include "QK/ThreadManager/MainThread.h"
#include "java/JniHelper.h"

using namespace korv;

namespace {

// The pointers below start at these objects, so a service whose delegate the game never replaces
// still has one to call.
KORVBillingDelegate defaultBilling;
KORVNotificationServiceDelegate defaultNotifications;
KorvServiceDelegate defaultService;
KORVVitrineDelegate defaultVitrine;

std::string textOf(jstring text) { return java::JniHelper::jstring2string(text); }
bool flagOf(jboolean flag) { return flag == JNI_TRUE; }

// Reads the Java product's fields by name, so a field renamed in Java must be renamed here as
// well. The price comes twice: as text to show and as a number in priceValue.
void fillPurchaseItem(JNIEnv* env, jobject product, KORVPurchaseItem& item) {
    const JavaObject source(env, product);
    item.sku = source.textField("sku");
    item.price = source.textField("price");
    item.title = source.textField("title");
    item.type = source.textField("type");
    item.description = source.textField("description");
    item.priceValue = source.doubleField("priceValue");
    item.currencyCode = source.textField("currencyCode");
}

// Unlike a product, a banner is read through getters. Its index and imageName do not come from
// Java: onVitrineLoadComplete adds them.
void fillVitrineAppBannerItem(JNIEnv* env, jobject banner, KORVVitrineAppBanner& item) {
    const JavaObject source(env, banner);
    item.title = source.getText("getTitle");
    item.rating = source.getFloat("getRating");
}

}  // namespace

// Nothing of the game calls the functions below. It is for these pointers that the linker takes this file in.
KORVBillingDelegate* KORVBilling::delegate = &defaultBilling;
KORVNotificationServiceDelegate* KORVNotificationService::delegate = &defaultNotifications;
KorvServiceDelegate* KorvService::delegate = &defaultService;
KORVVitrineDelegate* KORVVitrine::delegate = &defaultVitrine;
// Taken from a function, not from an object of this file, because KORVQuilloSupport::init() puts
// the same default back.
KORVQuilloSupportDelegate* KORVQuilloSupport::delegate = defaultDelegate();

void KORV_CALLBACK(onLoadServerDataDidFinished)(JNIEnv*, jclass, jstring data) {
    tellOnMainThread(KorvService::delegate, &KorvServiceDelegate::loadServerDataDidFinished, textOf(data));
}

void KORV_CALLBACK(onLoadPromoBannersDidFinished)(JNIEnv*, jclass, jstring data) {
    tellOnMainThread(KorvService::delegate, &KorvServiceDelegate::loadPromoBannersDidFinished, textOf(data));
}

// emplace_back() makes an empty item at the end of the list and fillPurchaseItem fills it in
// place. The delegate is told once, with the whole list, even when no product was added.
void KORV_CALLBACK(onLoadProductsDidFinished)(JNIEnv* env, jclass, jobject list) {
    std::vector<KORVPurchaseItem> products;
    JavaObject(env, list).forEach(
        [&](jobject product, int) { fillPurchaseItem(env, product, products.emplace_back()); });
    tellOnMainThread(KORVBilling::delegate, &KORVBillingDelegate::loadProductsDidFinished, products);
}

void KORV_CALLBACK(onPurchaseComplete)(JNIEnv*, jclass, jstring product, jstring details, jstring extra) {
    tellOnMainThread(KORVBilling::delegate, &KORVBillingDelegate::purchaseComplete, textOf(product), textOf(details),
                     textOf(extra));
}

void KORV_CALLBACK(onPurchaseFail)(JNIEnv*, jclass, jstring product, jstring details) {
    tellOnMainThread(KORVBilling::delegate, &KORVBillingDelegate::purchaseFail, textOf(product), textOf(details));
}

void KORV_CALLBACK(onReceivedNotification)(JNIEnv*, jclass, jint id, jstring message, jstring details, jboolean local) {
    tellOnMainThread(KORVNotificationService::delegate, &KORVNotificationServiceDelegate::receivedNotification, id,
                     textOf(message), textOf(details), flagOf(local));
}

void KORV_CALLBACK(onClickOnNotification)(JNIEnv*, jclass, jint id, jstring message, jstring details, jboolean local,
                                          jstring extra) {
    tellOnMainThread(KORVNotificationService::delegate, &KORVNotificationServiceDelegate::clickOnNotification, id,
                     textOf(message), textOf(details), flagOf(local), textOf(extra));
}

void KORV_CALLBACK(onKorvAdvertisingLoaded)(JNIEnv*, jclass) {
    handToMainThread([] { Observer<KORVProtocol>::notify(nullptr, &KORVProtocol::advertisingLoaded); });
}

void KORV_CALLBACK(onKorvAdvertisingFinished)(JNIEnv*, jclass, jboolean success) {
    // The lambda may run after this method has returned, so it holds success by copy; a reference
    // would point to an argument that is gone.
    handToMainThread(
        [=] { Observer<KORVProtocol>::notify(nullptr, &KORVProtocol::advertisingFinished, flagOf(success)); });
}

void KORV_CALLBACK(onVitrineLoadComplete)(JNIEnv* env, jclass, jint type, jboolean success, jobject list) {
    std::vector<KORVVitrineAppBanner> banners;
    JavaObject(env, list).forEach([&](jobject element, int index) {
        KORVVitrineAppBanner& banner = banners.emplace_back();
        fillVitrineAppBannerItem(env, element, banner);
        banner.index = index;
        // The first banner, at index 0, gets banner_0.png, and the third gets banner_2.png.
        banner.imageName = "banner_" + std::to_string(index) + ".png";
    });
    // type goes into the enum unchecked: a number that the enum does not name stays in it, and the
    // default delegate logs it as a banner.
    tellOnMainThread(KORVVitrine::delegate, &KORVVitrineDelegate::vitrineLoadDataComplete, KORVVitrineEntityType{type},
                     flagOf(success));
    // The call above tells of the load itself, whether it succeeded or not. The banners follow in
    // a second call, and only when there are some, which is what lets the delegate count on a list
    // that is not empty.
    if (banners.empty()) return;
    tellOnMainThread(KORVVitrine::delegate, &KORVVitrineDelegate::vitrineAppBannersLoadDataComplete, banners);
}

void KORV_CALLBACK(onVitrineViewComplete)(JNIEnv*, jclass, jint type) {
    tellOnMainThread(KORVVitrine::delegate, &KORVVitrineDelegate::vitrineDidClose, KORVVitrineEntityType{type});
}

// Java gives no reason with this event, so the delegate gets the fixed text "no ad".
void KORV_CALLBACK(onVitrineNoAd)(JNIEnv*, jclass, jint type) {
    tellOnMainThread(KORVVitrine::delegate, &KORVVitrineDelegate::vitrineLoadDataFail, KORVVitrineEntityType{type},
                     "no ad");
}

void KORV_CALLBACK(onQuilloSupportError)(JNIEnv*, jclass, jstring message) {
    tellOnMainThread(KORVQuilloSupport::delegate, &KORVQuilloSupportDelegate::quilloSupportError, textOf(message));
}

void KORV_CALLBACK(onQuilloSupportClose)(JNIEnv*, jclass) {
    tellOnMainThread(KORVQuilloSupport::delegate, &KORVQuilloSupportDelegate::quilloSupportClose);
}

void KORV_CALLBACK(onQuilloSupportTicketResponse)(JNIEnv*, jclass, jboolean answered) {
    tellOnMainThread(KORVQuilloSupport::delegate, &KORVQuilloSupportDelegate::quilloSupportTicketResponse,
                     flagOf(answered));
}
