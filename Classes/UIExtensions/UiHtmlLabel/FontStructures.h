#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>

#include "engine/Base.h"
#include "engine/Geometry.h"

// One glyph of a bitmap font, in pixels of its page.
struct _BMFontDef {
    uint32_t id = 0;  // the character's code
    engine::Rect rect;
    int16_t xoffset = 0;   // of the picture from the pen
    int16_t yoffset = 0;   // of the picture from the top of the line, downwards
    int16_t xadvance = 0;  // of the pen
    int16_t page = 0;
};

// A bitmap font as its text file describes it. The cache and all labels of the font share it. Main thread only.
//
// Font files are downloaded: a line that lacks one of its keys is skipped, and any number may be absurd.
class UiBMFontConfiguration : public engine::RefCounted {
public:
    struct Padding {
        int left = 0, top = 0, right = 0, bottom = 0;
    };

    static UiBMFontConfiguration* create(const char* path);  // null when the file is missing or empty
    ~UiBMFontConfiguration() override;
    bool initWithFNTfile(const char* path);
    bool initWithText(const std::string& text, const std::string& path);  // the pages lie beside the path

    // Null when the font has none. A definition stays where it is while the font lives; of two, the later one counts.
    const _BMFontDef* findGlyph(uint32_t code) const;
    const _BMFontDef& addGlyph(const _BMFontDef& definition);
    int kerningAmountForFirst(uint16_t first, uint16_t second) const;  // pixels; 0 for most pairs

    const std::set<uint32_t>* getCharacterSet() const { return characterSet.get(); }  // of the file's own glyphs
    const char* description() const;                                                  // good until the frame ends

    int commonHeight = 0;  // of a line
    Padding padding;
    std::map<int, std::string> pageFiles;  // paths of the pictures, by page id

private:
    struct GlyphEntry;
    struct KerningEntry;

    void parseConfigFile(const std::string& text, const std::string& path);
    void parseInfoArguments(const std::string& line);
    void parseCommonArguments(const std::string& line);
    void parseImageFileName(const std::string& line, const std::string& path);
    static bool parseCharacterDefinition(const std::string& line, _BMFontDef* definition);
    void parseKerningEntry(const std::string& line);
    void purgeFontDefDictionary();
    void purgeKerningDictionary();

    GlyphEntry* fontDefDictionary = nullptr;           // a hash table that owns its entries
    KerningEntry* kerningDictionary = nullptr;         // likewise
    std::unique_ptr<std::set<uint32_t>> characterSet;  // null until a file is read
};

// The font of a path, read once for each spelling of the path; null when it can't be read. Retain it to keep it.
UiBMFontConfiguration* FNTConfigLoadFile(const std::string& path);

// After new font files came: labels made from now on read them, the others keep the font that they have.
void resetFonstCache();
