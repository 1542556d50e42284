#pragma once

#include "UI/UIEditor/NodeReader.h"

// The readers of pictures and skins. Whoever makes the node deals with a picture that is missing.

// A frame of an atlas, or with "oneByOneBatch" a file of a folder.
class SpriteNodeReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};

// The same as a nine-slice.
class Scale9SpriteReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};

// A skin of nine pieces.
class GroupSprite9xReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};

// A bar of three pieces.
class GroupSprite3xReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};

// A skin of one tiled piece.
class GroupSprite1xReader : public NodeReader {
public:
    engine::Node* createNode(const Amf& record, Window* window) override;
};
