#include <gtest/gtest.h>

#include <unordered_map>

#include "QK/QKFormat/QKFmtContainer.h"
#include "support/Asserts.h"

using Texts = std::vector<std::string>;
using Values = std::unordered_map<std::string, int>;

TEST(QKFmtContainer, FindsValuesByName) {
    EXPECT_EQ(QKFmtContainer("{b} {a:+} {b}", Values{{"a", 1}, {"b", -2}, {"unused", 3}}), "-2 +1 -2");
    EXPECT_EQ(QKFmtContainer("{}", Values{{"only", 4}}), "4");
    EXPECT_EQ(QKFmtContainer("{{plain}}", Values{}), "{plain}");

    ExpectedAsserts asserts;
    EXPECT_EQ(QKFmtContainer("{c}", Values{{"a", 1}}), "");
    EXPECT_EQ(asserts.take().size(), 1u);
}

TEST(QKFmtContainer, TakesTenValuesAndNoMore) {
    Values values;
    for (int i = 0; i < 10; ++i) values["v" + std::to_string(i)] = i;
    EXPECT_EQ(QKFmtContainer("{v0}{v1}{v2}{v3}{v4}{v5}{v6}{v7}{v8}{v9}", values), "0123456789");

    ExpectedAsserts asserts;
    values["v10"] = 10;
    EXPECT_EQ(QKFmtContainer("{{plain}}", values), "{plain}");
    EXPECT_EQ(asserts.take(), Texts{"too many args 11"});
    EXPECT_EQ(QKFmtContainer("{v0}", values), "");
    EXPECT_EQ(asserts.take().size(), 2u);
}
