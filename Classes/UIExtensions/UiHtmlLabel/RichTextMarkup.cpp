/*
 * Takes the tags out of a text and notes what they say in tables indexed by byte position. The
 * constructor does the whole work in a fixed order: line breaks and justification change the text
 * before the tables are sized, then the leftmost tag is read until none is left, and the no-break
 * ranges come last. Since tags are cut out as they are read, a position stays right only while the
 * text before it no longer changes; shift moves colours and images when it does.
 */
#include "UIExtensions/UiHtmlLabel/RichTextMarkup.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string_view>

#include "Common/Numbers.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKString.h"
#include "Utils/UnicodeUtils.h"

namespace {

constexpr size_t none = std::string::npos;
constexpr int mostTags = 1024;  // further ones stay text
// An opening tag with six hex digits has 12 bytes up to the equals sign, 7 for the hash and the
// digits and 1 for the bracket, 20 together; the quotes add 2.
constexpr size_t colorTagLength = 20, quotedColorTagLength = 22;
constexpr const char* openings[] = {"<font color=\"", "<font color=", "<img=", "<line_spacing="};  // by kind

// The bytes that all tags with this beginning give up, if each leaves so many behind.
int sizeOfTags(std::string_view text, std::string_view beginning, int leftOfEach = 0) {
    int size = 0;
    for (size_t start = text.find(beginning); start != none;) {
        const size_t close = text.find('>', start);
        if (close == none) break;
        size += static_cast<int>(close + 1 - start) - leftOfEach;
        start = text.find(beginning, close);
    }
    return size;
}

float readFloat(const std::string& text) {
    const float number = std::strtof(text.c_str(), nullptr);
    // strtof also accepts words for infinity and not-a-number; these become 0, and so does a
    // number too large for a float.
    return std::isfinite(number) ? number : 0;
}

template <class T>
void fill(std::vector<T>& table, size_t start, size_t end, const T& value) {
    for (size_t position = start; position < std::min(end, table.size()); ++position) table[position] = value;
}

// The shape of a glyph that is as large as a turned picture, and centred on the line.
_BMFontDef imageBox(int width, int height, float degrees, int lineHeight) {
    if (degrees != 0) {
        // Single precision on purpose: layouts count on the point that a quarter turn may lose.
        const float radians = degrees / 180 * 3.141592653589793f;
        const float c = std::cos(radians), s = std::sin(radians);
        const auto w = static_cast<float>(width), h = static_cast<float>(height);
        width = toInt(std::abs(c * w + s * h));
        height = toInt(std::abs(c * h + s * w));
    }
    width = std::clamp(width, 0, INT16_MAX);
    height = std::clamp(height, 0, INT16_MAX);
    _BMFontDef box;
    box.rect.size = {static_cast<float>(width), static_cast<float>(height)};
    // A picture 48 high in a line of 20 gets (20 - 48) / 2 = -14 and so rises 14 above the top of
    // the line.
    box.yoffset = static_cast<int16_t>(std::clamp<int64_t>((int64_t{lineHeight} - height) / 2, INT16_MIN, INT16_MAX));
    box.xadvance = static_cast<int16_t>(width);
    return box;
}

}  // namespace

RichTextMarkup::RichTextMarkup(std::string markup, Justification justification, int lineHeight,
                               const ImageLoader& loadImage)
    : text(std::move(markup)), justification(justification) {
    preparseTags();
    parseJustifierung();
    initTagsData();
    // From left to right, so that the position of a tag is the one that its content keeps.
    for (int count = 0; count < mostTags; ++count) {
        // A quoted colour is found as a plain one too: the first of equals wins.
        const auto tags = parseTagsPositions();
        // npos is the largest position, so a kind that does not occur loses to one that does, and
        // npos as the minimum means that no tag is left.
        const auto [kind, position] = *std::min_element(tags.begin(), tags.end(), sortByPosition);
        if (position == none) break;
        processTag(kind, lineHeight, loadImage);
    }
    parseNonBreakableParts();
}

engine::Color3 RichTextMarkup::colorAt(size_t position) const {
    return position < charColors.size() ? charColors[position] : defaultColor;
}

const RichTextMarkup::Image* RichTextMarkup::imageAt(size_t position) const {
    const auto found = imageChars.find(static_cast<unsigned>(position));
    return found == imageChars.end() ? nullptr : &found->second;
}

// Both ends belong to a range. An empty no-break part is stored with its end before its start and
// matches nothing.
bool RichTextMarkup::inNonbreakableRanges(int position) const {
    return std::any_of(nonBreakableRanges.begin(), nonBreakableRanges.end(),
                       [&](const auto& range) { return range.first <= position && position <= range.second; });
}

