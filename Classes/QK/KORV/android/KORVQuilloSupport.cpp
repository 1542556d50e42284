/*
 * Opens the SDK's support screen and has Java check its tickets; errors, closing and ticket
 * responses come back through the callbacks to the delegate.
 */
#include "QK/KORV/android/KORVQuilloSupport.h"

#include "QK/KORV/android/EasyJNI.h"
#include "QK/KORV/android/KORVLog.h"
#include "QK/KORV/android/ServiceCall.h"

namespace korv {

void KORVQuilloSupportDelegate::quilloSupportError(const std::string& message) {
    KORVLOG("KORVQuilloSupportDelegate::quilloSupportError('%s')", message.c_str());
}

void KORVQuilloSupportDelegate::quilloSupportClose() { KORVLOG("KORVQuilloSupportDelegate::quilloSupportClose()"); }

// Does not pass the answer on to KORVProtocol::supportTicketResponse; observers hear nothing from
// this default.
void KORVQuilloSupportDelegate::quilloSupportTicketResponse(bool answered) {
    KORVLOG("KORVQuilloSupportDelegate::quilloSupportTicketResponse('%s')", answered ? "true" : "false");
}

KORVQuilloSupportDelegate* KORVQuilloSupport::defaultDelegate() {
    // Made at the first call and the same ever after, so the pointer in KORVCallbacks.cpp can
    // start with it while statics are still being set up, and it stays valid at exit.
    static auto* const forever = new KORVQuilloSupportDelegate();
    return forever;
}

void KORVQuilloSupport::init(const std::string& key) {
    EasyJNI::callStaticVoidMethod(serviceClass, "initQuilloSupport", key);
    delegate = defaultDelegate();
}

void KORVQuilloSupport::show(const std::string& category, const std::string& text) {
    EasyJNI::callStaticVoidMethod(serviceClass, "openQuilloSupportWithCategoryAndText", category, text);
}

void KORVQuilloSupport::checkTickets(double value) {
    EasyJNI::callStaticVoidMethod(serviceClass, "checkQuilloSupportTickets", value);
}

}  // namespace korv
