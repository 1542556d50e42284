#pragma once

#include <array>
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "UIExtensions/UiHtmlLabel/FontStructures.h"
#include "engine/Sprite.h"

enum Justification { JUSTIFY_NONE, JUSTIFY_RIGHT, JUSTIFY_LEFT, JUSTIFY_CENTER };

// A marked-up text, read: the text without its tags, and what the tags say about each position in it. Positions count
// bytes. Any bytes may come; what is no tag of this list stays text, and nothing escapes a "<".
//
//     <br>  <br\>  \n  &nbsp;
//     <left>...</left>  <center>...</center>  <right>...</right>     for the whole text, wherever they stand
//     <font color=#RRGGBB>...</font>  <font color="#RRGGBB">...</font>
//     <line_spacing=1.5>...</line_spacing>
//     <nobr>...</nobr>
//     <img=NAME folder=F/ batch=ATLAS scale=1 rotation=0 width=0 height=0 shader=PROGRAM opacity=255>
class RichTextMarkup {
public:
    // A frame of the atlas or, without one, the file folder + name; null when there is no such picture.
    using ImageLoader =
        std::function<engine::Sprite*(const std::string& atlas, const std::string& folder, const std::string& name)>;

    struct Image {
        _BMFontDef box;  // it takes its place in the line like a glyph of this shape
        engine::RefPtr<engine::Sprite> sprite;
    };

    static constexpr engine::Color3 defaultColor{255, 255, 255};

    RichTextMarkup() = default;
    // Images are centred on the line height. The justification holds unless the text names its own.
    RichTextMarkup(std::string markup, Justification justification, int lineHeight, const ImageLoader& loadImage);

    engine::Color3 colorAt(size_t position) const;
    const Image* imageAt(size_t position) const;  // null where a glyph stands
    bool inNonbreakableRanges(int position) const;

    // Keeps colours and images in step with a change of the text's length at a position.
    void shift(int position, int oldLength, int newLength);

    // How many bytes shorter a text gets when the images, colours and no-break ranges in it are read.
    static int accumulateTagsSize(const std::string& text);
    // The value of "name=value", which is taken out of the attributes; "" when there is none.
    static std::string getParamValue(const std::string& name, std::string& attributes);

    std::string text;  // an "I" stands for each image
    Justification justification = JUSTIFY_LEFT;
    std::vector<engine::Color3> charColors;               // by position
    std::vector<float> lineSpacings;                      // by position: factors on the line height
    std::map<unsigned, Image> imageChars;                 // by position
    std::vector<std::pair<int, int>> nonBreakableRanges;  // first and last position

private:
    enum TagKind { quotedColorTag, colorTag, imageTag, lineSpacingTag };
    using TagPosition = std::pair<TagKind, size_t>;  // npos: the text has none of this kind

    static bool sortByPosition(const TagPosition& a, const TagPosition& b) { return a.second < b.second; }

    void preparseTags();
    void parseJustifierung();
    void initTagsData();
    std::array<TagPosition, 4> parseTagsPositions() const;  // the first tag of each kind
    void processTag(TagKind kind, int lineHeight, const ImageLoader& loadImage);
    void parseColor(const char* opening, size_t tagLength);
    void parseImage(int lineHeight, const ImageLoader& loadImage);
    void parseLineSpacing();
    void parseNonBreakableParts();
    void shiftObjects(int position1, int length1, int position2, int length2);
    std::string cutTag(size_t start);  // gives what stood between "<" and ">"
};
