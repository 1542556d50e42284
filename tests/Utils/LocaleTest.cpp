/*
 * Runs one set of text and number checks under three C locales, while the global C++ locale writes
 * numbers the German way. The expected texts are the same for the three, so a helper that lets
 * either locale into what it reads or writes fails here. SetUp must switch both before the checks
 * run.
 */
#include <gtest/gtest.h>

#include <clocale>
#include <locale>

#include "QK/QKFormat/QKFmt.h"
#include "QK/QKProfiler.h"
#include "QK/QKString.h"
#include "Utils/GameUtils/GameUtils.h"
#include "Utils/StrUtils.h"
#include "Utils/UnicodeUtils.h"
#include "support/Asserts.h"

namespace {

// 1.234,5
struct GermanNumbers : std::numpunct<char> {
    char do_decimal_point() const override { return ','; }
    char do_thousands_sep() const override { return '.'; }
    std::string do_grouping() const override { return "\3"; }
};

// C and C++ each have a locale of their own.
class LocaleTest : public testing::TestWithParam<const char*> {
protected:
    void SetUp() override {
        setenv("LOCPATH", TEST_LOCALES, 1);
        ASSERT_TRUE(setlocale(LC_ALL, GetParam()));
        // The locale owns the facet and deletes it, so nothing else may.
        std::locale::global(std::locale(std::locale(), new GermanNumbers));
    }
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Languages, LocaleTest, testing::Values("C", "de_DE.UTF-8", "tr_TR.UTF-8"));

TEST_P(LocaleTest, ChangesNoText) {
    EXPECT_EQ(StrUtils::getShortedNumber(1999), "1.9K");
    EXPECT_EQ(StrUtils::getValRounded(12345, 1), "12.3K");
    // With level 2 the first marker is 1.6 + 0.5 * 2 = 2.6, which rounds to 3; point and comma
    // both read as decimal signs.
    EXPECT_EQ(StrUtils::getImpactDescription("{#1.6;0,5#} {#25e-1#} {#1000000#}", 2, false), "3 3 1000000");
    EXPECT_EQ(StrUtils::trim("\xC2\x85 a\xC2\xA0"), "\xC2\x85 a\xC2\xA0");
    EXPECT_EQ(StrUtils::numberToRoman(1994), "MCMXCIV");
    EXPECT_EQ(hexStrToUInt("FFIi"), 255u);
    EXPECT_EQ(formatHugeNumber(1234567), "1 234 567");
    EXPECT_EQ(QKFmt("{} {:.2f}", 1234567, 1234.5), "1234567 1234.50");
    EXPECT_EQ(QKProfiler().delta().substr(0, 2), "0.");

    ExpectedAsserts asserts;
    GameUtils::splitMoney(1234567, 0.5f, {0.4f});
    EXPECT_EQ(asserts.take(),
              std::vector<std::string>{"totalMod is below 0: -10, eventMod: 0.5, subscriptionMod: 0.4"});
}
