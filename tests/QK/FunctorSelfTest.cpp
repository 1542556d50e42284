#include <gtest/gtest.h>

#include "QK/QKCallManager/QKFunctorTest.h"

// The developer menu's self-test: whatever it asserts fails this test.
TEST(QKFunctorTest, ReportsNothingHoweverOftenItRuns) {
    QKFunctorTest();
    QKFunctorTest();
}
