#pragma once

#include <string>
#include <vector>

#include "engine/Node.h"
#include "engine/Render.h"
#include "engine/Texture.h"

namespace engine {

struct TTFConfig {
    std::string fontFile;
    int fontSize = 0;
    bool dynamicGlyphs = true;
    std::string customGlyphs;
    bool distanceField = false;
    int outline = 0;  // points
};

class LabelProtocol {
public:
    virtual ~LabelProtocol() = default;
    virtual void setString(const std::string& text) = 0;
    virtual const std::string& getString() const = 0;
};

// A text in a TrueType font. Every setter lays it out at once, also without GL; the picture is painted when it is
// drawn.
class Label : public Node, public LabelProtocol {
public:
    enum Align { left, center, right };

    // Null when the font is missing.
    static Label* create(const TTFConfig& config, const std::string& text, Align alignment = left,
                         int maxLineWidth = 0);
    // In a box that is not (0,0): wrapped at its width, from its top down.
    static Label* create(const std::string& text, const std::string& font, float size, const Size& box = {},
                         Align alignment = left);
    Label();
    ~Label() override;

    // UTF-8; what is broken in it shows as U+FFFD.
    void setString(const std::string& text) override;
    const std::string& getString() const override { return text; }
    void setAlignment(Align value);
    Align getAlignment() const { return alignment; }
    void setMaxLineWidth(float value);  // lines break at blanks; 0: no limit
    float getMaxLineWidth() const { return maxLineWidth; }
    void setLineHeight(float value);  // from line to line; 0: what the font wants
    float getLineHeight() const;
    void setTextColor(const Color4& color);  // multiplied by the node's colour
    const Color4& getTextColor() const { return textColor; }
    void enableOutline(const Color4& color, int width = 1);  // around the text, which stays where it is
    void disableOutline();
    int getLinesCount() const { return static_cast<int>(lines.size()); }  // at least 1

    void draw(Renderer* renderer, const Mat4& transform, uint32_t flags) override;

private:
    struct Font;
    struct Line {
        std::string text;           // valid UTF-8
        int width = 0, height = 0;  // of its letters, points
    };

    bool initWithFont(const TTFConfig& config, const Size& box, Align alignment, float maxLineWidth);
    void layOut();
    void paint();

    static Font* openFont(const std::string& file, int size);

    Font* font = nullptr;  // open for good
    int outline = 0;       // points
    std::string text;
    Align alignment = left;
    float maxLineWidth = 0, lineHeight = 0;
    Size box;  // (0,0): as large as the text
    Color4 textColor{255, 255, 255, 255}, outlineColor{0, 0, 0, 255};

    std::vector<Line> lines;
    int textWidth = 0;     // of the widest line
    bool painted = false;  // the texture shows the text as it is now
    RefPtr<Texture> texture;
    Quad quad;
    TrianglesCommand command;
};

}  // namespace engine
