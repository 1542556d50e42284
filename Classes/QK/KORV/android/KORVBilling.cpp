#include "QK/KORV/android/KORVBilling.h"

#include "QK/KORV/android/KORVLog.h"
#include "QK/KORV/android/ServiceCall.h"

namespace korv {

void KORVBilling::getProductsInfo(const std::map<std::string, std::string>& products) {
    if (products.empty()) return;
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
