#include <gtest/gtest.h>

#include <cstdio>

namespace {

// Part of every test program. Tests count on a fresh process each, which a program started by itself doesn't give them.
// Says so at each failed test rather than at the end, which a crash may keep it from reaching.
class SharedProcess : public testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo& test) override {
        if (test.result()->Failed() && testing::UnitTest::GetInstance()->test_to_run_count() > 1) {
            std::puts("Perhaps this failed only because tests share a process here. ./test NAME gives each its own.");
        }
    }
};

[[maybe_unused]] const bool listens = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new SharedProcess);
    return true;
}();

}  // namespace
