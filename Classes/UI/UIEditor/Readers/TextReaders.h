#pragma once

#include "UI/UIEditor/NodeReader.h"

// The readers of labels. A label whose font is missing is left out.

// A UiHtmlLabel, or a ScrollableLabel that is locked and unlocked with the window, in a bitmap font.
class HtmlLabelReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;

    // Puts phrases in place of their keys, key after key: a later key is found in the phrase of an earlier one, too.
    static std::string generateResultText(const std::string& text, const Amf& keys);
};

// The engine's label, in a TrueType font.
class LabelReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};
