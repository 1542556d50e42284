#include <gtest/gtest.h>

#include <stdexcept>

#include "QK/Debug/QKLog.h"
#include "QK/QKFormat/QKFmt.h"

struct Unprintable {};

template <class Char>
struct fmt::formatter<Unprintable, Char> : fmt::formatter<int, Char> {
    template <class Context>
    auto format(Unprintable, Context& context) const -> decltype(context.out()) {
        throw std::runtime_error("no text");
    }
};

TEST(QKFmt, FillsFormats) {
    EXPECT_EQ(QKFmt("{}/{}", 3, 10), "3/10");
    EXPECT_EQ(QKFmt(std::string("{1} {0:.1f} {name}"), 2.25, "a", fmt::arg("name", std::string("b"))), "a 2.2 b");
    EXPECT_EQ(QKFmt(L"{}/{}", 3, L"\u0436"), L"3/\u0436");
    EXPECT_EQ(QKFmt(1.5f), "1.5");
    const std::string text = "{} {";
    EXPECT_EQ(QKFmt(text), text) << "a single argument is no format";
    EXPECT_EQ(QKFmt("{}"), "{}");
}

TEST(QKFmt, ReportsWhatItCantFormat) {
    std::vector<std::string> reports;
    QKLog::assertListener = [&](const QKLog::AssertReport& report) {
        reports.push_back(report.at("func") + " " + report.at("line") + " " + report.at("message"));
    };
    EXPECT_EQ(QKFmt("{}/{}", 3), "");
    EXPECT_EQ(QKFmt("{}", Unprintable()), "");
    EXPECT_EQ(QKFmt(L"{", 3), L"");
    EXPECT_EQ(QKFmt(L"{}", Unprintable()), L"");
    const char* nothing = nullptr;
    EXPECT_EQ(QKFmt(nothing), "");
    EXPECT_EQ(QKFmt(Unprintable()), "");
    const std::vector<std::string> expected = {
        "QKFmt 16 Error:\"argument index out of range\" during format string: \"{}/{}\"",
        "QKFmt 18 internal unknown format string error",
        "QKFmt 28 Error:\"invalid format string\"",
        "QKFmt 30 internal unknown format string error",
        "QKFmt 40 string pointer is null",
        "QKFmt 42 internal unknown format string error",
    };
    EXPECT_EQ(reports, expected);
}
