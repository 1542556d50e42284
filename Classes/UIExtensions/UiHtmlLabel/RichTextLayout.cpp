/*
 * Breaks a marked-up text into lines and finds the centre of its glyphs and images. wrapText goes
 * first, because it edits the text in place; layOutRichText then takes the line feeds as they
 * stand and wraps nothing itself. It reads the characters once, measures line starts and line
 * heights from that list, and then walks a pen over it. The resulting glyphs point into the font
 * and the markup, so both must outlive the layout and the images must stay where they are.
 */
#include "UIExtensions/UiHtmlLabel/RichTextLayout.h"

#include <algorithm>
#include <numeric>

#include "Common/Numbers.h"
#include "QK/Debug/QKLog.h"
#include "Utils/UnicodeUtils.h"

namespace {

struct Character {
    int position;
    int code;  // -1 for a broken one
    bool breaksLine;
    const _BMFontDef* fontDef;  // never null
    const RichTextMarkup::Image* image;

    bool lacksPicture() const { return !image && code != '\n' && fontDef->rect == engine::Rect(); }
};

// A line feed gets an empty shape of its own and is not looked up in the font. The substitute is
// added under the missing code, so the next lookup finds it and reports nothing.
const _BMFontDef& getFontCharConfig(UiBMFontConfiguration& font, int code) {
    static const _BMFontDef lineFeed{'\n', {}};
    if (code == '\n') return lineFeed;
    if (const _BMFontDef* known = font.findGlyph(code)) return *known;

    const char* const reporter = "getFontCharParams";
    const _BMFontDef* space = font.findGlyph(' ');
    if (!space) qkAssertFailed(__FILE__, reporter, 1313, "UiHtmlLabel error, HASH_FIND_INT spaceChar element null");
    qkAssertFailed(__FILE__, reporter, 1317, "Symbol '" + std::to_string(code) + "' at pos 0 is not in atlas.");
    _BMFontDef substitute = space ? *space : _BMFontDef();
    substitute.id = code;
    return font.addGlyph(substitute);
}

// Moves the position behind the character.
Character readCharacter(const RichTextMarkup& markup, UiBMFontConfiguration& font, int& position) {
    const int start = position;
    const int code = UnicodeUtils::nextOfUtf8(markup.text, position);
    const RichTextMarkup::Image* image = markup.imageAt(start);
    // An image's box is taken before the font is asked, so its placeholder letter need not be in
    // the font.
    return {start, code, markup.text[start] == '\n', image ? &image->box : &getFontCharConfig(font, code), image};
}

std::vector<Character> readCharacters(const RichTextMarkup& markup, UiBMFontConfiguration& font) {
    std::vector<Character> characters;
    characters.reserve(markup.text.size());
    for (int position = 0; static_cast<size_t>(position) < markup.text.size();) {
        characters.push_back(readCharacter(markup, font, position));
    }
    return characters;
}

// Gives x relative to the middle of the wrap width. With a content width of 200 and a line width
// of 60, a right-aligned line starts at 100 - 60 = 40, a left one with an indent of 10 at 10 - 100
// = -90, and a centred one at 10 - 30 = -20.
int startOfLine(Justification justification, const RichTextStyle& style, int width, int indent) {
    const double half = style.labelContentWidth * 0.5;
    switch (justification) {
        case JUSTIFY_RIGHT:
            return toInt(half - width);
        case JUSTIFY_LEFT:
            return toInt(indent - half);
        case JUSTIFY_CENTER:
            return wrappingDifference(indent, width / 2);
        case JUSTIFY_NONE:
            break;
    }
    return 0;
}

// Lines are justified by a width of their own, which knows nothing of xSpace and leaves out wide images.
std::vector<int> getStartXPoses(const std::vector<Character>& characters, Justification justification,
                                const UiBMFontConfiguration& font, const RichTextStyle& style) {
    constexpr int widestAdvance = 100;
    std::vector<int> starts;
    int width = 0;
    for (const Character& character : characters) {
        const int advance = character.fontDef->xadvance;
        if (advance >= 0 && advance <= widestAdvance) width = wrappingSum(width, advance);
        width = wrappingSum(width, font.padding.right);
        // A line ends at its line feed or at the last character, so every line that holds a
        // character has a start.
        if (!character.breaksLine && &character != &characters.back()) continue;
        starts.push_back(startOfLine(justification, style, width, starts.empty() ? toInt(style.beginningShift) : 0));
        width = 0;
    }
    return starts;
}

// A line is as high as its spacing says, or as a glyph or image that is higher than the font.
std::vector<int> measureLines(const std::vector<Character>& characters, const std::vector<float>& lineSpacings,
                              const UiBMFontConfiguration& font, const RichTextStyle& style) {
    const auto fontHeight = static_cast<float>(font.commonHeight);
    const float plainHeight = style.newLineYShift == -1 ? fontHeight : style.newLineYShift;
    std::vector<int> heights{0};
    int spacedHeight = 0;  // of the last character: the next line begins with it, so an empty one has a height too
    for (const Character& character : characters) {
        if (character.breaksLine) {
            heights.push_back(spacedHeight);
        } else if (!character.lacksPicture()) {
            const auto position = static_cast<size_t>(character.position);
            if (position < lineSpacings.size()) spacedHeight = toInt(plainHeight * lineSpacings[position]);
            const float ownHeight = character.fontDef->rect.size.height;
            heights.back() = std::max(heights.back(), ownHeight < fontHeight ? spacedHeight : toInt(ownHeight));
        }
    }
    return heights;
}

// Images keep their width whatever xSpace says, and must not cover the glyph before them.
float penAdvance(const Character& character, bool beforeImage, float xSpace) {
    const _BMFontDef& def = *character.fontDef;
    if (beforeImage) return static_cast<float>(std::max<int>(def.xadvance, toInt(def.rect.size.width)));
    return character.image ? def.xadvance : xSpace * def.xadvance;
}

}  // namespace