// Afterwards one line feed byte stands for any of these breaks, which is what the layout looks
// for. The second entry is a typed backslash and n, two bytes.
void RichTextMarkup::preparseTags() {
    for (const char* lineBreak : {"<br>", "\\n", "\r\n", "<br\\>"}) replaceAllOccurrences(text, lineBreak, '\n');
    replaceAllOccurrences(text, "&nbsp;", ' ');
}

// The first pair in the order right, left, centre wins if both its tags occur, in whichever order
// they stand; the tags of other pairs stay in the text.
void RichTextMarkup::parseJustifierung() {
    struct Pair {
        std::string_view opening, closing;
        Justification justification;
    };
    for (const Pair& pair : {Pair{"<right>", "</right>", JUSTIFY_RIGHT}, Pair{"<left>", "</left>", JUSTIFY_LEFT},
                             Pair{"<center>", "</center>", JUSTIFY_CENTER}}) {
        if (text.find(pair.opening) == none || text.find(pair.closing) == none) continue;
        for (std::string_view tag : {pair.opening, pair.closing}) text.erase(text.find(tag), tag.size());
        justification = pair.justification;
        return;
    }
}

// Sized while the tags are still in the text. Reading them only makes it shorter, as an image tag
// leaves a single byte, so later positions have their entries.
void RichTextMarkup::initTagsData() {
    const size_t size = text.size() + quotedColorTagLength;
    charColors.assign(size, defaultColor);
    lineSpacings.assign(size, 1);
}

std::array<RichTextMarkup::TagPosition, 4> RichTextMarkup::parseTagsPositions() const {
    const auto first = [&](TagKind kind) { return TagPosition(kind, text.find(openings[kind])); };
    return {first(quotedColorTag), first(colorTag), first(imageTag), first(lineSpacingTag)};
}

void RichTextMarkup::processTag(TagKind kind, int lineHeight, const ImageLoader& loadImage) {
    if (kind == quotedColorTag) parseColor(openings[kind], quotedColorTagLength);
    if (kind == colorTag) parseColor(openings[kind], colorTagLength);
    if (kind == imageTag) parseImage(lineHeight, loadImage);
    if (kind == lineSpacingTag) parseLineSpacing();
}

// Colours don't nest: the first closing tag ends the range, and a later one belongs to the next opening tag.
void RichTextMarkup::parseColor(const char* opening, size_t tagLength) {
    const size_t start = text.find(opening);
    const size_t hash = text.find('#', start);
    // Without a hash the colour is white, like the default. FF8000 gives 255, 128 and 0.
    const unsigned rgb = hash == none ? 0xFFFFFF : hexStrToUInt(text.substr(hash + 1, 6));
    const engine::Color3 color(rgb >> 16 & 255, rgb >> 8 & 255, rgb & 255);
    text.erase(start, tagLength);  // whatever its real length

    constexpr std::string_view closing = "</font>";
    const size_t end = text.find(closing, start);
    if (end == none) return fill(charColors, start, text.size(), color);

    // The range shrinks by the tags that are still in it. No-break tags take their colours along when they go, so they
    // must not count twice.
    const std::string inner = text.substr(start, end - start);
    // An "a", an image tag of 7 bytes and a "b" are 9 bytes; 6 of them will go, so 3 entries are
    // coloured. Line spacing tags are added here because accumulateTagsSize does not count them.
    const int skip = accumulateTagsSize(inner) - sizeOfTags(inner, "<nobr") - sizeOfTags(inner, "</nobr") +
                     sizeOfTags(inner, "<line_spacing=") + sizeOfTags(inner, "</line_spacing");
    // One bracket can close tags of two kinds and be counted twice, so the sum may exceed the
    // inner text. Without the limit the subtraction could wrap below zero and colour the rest of
    // the text.
    fill(charColors, start, end - std::min(static_cast<size_t>(skip), inner.size()), color);
    text.erase(end, closing.size());
}

// Pictures leave the one letter that stands for them, so they count one byte less; the other tags
// vanish whole. A no-break pair around a letter gives 6 + 7 = 13.
int RichTextMarkup::accumulateTagsSize(const std::string& text) {
    int size = 0;
    for (const char* picture : {"<img", "<item", "<hero"}) size += sizeOfTags(text, picture, 1);
    for (const char* tag : {"<bgcolor", "<font", "<nobr", "</nobr", "</font", "</bgcolor"}) {
        size += sizeOfTags(text, tag);
    }
    return size;
}

// A tag that is never closed takes the rest of the text.
std::string RichTextMarkup::cutTag(size_t start) {
    const size_t close = std::min(text.find('>', start), text.size());
    std::string attributes = text.substr(start + 1, close - start - 1);
    text.erase(start, close + 1 - start);
    return attributes;
}

