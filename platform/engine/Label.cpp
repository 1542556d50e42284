#include "engine/Label.h"

namespace engine {

Label* Label::create(const TTFConfig&, const std::string&, Align, int) { return nullptr; }
Label* Label::create(const std::string&, const std::string&, float, const Size&, Align) { return nullptr; }
void Label::setString(const std::string& value) { text = value; }
void Label::setAlignment(Align) {}
void Label::setMaxLineWidth(float) {}
void Label::setLineHeight(float) {}
void Label::setTextColor(const Color4&) {}
void Label::enableOutline(const Color4&, int) {}
void Label::disableOutline() {}
int Label::getLinesCount() { return 0; }
void Label::draw(Renderer*, const Mat4&, uint32_t) {}

}  // namespace engine
