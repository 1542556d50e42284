/*
 * Connects the game to the support library: registers as its delegate, has it check the tickets on
 * a timer, and passes each report on to the observers of KORVProtocol.
 */
#include "System/SupportManager.h"

#include "QK/KORV/android/KORVProtocol.h"
#include "QK/Observer/Observer.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "engine/Director.h"

using korv::KORVQuilloSupport;

namespace {

const char* const scheduleKey = "qui_lo_support_schedule";
constexpr float ticketCheckSeconds = 300;

engine::Scheduler& scheduler() { return *engine::Director::getInstance()->getScheduler(); }

}  // namespace

void SupportManager::init() {
    // The service's answers wait for the main thread, which is the one that makes this manager.
    ThreadManager::instance();

    KORVQuilloSupport::init(GRAVETIDE_SUPPORT_KEY);
    KORVQuilloSupport::delegate = instance();
    // The key and this object together name the timer, and the destructor needs the same pair to
    // remove it.
    scheduler().schedule([](float) { KORVQuilloSupport::checkTickets(0); }, instance(), scheduleKey, ticketCheckSeconds,
                         engine::Scheduler::forever, 0, false);
}

SupportManager::~SupportManager() {
    // The library keeps a plain pointer, so it must be given its default delegate back before this
    // object is gone.
    KORVQuilloSupport::delegate = KORVQuilloSupport::defaultDelegate();
    scheduler().unschedule(scheduleKey, this);
}

void SupportManager::show() { showWithCategoryAndText("", ""); }

void SupportManager::showWithCategoryAndText(const std::string& category, const std::string& text) {
    KORVQuilloSupport::show(category, text);
}

void SupportManager::quilloSupportClose() {
    KORVQuilloSupport::checkTickets(0);
    quilloSupportTicketResponse(false);
}

void SupportManager::quilloSupportTicketResponse(bool answered) {
    // Stored first, so that an observer calling hasTicketResponse gets the value it is being told.
    ticketResponse = answered;
    Observer<KORVProtocol>::notify(this, &KORVProtocol::supportTicketResponse, answered);
}
