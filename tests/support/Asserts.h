#pragma once

#include <string>
#include <vector>

// Assertions that a test provokes on purpose. Any other QK_ASSERT fails the test that is running.
//     ExpectedAsserts asserts;
//     manager.perform({}, 0);
//     EXPECT_EQ(asserts.take(), std::vector<std::string>{"Functor can't be NULL!"});
class ExpectedAsserts {
public:
    ExpectedAsserts();
    ~ExpectedAsserts();  // what was not taken fails the test

    std::vector<std::string> take();  // the messages since the last call, oldest first
};
