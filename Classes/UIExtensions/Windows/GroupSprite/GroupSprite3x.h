#pragma once

#include <array>
#include <string>

#include "engine/Sprite.h"

// A horizontal bar of a fixed begin, a tiled middle and a fixed end. It keeps the size that it was made with, and shows
// any length up to that from the left.
class GroupSprite3x : public engine::Node {
public:
    static GroupSprite3x* create(const char* begin, const char* middle, const char* end, float length,
                                 const std::string& folder);
    static GroupSprite3x* create(const char* baseName, float length, const std::string& folder);  // pieces 0 to 2

    void setLenght(float length);  // no shorter than the two ends, no longer than it was made
    float getLength() const { return currentLength; }

    using Node::getContentSize;
    const engine::Size& getContentSize();  // as it was made, whatever size the node was given since

private:
    enum Piece { Begin, Middle, End };
    using Names = std::array<std::string, 3>;

    GroupSprite3x(const Names& names, float length, const std::string& folder);

    std::array<engine::Sprite*, 3> pieces{};  // children
    Names pieceNames;                         // without the folder
    float endsWidth = 0;                      // of begin and end together
    const float maxLength;
    float currentLength = 0;
    engine::Size fullSize;
};
