/*
 * Does the formatting behind the QKFmt templates, which pass their arguments here in fmt's
 * type-erased form. Exceptions end here: each becomes a failed assertion, and the caller gets an
 * empty text.
 */
#include "QK/QKFormat/QKFmt.h"

#include "QK/Debug/QKLog.h"

namespace {

// Rewords one of fmt's messages and passes the others on unchanged.
std::string reasonOf(const fmt::format_error& error) {
    const std::string reason = error.what();
    return reason == "argument not found" ? "argument index out of range" : reason;
}

// Reports name the header: that is where callers find the call that failed.
void report(int line, const std::string& message) {
    qkAssertFailed("Classes/QK/QKFormat/QKFmt.h", "QKFmt", line, message);
}

const char unknownError[] = "internal unknown format string error";

}  // namespace

std::string qkFormat(fmt::string_view format, fmt::format_args args) {
    try {
        return fmt::vformat(format, args);
    } catch (const fmt::format_error& error) {
        // A string_view need not end with a zero byte, so the text is built from its size.
        report(16, "Error:\"" + reasonOf(error) + "\" during format string: \"" +
                       std::string(format.data(), format.size()) + "\"");
    } catch (...) {
        report(18, unknownError);
    }
    return {};
}

std::wstring qkFormat(fmt::basic_string_view<wchar_t> format, fmt::wformat_args args) {
    try {
        return fmt::vformat(format, args);
    } catch (const fmt::format_error& error) {
        // The message is a narrow string, so the wide format isn't quoted in it.
        report(28, "Error:\"" + reasonOf(error) + "\"");
    } catch (...) {
        report(30, unknownError);
    }
    return {};
}

std::string qkFormatValue(fmt::format_args value) {
    try {
        // The value is only an argument to this fixed format, so braces inside it aren't parsed.
        return fmt::vformat("{}", value);
    } catch (const fmt::format_error& error) {
        report(40, reasonOf(error));
    } catch (...) {
        report(42, unknownError);
    }
    return {};
}
