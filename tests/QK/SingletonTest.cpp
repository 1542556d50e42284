/*
 * Checks that Held is constructed once, and anew after its deletion.
 */
#include <gtest/gtest.h>

#include "QK/QKSingleton.h"

namespace {
int made = 0;
struct Held : QKSingleton<Held> {
    Held() { ++made; }
};
}  // namespace

TEST(QKSingleton, IsMadeOnceAndAgainAfterItsEnd) {
    Held* first = Held::instance();
    EXPECT_EQ(Held::instance(), first);
    EXPECT_EQ(made, 1);
    delete first;
    // The new object may get the old address, so only the count proves it new.
    EXPECT_NE(Held::instance(), nullptr);
    EXPECT_EQ(made, 2);
}