void wrapText(RichTextMarkup& markup, UiBMFontConfiguration& font, const RichTextStyle& style) {
    std::string& text = markup.text;
    float x = style.beginningShift;
    int lastSpace = 0;  // where this line may break; 0: nowhere
    for (int position = 0; style.labelContentWidth > 0 && static_cast<size_t>(position) < text.size();) {
        const Character character = readCharacter(markup, font, position);
        // The space is noted before its own width is checked, so a space that overflows the line
        // becomes the break itself.
        if (character.code == ' ' && !markup.inNonbreakableRanges(character.position)) lastSpace = character.position;
        if (character.breaksLine) {
            x = 0;
            lastSpace = 0;
        }
        x += character.fontDef->xadvance * style.xSpace + static_cast<float>(font.padding.right);
        if (lastSpace != 0 && style.labelContentWidth < static_cast<float>(toInt(x))) {
            text[lastSpace] = '\n';
            // The word behind the break is measured again on the new line. With advances of 10 and
            // a width of 60, "aaa bbb" reaches 70 at its last b, so the space at 3 becomes a line
            // feed and reading resumes at 4. Each step back uses up a space, so the loop ends.
            position = lastSpace + 1;
            x = 0;
            lastSpace = 0;
        }
    }
    while (!text.empty() && text.back() == '\n') text.pop_back();
}

RichTextLayout layOutRichText(const RichTextMarkup& markup, UiBMFontConfiguration& font, const RichTextStyle& style) {
    const std::vector<Character> characters = readCharacters(markup, font);
    const std::vector<int> starts = getStartXPoses(characters, markup.justification, font, style);
    RichTextLayout layout;
    layout.lineHeights = measureLines(characters, markup.lineSpacings, font, style);
    // Summed in 64 bits, since heights from an absurd font could overflow an int.
    layout.contentHeight = std::accumulate(layout.lineHeights.begin(), layout.lineHeights.end(), int64_t{0});
    layout.glyphs.reserve(characters.size());

    const int shownLines = style.maxLinesCount == 0 ? static_cast<int>(starts.size()) : toInt(style.maxLinesCount);
    int line = 0;
    int64_t top = layout.contentHeight;  // of the line
    float pen = 0;
    int previousCode = -1;  // a line feed does not change it
    for (size_t i = 0; i < characters.size(); ++i) {
        const Character& character = characters[i];
        if (character.breaksLine) {
            if (line + 1 >= shownLines) break;
            top -= layout.lineHeights[line++];
            pen = 0;
            continue;
        }
        if (character.lacksPicture()) {
            layout.complete = false;
            break;
        }

        // Kerning moves the glyph alone, not the pen.
        const _BMFontDef& def = *character.fontDef;
        // Pairs are looked up by 16 bits: the -1 before the first glyph becomes 65535, and a code
        // above that loses its upper bits.
        const int kerning =
            font.kerningAmountForFirst(static_cast<uint16_t>(previousCode), static_cast<uint16_t>(character.code));
        // A glyph without a width is centred at three quarters of its advance: 6 for an advance of
        // 8.
        const float halfWidth = def.rect.size.width != 0 ? def.rect.size.width * 0.5f : def.xadvance * 0.75f;
        const float x = pen + static_cast<float>(starts[line]) + halfWidth + style.xSpace * def.xoffset +
                        static_cast<float>(kerning);
        // Centres the font's line height in the line, then goes down by the offset. With a top of
        // 60, a font height of 20, a line height of 30 and an offset of 4, this is 60 + 10 - 15 -
        // 4 = 51; a glyph 10 high then has its centre at 46 at a scale of 1.
        const int64_t glyphTop = top + font.commonHeight / 2 - layout.lineHeights[line] / 2 - def.yoffset;
        const float y = static_cast<float>(glyphTop) - 0.5f * def.rect.size.height * style.contentScale;
        layout.glyphs.push_back({character.position, &def, character.image, {x, y}});

        const bool beforeImage = i + 1 < characters.size() && characters[i + 1].image;
        pen = pen + penAdvance(character, beforeImage, style.xSpace) + static_cast<float>(font.padding.right);
        layout.contentWidth = std::max(layout.contentWidth, toInt(pen));
        previousCode = character.code;
    }
    return layout;
}
