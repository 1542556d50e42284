/*
 * Renders the characters of a TrueType font one by one, packs them into a page and writes a text
 * description in the BMFont manner beside the picture. The decimal character code links the steps:
 * it is the key of a glyph's picture, of its place on the page and the id in the description.
 */
#include "Font.h"

#include <SDL_ttf.h>
#include <fmt/core.h>

#include <algorithm>
#include <stdexcept>
#include <vector>

#include "Picture.h"

namespace demo {

void writeBitmapFont(const Path& trueType, int size, const Path& stem) {
    if (TTF_Init() != 0) throw std::runtime_error(SDL_GetError());
    // The pointer closes the font on every way out, exceptions included.
    const std::unique_ptr<TTF_Font, void (*)(TTF_Font*)> font(TTF_OpenFont(trueType.c_str(), size), TTF_CloseFont);
    if (!font) throw std::runtime_error(SDL_GetError());

    std::vector<Uint16> codes;
    for (Uint16 code = ' '; code <= 0xFF; code++) {
        // This keeps 0x20 to 0x7E and 0xA1 to 0xFF without the soft hyphen 0xAD: 95 and 94 codes,
        // 189 in all.
        if (code <= '~' || (code > 0xA0 && code != 0xAD)) codes.push_back(code);  // those that can be seen
    }
    // Each glyph is as high as the line, and the space has a picture like the others.
    std::map<std::string, Picture> glyphs;
    for (const Uint16 code : codes) {
        glyphs.emplace(std::to_string(code), TTF_RenderGlyph_Blended(font.get(), code, {255, 255, 255, 255}));
    }
    const Page page = pack(glyphs);

    std::string text = fmt::format(
        "info face=\"{0}\" size={1} padding=0,0,0,0\n"
        "common lineHeight={2} base={3} scaleW={4} scaleH={5} pages=1\n"
        "page id=0 file=\"{0}.png\"\n"
        "chars count={6}\n",
        stem.filename().string(), size, TTF_FontHeight(font.get()), TTF_FontAscent(font.get()), page.picture.width(),
        page.picture.height(), codes.size());
    // Going through the codes, not the places, keeps the records in numeric order; the map sorts
    // its keys as text, with "100" before "32".
    for (const Uint16 code : codes) {
        const SDL_Rect& place = page.places.at(std::to_string(code));
        int left = 0, advance = 0;
        TTF_GlyphMetrics(font.get(), code, &left, nullptr, nullptr, nullptr, &advance);
        // A positive left bearing is already blank space in the rendered picture, so just a
        // negative one is written: 2 gives 0, and -1 stays -1.
        text += fmt::format("char id={} x={} y={} width={} height={} xoffset={} yoffset=0 xadvance={} page=0\n", code,
                            place.x, place.y, place.w, place.h, std::min(left, 0), advance);
    }
    page.picture.save(withEnding(stem, ".png"));
    writeFile(withEnding(stem, ".fnt"), text);
}

}  // namespace demo
