#pragma once

#include <map>
#include <string>

namespace korv {

// Purchases through the games-service SDK. The arguments reach it as they are.
struct KORVBilling {
    static void getProductsInfo(const std::map<std::string, std::string>& products);  // nothing for none
    static void buyItem(const std::string& product, const std::string& details);
    static void restoreTransaction();
    static void closePayment(const std::string& product, const std::string& details);
    static void addSamsungProductPrice(const std::string& product, const std::string& currency, double price);

    // Not on this platform:
    static void checkPendingPayment() {}
    static void forcePromoInappsVisible() {}
};

}  // namespace korv
