/*
 * Splits, joins, trims and cleans texts. Splitting and replacing rest on the engine's explode and
 * stringReplace, and split adds the rule about empty pieces that its callers count on. Work that
 * must count characters goes through UTF-32 and back, so that no character is cut in half; the
 * rest handles bytes.
 */
#include "Utils/StrUtils.h"

#include <algorithm>

#include "QK/Debug/QKLog.h"
#include "QK/QKString.h"
#include "Utils/UnicodeUtils.h"

namespace {

// As in every locale of the device; also a no-break space stays.
bool isBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

// One body for both widths of text. The separator stands only between parts, so no parts give an
// empty text.
template <class String>
String joined(const std::vector<String>& parts, const String& separator) {
    String text;
    for (size_t i = 0; i < parts.size(); ++i) {
        if (i > 0) text += separator;
        text += parts[i];
    }
    return text;
}

}  // namespace

std::vector<std::string> StrUtils::split(const std::string& text, const std::string& delimiter) {
    std::vector<std::string> pieces;
    explode(text, delimiter, &pieces);
    // Set aside before the empty pieces are erased, so that an empty rest survives. The result
    // therefore has at least one piece, and callers may use back().
    const std::string rest = std::move(pieces.back());
    pieces.pop_back();
    pieces.erase(std::remove(pieces.begin(), pieces.end(), std::string()), pieces.end());
    pieces.push_back(rest);
    return pieces;
}

std::string StrUtils::glue(const std::vector<std::string>& parts, const std::string& separator) {
    return joined(parts, separator);
}

std::u32string StrUtils::glue(const std::vector<std::u32string>& parts, const std::string& separator) {
    std::u32string wideSeparator;
    // With both in UTF-32, the size of the joined text is its number of characters, which
    // shrinkTextForLabel needs.
    UnicodeUtils::UTF8ToUTF32(separator, wideSeparator);
    return joined(parts, wideSeparator);
}

std::string StrUtils::replace(const std::string& text, const std::string& searched, const std::string& replacement) {
    return stringReplace(text, searched, replacement);
}

std::map<std::string, std::string> StrUtils::getParamsMap(const std::string& text) {
    std::map<std::string, std::string> params;
    QK_ASSERT(text.size() >= 2, "StrUtils::getParamsMap error, str is too short: " << text);
    if (text.size() < 2) return params;
    // The outer braces are dropped by position, unchecked. Keys and values must hold no comma, as
    // it would end the pair.
    for (const std::string& piece : split(text.substr(1, text.size() - 2), ",")) {
        const size_t colon = piece.find(':');
        // A pair with nothing before or behind its colon is skipped.
        if (colon == piece.npos || colon < 1 || colon + 1 >= piece.size()) continue;
        // Both are quoted. Of one byte there is nothing left.
        const std::string key = colon > 2 ? piece.substr(1, colon - 2) : "";
        // For "hp":"10" the colon is at 4 of 9 bytes: the key is the 2 bytes from 1, the value the
        // 2 bytes from 6. The check keeps the length from wrapping below 0. A repeated key keeps
        // its last value.
        params[key] = colon + 3 < piece.size() ? piece.substr(colon + 2, piece.size() - colon - 3) : "";
    }
    return params;
}

int StrUtils::getLinesCount(const std::string& text) {
    // An empty text counts as one line, and a line feed at the end opens another.
    return 1 + static_cast<int>(std::count(text.begin(), text.end(), '\n'));
}

std::string StrUtils::removeNbsp(const std::string& text) { return stringReplace(text, "\xC2\xA0", " "); }

std::string StrUtils::ltrim(std::string text) {
    text.erase(text.begin(), std::find_if_not(text.begin(), text.end(), isBlank));
    return text;
}

std::string StrUtils::rtrim(std::string text) {
    // base() points just behind the last character that is not blank; in a blank text that is the
    // beginning, so everything goes.
    text.erase(std::find_if_not(text.rbegin(), text.rend(), isBlank).base(), text.end());
    return text;
}

std::string StrUtils::trim(std::string text) { return ltrim(rtrim(std::move(text))); }

std::string StrUtils::processTypedText(std::string text, int maxLength) {
    std::u32string characters;
    UnicodeUtils::UTF8ToUTF32(text, characters);
    // Cut before the spaces are merged, so the result can be shorter than the limit: "a  b" with 3
    // gives "a" and one space.
    if (maxLength >= 0 && static_cast<size_t>(maxLength) < characters.size()) characters.resize(maxLength);
    const auto end = std::unique(characters.begin(), characters.end(),
                                 [](char32_t previous, char32_t next) { return previous == U' ' && next == U' '; });
    characters.erase(end, characters.end());
    text.clear();
    UnicodeUtils::UTF32ToUTF8(characters, text);
    return text;
}
