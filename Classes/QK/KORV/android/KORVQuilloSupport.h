#pragma once

#include <string>

namespace korv {

// Hears what happens on the support screen, on the main thread. By itself it only logs.
class KORVQuilloSupportDelegate {
public:
    virtual ~KORVQuilloSupportDelegate() = default;

    virtual void quilloSupportError(const std::string& message);
    virtual void quilloSupportClose();
    virtual void quilloSupportTicketResponse(bool answered);
};

// The games-service SDK's support screen and its tickets.
struct KORVQuilloSupport {
    static void init(const std::string& key);  // puts the default delegate back: install another one afterwards
    static void show(const std::string& category, const std::string& text);
    static void checkTickets(double value);

    static KORVQuilloSupportDelegate* defaultDelegate();  // never destroyed
    static KORVQuilloSupportDelegate* delegate;           // not owned
};

}  // namespace korv
