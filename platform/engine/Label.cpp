/*
 * Turns a string into one textured quad. Creation stores the text and opens a font shared by path
 * and size; layOut() then splits, wraps and measures the lines and sets the content size. Pixels
 * are made late: draw() calls paint() when painted is false, and that renders the lines into a
 * Canvas and uploads it as the texture. Setters that change measurements call layOut(), while
 * colour, alignment and outline merely clear painted. The font has to be open before layOut()
 * runs.
 */
#include "engine/Label.h"

#include <SDL_ttf.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "engine/Files.h"

namespace engine {

namespace {

// One letter from the position on, which moves behind it. What is no UTF-8 gives U+FFFD, byte by byte.
uint32_t nextLetter(const std::string& text, size_t& position) {
    // Reads 0 beyond the end, which is no continuation byte, so a letter cut off by the end gives
    // U+FFFD.
    const auto byte = [&](size_t i) { return i < text.size() ? static_cast<uint8_t>(text[i]) : 0u; };
    const uint32_t first = byte(position++);
    const int more = first < 0x80 ? 0 : first >> 5 == 6 ? 1 : first >> 4 == 14 ? 2 : first >> 3 == 30 ? 3 : -1;
    if (more <= 0) return more == 0 ? first : 0xFFFD;
    // Keeps the payload bits of the first byte. For C3 A9, more is 1 and C3 & 1F is 3; the next
    // byte then makes 3 << 6 | 29 = E9, all in hex.
    uint32_t letter = first & (0x3Fu >> more);
    for (int i = 0; i < more; ++i) {
        const uint32_t next = byte(position + static_cast<size_t>(i));
        // position is still just behind the first byte, so the byte that broke the sequence is
        // read again as a start of its own.
        if (next >> 6 != 2) return 0xFFFD;
        letter = letter << 6 | (next & 0x3F);
    }
    constexpr uint32_t least[] = {0, 0x80, 0x800, 0x10000};
    // Refuses numbers written in more bytes than they need, those above U+10FFFF and the
    // surrogates D800 to DFFF. C0 80 would decode to 0, below the least of 0x80 for two bytes.
    if (letter < least[more] || letter > 0x10FFFF || letter >> 11 == 0x1B) return 0xFFFD;
    position += static_cast<size_t>(more);
    return letter;
}

// The lines as they are written, in letters that a font can show.
std::vector<std::string> split(const std::string& text) {
    std::vector<std::string> lines(1);
    for (size_t position = 0; position < text.size();) {
        const size_t start = position;
        const uint32_t letter = nextLetter(text, position);
        if (letter == '\n') {
            lines.emplace_back();
        } else if (letter == '\t') {
            lines.back() += ' ';
        } else if (letter == 0xFFFD) {
            lines.back() += "\xEF\xBF\xBD";
        } else if (letter >= ' ') {
            lines.back().append(text, start, position - start);
        }
    }
    return lines;
}

// What stands in the middle of whole points is sharp only if its size is even.
int even(float size) { return static_cast<int>(std::ceil(size / 2)) * 2; }

struct Canvas {
    void add(const SDL_Surface& letters, int left, int top, const Color4& color) {
        // Clips to the canvas on every side: a negative top skips that many rows of the letters.
        for (int y = std::max(0, -top); y < letters.h && y + top < height; ++y) {
            const auto* row = static_cast<const uint8_t*>(letters.pixels) + y * letters.pitch;
            for (int x = std::max(0, -left); x < letters.w && x + left < width; ++x) {
                const uint32_t coverage = reinterpret_cast<const uint32_t*>(row)[x] >> letters.format->Ashift & 0xFF;
                const uint32_t alpha = coverage * color.a / 255;
                uint8_t* pixel = &pixels[(static_cast<size_t>(y + top) * static_cast<size_t>(width) +
                                          static_cast<size_t>(x + left)) *
                                         4];
                // Lays the colour over what is there and leaves it multiplied by alpha. White at
                // alpha 128 on an empty pixel gives (255 * 128 + 127) / 255 = 128 in all four
                // bytes; the 127 rounds to nearest.
                for (const uint32_t part : {uint32_t{color.r}, uint32_t{color.g}, uint32_t{color.b}, 255u}) {
                    *pixel = static_cast<uint8_t>((part * alpha + *pixel * (255 - alpha) + 127) / 255);
                    ++pixel;
                }
            }
        }
    }

