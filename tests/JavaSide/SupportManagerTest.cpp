/*
 * Checks when the support manager asks for answers to tickets and how long it remembers one. The
 * fixture is itself an observer of the manager and collects its reports, while the scheduler is
 * stepped by hand and the entries are called as Java would call them.
 */
#include "System/SupportManager.h"

#include "QK/KORV/KorvTest.h"
#include "QK/KORV/android/KORVCallbacks.h"
#include "QK/KORV/android/KORVProtocol.h"
#include "QK/Observer/Observer.h"
#include "engine/Director.h"
#include "java/JniHelper.h"

namespace {

class Support : public KorvTest, public KORVProtocol {
protected:
    Support() {
        SupportManager::init();
        EXPECT_EQ(called().rfind("initQuilloSupport(", 0), 0u);
        Observer<KORVProtocol>::add(this, SupportManager::instance());
    }

    void supportTicketResponse(bool answered) override { reports.push_back(answered); }

    static void pass(int seconds) {
        // Steps of one second, so that a timer gets its turns as it would in frames, and not one
        // large leap.
        for (int i = 0; i < seconds; ++i) engine::Director::getInstance()->getScheduler()->update(1);
    }

    JNIEnv* const env = java::JniHelper::getEnv();
    std::vector<bool> reports;
};

TEST_F(Support, AsksForTicketsEveryFiveMinutesWhileItLives) {
    pass(298);
    EXPECT_EQ(called(), "");
    // That makes 602 s in all: the marks at 300 and 600 are passed with two seconds to spare.
    pass(304);
    EXPECT_EQ(called(), "checkQuilloSupportTickets(0)checkQuilloSupportTickets(0)");

    delete SupportManager::instance();
    pass(600);
    KORV_CALLBACK(onQuilloSupportClose)(env, nullptr);
    EXPECT_EQ(called(), "");
}

TEST_F(Support, AnAnswerCountsUntilTheScreenCloses) {
    SupportManager& support = *SupportManager::instance();
    KORV_CALLBACK(onQuilloSupportTicketResponse)(env, nullptr, JNI_TRUE);
    KORV_CALLBACK(onQuilloSupportError)(env, nullptr, nullptr);
    support.show();
    EXPECT_EQ(called(), R"(openQuilloSupportWithCategoryAndText("", ""))");
    EXPECT_TRUE(support.hasTicketResponse());

    KORV_CALLBACK(onQuilloSupportClose)(env, nullptr);
    EXPECT_EQ(called(), "checkQuilloSupportTickets(0)");
    EXPECT_FALSE(support.hasTicketResponse());
    // Neither the error nor the opening of the screen made a report; closing it did, and also
    // asked for tickets again.
    EXPECT_EQ(reports, (std::vector{true, false}));
}

}  // namespace
