/*
 * Parses bitmap font descriptions in text form and answers lookups of glyphs and kerning by
 * character code. FNTConfigLoadFile() returns the cached configuration of a path or creates one,
 * whose parseConfigFile() hands each line to a parser chosen by the line's first words. Glyphs and
 * kerning pairs live in two uthash tables, whose entries the configuration allocates and frees
 * itself. After resetFonstCache() the next load reads the file again.
 */
#include "UIExtensions/UiHtmlLabel/FontStructures.h"

#include <fmt/printf.h>
#include <uthash.h>

#include <cmath>
#include <cstdlib>
#include <optional>
#include <sstream>

#include "Common/Numbers.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKString.h"
#include "engine/Director.h"
#include "engine/Files.h"

struct UiBMFontConfiguration::GlyphEntry {
    // The _INT macros of uthash hash and compare as many bytes as an int has, so the key must be
    // 32 bits wide, and they expect the handle to be called hh.
    uint32_t key = 0;
    _BMFontDef fontDef;
    UT_hash_handle hh{};
};

struct UiBMFontConfiguration::KerningEntry {
    uint32_t key = 0;
    int amount = 0;
    UT_hash_handle hh{};
};

namespace {

using FontCache = engine::RefMap<std::string, UiBMFontConfiguration>;

FontCache& fontCache() {
    // Allocated and never deleted, so no font is destroyed during static destruction at exit.
    static auto* cache = new FontCache;
    return *cache;
}

// Only the low 16 bits of each code count, which matches the parameters of
// kerningAmountForFirst(). The pair 65, 86 becomes 65 * 65536 + 86 = 4259926.
uint32_t pairKey(uint32_t first, uint32_t second) { return first << 16 | (second & 0xFFFF); }

// What follows the first occurrence of a key such as "x=", up to the next space.
std::optional<std::string> valueOf(const std::string& line, const std::string& key) {
    const size_t found = line.find(key);
    if (found == line.npos) return std::nullopt;
    const size_t start = found + key.size();
    // In "id=65 x=12 y=3" the key "x=" yields "12". Without a further space find() returns npos,
    // and substr() then stops at the end of the line.
    return line.substr(start, line.find(' ', start) - start);
}

// Both are false when the line lacks the key. An integer keeps the low bits that fit into it.
template <class Integer>
bool read(const std::string& line, const char* key, Integer* number) {
    const auto value = valueOf(line, key);
    // A value without digits reads as 0 and still counts as present.
    if (value) *number = static_cast<Integer>(std::strtoll(value->c_str(), nullptr, 10));
    return value.has_value();
}

bool read(const std::string& line, const char* key, float* number) {
    const auto value = valueOf(line, key);
    if (!value) return false;
    // strtof() also accepts "inf" and "nan" and overflows to infinity; such values become 0, so
    // glyph measures stay finite.
    const float parsed = std::strtof(value->c_str(), nullptr);
    *number = std::isfinite(parsed) ? parsed : 0;
    return true;
}

// The table goes first; its entries still know their order.
template <class Entry>
void purge(Entry*& table) {
    // Remembered first, because HASH_CLEAR frees the buckets and sets the head to null, but leaves
    // the entries and their links alone.
    Entry* entry = table;
    HASH_CLEAR(hh, table);
    while (entry) delete std::exchange(entry, static_cast<Entry*>(entry->hh.next));
}

}  // namespace

UiBMFontConfiguration* FNTConfigLoadFile(const std::string& path) {
    if (UiBMFontConfiguration* cached = fontCache().at(path)) return cached;
    UiBMFontConfiguration* font = UiBMFontConfiguration::create(path.c_str());
    // A failed load is not stored, so the next request tries the file again.
    if (font) fontCache().insert(path, font);
    return font;
}

void resetFonstCache() {
    // Else the glyphs of a new file would be cut out of the old picture.
    engine::TextureCache* textures = engine::Director::getInstance()->getTextureCache();
    // The image paths are known only to the fonts, so this has to happen before the cache is
    // cleared.
    for (const auto& [path, font] : fontCache()) {
        for (const auto& [id, file] : font->pageFiles) textures->removeTextureForKey(file);
    }
    fontCache().clear();
}

UiBMFontConfiguration* UiBMFontConfiguration::create(const char* path) {
    return engine::createAutoreleased<UiBMFontConfiguration>(
        [&](UiBMFontConfiguration* font) { return font->initWithFNTfile(path); });
}

// uthash doesn't own the entries, so they would leak without these two calls.
UiBMFontConfiguration::~UiBMFontConfiguration() {
    purgeFontDefDictionary();
    purgeKerningDictionary();
}

void UiBMFontConfiguration::purgeFontDefDictionary() { purge(fontDefDictionary); }
void UiBMFontConfiguration::purgeKerningDictionary() { purge(kerningDictionary); }

bool UiBMFontConfiguration::initWithFNTfile(const char* path) {
    const std::string text = engine::FileUtils::getInstance()->getStringFromFile(path);
    // An empty file counts as one that can't be opened: after the report initWithText() returns
    // false and creation fails.
    if (text.empty()) {
        qkAssertFailed(__FILE__, "parseConfigFile", 122, "BMFontConfiguration::parseConfigFile | Open file error.");
    }
    return initWithText(text, path);
}

// The path isn't opened here; it is the base from which the page images are resolved.
bool UiBMFontConfiguration::initWithText(const std::string& text, const std::string& path) {
    if (text.empty()) return false;
    parseConfigFile(text, path);
    return true;
}

