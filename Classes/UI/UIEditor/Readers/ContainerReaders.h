#pragma once

#include "UI/UIEditor/NodeReader.h"

// The readers of nodes that are there to hold others. Their buttons are locked and unlocked with the window.

// A vertical UiScrollView2, or a TableView without a data source.
class ScrollViewReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};

// A ButtonsController. It handles its touches itself when its record has a z order.
class ButtonControllerReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};

// A ScissorBox.
class ScissorBoxReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};

// A NodePrefab; none when its file is missing.
class PrefabReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};
