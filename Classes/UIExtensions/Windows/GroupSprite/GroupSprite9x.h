#pragma once

#include <array>
#include <string>

#include "engine/Sprite.h"

// A frame of any size: four fixed corners, four tiled edges and a tiled centre. The pieces lie around the node's
// origin; anchor point and bounding box make up for that, so that it is placed like any other node.
class GroupSprite9x : public engine::Node {
public:
    // Also the numbers in the names of their files.
    enum Piece { TopLeft, Left, BottomLeft, Top, Centre, Bottom, TopRight, Right, BottomRight, PieceCount };

    static GroupSprite9x* create(const char* groupName, const engine::Size& size, const std::string& folder);

    void setContentSize(const engine::Size& size) override;
    void setAnchorPoint(const engine::Vec2& anchor) override;
    const engine::Vec2& getAnchorPoint() const override;
    engine::Rect getBoundingBox() const override;

    engine::Sprite* getSprite(int index) const;  // null for what is no piece
    int getSkinWidth() const;                    // of the pictures side by side, in pixels
    int getSkinHeight() const;
    void setMiddleSpriteVisible(bool value) { pieces[Centre]->setVisible(value); }

private:
    GroupSprite9x(const char* name, const std::string& folder);
    void layOut(const engine::Size& size);

    std::array<engine::Sprite*, PieceCount> pieces{};  // children
    engine::Size fixedSize;                            // what the corners take
    mutable engine::Vec2 reportedAnchor;
    const std::string groupName;
};
