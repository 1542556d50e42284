/*
 * Small text helpers. explode() and implode() undo each other for the same delimiter, and
 * stringReplace() is built from the two: it cuts the text at the pattern and glues the pieces with
 * the replacement. The char form of replaceAllOccurrences() makes that single pass, while the
 * string form also searches what it has inserted and leaves to the single pass what could go on
 * for ever. declension() asks QKUniqData for the device's language.
 */
#include "QK/QKString.h"

#include <cxxabi.h>

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <memory>
#include <sstream>

#include "QK/AndroidLogStream.h"
#include "QK/UniqData/QKUniqData.h"

int QKTime() { return static_cast<int>(std::time(nullptr)); }

std::string declension(int n, std::string one, std::string few, std::string many) {
    // Other languages get by with two forms, and few serves as their plural.
    if (QKUniqData::instance()->getDeviceLanguage() != "ru") return n == 1 ? one : few;
    const int digit = n % 10;
    const int lastTwo = n % 100;
    // In Russian 10 to 20 take many whatever their last digit: 12 gives many, but 22 gives few and
    // 21 gives one.
    if (digit == 0 || digit > 4 || (lastTwo >= 10 && lastTwo <= 20)) return many;
    return digit <= 1 ? one : few;
}

std::string formatHugeNumber(int n) {
    std::ostringstream text;
    // The facet goes into this stream's own locale, so numbers printed elsewhere keep their
    // format.
    text.imbue(std::locale(text.getloc(), new MyFacet<char>));
    text << n;
    return text.str();
}

void explode(const std::string& text, const std::string& delimiter, std::vector<std::string>* parts) {
    if (!parts) return;
    size_t start = 0;
    // An empty delimiter would be found again and again without moving start, so the text then
    // stays in one piece.
    if (!delimiter.empty()) {
        for (size_t end; (end = text.find(delimiter, start)) != text.npos; start = end + delimiter.size()) {
            parts->push_back(text.substr(start, end - start));
        }
    }
    // The tail counts even when it is empty: "a,b," cut at "," gives "a", "b" and "".
    parts->push_back(text.substr(start));
}

void implode(std::string& result, const std::string& glue, std::vector<std::string>& parts) {
    result.clear();
    for (size_t i = 0; i < parts.size(); ++i) {
        if (i > 0) result += glue;
        result += parts[i];
    }
}

std::string stringReplace(std::string text, const std::string& pattern, const std::string& replacement) {
    std::vector<std::string> parts;
    explode(text, pattern, &parts);
    implode(text, replacement, parts);
    return text;
}

bool replaceAllOccurrences(std::string& text, const std::string& pattern, const std::string& replacement) {
    if (pattern.empty() || text.find(pattern) == text.npos) return false;
    // Some pairs bring the pattern back for ever, as "bbaa" does for "ab".
    const bool holdsPattern = replacement.find(pattern) != replacement.npos;
    // Zero skips the loop below; otherwise this bounds the pairs that never come to an end.
    size_t replacementsLeft = holdsPattern ? 0 : 100 * text.size();
    std::string rest(text.rbegin(), text.rend());  // reversed: it is read, and grows, at its end
    text.clear();
    while (replacementsLeft > 0 && !rest.empty()) {
        text += rest.back();
        rest.pop_back();
        // Only the end of text can be a new match. The replacement goes back to the unread part,
        // so it can match together with what stands before it: "ab" replaced by "b" turns "aab"
        // into "ab" and then into "b".
        if (!endswith(text, pattern)) continue;
        text.resize(text.size() - pattern.size());
        rest.append(replacement.rbegin(), replacement.rend());
        --replacementsLeft;
    }
    // Something is left in rest only if the loop was skipped or used up its replacements.
    text += stringReplace(std::string(rest.rbegin(), rest.rend()), pattern, replacement);
    return true;
}

bool replaceAllOccurrences(std::string& text, const std::string& pattern, char replacement) {
    if (pattern.empty() || text.find(pattern) == text.npos) return false;
    text = stringReplace(text, pattern, std::string(1, replacement));
    return true;
}

bool contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }

bool startsWith(std::string_view text, std::string_view prefix) { return text.substr(0, prefix.size()) == prefix; }

bool endswith(const std::string& text, const std::string& suffix) {
    // The sizes are compared first, because the subtraction would wrap round for a longer suffix.
    return suffix.size() <= text.size() && text.compare(text.size() - suffix.size(), suffix.size(), suffix) == 0;
}

std::string lowerCase(std::string text) {
    for (char& letter : text) {
        // Bytes of multi-byte UTF-8 letters lie outside this range and stay as they are.
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    }
    return text;
}

void replaceAllUnprintableCharacters(std::string& text, char replacement) {
    for (char& c : text) {
        const unsigned char byte = static_cast<unsigned char>(c);
        const bool kept = byte == 0 || byte == '\t' || byte == '\n' || byte == '\r' || (byte >= ' ' && byte <= '~');
        // This goes byte by byte, so a two-byte UTF-8 letter becomes two replacements.
        if (!kept) c = replacement;
    }
}

std::string className(const std::type_info& type) {
    const char* mangled = type.name();
    if (*mangled == '*') ++mangled;  // marks a class that is local to its file
    // The demangler allocates its result with malloc, hence std::free. It gives null for a name it
    // can't read, and then the raw name is returned.
    const std::unique_ptr<char, void (*)(void*)> plain(abi::__cxa_demangle(mangled, nullptr, nullptr, nullptr),
                                                       std::free);
    return plain ? plain.get() : mangled;
}
