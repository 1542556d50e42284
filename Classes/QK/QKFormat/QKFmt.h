#pragma once

#include <fmt/xchar.h>

#include <string>

// QKFmt("{}/{}", 3, 10) is "3/10". A type of our own needs an fmt::formatter. A bad format, or a formatter that throws,
// is an assertion and gives the empty text.
// A single argument is a value and never read as a format: QKFmt("50 {") is "50 {".

std::string qkFormat(fmt::string_view format, fmt::format_args args);
std::wstring qkFormat(fmt::basic_string_view<wchar_t> format, fmt::wformat_args args);
std::string qkFormatValue(fmt::format_args value);

template <class First, class... Rest>
std::string QKFmt(fmt::string_view format, First&& first, Rest&&... rest) {
    return qkFormat(format, fmt::make_format_args(first, rest...));
}

template <class First, class... Rest>
std::wstring QKFmt(fmt::basic_string_view<wchar_t> format, First&& first, Rest&&... rest) {
    return qkFormat(format, fmt::make_format_args<fmt::wformat_context>(first, rest...));
}

template <class T>
std::string QKFmt(T&& value) {
    return qkFormatValue(fmt::make_format_args(value));
}
