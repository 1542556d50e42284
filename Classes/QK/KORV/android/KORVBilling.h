#pragma once

#include <map>
#include <string>
#include <vector>

namespace korv {

// One product of the store.
struct KORVPurchaseItem {
    std::string sku;
    std::string price;  // as it is shown
    std::string title;
    std::string type;
    std::string description;
    double priceValue = 0;
    std::string currencyCode;
};

// Hears from the store, on the main thread. By itself it logs, and reports a purchase to the analytics.
class KORVBillingDelegate {
public:
    virtual ~KORVBillingDelegate() = default;

    virtual void loadProductsDidFinished(const std::vector<KORVPurchaseItem>& products);
    virtual void purchaseComplete(const std::string& product, const std::string& details, const std::string& extra);
    virtual void purchaseFail(const std::string& product, const std::string& details);
};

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

    static KORVBillingDelegate* delegate;  // not owned
};

}  // namespace korv
