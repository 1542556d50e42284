#pragma once

#include <cstdint>
#include <vector>

#include "UIExtensions/UiHtmlLabel/FontStructures.h"
#include "UIExtensions/UiHtmlLabel/RichTextMarkup.h"

// How a label wants its text set. Lengths are in pixels of the font.
struct RichTextStyle {
    float labelContentWidth = 0;  // lines are wrapped to it, if it is above 0
    float beginningShift = 0;     // indents the first line
    float newLineYShift = -1;     // from line to line; -1: the font's line height
    float maxLinesCount = 0;      // 0: all
    float xSpace = 1;             // factor on the advance of each glyph
    float contentScale = 1;       // pixels per point
};

// Where each character of a text goes. y rises from the bottom of the last line; x is 0 in the middle of the wrap
// width, and without any justification at the start of the lines.
struct RichTextLayout {
    struct Glyph {
        int position;                        // in the text
        const _BMFontDef* fontDef;           // the font's or the image's
        const RichTextMarkup::Image* image;  // the markup's; null for a glyph of the font
        engine::Vec2 center;
    };

    std::vector<Glyph> glyphs;     // of the lines that are shown
    std::vector<int> lineHeights;  // of all lines
    int contentWidth = 0;          // of the widest line that is shown
    int64_t contentHeight = 0;     // of all lines
    bool complete = true;          // false: it ends at a character whose glyph has no picture
};

// A character that the font lacks is reported by both, and added to the font with the shape of a space.

// Turns the spaces where lines are full into line feeds, so that all positions stay as they are, and drops the line
// feeds at the end of the text. A word is never broken.
void wrapText(RichTextMarkup& markup, UiBMFontConfiguration& font, const RichTextStyle& style);

RichTextLayout layOutRichText(const RichTextMarkup& markup, UiBMFontConfiguration& font, const RichTextStyle& style);
