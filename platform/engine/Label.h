#pragma once

#include <string>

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

// A text in a TrueType font. Every setter lays it out at once, also without GL.
class Label : public Node, public LabelProtocol {
public:
    enum Align { left, center, right };

    // Null when the font is missing.
    static Label* create(const TTFConfig& config, const std::string& text, Align alignment = left,
                         int maxLineWidth = 0);
    static Label* create(const std::string& text, const std::string& font, float size, const Size& box = {},
                         Align alignment = left);

    void setString(const std::string& text) override;
    const std::string& getString() const override { return text; }
    void setAlignment(Align value);
    Align getAlignment() const { return alignment; }
    void setMaxLineWidth(float value);  // 0: no limit
    float getMaxLineWidth() const { return maxLineWidth; }
    void setLineHeight(float value);
    float getLineHeight() const { return lineHeight; }
    void setTextColor(const Color4& color);  // multiplied by the node's colour
    void enableOutline(const Color4& color, int width = 1);
    void disableOutline();
    int getLinesCount();

    void draw(Renderer* renderer, const Mat4& transform, uint32_t flags) override;

private:
    TTFConfig config;
    std::string text;
    Align alignment = left;
    float maxLineWidth = 0, lineHeight = 0;
    Size box;
    Color4 textColor{255, 255, 255, 255}, outlineColor;
    RefPtr<Texture> texture;
    Quad quad;
    TrianglesCommand command;
};

}  // namespace engine
