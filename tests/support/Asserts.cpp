/*
 * Routes the log's assertion reports into the tests: while an ExpectedAsserts exists they are
 * collected for take, otherwise each fails the running test at the place it came from. One object
 * at a time may exist, since a new one clears what was heard.
 */
#include "support/Asserts.h"

#include <gtest/gtest.h>

#include <mutex>

#include "QK/Debug/QKLog.h"

namespace {

std::mutex lock;  // assertions come from any thread
ExpectedAsserts* expecting = nullptr;
std::vector<std::string> heard;

void onAssert(const QKLog::AssertReport& report) {
    std::lock_guard<std::mutex> hold(lock);
    if (expecting) {
        heard.push_back(report.at("message"));
    } else {
        ADD_FAILURE_AT(report.at("file").c_str(), std::stoi(report.at("line")))
            << "unexpected assertion in " << report.at("func") << ": " << report.at("message");
    }
}

}  // namespace

ExpectedAsserts::ExpectedAsserts() {
    std::lock_guard<std::mutex> hold(lock);
    expecting = this;
    heard.clear();
}

ExpectedAsserts::~ExpectedAsserts() {
    std::lock_guard<std::mutex> hold(lock);
    expecting = nullptr;
    for (const std::string& message : heard) ADD_FAILURE() << "unexpected assertion: " << message;
}

std::vector<std::string> ExpectedAsserts::take() {
    std::lock_guard<std::mutex> hold(lock);
    // Moving out leaves the list empty, so the destructor reports just what came afterwards.
    return std::move(heard);
}

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    QKLog::assertListener = onAssert;
    return RUN_ALL_TESTS();
}
