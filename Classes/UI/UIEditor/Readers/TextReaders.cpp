/*
 * Makes labels from the text, font and style in a record. An HTML text first has its localization
 * keys replaced, then goes into a label or a scrollable box; a TrueType text is used as written,
 * with optional colour and outline. Font and outline sizes are capped before they reach the
 * engine.
 */
#include "UI/UIEditor/Readers/TextReaders.h"

#include <algorithm>

#include "Common/Numbers.h"
#include "QK/AMF/Amf.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "QK/QKString.h"
#include "UI/CommonWidgets/ScrollableLabel/ScrollableLabel.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"
#include "UIExtensions/Windows/Window/Window.h"
#include "Utils/StrUtils.h"

using namespace engine;

namespace {

// Points. Far beyond what a screen shows: a broken file must not have letters painted that take all the memory.
constexpr int maxFontSize = 512;
constexpr int maxOutlineSize = 32;

// A colour text of another length is ignored, and the label keeps the colour it was made with.
constexpr size_t colorDigits = 6;

}  // namespace

Node* HtmlLabelReader::createNode(const Amf& record, Window* window) {
    const std::string written = record.at("text").stringValue(), font = record.at("textFont").stringValue();
    const std::string text = generateResultText(written, record.at("transKies"));
    if (record.at("labelType").stringValue() == "ScrollableLabel") {
        ScrollableLabel* box = ScrollableLabel::create(text, font, baseParams.size);
        if (window) window->addButtonStateObserver(box->getButtonsController());
        return box;
    }
    UiHtmlLabel* label = UiHtmlLabel::create(text, font.c_str());
    if (label) label->setLabelContentWidth(static_cast<float>(record.at("labelContentWidth").doubleValue()));
    return label;
}

// The order of the keys matters: if the phrase of K1 is "see K2", the keys K1, K2 replace both in
// the text "K1", while K2, K1 leave "see K2" standing.
std::string HtmlLabelReader::generateResultText(const std::string& text, const Amf& keys) {
    std::string result = text;
    for (int i = 0; i < keys.indexedSize(); ++i) {
        const std::string key = keys[i].stringValue();
        const std::string phrase = QKStringsFromAmf::instance()->getString(key);
        // A phrase equal to its key would change nothing, so the pass over the text is saved.
        if (phrase != key) replaceAllOccurrences(result, key, phrase);
    }
    return result;
}

Node* LabelReader::createNode(const Amf& record, Window*) {
    const std::string text = record.at("text").stringValue(), font = record.at("fontName").stringValue();
    // Scaled first, then limited: 20 becomes 26 at the factor 1.3, 400 at 2.0 would be 800 and is
    // held at 512, and a negative size becomes 0.
    const int size = std::clamp(toInt(forThisDevice(record.at("fontSize").intValue())), 0, maxFontSize);
    Label* label = Label::create(text, font, static_cast<float>(size));
    if (!label) return nullptr;

    const std::string color = record.at("color").stringValue();
    if (color.size() == colorDigits) label->setTextColor(Color4(StrUtils::colorFromString(color)));
    if (record.at("hasOutline").intValue() != 0) {
        const Color4 outlineColor(StrUtils::colorFromString(record.at("outlineColor").stringValue()));
        // Unlike the font size, the outline is not scaled to the device.
        label->enableOutline(outlineColor, std::min(record.at("outlineSize").intValue(), maxOutlineSize));
    }
    return label;
}
