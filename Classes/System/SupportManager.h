#pragma once

#include <string>

#include "QK/KORV/android/KORVQuilloSupport.h"
#include "QK/QKSingleton.h"

// The game's side of customer support: opens its screen, and asks every five minutes whether the player's tickets have
// an answer. The observers of KORVProtocol hear what it learns. Main thread only.
class SupportManager final : public QKSingleton<SupportManager>, public korv::KORVQuilloSupportDelegate {
public:
    static void init();  // once, at the start; without it the screen opens, but nothing comes back
    ~SupportManager() override;

    void show();
    void showWithCategoryAndText(const std::string& category, const std::string& text);
    bool hasTicketResponse() const { return ticketResponse; }

    void quilloSupportError(const std::string&) override {}
    void quilloSupportClose() override;
    void quilloSupportTicketResponse(bool answered) override;

private:
    bool ticketResponse = false;  // as last reported; an answer counts as read when the screen closes
};