const _BMFontDef* UiBMFontConfiguration::findGlyph(uint32_t code) const {
    GlyphEntry* entry = nullptr;
    HASH_FIND_INT(fontDefDictionary, &code, entry);
    // Each entry is allocated on its own, so the pointer survives later additions and ends only
    // with the purge of the table.
    return entry ? &entry->fontDef : nullptr;
}

const _BMFontDef& UiBMFontConfiguration::addGlyph(const _BMFontDef& definition) {
    auto* entry = new GlyphEntry{definition.id, definition};
    HASH_ADD_INT(fontDefDictionary, key, entry);
    return entry->fontDef;
}

int UiBMFontConfiguration::kerningAmountForFirst(uint16_t first, uint16_t second) const {
    // Must be built by the same function as in parseKerningEntry(). A pair without an entry gets
    // 0, no adjustment.
    const uint32_t key = pairKey(first, second);
    KerningEntry* entry = nullptr;
    HASH_FIND_INT(kerningDictionary, &key, entry);
    return entry ? entry->amount : 0;
}

const char* UiBMFontConfiguration::description() const {
    const auto firstPage = pageFiles.find(0);
    const std::string text =
        fmt::sprintf("<UiBMFontConfiguration = %08zX | Glphys:%d Kernings:%d | Image = %s>",
                     reinterpret_cast<size_t>(this), HASH_COUNT(fontDefDictionary), HASH_COUNT(kerningDictionary),
                     firstPage == pageFiles.end() ? std::string() : firstPage->second);
    // A pointer into the local string would dangle after the return, so an engine object carries
    // the text. The caller doesn't own it and copies what it wants to keep.
    return engine::StringObject::create(text)->text.c_str();
}

void UiBMFontConfiguration::parseConfigFile(const std::string& text, const std::string& path) {
    characterSet = std::make_unique<std::set<uint32_t>>();
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        if (startsWith(line, "info face")) {
            parseInfoArguments(line);
        } else if (startsWith(line, "common lineHeight")) {
            parseCommonArguments(line);
        } else if (startsWith(line, "page id")) {
            parseImageFileName(line, path);
        } else if (startsWith(line, "char") && !startsWith(line, "chars c")) {
            _BMFontDef definition;
            // An incomplete line adds to neither the table nor the set, which keeps the two in
            // step.
            if (parseCharacterDefinition(line, &definition)) characterSet->insert(addGlyph(definition).id);
        } else if (startsWith(line, "kerning first")) {
            parseKerningEntry(line);
        }
    }
}

void UiBMFontConfiguration::parseInfoArguments(const std::string& line) {
    std::istringstream numbers(valueOf(line, "padding=").value_or(""));
    // "padding=1,2,3,4" sets top 1, right 2, bottom 3 and left 4. A list that ends early or has an
    // unreadable number leaves the remaining sides as they were.
    for (int* side : {&padding.top, &padding.right, &padding.bottom, &padding.left}) {
        std::string number;
        if (!std::getline(numbers, number, ',') || !readInt(number, side)) return;
    }
}

void UiBMFontConfiguration::parseCommonArguments(const std::string& line) {
    read(line, "lineHeight=", &commonHeight);
    const auto numberOf = [&](const char* key) { return readInt(valueOf(line, key).value_or("")); };
    // The page becomes one GL texture, so each of its sides has to fit the limit of the device:
    // with 4096, a scaleW of 8192 is reported.
    const int largest = engine::GLState::maxTextureSize();
    const char* const tooLarge = "UiLabelBMFont: page can't be larger than supported";
    if (numberOf("scaleW=") > largest) qkAssertFailed(__FILE__, __func__, 256, tooLarge);
    if (numberOf("scaleH=") > largest) qkAssertFailed(__FILE__, __func__, 261, tooLarge);
    if (numberOf("pages=") != 1) qkAssertFailed(__FILE__, __func__, 266, "UiBitfontAtlas: only supports 1 page");
}

void UiBMFontConfiguration::parseImageFileName(const std::string& line, const std::string& path) {
    int16_t id = 0;
    // The name is taken from between the quotes, as valueOf() would cut it at its first space.
    const size_t opening = line.find('"');
    const size_t closing = opening == line.npos ? line.npos : line.find('"', opening + 1);
    // The first "=" in the line belongs to "page id=", so the bare sign is enough to find the
    // number.
    if (!read(line, "=", &id) || closing == line.npos) return;
    const std::string name = line.substr(opening + 1, closing - opening - 1);
    pageFiles[id] = engine::FileUtils::getInstance()->fullPathFromRelativeFile(name, path);
}

bool UiBMFontConfiguration::parseCharacterDefinition(const std::string& line, _BMFontDef* definition) {
    engine::Rect& rect = definition->rect;
    // Reading stops at the first missing key and leaves the definition partly filled, so the
    // caller must drop it on false. The "=" in each key keeps "x=" from matching "xoffset=".
    return read(line, "id=", &definition->id) && read(line, "x=", &rect.origin.x) && read(line, "y=", &rect.origin.y) &&
           read(line, "width=", &rect.size.width) && read(line, "height=", &rect.size.height) &&
           read(line, "xoffset=", &definition->xoffset) && read(line, "yoffset=", &definition->yoffset) &&
           read(line, "xadvance=", &definition->xadvance) && read(line, "page=", &definition->page);
}

void UiBMFontConfiguration::parseKerningEntry(const std::string& line) {
    uint32_t first = 0, second = 0;
    int amount = 0;
    if (!read(line, "first=", &first) || !read(line, "second=", &second) || !read(line, "amount=", &amount)) return;
    // Allocated only once all three numbers are there, so an early return leaves nothing to free.
    auto* entry = new KerningEntry{pairKey(first, second), amount};
    HASH_ADD_INT(kerningDictionary, key, entry);
}
