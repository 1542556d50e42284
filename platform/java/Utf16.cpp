/*
 * Converts text between UTF-8 and UTF-16 in two stateless functions that never fail: malformed
 * input turns into U+FFFD and the scan goes on behind it.
 */
#include "java/Utf16.h"

#include <cstdint>

namespace java {

std::vector<jchar> toUtf16(const std::string& utf8) {
    std::vector<jchar> units;
    units.reserve(utf8.size());
    for (size_t at = 0; at < utf8.size();) {
        const auto lead = static_cast<uint8_t>(utf8[at++]);
        // 0x80 to 0xBF only continue a character, and 0xC0 and 0xC1 could only begin overlong
        // pairs, so the overlong test below can skip two-byte forms.
        const int following = lead < 0x80   ? 0
                              : lead < 0xC2 ? -1
                              : lead < 0xE0 ? 1
                              : lead < 0xF0 ? 2
                              : lead < 0xF5 ? 3
                                            : -1;
        uint32_t character = following < 0 ? 0xFFFD : following == 0 ? lead : lead & (0x3F >> following);
        size_t end = at;
        for (int i = 0; i < following; i++, end++) {
            if (end >= utf8.size() || (utf8[end] & 0xC0) != 0x80) {
                // Beyond 0x10FFFF, so that the range check below rejects a sequence that is cut
                // short.
                character = 0xFFFFFFFF;
                break;
            }
            character = character << 6 | (utf8[end] & 0x3F);
        }
        const bool overlong = (following == 2 && character < 0x800) || (following == 3 && character < 0x10000);
        const bool surrogate = character >= 0xD800 && character < 0xE000;
        if (character > 0x10FFFF || overlong || surrogate) {
            character = 0xFFFD;  // for the lead byte alone: the next round looks at what follows it
        } else {
            at = end;
        }
        if (character >= 0x10000) {
            // 0xD7C0 is 0xD800 less 0x10000 >> 10, which saves a subtraction: U+1F600 gives
            // 0xD83D, then 0xDE00.
            units.push_back(static_cast<jchar>(0xD7C0 + (character >> 10)));
            character = 0xDC00 | (character & 0x3FF);
        }
        units.push_back(static_cast<jchar>(character));
    }
    return units;
}

std::string toUtf8(const jchar* units, size_t count) {
    std::string text;
    text.reserve(count);
    for (size_t i = 0; i < count; i++) {
        uint32_t character = units[i];
        if (character >= 0xD800 && character < 0xE000) {
            // A high half without its low one is replaced alone; the unit after it gets its own
            // round.
            const bool pair = character < 0xDC00 && i + 1 < count && units[i + 1] >= 0xDC00 && units[i + 1] < 0xE000;
            character = pair ? 0x10000 + ((character & 0x3FF) << 10) + (units[++i] & 0x3FF) : 0xFFFD;
        }
        if (character < 0x80) {
            text += static_cast<char>(character);
            continue;
        }
        const int following = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
        // The shift makes the length mark 0xC0, 0xE0 or 0xF0: U+20AC has two following bytes and
        // becomes E2 82 AC.
        text += static_cast<char>((0xFF00 >> (following + 1) & 0xFF) | character >> (6 * following));
        for (int left = following - 1; left >= 0; left--) {
            text += static_cast<char>(0x80 | (character >> (6 * left) & 0x3F));
        }
    }
    return text;
}

}  // namespace java
