#include "KorvTest.h"
#include "QK/KORV/android/KORVAd.h"
#include "QK/KORV/android/KORVBilling.h"
#include "QK/KORV/android/KORVMetric.h"
#include "QK/KORV/android/KORVQuilloSupport.h"
#include "QK/KORV/android/KORVUser.h"
#include "QK/KORV/android/KORVVitrine.h"
#include "QK/KORV/android/KorvService.h"

using namespace korv;

namespace {

using KorvCalls = KorvTest;

TEST_F(KorvCalls, EachFindsItsJavaMethodAndWritesItsLine) {
    static const KorvService::Params params{{"b", "2"}, {"a", "😀"}};
    constexpr auto showcase = KORVVitrineEntityType::Showcase;
    const struct {
        void (*call)();
        std::string java, line;
    } cases[] = {
        {[] { KorvService::flurryEvent("%s"); }, R"(flurryEvent("%s"))", "KorvService::flurryEvent('%s')"},
        {[] { KorvService::flurryEvent("e", params); }, R"(flurryEvent("e", {a: "😀", b: "2"}))",
         "KorvService::flurryEvent('e', params.size = 2)"},
        {[] { KorvService::flurryEventStart("e", {}); }, R"(flurryEventStart("e", java/util/HashMap))",
         "KorvService::flurryEventStart('e', params.size = 0)"},
        {[] { KorvService::flurryEventStop("e", {}); }, R"(flurryEventStop("e", java/util/HashMap))",
         "KorvService::flurryEventStop('e', params.size = 0)"},
        {[] { KorvService::sendGAEvent("a", "b", "c", 5000000000); }, R"(sendGAEvent("a", "b", "c", 5000000000))",
         "KorvService::sendGAEvent('a', 'b', 'c', 5000000000)"},
        {[] { KorvService::sendGAScreen("a"); }, R"(sendGAScreen("a"))", "KorvService::sendGAScreen('a')"},
        {[] { KorvService::sendGASocEvent("a", "b", "c"); }, R"(sendGASocEvent("a", "b", "c"))",
         "KorvService::sendGASocEvent('a', 'b', 'c')"},
        {[] { KorvService::sendGATimings("a", -4, "b", "c"); }, R"(sendGATimings("a", -4, "b", "c"))",
         "KorvService::sendGATimings('a', -4, 'b', 'c')"},
        {[] { KorvService::sendAFEvent("a", ""); }, R"(sendAFEvent("a", ""))", "KorvService::sendAFEvent('a', '')"},
        {[] { KorvService::sendHandleException("a"); }, R"(sendHandleException("a", null))",
         "KorvService::sendHandleException('a')"},
        {[] { KorvService::sendHandleException("a", "b"); }, R"(sendHandleException("a", "b"))",
         "KorvService::sendHandleException('a', 'b')"},
        {[] { KorvService::markUserAsCheater(1, 2); }, "markUserAsCheater(1, 2, null)",
         "KorvService::markUserAsCheater(1, 2)"},
        {[] { KorvService::markUserAsCheater(1, 2, "a"); }, R"(markUserAsCheater(1, 2, "a"))",
         "KorvService::markUserAsCheater(1, 2, 'a')"},
        {[] { KORVBilling::getProductsInfo(params); },
         R"(getProductsInfo([{first: "a", second: "😀"}, {first: "b", second: "2"}]))",
         "KORVBilling::getProductsInfo. list size is 2"},
        {[] { KORVBilling::getProductsInfo({}); }, "", ""},
        {[] { KORVBilling::buyItem("a", "b"); }, R"(buyItem("a", "b"))", "KORVBilling::buyItem(a, b)"},
        {KORVBilling::restoreTransaction, "restoreTransaction()", "KORVBilling::restoreTransaction()"},
        {[] { KORVBilling::closePayment("a", "b"); }, R"(closePayment("a", "b"))", "KORVBilling::closePayment(a, b)"},
        {[] { KORVBilling::addSamsungProductPrice("a", "b", 1.5); }, R"(addSamsungProductPrice("a", "b", 1.5))",
         "KORVBilling::addSamsungProductPrice(a, b, 1.500000)"},
        {[] { KORVVitrine::setShowcaseTitle("a"); }, R"(vitrineSetTitle("a"))", "KORVVitrine::setShowcaseTitle(a)"},
        {[] { KORVVitrine::openAppBanner(3); }, "vitrineOpenAppBanner(3)", "KORVVitrine::openAppBanner(3)"},
        {[] { KORVVitrine::loadData(showcase); }, "vitrineLoadData(1)", "KORVVitrine::loadData(1)"},
        {[] { KORVVitrine::open(showcase); }, "vitrineOpen(1)", "KORVVitrine::open(1)"},
        {[] { KORVVitrine::close(showcase); }, "vitrineClose(1)", "KORVVitrine::close(1)"},
        {[] { KORVVitrine::release(KORVVitrineEntityType(5)); }, "vitrineRelease(5)", "KORVVitrine::release(5)"},
        {[] { KORVQuilloSupport::init("k"); }, R"(initQuilloSupport("k"))", ""},
        {[] { KORVQuilloSupport::show("a", "b"); }, R"(openQuilloSupportWithCategoryAndText("a", "b"))", ""},
        {[] { KORVQuilloSupport::checkTickets(0); }, "checkQuilloSupportTickets(0)", ""},
        {[] { KORVUser::isAuthorized(); }, "isAuthorized()", ""},
        {KORVAd::show, "showKorvAd()", ""},
        {KORVAd::showOnlyVideoAd, "canShowOnlyVideoAd()", ""},
        {[] { KORVMetric::addMetric(1, 2, 3, 4); }, "addMetric(1, 2, 3, 4)", ""},
    };
    for (const auto& one : cases) {
        one.call();
        EXPECT_EQ(called(), one.java);
        EXPECT_EQ(logged(), one.line.empty() ? "" : "KORV: " + one.line + "\n");
    }
}

TEST_F(KorvCalls, ALineThatIsTooLongIsDroppedButTheCallIsMade) {
    const size_t around = std::string("KorvService::sendGAScreen('')").size();
    for (const size_t length : {511, 512}) {
        KorvService::sendGAScreen(std::string(length - around, 'x'));
        EXPECT_NE(called(), "");
        EXPECT_EQ(logged().empty(), length == 512);
    }
}

TEST_F(KorvCalls, WhatJavaThrowsEndsOnlyThatCall) {
    const auto fail = [](auto, auto) -> java::Value { throw java::Exception(); };
    machine.on("java/util/HashMap", "put", "(Ljava/lang/Object;Ljava/lang/Object;)Ljava/lang/Object;", fail);
    machine.on("android/util/Pair", "<init>", "(Ljava/lang/Object;Ljava/lang/Object;)V", fail);
    machine.on(service, "sendGAScreen", "(Ljava/lang/String;)V", fail);

    KorvService::flurryEvent("e", {{"a", "1"}, {"b", "2"}});
    KORVBilling::getProductsInfo({{"a", "1"}, {"b", "2"}});
    KorvService::sendGAScreen("a");
    KORVBilling::restoreTransaction();
    EXPECT_EQ(called(), R"(sendGAScreen("a")restoreTransaction())");
}

TEST_F(KorvCalls, StartingTheSupportPutsTheDefaultDelegateBack) {
    struct Deaf : KORVQuilloSupportDelegate {
        void quilloSupportClose() override {}
    } deaf;
    KORVQuilloSupport::delegate = &deaf;
    KORVQuilloSupport::init("k");
    KORVQuilloSupport::delegate->quilloSupportClose();
    EXPECT_EQ(logged(), "KORV: KORVQuilloSupportDelegate::quilloSupportClose()\n");
}

TEST(KorvWithoutJava, CallsDoNothing) {
    KorvService::flurryEvent("e", {{"a", "1"}});
    KORVBilling::getProductsInfo({{"a", "1"}});
    EXPECT_FALSE(KORVUser::isAuthorized());
    EXPECT_EQ(KORVUser::getLastAuthorizedUserId(), "");
}

}  // namespace
