/*
 * Builds, reads and strips the font and picture tags of rich text, converts colours to and from
 * hex digits, and fills level-dependent numbers into ability descriptions. Colours read from text
 * pass through colorOf, which splits one number into channels. The tag functions only search for
 * angle brackets and know no nesting. Malformed pictures, brackets and number formats raise an
 * assertion and still give a result: the line is skipped, or the text comes back as far as it was
 * done, or empty for too many numbers.
 */
#include <fmt/core.h>

#include <cctype>
#include <cmath>
#include <cstdlib>

#include "Common/Numbers.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKString.h"
#include "Utils/StrUtils.h"
#include "Utils/UnicodeUtils.h"

using engine::Color3;
using engine::Color4;

namespace {

// The alpha is in the top byte: 0x80ff4000 gives red 255, green 64, blue 0 and alpha 128. Six
// digits leave that byte 0.
Color4 colorOf(unsigned argb) {
    return {static_cast<uint8_t>(argb >> 16), static_cast<uint8_t>(argb >> 8), static_cast<uint8_t>(argb),
            static_cast<uint8_t>(argb >> 24)};
}

}  // namespace

std::string HTML::colorBeginTag(const std::string& color) { return "<font color=\"#" + color + "\">"; }

std::string HTML::color(const std::string& text, const std::string& color, const std::string& surroundingColor) {
    const std::string span = colorBeginTag(color) + text + "</font>";
    // Spans are not nested: the outer one is closed first and opened again behind the text. The
    // caller's own end tag then closes the reopened one.
    return surroundingColor.empty() ? span : "</font>" + span + colorBeginTag(surroundingColor);
}

std::string StrUtils::coloredString(const std::string& text, const std::string& color) {
    return HTML::color(text, color, "");
}

std::string StrUtils::coloredSubString(const std::string& surroundingColor, const std::string& text,
                                       const std::string& color) {
    return HTML::color(text, color, surroundingColor);
}

std::string StrUtils::stringFromColor(const Color3& color) {
    return fmt::format("{:02x}{:02x}{:02x}", color.r, color.g, color.b);
}

Color3 StrUtils::colorFromString(const std::string& text) {
    const Color4 color = colorOf(hexStrToUInt(text));
    return {color.r, color.g, color.b};
}

Color4 StrUtils::color4bFromString(const std::string& text) { return colorOf(hexStrToUInt(text)); }

Color4 StrUtils::colorFromSharpAtBeginString(const std::string& text) {
    const bool opaque = text.size() == 7;
    // The length is checked first, so that reading the first two characters stays inside the text.
    if ((!opaque && text.size() != 9) || text[0] != '#' || !std::isxdigit(static_cast<unsigned char>(text[1]))) {
        return {255, 255, 255, 255};
    }
    Color4 color = colorOf(hexStrToUInt("0x" + text.substr(1)));
    // Six digits came out of colorOf with alpha 0, which would be invisible.
    if (opaque) color.a = 255;
    return color;
}

void StrUtils::removeHtmlTag(std::string& text, const std::string& name, size_t start, int count) {
    for (;;) {
        // Every turn searches from the start again, so closing tags are reached only when no
        // opening one is left. A positive count may therefore be used up by opening tags alone.
        size_t open = text.find("<" + name, start);
        if (open == text.npos) open = text.find("</" + name, start);
        if (open == text.npos) return;
        const size_t close = text.find('>', open);
        // A tag that is never closed takes the rest of the text with it.
        text.erase(open, close == text.npos ? close : close + 1 - open);
        if (count > 0 && --count == 0) return;
    }
}

bool StrUtils::removeLastHtmlTag(std::string& text, size_t lowestEnd) {
    const size_t close = text.rfind('>');
    const size_t open = text.rfind('<');
    // An opening bracket behind the last closing one belongs to an unfinished tag, and then
    // nothing is removed.
    if (close == text.npos || close < lowestEnd || open == text.npos || open > close) return false;
    text.erase(open, close + 1 - open);
    return true;
}

