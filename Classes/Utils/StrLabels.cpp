/*
 * Shortens texts that are too large for a label. shortenedOnce takes one step for the loop in
 * stripLabelContent, which measures again after each. shrinkTextForLabel lays the text out once,
 * counts the characters that do not fit and replaces them by dots.
 */
#include <algorithm>

#include "Utils/StrUtils.h"
#include "Utils/UnicodeUtils.h"

std::string (*StrUtils::layOutLabelText)(const std::string& text, float lineWidth, const char* font) = nullptr;

namespace {

// More than there is takes nothing away.
void dropLast(std::u32string& text, size_t count) {
    if (count <= text.size()) text.resize(text.size() - count);
}

void removeTagsInTheLast(std::string& text, size_t bytes) {
    // Each removal shortens the text, so the limit is worked out anew. The size check keeps the
    // subtraction from wrapping.
    while (bytes <= text.size() && StrUtils::removeLastHtmlTag(text, text.size() - bytes)) {
    }
}

}  // namespace

std::string StrUtils::shortenedOnce(const std::string& text) {
    int end = 0;
    // A text of 40 characters keeps 29, one of 10 keeps 9, so 30 passes empty any text. An empty
    // one gives -1 and skips the loop.
    const int kept = std::min(UnicodeUtils::lengthOfUtf8(text), 30) - 1;
    for (int i = 0; i < kept; ++i) UnicodeUtils::nextOfUtf8(text, end);
    return text.substr(0, end);
}

std::string StrUtils::shrinkTextForLabel(const std::string& prefix, const std::string& text, float lineWidth,
                                         const char* font, unsigned lastLineLimit, unsigned linesLimit) {
    const std::string shown = layOutLabelText ? layOutLabelText(prefix + text, lineWidth, font) : prefix + text;
    std::vector<std::u32string> lines;
    for (const std::string& line : split(shown, "\n")) {
        // At least one line is kept, as lines.back() below needs it.
        if (lines.size() >= std::max(linesLimit, 1u)) break;
        UnicodeUtils::UTF8ToUTF32(line, lines.emplace_back());
    }
    const int length = UnicodeUtils::lengthOfUtf8(shown);
    const int keptLength = static_cast<int>(glue(lines, "\n").size());
    const size_t cut = std::max(length - keptLength, 0);
    // Signed, since a last line of 25 characters with a limit of 20 gives -5, and so an overflow
    // of 5.
    const int64_t room = int64_t{lastLineLimit} - static_cast<int64_t>(lines.back().size());
    const size_t overflow = std::max<int64_t>(-room, 0);

    std::string rest = text;
    removeHtmlTag(rest, "font", 0, 0);
    if (cut == 0 && overflow == 0) return rest;

    // Else a cut through a tag would show half of it.
    if (cut > 0) removeTagsInTheLast(rest, cut);
    if (overflow > 0) removeTagsInTheLast(rest, overflow);
    std::u32string characters;
    UnicodeUtils::UTF8ToUTF32(rest, characters);
    dropLast(characters, cut);
    dropLast(characters, overflow);
    // The dots need three places: with room for 2 one more character goes, with no room three.
    dropLast(characters, 3 - std::clamp<int64_t>(room, 0, 3));
    characters += U"...";
    UnicodeUtils::UTF32ToUTF8(characters, rest);
    return rest;
}
