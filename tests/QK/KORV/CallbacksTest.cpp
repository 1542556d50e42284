#include <thread>

#include "KorvTest.h"
#include "QK/KORV/android/KORVBilling.h"
#include "QK/KORV/android/KORVCallbacks.h"
#include "QK/KORV/android/KORVProtocol.h"
#include "QK/KORV/android/KORVVitrine.h"
#include "QK/KORV/android/KorvService.h"
#include "QK/Observer/Observer.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "java/JniHelper.h"

using namespace korv;

namespace {

class KorvCallbacks : public KorvTest {
protected:
    KorvCallbacks() {
        for (const auto& [getter, signature] : {std::pair{"getTitle", "()Ljava/lang/String;"}, {"getRating", "()F"}}) {
            machine.on("Banner", getter, signature, [name = getter](const java::Ref& self, auto) {
                if (!self->fields.count(name)) throw java::Exception();
                return self->fields[name];
            });
        }
    }

    // Calls on a thread of Java's, which makes the arguments and takes them back.
    template <class... Parameters, class... Args>
    void fromJava(void (*callback)(JNIEnv*, jclass, Parameters...), const Args&... args) {
        std::thread([&] {
            JNIEnv* env = java::JniHelper::getEnv();
            const auto call = [&](Parameters... converted) {
                const int references = machine.liveLocalReferences();
                callback(env, nullptr, converted...);
                EXPECT_EQ(machine.liveLocalReferences(), references);
                EXPECT_FALSE(env->ExceptionCheck());
            };
            call(toJava<Parameters>(args)...);
        }).join();
    }

    // What the log gets of a callback, all of it in the next step of the main thread
    template <class... Args>
    std::string heard(const Args&... callbackAndArguments) {
        fromJava(callbackAndArguments...);
        EXPECT_EQ(logged(), "");
        ThreadManager::instance()->mainThreadRunloop(0);
        return logged();
    }

