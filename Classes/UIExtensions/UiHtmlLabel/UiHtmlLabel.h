#pragma once

#include <map>
#include <string>
#include <vector>

#include "UIExtensions/UiHtmlLabel/RichTextLayout.h"
#include "UIExtensions/UiHtmlLabel/RichTextMarkup.h"
#include "UIExtensions/UiHtmlLabel/StrokeSprite.h"
#include "engine/Label.h"

// A marked-up text (see RichTextMarkup) in a bitmap font, one sprite for each glyph. Every change of the text or of a
// setting lays it out at once, and hides the children that others have added. Main thread only.
//
// The markup may name pictures and has no escape: never show in it what another player wrote.
class UiHtmlLabel : public engine::Node, public engine::LabelProtocol {
public:
    // The font is a file in "fonts/". Null, and reported, when it or one of its pictures is missing.
    static UiHtmlLabel* create(const char* text, const char* fontFile);
    static UiHtmlLabel* create(const std::string& text, const char* fontFile);
    ~UiHtmlLabel() override;
    bool initWithString(const char* text, const char* fontFile);

    // Long dashes become "-" and tabs spaces; "|" is dropped.
    void setString(const std::string& text) override;
    virtual void setString(const char* text);
    const std::string& getString() const override { return text; }  // with its markup
    std::string getRawString() const { return text; }
    const std::string& getLaidOutText() const { return markup.text; }  // no tags, a line feed at each line break

    void setLabelContentWidth(float width);  // lines are wrapped to it; 0: they are not
    void setBeginningShift(float shift);     // indents the first line
    void setNewLineYShift(float shift);      // from line to line; -1: as the font says
    void setMaxLinesCount(float count);      // 0: all. Lines that are not shown still count for the height

    void setStrokeEnabled(bool enabled, float size, StrokeDirection direction);  // does nothing unless it switches
    void setStrokeColor(const engine::Color3& color);
    void setStrokeSize(float size);
    void setStrokeDirection(StrokeDirection direction);

    void setContentSize(const engine::Size& size) override;  // refused: the text decides
    const engine::Size& getContentSize() const override { return textSize; }
    void setAnchorPoint(const engine::Vec2& anchor) override;  // with a wrap width, x is a part of that
    const engine::Vec2& getAnchorPoint() const override { return labelAnchorPoint; }
    void setAnchorToImages(const engine::Vec2& anchor);
    engine::Rect getBoundingBox() const override;

    void setGLProgram(engine::GLProgram* program) override;  // a sepia program only tints the label
    virtual void setShaderProgram(engine::GLProgram* program) { setGLProgram(program); }

    void enableDebugLayer(bool enable);  // true while it is there removes it, too
    bool isDebugLayerEnabled() const { return debugLayer != nullptr; }

    virtual void createFontChars();  // lays the text out

    // Factors on the advance of the glyphs, by font file, for labels that are made from now on.
    static void setFontNameToxSpace(const std::map<std::string, float>& factors) { fontNameToxSpace = factors; }
    // What StrUtils::layOutLabelText is set to.
    static std::string layOutLabelText(const std::string& text, float lineWidth, const char* fontFile);

    static int getUtf8StringLen(const std::string& text);
    static int updateForUtf8(const std::string& text, int& position);  // the character there; moves behind it

private:
    using Strokes = std::vector<engine::RefPtr<StrokeSprite>>;  // eight, clockwise from the top
    // What shows one character.
    struct FontCharParams {
        engine::Sprite* fontChar = nullptr;  // null: the font names a page that it does not have
        Strokes strokes;                     // none for an image, and while the stroke is off
    };

    bool addPage(int id, const std::string& file, int capacity);
    void prepareCreateFontChars();
    void parseHtml();
    void showGlyph(const RichTextLayout::Glyph& glyph);
    FontCharParams getFontCharParams(const RichTextLayout::Glyph& glyph);          // reuses the sprites of its position
    void applyColorAndOpacityForChar(engine::Sprite* sprite, int position) const;  // an image keeps its colour
    const Strokes& refreshStrokes(const RichTextLayout::Glyph& glyph, engine::Texture* texture);
    Strokes makeStrokeSprites(engine::Texture* texture, const engine::Rect& rect, int page);
    void updateStrokeVisible(const Strokes& strokes) const;
    void addToPage(engine::Sprite* sprite, int page, int z, int tag);

    static std::map<std::string, float> fontNameToxSpace;

    std::string text;
    engine::RefPtr<UiBMFontConfiguration> configuration;
    RichTextStyle style;
    engine::Vec2 labelAnchorPoint;

    RichTextMarkup markup;  // of the last layout; its images are our children
    engine::Size textSize;  // the widest line that is shown and the height of all, in pixels of the font

    // By the font's page id: one page is one picture.
    std::map<int, engine::RefPtr<engine::Node>> pageNodes;               // the parents of glyphs and strokes
    std::map<int, engine::RefPtr<engine::SpriteBatchNode>> pageBatches;  // they hold the textures
    // Then by position in the text, which is their tag; null where none was needed yet. They serve every later layout.
    std::map<int, std::vector<engine::RefPtr<engine::Sprite>>> pageGlyphs;

    std::map<int, Strokes> strokeSprites;  // by position in the text
    bool strokeEnabled = false;
    float strokeSize = 0;  // how far the copies are from their glyph
    engine::Color3 strokeColor;
    StrokeDirection strokeDirection = StrokeDirection::Unset;

    engine::RefPtr<engine::ColorLayer> debugLayer;
};

// The character that a zero-terminated text begins with, and its length in bytes; as UiHtmlLabel::updateForUtf8.
int ui_utf8_get_char_with_len(const char* text, int& length);
