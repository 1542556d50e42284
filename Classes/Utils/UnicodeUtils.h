#pragma once

#include <map>
#include <string>
#include <unordered_set>
#include <vector>

// Texts are UTF-8; code that works on characters takes UTF-32, one code point per element.
class UnicodeUtils {
public:
    // False for anything that is not well-formed, with the output untouched. A zero character ends the output.
    static bool UTF8ToUTF32(const std::string& text, std::u32string& out);
    static bool UTF32ToUTF8(const std::u32string& text, std::string& out);

    // For texts that are shown whatever they hold: these believe each first byte about the length of its character.
    // The next one gives the character at the position and moves behind it: a space for a byte that begins none, -1
    // for a broken one.
    static int lengthOfUtf8(const std::string& text);
    static int nextOfUtf8(const std::string& text, int& position);

    // Replaces "<unicode>U+41U+42</unicode>" or "<unicode>\xD0\x90</unicode>" by the characters that it names.
    static std::string processUnicodeNotaiton(const std::string& text);

    UnicodeUtils() = delete;
};

class UnicodeNotationsHelper {
public:
    using Pieces = std::vector<std::string>;
    using Reader = std::string (*)(const Pieces&);

    static const std::map<std::string, Reader>& funcReaders();  // by the prefix of each character
    static std::string process(const std::string& text);
    static std::string processSequence(const std::string& sequence);  // what stands between the tags
    static void explode(const std::string& text, const std::string& delimiter, Pieces* out);

    // Both read up to the first piece of a wrong length.
    static std::string fromUPlusNotation(const Pieces& pieces);  // code points
    static std::string fromHexNotation(const Pieces& pieces);    // the bytes of UTF-8 itself

    UnicodeNotationsHelper() = delete;
};

// The hexadecimal number that a text begins with; blanks, a sign and "0x" before it are allowed. 0 when there is none,
// the largest number when it does not fit.
unsigned hexStrToUInt(const std::string& text);

// The characters of a text.
class UtfSet {
public:
    explicit UtfSet(const std::string& text);
    virtual ~UtfSet() = default;

    virtual const std::unordered_set<char32_t>& getSymbolsSet() const { return symbols; }
    bool contiene(char32_t symbol) const { return symbols.count(symbol) != 0; }

private:
    std::unordered_set<char32_t> symbols;
};
