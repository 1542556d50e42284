#include "support/ScreenTest.h"
TEST_F(ScreenTest, X) { EXPECT_EQ(balance(5), 10); savePicture("x"); }
