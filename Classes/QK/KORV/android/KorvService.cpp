#include "QK/KORV/android/KorvService.h"

#include "QK/KORV/android/KORVLog.h"
#include "QK/KORV/android/ServiceCall.h"

namespace korv {

namespace {

// method serves both as the Java name and as the name in the log. Only the number of parameters is
// logged, not their contents.
void eventWithParams(const char* method, const std::string& name, const KorvService::Params& params) {
    KORVLOG("KorvService::%s('%s', params.size = %d)", method, name.c_str(), static_cast<int>(params.size()));
    ServiceCall(method, "(Ljava/lang/String;Ljava/util/Map;)V").with(name, params);
}

}  // namespace

// data comes by value, so an override may change it or move from it. When the whole line passes
// KORVLOG's 511 characters, the log shows nothing of it.
void KorvServiceDelegate::loadServerDataDidFinished(std::string data) {
    KORVLOG("KorvServiceDelegate::loadServerDataDidFinished('%s')", data.c_str());
}

void KorvServiceDelegate::loadPromoBannersDidFinished(std::string data) {
    KORVLOG("KorvServiceDelegate::loadPromoBannersDidFinished('%s')", data.c_str());
}

// Calls Java's flurryEvent with the name alone. The overload below calls the one that takes a map,
// even when params is empty.
void KorvService::flurryEvent(const std::string& name) {
    KORVLOG("KorvService::flurryEvent('%s')", name.c_str());
    ServiceCall("flurryEvent", "(Ljava/lang/String;)V").with(name);
}

void KorvService::flurryEvent(const std::string& name, const Params& params) {
    eventWithParams("flurryEvent", name, params);
}

void KorvService::flurryEventStart(const std::string& name, const Params& params) {
    eventWithParams("flurryEventStart", name, params);
}

void KorvService::flurryEventStop(const std::string& name, const Params& params) {
    eventWithParams("flurryEventStop", name, params);
}

// value stays 64 bits wide on its way: %lld in the log, J in the signature.
void KorvService::sendGAEvent(const std::string& category, const std::string& action, const std::string& label,
                              long long value) {
    KORVLOG("KorvService::sendGAEvent('%s', '%s', '%s', %lld)", category.c_str(), action.c_str(), label.c_str(), value);
    ServiceCall("sendGAEvent", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;J)V")
        .with(category, action, label, value);
}

void KorvService::sendGAScreen(const std::string& name) {
    KORVLOG("KorvService::sendGAScreen('%s')", name.c_str());
    ServiceCall("sendGAScreen", "(Ljava/lang/String;)V").with(name);
}

void KorvService::sendGASocEvent(const std::string& network, const std::string& action, const std::string& target) {
    KORVLOG("KorvService::sendGASocEvent('%s', '%s', '%s')", network.c_str(), action.c_str(), target.c_str());
    ServiceCall("sendGASocEvent", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V")
        .with(network, action, target);
}

void KorvService::sendGATimings(const std::string& category, long long time, const std::string& name,
                                const std::string& label) {
    KORVLOG("KorvService::sendGATimings('%s', %lld, '%s', '%s')", category.c_str(), time, name.c_str(), label.c_str());
    ServiceCall("sendGATimings", "(Ljava/lang/String;JLjava/lang/String;Ljava/lang/String;)V")
        .with(category, time, name, label);
}

// KORVBillingDelegate::purchaseComplete comes through here, with "purchase" as the name and the
// product as the value.
void KorvService::sendAFEvent(const std::string& name, const std::string& value) {
    KORVLOG("KorvService::sendAFEvent('%s', '%s')", name.c_str(), value.c_str());
    ServiceCall("sendAFEvent", "(Ljava/lang/String;Ljava/lang/String;)V").with(name, value);
}

// Both overloads call the same Java method. nullptr stands for details that were not given, as
// distinct from details that are an empty text.
void KorvService::sendHandleException(const std::string& name) {
    KORVLOG("KorvService::sendHandleException('%s')", name.c_str());
    ServiceCall("sendHandleException", "(Ljava/lang/String;Ljava/lang/String;)V").with(name, nullptr);
}

void KorvService::sendHandleException(const std::string& name, const std::string& details) {
    KORVLOG("KorvService::sendHandleException('%s', '%s')", name.c_str(), details.c_str());
    ServiceCall("sendHandleException", "(Ljava/lang/String;Ljava/lang/String;)V").with(name, details);
}

// Here too one Java method serves both overloads, and its third argument is null when there are no
// details.
void KorvService::markUserAsCheater(int first, int second) {
    KORVLOG("KorvService::markUserAsCheater(%d, %d)", first, second);
    ServiceCall("markUserAsCheater", "(IILjava/lang/String;)V").with(first, second, nullptr);
}

void KorvService::markUserAsCheater(int first, int second, const std::string& details) {
    KORVLOG("KorvService::markUserAsCheater(%d, %d, '%s')", first, second, details.c_str());
    ServiceCall("markUserAsCheater", "(IILjava/lang/String;)V").with(first, second, details);
}

}  // namespace korv
