#include "QK/QKString.h"

#include <algorithm>
#include <ctime>
#include <sstream>

#include "QK/AndroidLogStream.h"
#include "QK/UniqData/QKUniqData.h"

int QKTime() { return static_cast<int>(std::time(nullptr)); }

std::string declension(int n, std::string one, std::string few, std::string many) {
    if (QKUniqData::instance()->getDeviceLanguage() != "ru") return n == 1 ? one : few;
    const int digit = n % 10;
    const int lastTwo = n % 100;
    if (digit == 0 || digit > 4 || (lastTwo >= 10 && lastTwo <= 20)) return many;
    return digit <= 1 ? one : few;
}

std::string formatHugeNumber(int n) {
    std::ostringstream text;
    text.imbue(std::locale(text.getloc(), new MyFacet<char>));
    text << n;
    return text.str();
}

void explode(const std::string& text, const std::string& delimiter, std::vector<std::string>* parts) {
    if (!parts) return;
    size_t start = 0;
    if (!delimiter.empty()) {
        for (size_t end; (end = text.find(delimiter, start)) != text.npos; start = end + delimiter.size()) {
            parts->push_back(text.substr(start, end - start));
        }
    }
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
    if (pattern.empty()) return text;
    for (size_t at = 0; (at = text.find(pattern, at)) != text.npos; at += replacement.size()) {
        text.replace(at, pattern.size(), replacement);
    }
    return text;
}

bool replaceAllOccurrences(std::string& text, const std::string& pattern, const std::string& replacement) {
    if (pattern.empty() || text.find(pattern) == text.npos) return false;
    if (replacement.find(pattern) != replacement.npos) {
        text = stringReplace(text, pattern, replacement);
        return true;
    }
    for (size_t at = 0; (at = text.find(pattern, at)) != text.npos;) {
        text.replace(at, pattern.size(), replacement);
        at -= std::min(at, pattern.size() - 1);  // a new occurrence can begin this far before the replacement
    }
    return true;
}

bool replaceAllOccurrences(std::string& text, const std::string& pattern, char replacement) {
    if (pattern.empty() || text.find(pattern) == text.npos) return false;
    text = stringReplace(text, pattern, std::string(1, replacement));
    return true;
}

bool endswith(const std::string& text, const std::string& suffix) {
    return suffix.size() <= text.size() && text.compare(text.size() - suffix.size(), suffix.size(), suffix) == 0;
}

void replaceAllUnprintableCharacters(std::string& text, char replacement) {
    for (char& c : text) {
        const unsigned char byte = static_cast<unsigned char>(c);
        const bool kept = byte == 0 || byte == '\t' || byte == '\n' || byte == '\r' || (byte >= ' ' && byte <= '~');
        if (!kept) c = replacement;
    }
}