std::string StrUtils::removeHtmlTags(const std::string& text, size_t start) {
    std::string bare = text.substr(0, start);
    bool paired = true;
    for (size_t at = bare.size(); at < text.size() && paired; ++at) {
        if (text[at] == '<') {
            // Lands on the closing bracket, which the loop's step then passes. When there is none,
            // that step wraps to 0, and only the flag ends the loop.
            at = text.find('>', at);
            paired = at != text.npos;
        } else {
            paired = text[at] != '>';
            bare += text[at];
        }
    }
    if (paired) return bare;
    qkAssertFailed(__FILE__, __func__, 616, "Wrong html format for text " + text);
    return text;
}

std::string StrUtils::shadowString(const std::string& text, bool fixedLength) {
    const float length = static_cast<float>(UnicodeUtils::lengthOfUtf8(text));
    // A third of the length, rounded: 10 characters give 3 marks, 5 give 2, and a single one gives
    // none.
    return std::string(fixedLength ? 3 : static_cast<size_t>(std::round(length / 3)), '?');
}

std::vector<std::pair<std::string, std::string>> StrUtils::splitLinesByImages(const std::string& text,
                                                                              const std::string& image) {
    std::vector<std::pair<std::string, std::string>> lines;
    for (std::string& line : split(text, "\\n")) {
        // Matches by the beginning, so "coin" also finds a picture called "coins". Only the first
        // match in a line is taken out.
        const size_t open = line.find("<img=" + image);
        if (open == line.npos) continue;
        const size_t close = line.find('>', open);
        if (close == line.npos) {
            qkAssertFailed(__FILE__, __func__, 743, "Failed to find icon tag end.");
            continue;
        }
        std::string tag = line.substr(open, close + 1 - open);
        line.erase(open, tag.size());
        lines.emplace_back(std::move(tag), std::move(line));
    }
    return lines;
}

namespace {

// "2.5" and "2,5" read alike. Without a separator any number of C is allowed, an exponent too.
double coefficientOf(const std::string& text) {
    const size_t separator = text.find_first_of(".,");
    if (separator == text.npos) return std::strtod(text.c_str(), nullptr);
    const std::string whole = text.substr(0, separator);
    const std::string fraction = text.substr(separator + 1, 6);
    // The number of digits sets the divisor, so leading zeros count: "2.05" has the fraction "05"
    // and gives 5 / 100.
    const double part = readInt(fraction) / std::pow(10.0, fraction.size());
    // The sign is read from the text, because the whole part of "-0.5" is 0 and has lost it.
    return StrUtils::ltrim(whole)[0] == '-' ? readInt(whole) - part : readInt(whole) + part;
}

}  // namespace

std::string StrUtils::getImpactDescription(const std::string& text, int level, bool increase) {
    std::string result = text;
    for (size_t open = 0; (open = result.find("{#", open)) != result.npos;) {
        const size_t inside = open + 2;
        // Searched from the beginning, as the pairs before this one are already replaced. An end
        // mark that stands before the opening one is a format error.
        const size_t close = result.find("#}");
        if (close == result.npos || close < inside) {
            qkAssertFailed(__FILE__, __func__, 764, "bad ability desc format");
            return result;
        }
        std::vector<std::string> pieces;
        explode(result.substr(inside, close - inside), ";", &pieces);
        // A semicolon behind the last number leaves an empty piece, which is not a coefficient.
        if (pieces.back().empty()) pieces.pop_back();
        if (pieces.size() > 3) {
            qkAssertFailed(__FILE__, __func__, 788, "Too many coeffs");
            return "";
        }
        double coefficients[3] = {};
        for (size_t i = 0; i < pieces.size(); ++i) coefficients[i] = coefficientOf(pieces[i]);
        const auto valueAt = [&coefficients](int at) {
            return std::round(coefficients[0] + coefficients[1] * at + coefficients[2] * at * at);
        };
        double value = valueAt(level);
        // Both values are rounded before the subtraction, so the growth matches the numbers shown.
        // "{#1;0.5#}" at level 3 is 2.5, shown as 3; level 2 gives 2, so the increase is "+ 1". At
        // level 0 it is 0.
        if (increase) value -= valueAt(level > 0 ? level - 1 : 0);
        const std::string shown = (increase ? "+ " : "") + std::to_string(toInt(value));
        result.replace(open, close + 2 - open, shown);
        // Goes on behind the inserted number.
        open += shown.size();
    }
    return result;
}