    static java::Value object(const char* className, std::map<std::string, java::Value> fields) {
        const auto made = std::make_shared<java::Object>(className);
        made->fields = std::move(fields);
        return made;
    }
    static java::Value list(std::vector<java::Value> items) {
        const auto made = std::make_shared<java::Object>("java/util/ArrayList");
        made->items = std::move(items);
        return made;
    }
    const java::Value null;

private:
    template <class Parameter, class Arg>
    Parameter toJava(const Arg& arg) {
        if constexpr (std::is_pointer_v<Parameter>) {
            return static_cast<Parameter>(machine.newReference(arg));
        } else {
            return arg;
        }
    }
};

using namespace std::string_literals;

// The first of them comes before the game has a thread manager.
TEST_F(KorvCallbacks, ReachTheDefaultDelegatesOnTheMainThread) {
    const auto product = object("Product", {{"sku", "s"s}, {"title", "t"s}, {"price", "1 $"s}});
    const std::pair<std::string, std::string> cases[] = {
        {heard(KORV_CALLBACK(onLoadServerDataDidFinished), "%s😀"s),
         "KorvServiceDelegate::loadServerDataDidFinished('%s😀')"},
        {heard(KORV_CALLBACK(onLoadPromoBannersDidFinished), null),
         "KorvServiceDelegate::loadPromoBannersDidFinished('')"},
        {heard(KORV_CALLBACK(onLoadProductsDidFinished), list({product, product})),
         "KORVBillingDelegate::loadProductsDidFinished({sku: s; title: t; price: 1 $}, {sku: s; title: t; price: 1 "
         "$})"},
        {heard(KORV_CALLBACK(onLoadProductsDidFinished), null), "KORVBillingDelegate::loadProductsDidFinished()"},
        {heard(KORV_CALLBACK(onPurchaseComplete), "a"s, "b"s, "c"s),
         "KorvService::sendAFEvent('purchase', 'a')\nKORV: KORVBillingDelegate::purchaseComplete('a', 'b', 'c')"},
        {heard(KORV_CALLBACK(onPurchaseFail), "a"s, "b"s), "KORVBillingDelegate::purchaseFail('a', 'b')"},
        {heard(KORV_CALLBACK(onReceivedNotification), -3, "a"s, "b"s, 1),
         "KORVNotificationServiceDelegate::receivedNotification(-3, 'a', 'b', local)"},
        {heard(KORV_CALLBACK(onClickOnNotification), 4, "a"s, "b"s, 2, "c"s),
         "KORVNotificationServiceDelegate::clickOnNotification(4, 'a', 'b', server)"},
        {heard(KORV_CALLBACK(onVitrineLoadComplete), 1, 0, list({})),
         "KORVVitrineDelegate::vitrineLoadComplete(showcase, false) "},
        {heard(KORV_CALLBACK(onVitrineLoadComplete), 0, 1, list({product})),
         "KORVVitrineDelegate::vitrineLoadComplete(banner, true) \nKORV: "
         "KORVVitrineDelegate::vitrineAppBannersLoadDataComplete"},
        {heard(KORV_CALLBACK(onVitrineViewComplete), 2), "KORVVitrineDelegate::vitrineDidClose(banner) "},
        {heard(KORV_CALLBACK(onVitrineNoAd), 1), "KORVVitrineDelegate::vitrineLoadDataFail(showcase, no ad) "},
        {heard(KORV_CALLBACK(onQuilloSupportError), "a"s), "KORVQuilloSupportDelegate::quilloSupportError('a')"},
        {heard(KORV_CALLBACK(onQuilloSupportClose)), "KORVQuilloSupportDelegate::quilloSupportClose()"},
        {heard(KORV_CALLBACK(onQuilloSupportTicketResponse), 1),
         "KORVQuilloSupportDelegate::quilloSupportTicketResponse('true')"},
    };
    for (const auto& [lines, expected] : cases) EXPECT_EQ(lines, "KORV: " + expected + "\n");
}

TEST_F(KorvCallbacks, ProductsComeWithAllTheirFields) {
    struct : KORVBillingDelegate {
        void loadProductsDidFinished(const std::vector<KORVPurchaseItem>& products) override { got = products; }
        std::vector<KORVPurchaseItem> got;
    } store;
    KORVBilling::delegate = &store;
    const auto full = object("Product", {{"sku", "a"s},
                                         {"price", "b"s},
                                         {"title", "c"s},
                                         {"type", "d"s},
                                         {"description", "e"s},
                                         {"priceValue", 0.99},
                                         {"currencyCode", "f"s}});
    heard(KORV_CALLBACK(onLoadProductsDidFinished), list({full, null, object("Product", {{"sku", "bare"s}})}));

    ASSERT_EQ(store.got.size(), 2u);
    const KORVPurchaseItem& item = store.got[0];
    EXPECT_EQ(item.sku + item.price + item.title + item.type + item.description + item.currencyCode, "abcdef");
    EXPECT_EQ(item.priceValue, 0.99);
    EXPECT_EQ(store.got[1].sku + store.got[1].title, "bare");
}

TEST_F(KorvCallbacks, BannersKeepTheirPlacesInJavasList) {
    struct : KORVVitrineDelegate {
        void vitrineAppBannersLoadDataComplete(const std::vector<KORVVitrineAppBanner>& banners) override {
            for (const auto& one : banners)
                got << one.index << " " << one.imageName << " '" << one.title << "' " << one.rating << "; ";
        }
        std::ostringstream got;
    } showcase;
    KORVVitrine::delegate = &showcase;
    const auto whole = object("Banner", {{"getTitle", "a"s}, {"getRating", 4.5f}});
    const auto withoutTitle = object("Banner", {{"getRating", 2.f}});
    heard(KORV_CALLBACK(onVitrineLoadComplete), 0, 1, list({whole, null, withoutTitle}));
    EXPECT_EQ(showcase.got.str(), "0 banner_0.png 'a' 4.5; 2 banner_2.png '' 2; ");
}

TEST_F(KorvCallbacks, ADelegateThatLeftMeanwhileIsNotCalled) {
    auto delegate = std::make_unique<KorvServiceDelegate>();
    KorvService::delegate = delegate.get();
    fromJava(KORV_CALLBACK(onLoadServerDataDidFinished), "a"s);
    KorvService::delegate = nullptr;
    delegate.reset();
    ThreadManager::instance()->mainThreadRunloop(0);
    EXPECT_EQ(logged(), "");
}

TEST_F(KorvCallbacks, AdvertisingIsAnnouncedToObservers) {
    struct : KORVProtocol {
        void advertisingLoaded() override { got += "loaded "; }
        void advertisingFinished(bool success) override { got += success ? "seen " : "left "; }
        std::string got;
    } observer;
    Observer<KORVProtocol>::add(&observer);
    fromJava(KORV_CALLBACK(onKorvAdvertisingLoaded));
    for (const int flag : {1, 2}) fromJava(KORV_CALLBACK(onKorvAdvertisingFinished), flag);
    EXPECT_EQ(observer.got, "");
    ThreadManager::instance()->mainThreadRunloop(0);
    EXPECT_EQ(observer.got, "loaded seen left ");
}

}  // namespace
