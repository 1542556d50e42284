/*
 * Converts between UTF-8 and UTF-32, walks through UTF-8 that may be broken, and decodes
 * characters written as hexadecimal numbers between tags. leadOf() is the base for everything that
 * reads UTF-8; the strict conversion adds its own checks to the lenient nextOfUtf8(). For the
 * notations, process() finds the tags, processSequence() picks a reader by prefix, and the reader
 * turns each piece into a code point or a byte with hexStrToUInt().
 */
#include "Utils/UnicodeUtils.h"

#include <algorithm>
#include <climits>
#include <cstdint>

#include "QK/Debug/QKLog.h"
#include "QK/QKString.h"

namespace {

// Surrogates, 0xD800 to 0xDFFF, are not characters, nor is anything above 0x10FFFF.
bool isCharacter(char32_t c) { return c < 0xD800 || (c > 0xDFFF && c <= 0x10FFFF); }

// How many bytes a character has by its first one, and which bits of that byte belong to it.
struct Lead {
    int length;
    unsigned mask;
};

Lead leadOf(char c) {
    const unsigned byte = static_cast<unsigned char>(c);
    if (byte < 0x80) return {1, 0x7F};
    for (int length = 2; length <= 6; ++length) {
        const unsigned mask = 0x7Fu >> length;
        // For length 2 the mask is 0x1F and the bits above it must be 0xC0: 0xD0 fits and
        // contributes 0x10. A byte such as 0x90, which only continues a character, fits no length.
        if ((byte & ~mask) == (0xFF00u >> length & 0xFF)) return {length, mask};
    }
    // The mask of 0 is the mark that callers test; the length of 1 lets them go on with the next
    // byte.
    return {1, 0};  // begins no character
}

const char openingTag[] = "<unicode>";
const char closingTag[] = "</unicode>";

}  // namespace

int UnicodeUtils::nextOfUtf8(const std::string& text, int& position) {
    const size_t at = static_cast<size_t>(position);
    const Lead lead = leadOf(text[at]);
    // The position moves by the full length even when the character turns out broken or cut off,
    // so it can end up behind the text. Callers must compare it with the size before the next
    // call.
    position += lead.length;
    if (lead.mask == 0) return ' ';
    unsigned symbol = static_cast<unsigned char>(text[at]) & lead.mask;
    for (size_t i = at + 1; i < at + lead.length; ++i) {
        if (i >= text.size() || (text[i] & 0xC0) != 0x80) return -1;
        // Each following byte adds six bits: 0xD0 0x90 is 0x10, then 0x400 + 0x10 = 0x410. Six
        // bytes give 31 bits at most, which an int still holds.
        symbol = (symbol << 6) + (text[i] & 0x3F);
    }
    return static_cast<int>(symbol);
}

int UnicodeUtils::lengthOfUtf8(const std::string& text) {
    int count = 0;
    // Takes the same steps as nextOfUtf8(), so the count is the number of calls that walk through
    // the text. A character cut off at the end counts as one.
    for (size_t at = 0; at < text.size(); at += leadOf(text[at]).length) ++count;
    return count;
}

bool UnicodeUtils::UTF8ToUTF32(const std::string& text, std::u32string& out) {
    // The smallest character that needs so many bytes: a longer form than necessary is ill-formed.
    static const int smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    std::u32string symbols;
    symbols.reserve(text.size());
    for (int at = 0; static_cast<size_t>(at) < text.size();) {
        const Lead lead = leadOf(text[at]);
        if (lead.mask == 0 || lead.length > 4) return false;
        const int symbol = nextOfUtf8(text, at);
        // The -1 of a broken character falls below every entry too. 0xC0 0x80 gives 0, which is
        // less than 0x80, and is refused as too long a form.
        if (symbol < smallest[lead.length] || !isCharacter(symbol)) return false;
        symbols += static_cast<char32_t>(symbol);
    }
    // find() gives npos when there is no zero, and the smaller number is then the size. The cut
    // comes after the loop, so broken bytes behind a zero still make the call fail.
    symbols.resize(std::min(symbols.size(), symbols.find(U'\0')));
    out = std::move(symbols);
    return true;
}

bool UnicodeUtils::UTF32ToUTF8(const std::u32string& text, std::string& out) {
    std::string bytes;
    for (const char32_t c : text) {
        if (!isCharacter(c)) return false;
        if (c < 0x80) {
            bytes += static_cast<char>(c);
            continue;
        }
        const int following = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
        // The cast keeps the low eight bits. For 0x410 one byte follows: 0x3FC0 | 0x10 ends in
        // 0xD0, and the loop adds 0x80 | 0x10 = 0x90.
        bytes += static_cast<char>(0xFF00 >> (following + 1) | c >> 6 * following);
        for (int i = following - 1; i >= 0; --i) bytes += static_cast<char>(0x80 | (c >> 6 * i & 0x3F));
    }
    bytes.resize(std::min(bytes.size(), bytes.find('\0')));
    out = std::move(bytes);
    return true;
}

