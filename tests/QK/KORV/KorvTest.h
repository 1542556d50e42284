#pragma once

#include <gtest/gtest.h>

#include "java/Answers.h"
#include "java/Machine.h"
#include "support/ConsoleLog.h"

inline const std::string service = "xy/lynx/korvservice/KorvServiceCpp";

// The bridge between a Java side that answers as a phone would, and a log. No reference may be left over.
class KorvTest : public testing::Test {
protected:
    KorvTest() { java::installAnswers(); }
    ~KorvTest() override { EXPECT_EQ(machine.liveLocalReferences(), 0); }

    // What has reached the SDK and the log since the last call
    std::string called() {
        std::string calls;
        for (const std::string& call : machine.calls) {
            if (call.compare(0, service.size(), service) == 0) calls += call.substr(service.size() + 1);
        }
        machine.calls.clear();
        return calls;
    }
    std::string logged() {
        const std::string text = log.text();
        return text.substr(std::exchange(read, text.size()));
    }

    java::Machine& machine = java::Machine::get();
    ConsoleLog log;
    size_t read = log.text().size();
};