// A value ends at the next space or at the end of the attributes, so it can't hold a space. Asked
// for folder, "img=a folder=ui/" gives "ui/" and keeps "img=a ".
std::string RichTextMarkup::getParamValue(const std::string& name, std::string& attributes) {
    const std::string key = name + "=";
    const size_t start = attributes.find(key);
    if (start == none) return "";
    const std::string attribute = attributes.substr(start, attributes.find(' ', start) - start);
    attributes.erase(start, attribute.size());
    return attribute.substr(key.size());
}

void RichTextMarkup::parseImage(int lineHeight, const ImageLoader& loadImage) {
    const size_t start = text.find("<img");
    std::string attributes = cutTag(start);
    text.insert(start, "I");

    float scale = readFloat(getParamValue("scale", attributes));
    if (scale == 0) scale = 1;
    const float rotation = readFloat(getParamValue("rotation", attributes));
    int width = readInt(getParamValue("width", attributes));
    int height = readInt(getParamValue("height", attributes));
    const std::string atlas = getParamValue("batch", attributes);
    const std::string name = getParamValue("img", attributes);
    const std::string folder = getParamValue("folder", attributes);
    engine::Sprite* sprite = loadImage(atlas, folder, name);
    if (!sprite) return;  // the letter shows instead

    if (const std::string shader = getParamValue("shader", attributes); !shader.empty()) {
        engine::GLProgram* program = engine::GLProgramCache::getInstance()->getGLProgram(shader);
        QK_ASSERT(program, "shader " << shader << " not found");
        if (program) sprite->setGLProgram(program);
    }
    const std::string opacity = getParamValue("opacity", attributes);
    sprite->setOpacity(opacity.empty() ? 255 : static_cast<uint8_t>(readInt(opacity)));
    sprite->setScale(scale);
    sprite->setRotation(rotation);

    // A width or height from the tag sizes the box in the line, not the sprite, and is not scaled.
    // Left out, a sprite 64 wide at a scale of 0.5 takes 32.
    if (width == 0) width = toInt(scale * sprite->getContentSize().width);
    if (height == 0) height = toInt(scale * sprite->getContentSize().height);
    imageChars[static_cast<unsigned>(start)] = {imageBox(width, height, rotation, lineHeight), sprite};
}

// Unlike a colour, the range does not shrink by the tags in it.
void RichTextMarkup::parseLineSpacing() {
    const size_t start = text.find(openings[lineSpacingTag]);
    std::string attributes = cutTag(start);
    const float spacing = readFloat(getParamValue("line_spacing", attributes));

    constexpr std::string_view closing = "</line_spacing>";
    const size_t end = std::min(text.find(closing, start), text.size());
    fill(lineSpacings, start, end, spacing);
    // For an unclosed tag end is the size of the text, which erase accepts, and nothing goes.
    text.erase(end, closing.size());
}

void RichTextMarkup::parseNonBreakableParts() {
    constexpr std::string_view opening = "<nobr>", closing = "</nobr>";
    for (size_t start = text.find(opening); start != none; start = text.find(opening)) {
        text.erase(start, opening.size());
        const size_t end = std::min(text.find(closing), text.size());
        const size_t closingLength = end < text.size() ? closing.size() : 0;
        text.erase(end, closingLength);
        const auto first = static_cast<int>(start), behind = static_cast<int>(end);
        // Both positions count without the opening tag, so its entries must go first. With the
        // opening at 2 and three bytes inside, 6 colours go at 2 and then 7 at 5, and the range is
        // 2 to 4.
        shiftObjects(first, opening.size(), behind, static_cast<int>(closingLength));
        nonBreakableRanges.emplace_back(first, behind - 1);
    }
}

void RichTextMarkup::shiftObjects(int position1, int length1, int position2, int length2) {
    shift(position1, length1, 0);
    shift(position2, length2, 0);
}

// Colours from the position on are removed for bytes lost, or the one there is repeated for bytes
// gained. Images at or behind it move along: one at 10 goes to 4 when 6 bytes vanish at 2. They
// move into a new map, so pointers from imageAt must not be kept across this call.
void RichTextMarkup::shift(int position, int oldLength, int newLength) {
    const int growth = newLength - oldLength;
    if (position < 0 || static_cast<size_t>(position) >= charColors.size()) return;
    const auto at = charColors.begin() + position;
    if (growth < 0) {
        charColors.erase(at, at + std::min<std::ptrdiff_t>(-growth, charColors.end() - at));
    } else {
        charColors.insert(at, static_cast<size_t>(growth), colorAt(position));
    }

    std::map<unsigned, Image> moved;
    for (auto& [key, image] : imageChars) {
        moved[key >= static_cast<unsigned>(position) ? key + growth : key] = std::move(image);
    }
    imageChars = std::move(moved);
}
