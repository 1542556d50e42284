/*
 * Tests which texts readInt() takes for a number, and that a failure leaves the target as it was.
 */
#include "Common/Numbers.h"

#include <gtest/gtest.h>

TEST(Numbers, ATextMustBeginWithANumberThatFits) {
    // A leading zero doesn't mean octal: "010" gives 10, not 8.
    const std::pair<const char*, int> good[] = {{"0", 0},    {" \t+12;5", 12},        {"-7.9", -7},
                                                {"010", 10}, {"2147483647", INT_MAX}, {"-2147483648", INT_MIN}};
    for (const auto& [text, expected] : good) {
        int number = 99;
        EXPECT_TRUE(readInt(text, &number)) << text;
        EXPECT_EQ(number, expected);
    }
    for (const char* text : {"", " ", "-", "x1", "2147483648", "-2147483649", "99999999999999999999999"}) {
        int number = 99;
        EXPECT_FALSE(readInt(text, &number)) << text;
        EXPECT_EQ(number, 99);
    }
}
