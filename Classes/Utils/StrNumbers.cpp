/*
 * Writes numbers for narrow places: counts and prices with a K, M or B suffix, Roman numerals, and
 * a price picked out of a longer text. The three shorteners each walk up a ladder of limits, and
 * the first that fits decides unit and decimals. They differ in rounding: counts are cut down,
 * prices mostly rounded, and getValRounded leaves the decimals to the caller. From a billion on,
 * the first two show a fixed localized text instead.
 */
#include <fmt/core.h>

#include <algorithm>
#include <cmath>

#include "QK/Debug/QKLog.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "Utils/StrUtils.h"

// Numbers are divided as floats: a number just below a million can count as one. fmt, unlike printf, writes the same in
// every locale.

namespace {

std::string withDecimals(double value, int decimals, const char* suffix) {
    // fmt refuses a negative precision, so it counts as 0.
    return fmt::format("{:.{}f}{}", value, std::max(decimals, 0), suffix);
}

std::string over9000() { return QKStringsFromAmf::instance()->getString("over9000").c_str(); }

}  // namespace

std::string StrUtils::getShortedNumber(int number) {
    const float value = static_cast<float>(number);
    // Negative numbers also end here and are written in full.
    if (number < 1000) return fmt::format("{}", number);
    // Cut to tenths before formatting, which would round: 1999 / 100 is floored to 19 and gives
    // 1.9, not 2.0.
    if (number < 10000) return withDecimals(std::floor(value / 100) / 10, 1, "K");
    if (number < 1000000) return fmt::format("{}K", static_cast<int>(value / 1000));
    if (number < 10000000) return withDecimals(std::floor(value / 100000) / 10, 1, "M");
    if (number < 1000000000) return fmt::format("{}M", static_cast<int>(value / 1000000));
    return over9000();
}

std::string StrUtils::getShortedPrice(int price) {
    const float value = static_cast<float>(price);
    if (price < 10000) return fmt::format("{}", price);
    // Ends just before one decimal would round up to "100.0K"; from here on the next line gives
    // "100K".
    if (price < 99949) return withDecimals(value / 1000, 1, "K");
    if (price < 1000000) return withDecimals(value / 1000, 0, "K");
    if (price < 9994999) return withDecimals(value / 1000000, 1, "M");
    if (price < 100000000) return withDecimals(value / 1000000, 0, "M");
    // The cast cuts instead of rounding: 150900000 is "150M".
    if (price < 1000000000) return fmt::format("{}M", static_cast<int>(value / 1000000));
    return over9000();
}

std::string StrUtils::getValRounded(int value, int precision) {
    const float number = static_cast<float>(value);
    // Compares the float, so 999999999, which becomes a billion as a float, is shown in B and not
    // as 1000 M.
    if (number >= 1000000000) return withDecimals(number / 1000000000, precision, "B");
    if (value >= 1000000) return withDecimals(number / 1000000, precision, "M");
    if (value >= 10000) return withDecimals(number / 1000, precision, "K");
    return fmt::format("{}", value);
}

std::string StrUtils::numberToRoman(unsigned number) {
    // Must stay in falling order, with the pairs such as CM among the single letters: 1994 becomes
    // M, CM, XC, IV. Zero takes nothing and gives an empty text.
    static const std::pair<unsigned, const char*> symbols[] = {
        {1000, "M"}, {900, "CM"}, {500, "D"}, {400, "CD"}, {100, "C"}, {90, "XC"}, {50, "L"},
        {40, "XL"},  {10, "X"},   {9, "IX"},  {5, "V"},    {4, "IV"},  {1, "I"},
    };
    QK_ASSERT(number != 0, "Wrong value");
    std::string roman;
    for (const auto& [value, symbol] : symbols) {
        for (; number >= value; number -= value) roman += symbol;
    }
    return roman;
}

std::string StrUtils::formatPrice(const std::string& text) {
    std::string price;
    bool hasSeparator = false;
    int decimals = 0;
    for (const char c : text) {
        if (c == ',' || c == '.') {
            if (hasSeparator) continue;
            hasSeparator = true;
        } else if (c < '0' || c > '9' || (hasSeparator && ++decimals > 2)) {
            continue;
        }
        price += c;
    }
    return price;
}
