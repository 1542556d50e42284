#pragma once

#include "UI/UIEditor/NodeReader.h"

// The readers of buttons and bars. What a click does is for the screen to set.

// A ScaleButton or a LongTouchButton. Though its type is "Scale9Button", its picture is a plain sprite.
class ScaleButtonReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};

// A Scale9SpriteButtonText.
class Scale9SpriteButtonReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};

// A LabeledCheckBox; none without its font.
class LabeledCheckboxReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};

// A ProgressScale9x without insets.
class ProgressbarReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};