    // Must stay above pixels, whose size is computed from them. The bytes start at 0, which is
    // transparent.
    const int width, height;
    std::vector<uint8_t> pixels = std::vector<uint8_t>(static_cast<size_t>(width) * static_cast<size_t>(height) * 4);
};

}  // namespace

// A file in one size.
struct Label::Font {
    // Each width of outline keeps letters of its own. Null when the file is no font.
    TTF_Font* get(int outline) {
        TTF_Font*& font = outlines[outline];
        // font refers to the map entry, so opening also stores it. A failure leaves null there,
        // and the next call tries again.
        if (font || (font = TTF_OpenFont(path.c_str(), size)) == nullptr) return font;
        TTF_SetFontHinting(font, TTF_HINTING_LIGHT);
        TTF_SetFontOutline(font, outline);
        return font;
    }
    Line measure(const std::string& text) {
        Line line{text, 0, 0};
        if (!text.empty()) TTF_SizeUTF8(get(0), text.c_str(), &line.width, &line.height);
        return line;
    }

    const std::string path;
    const int size;
    std::map<int, TTF_Font*> outlines;
};

Label::Font* Label::openFont(const std::string& file, int size) {
    // Never closed: a game has a handful, and its texts come and go.
    static auto& fonts = *new std::map<std::pair<std::string, int>, Font>;
    const std::string path = FileUtils::getInstance()->fullPathForFilename(file);
    if (path.empty() || (!TTF_WasInit() && TTF_Init() != 0)) return nullptr;
    // Keyed by the resolved path, so two names for one file share a Font. Map entries do not move,
    // which keeps the returned pointer valid as fonts are added.
    Font& font = fonts.try_emplace({path, size}, Font{path, size, {}}).first->second;
    return font.get(0) ? &font : nullptr;
}

Label::Label() { Node::setAnchorPoint({0.5f, 0.5f}); }
Label::~Label() = default;

Label* Label::create(const TTFConfig& config, const std::string& text, Align alignment, int maxLineWidth) {
    return createAutoreleased<Label>([&](Label* label) {
        label->text = text;
        return label->initWithFont(config, {}, alignment, static_cast<float>(maxLineWidth));
    });
}

Label* Label::create(const std::string& text, const std::string& font, float size, const Size& box, Align alignment) {
    TTFConfig config;
    config.fontFile = font;
    config.fontSize = static_cast<int>(std::lround(size));
    return createAutoreleased<Label>([&](Label* label) {
        label->text = text;
        return label->initWithFont(config, box, alignment, 0);
    });
}

bool Label::initWithFont(const TTFConfig& config, const Size& newBox, Align newAlignment, float newMaxLineWidth) {
    font = openFont(config.fontFile, std::max(1, config.fontSize));
    if (!font) hooks().log("Font " + config.fontFile + " is missing or broken");
    if (!font || !init()) return false;
    outline = std::max(0, config.outline);
    box = newBox;
    alignment = newAlignment;
    maxLineWidth = newMaxLineWidth;
    // Comes last because it needs the font, the box and the width limit; create() has stored the
    // text before.
    layOut();
    return true;
}

void Label::setString(const std::string& value) {
    if (text == value) return;
    text = value;
    layOut();
}

// Where a line breaks does not depend on the alignment, so a new picture is enough.
void Label::setAlignment(Align value) {
    alignment = value;
    painted = false;
}

void Label::setMaxLineWidth(float value) {
    maxLineWidth = value;
    layOut();
}

void Label::setLineHeight(float value) {
    lineHeight = value;
    layOut();
}

float Label::getLineHeight() const {
    if (lineHeight > 0) return lineHeight;
    return static_cast<float>(TTF_FontLineSkip(font->get(0)));
}

void Label::setTextColor(const Color4& color) {
    // Setting the same colour again keeps the picture, and a picture already out of date stays so.
    painted &= textColor == color;
    textColor = color;
}

void Label::enableOutline(const Color4& color, int width) {
    outlineColor = color;
    outline = std::max(0, width);
    painted = false;
}

void Label::disableOutline() { enableOutline(outlineColor, 0); }

void Label::layOut() {
    // A line width limit wins over the width of the box. With neither, lines break at newlines
    // alone.
    const float limit = maxLineWidth > 0 ? maxLineWidth : box.width;
    lines.clear();
    for (const std::string& written : split(text)) {
        std::string line;
        for (size_t start = 0; limit > 0 && start < written.size();) {
            const size_t word = std::min(written.find_first_not_of(' ', start), written.size());
            const size_t end = std::min(written.find(' ', word), written.size());
            const std::string longer = line + written.substr(start, end - start);
            start = end;
            if (word == end) break;  // blanks at the end of a line need no room
            // A word that is too wide by itself stays whole on its own line, as line is empty
            // then. After a break the blanks before the word are dropped, while those at the start
            // of a written line are kept.
            if (!line.empty() && static_cast<float>(font->measure(longer).width) > limit) {
                lines.push_back(font->measure(line));
                line = written.substr(word, end - word);
            } else {
                line = longer;
            }
        }
        lines.push_back(font->measure(limit > 0 ? line : written));
    }

    int widest = 0;
    for (const Line& line : lines) widest = std::max(widest, line.width);
    // A width of 101 becomes 102, so that half of it, 51, is a whole point.
    textWidth = even(static_cast<float>(widest));
    const float height = getLineHeight() * static_cast<float>(lines.size());
    Node::setContentSize({box.width > 0 ? box.width : static_cast<float>(textWidth),
                          box.height > 0 ? box.height : static_cast<float>(even(height))});
    painted = false;
}

void Label::paint() {
    painted = true;
    TTF_Font* letter = font->get(0);
    TTF_Font* shadow = outline > 0 ? font->get(outline) : nullptr;
    const auto topOf = [&](size_t line) {
        return static_cast<int>(std::lround(getLineHeight() * static_cast<float>(line)));
    };
    int bottom = 0;  // some letters reach below what the font calls its height
    for (size_t i = 0; i < lines.size(); ++i) bottom = std::max(bottom, topOf(i) + lines[i].height);
    // A picture larger than the graphics hardware takes is cut off at the right and the bottom.
    const int most = GLState::maxTextureSize();
    Canvas canvas{std::min(most, textWidth + 2 * outline), std::min(most, bottom + 2 * outline)};
    // The outline goes first, so that the letters cover its inside.
    for (TTF_Font* pass : {shadow, letter}) {
        for (size_t i = 0; pass && i < lines.size(); ++i) {
            SDL_Surface* letters = TTF_RenderUTF8_Blended(pass, lines[i].text.c_str(), {255, 255, 255, 255});
            if (!letters) continue;  // an empty line
            const int room = textWidth - lines[i].width;
            // Label:: is needed, since a plain left would already mean the variable being
            // declared. Of 10 spare pixels, centred lines get 5 on the left and right-aligned ones
            // all 10.
            const int left = alignment == Label::left ? 0 : alignment == center ? room / 2 : room;
            // Outlined letters are larger by the outline on each side, so the plain ones move in
            // by that much to sit in their middle.
            const int margin = pass == letter ? outline : 0;
            canvas.add(*letters, left + margin, topOf(i) + margin, pass == letter ? textColor : outlineColor);
            SDL_FreeSurface(letters);
        }
    }
    if (!texture) texture = RefPtr<Texture>::adopt(new Texture);
    texture->initWithPixels(canvas.pixels.data(), canvas.width, canvas.height, true);
}

void Label::draw(Renderer* renderer, const Mat4& transform, uint32_t flags) {
    // Also keeps paint() from making a texture of no width.
    if (textWidth == 0) return;
    if (!painted) paint();

    // Lines that are higher than the letters have them in their middle.
    const Size &size = Node::getContentSize(), picture = texture->getContentSize();
    const float room = size.width - static_cast<float>(textWidth), margin = static_cast<float>(outline);
    const float height = static_cast<float>(TTF_FontHeight(font->get(0)));
    // Whole points keep the letters sharp: a room of 5 centred gives 2, not 2.5. The outline then
    // reaches outside the content size.
    const float x = std::floor(alignment == left ? 0 : alignment == center ? room / 2 : room) - margin;
    const float y = size.height - std::floor((getLineHeight() - height) / 2) + margin;
    const Color3& color = getDisplayedColor();
    const int alpha = getDisplayedOpacity();
    // The picture is premultiplied, so colour must fade along with alpha: 200 at opacity 128 gives
    // 200 * 128 / 255 = 100.
    const auto faded = [&](int part) { return static_cast<uint8_t>(part * alpha / 255); };
    const uint8_t r = faded(color.r), g = faded(color.g), b = faded(color.b), a = getDisplayedOpacity();
    const float right = x + picture.width, bottom = y - picture.height;
    quad = {{x, y, 0, r, g, b, a, 0, 0},
            {x, bottom, 0, r, g, b, a, 0, 1},
            {right, y, 0, r, g, b, a, 1, 0},
            {right, bottom, 0, r, g, b, a, 1, 1}};
    command.init(getGlobalZOrder(), texture->getName(), getGLProgramState(), BlendFunc::premultiplied(),
                 {&quad.tl, Quad::indices, 4, 6}, transform, flags);
    renderer->addCommand(&command);
}

}  // namespace engine
