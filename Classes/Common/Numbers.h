#pragma once

#include <climits>
#include <cstdint>
#include <cstdlib>
#include <string>

// Towards zero. What doesn't fit becomes the nearest int, and NaN becomes 0: a plain conversion of these is undefined.
inline int toInt(double value) {
    if (!(value > INT_MIN)) return value <= INT_MIN ? INT_MIN : 0;
    return value < INT_MAX ? static_cast<int>(value) : INT_MAX;
}

// The decimal number that a text begins with, blanks and a sign before it allowed; 0 when there is none.
inline int readInt(const std::string& text) {
    return toInt(static_cast<double>(std::strtoll(text.c_str(), nullptr, 10)));
}

// The same for a text that must begin with a number: false when there is none, or it doesn't fit.
inline bool readInt(const std::string& text, int* number) {
    char* end = nullptr;
    const long long value = std::strtoll(text.c_str(), &end, 10);
    if (end == text.c_str() || value < INT_MIN || value > INT_MAX) return false;
    *number = static_cast<int>(value);
    return true;
}

// Sums and products of times and offsets wrap as they always did on the devices.
inline int wrappingSum(int a, int b) { return static_cast<int>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b)); }
inline int wrappingDifference(int a, int b) {
    return static_cast<int>(static_cast<uint32_t>(a) - static_cast<uint32_t>(b));
}
inline int wrappingProduct(int a, int b) {
    return static_cast<int>(static_cast<uint32_t>(a) * static_cast<uint32_t>(b));
}