std::string UnicodeUtils::processUnicodeNotaiton(const std::string& text) {
    return UnicodeNotationsHelper::process(text);
}

const std::map<std::string, UnicodeNotationsHelper::Reader>& UnicodeNotationsHelper::funcReaders() {
    static const std::map<std::string, Reader> readers = {{"U+", fromUPlusNotation}, {"\\x", fromHexNotation}};
    return readers;
}

std::string UnicodeNotationsHelper::process(const std::string& text) {
    const size_t openingSize = sizeof openingTag - 1;
    const size_t closingSize = sizeof closingTag - 1;
    std::string result = text;
    for (size_t open = 0; (open = result.find(openingTag, open)) != result.npos;) {
        const size_t inside = open + openingSize;
        const size_t close = result.find(closingTag, inside);
        if (close == result.npos) break;  // not ours: the text stays as it is
        const std::string decoded = processSequence(result.substr(inside, close - inside));
        result.replace(open, close + closingSize - open, decoded);
        // The text before the tag may end in the beginning of another, so the search goes back by
        // the length of one, but not past the start.
        open -= std::min(open, openingSize);  // what was decoded can complete another tag
    }
    return result;
}

std::string UnicodeNotationsHelper::processSequence(const std::string& sequence) {
    // The map is sorted, so "U+" is tried before "\x", and a sequence that holds both is read by
    // the first alone.
    for (const auto& [prefix, reader] : funcReaders()) {
        if (sequence.find(prefix) == sequence.npos) continue;
        Pieces pieces;
        // The erase below relies on a piece in front of the first prefix, even an empty one:
        // "U+41U+42" is "", "41" and "42".
        explode(sequence, prefix, &pieces);
        pieces.erase(pieces.begin());  // what stands before the first prefix
        return reader(pieces);
    }
    // Without a known prefix only the tags disappear.
    return sequence;
}

void UnicodeNotationsHelper::explode(const std::string& text, const std::string& delimiter, Pieces* out) {
    ::explode(text, delimiter, out);
}

std::string UnicodeNotationsHelper::fromUPlusNotation(const Pieces& pieces) {
    std::u32string symbols;
    for (const std::string& piece : pieces) {
        if (piece.empty() || piece.size() > 8) {
            qkAssertFailed(__FILE__, __func__, 63, "UnicodeNotationsHelper::fromUPlusNotation error, charStr " + piece);
            break;
        }
        symbols += static_cast<char32_t>(hexStrToUInt(piece));
    }
    std::string text;
    // One number that is not a character, such as D800, makes the conversion fail, and the whole
    // sequence becomes empty.
    UnicodeUtils::UTF32ToUTF8(symbols, text);
    return text;
}

std::string UnicodeNotationsHelper::fromHexNotation(const Pieces& pieces) {
    std::string bytes;
    for (const std::string& piece : pieces) {
        if (piece.empty() || piece.size() > 2) {
            qkAssertFailed(__FILE__, __func__, 80, "UnicodeNotationsHelper::fromHexNotation error, charStr " + piece);
            break;
        }
        // A piece is one byte, not one character: "D0" and "90" together make the character 0x410.
        bytes += static_cast<char>(hexStrToUInt(piece));
    }
    return bytes;
}

unsigned hexStrToUInt(const std::string& text) {
    const char* at = text.c_str();
    while (*at == ' ' || (*at >= '\t' && *at <= '\r')) ++at;
    const bool negative = *at == '-';
    if (*at == '-' || *at == '+') ++at;
    if (at[0] == '0' && (at[1] == 'x' || at[1] == 'X')) at += 2;
    uint64_t value = 0;
    for (;; ++at) {
        const char c = *at | 0x20;
        if (*at >= '0' && *at <= '9') {
            value = value * 16 + (*at - '0');
        } else if (c >= 'a' && c <= 'f') {
            value = value * 16 + (c - 'a' + 10);
        } else {
            break;
        }
        // Tested after each digit, so the 64-bit value cannot overflow however long the text is.
        // The largest number is returned even after a minus.
        if (value > UINT_MAX) return UINT_MAX;
    }
    // A minus wraps around as unsigned numbers do: "-1" is 4294967295.
    return negative ? -static_cast<unsigned>(value) : static_cast<unsigned>(value);
}

UtfSet::UtfSet(const std::string& text) {
    std::u32string characters;
    // The result is not needed: a text that is not well-formed leaves the characters, and so the
    // set, empty.
    UnicodeUtils::UTF8ToUTF32(text, characters);
    symbols.insert(characters.begin(), characters.end());
}
