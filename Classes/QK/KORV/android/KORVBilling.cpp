/*
 * Sends the game's purchase requests to Java and supplies the delegate's default reactions. The
 * requests return nothing: what the store answers arrives through the callbacks in
 * KORVCallbacks.cpp, which pass it to the delegate. The JNI signature beside each method name must
 * match the arguments of with() in type and order.
 */
#include "QK/KORV/android/KORVBilling.h"

#include "QK/KORV/android/KORVLog.h"
#include "QK/KORV/android/KorvService.h"
#include "QK/KORV/android/ServiceCall.h"

namespace korv {

// Joins the products as "{sku: a; title: b; price: c}, {sku: ...}". KORVLOG takes 511 characters
// at most and the text around the list uses 46, so a list of more than 465 leaves no line.
void KORVBillingDelegate::loadProductsDidFinished(const std::vector<KORVPurchaseItem>& products) {
    std::string text;
    for (const KORVPurchaseItem& item : products) {
        if (!text.empty()) text += ", ";
        text += "{sku: " + item.sku + "; title: " + item.title + "; price: " + item.price + "}";
    }
    KORVLOG("KORVBillingDelegate::loadProductsDidFinished(%s)", text.c_str());
}

// The analytics event carries only the product. An override that does not call this one sends no
// such event.
void KORVBillingDelegate::purchaseComplete(const std::string& product, const std::string& details,
                                           const std::string& extra) {
    KorvService::sendAFEvent("purchase", product);
    KORVLOG("KORVBillingDelegate::purchaseComplete('%s', '%s', '%s')", product.c_str(), details.c_str(), extra.c_str());
}

void KORVBillingDelegate::purchaseFail(const std::string& product, const std::string& details) {
    KORVLOG("KORVBillingDelegate::purchaseFail('%s', '%s')", product.c_str(), details.c_str());
}

void KORVBilling::getProductsInfo(const std::map<std::string, std::string>& products) {
    if (products.empty()) return;
    // %d needs an int, and size() is wider than that on 64-bit devices.
    KORVLOG("KORVBilling::getProductsInfo. list size is %d", static_cast<int>(products.size()));
    ServiceCall("getProductsInfo", "(Ljava/util/ArrayList;)V").with(ServiceCall::PairList{products});
}

void KORVBilling::buyItem(const std::string& product, const std::string& details) {
    KORVLOG("KORVBilling::buyItem(%s, %s)", product.c_str(), details.c_str());
    ServiceCall("buyItem", "(Ljava/lang/String;Ljava/lang/String;)V").with(product, details);
}

void KORVBilling::restoreTransaction() {
    KORVLOG("KORVBilling::restoreTransaction()");
    ServiceCall("restoreTransaction", "()V").with();
}

void KORVBilling::closePayment(const std::string& product, const std::string& details) {
    KORVLOG("KORVBilling::closePayment(%s, %s)", product.c_str(), details.c_str());
    ServiceCall("closePayment", "(Ljava/lang/String;Ljava/lang/String;)V").with(product, details);
}

void KORVBilling::addSamsungProductPrice(const std::string& product, const std::string& currency, double price) {
    KORVLOG("KORVBilling::addSamsungProductPrice(%s, %s, %f)", product.c_str(), currency.c_str(), price);
    ServiceCall("addSamsungProductPrice", "(Ljava/lang/String;Ljava/lang/String;D)V").with(product, currency, price);
}

}  // namespace korv
