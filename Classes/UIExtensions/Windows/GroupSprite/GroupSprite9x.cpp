/*
 * Lays out nine sprites as a frame centred on the node's origin, with fixed corners and with edges
 * and centre that repeat their textures. The constructor creates the pieces, sets their anchors
 * and measures the corners; after that a change of content size places and stretches them anew.
 * Because the pieces surround the origin, the node stores an anchor that is shifted by half, and
 * the anchor getter and the bounding box turn this back into the usual values for callers.
 */
#include "UIExtensions/Windows/GroupSprite/GroupSprite9x.h"

#include "UIExtensions/Windows/GroupSprite/SkinPiece.h"

using namespace engine;
using SkinPiece::stretch;
using SkinPiece::textureSize;

namespace {

constexpr Vec2 middle(0.5f, 0.5f);

}  // namespace

GroupSprite9x* GroupSprite9x::create(const char* groupName, const Size& size, const std::string& folder) {
    auto* skin = new GroupSprite9x(groupName, folder);
    skin->setContentSize(size);
    skin->autorelease();
    return skin;
}

GroupSprite9x::GroupSprite9x(const char* name, const std::string& folder) : groupName(name) {
    setCascadeOpacityEnabled(true);
    setCascadeColorEnabled(true);
    const std::string failure = "Can't create GroupSprite9x. " + groupName + " " + folder;
    for (int piece = 0; piece < PieceCount; ++piece) {
        pieces[piece] = SkinPiece::create(SkinPiece::fileName(groupName, piece), folder + "/", failure);
        // Held by the top left corner unless changed below. The other three corners are held by
        // their own outer corner, so they can be placed right at the frame's corners.
        pieces[piece]->setAnchorPoint({0, 1});
        addChild(pieces[piece]);
    }
    pieces[BottomLeft]->setAnchorPoint({0, 0});
    pieces[TopRight]->setAnchorPoint({1, 1});
    pieces[BottomRight]->setAnchorPoint({1, 0});
    for (const Piece edge : {Left, Right}) SkinPiece::setTiled(pieces[edge], false, true);
    for (const Piece edge : {Top, Bottom}) SkinPiece::setTiled(pieces[edge], true, false);
    SkinPiece::setTiled(pieces[Centre], true, true);

    fixedSize = {pieces[TopLeft]->getContentSize().width + pieces[TopRight]->getContentSize().width,
                 pieces[TopLeft]->getContentSize().height + pieces[BottomLeft]->getContentSize().height};
}

void GroupSprite9x::setContentSize(const Size& size) {
    // Runs before the base class stores the new size, which is why layOut works from its argument
    // and not from getContentSize.
    if (size != getContentSize()) layOut(size);
    Node::setContentSize(size);
}

void GroupSprite9x::layOut(const Size& size) {
    const auto sizeOf = [this](Piece piece) { return pieces[piece]->getContentSize(); };
    const float right = size.width / 2, left = -right;
    const float top = size.height / 2, bottom = -top;
    // For a size of 200 by 100 and corners of 20 by 20, left is -100 and top is 50, so the inner
    // area starts at -80, 30 and measures 160 by 60.
    const float innerLeft = left + sizeOf(TopLeft).width, innerTop = top - sizeOf(TopLeft).height;

    pieces[TopLeft]->setPosition(left, top);
    pieces[Left]->setPosition(left, innerTop);
    pieces[BottomLeft]->setPosition(left, bottom);
    pieces[Top]->setPosition(innerLeft, top);
    pieces[Centre]->setPosition(innerLeft, innerTop);
    pieces[Bottom]->setPosition(innerLeft, bottom + sizeOf(BottomLeft).height);
    pieces[TopRight]->setPosition(right, top);
    pieces[Right]->setPosition(right - sizeOf(BottomRight).width, top - sizeOf(TopRight).height);
    pieces[BottomRight]->setPosition(right, bottom);

    // Widths come from the top corners and heights from the left ones, so the frame closes only if
    // the opposite corners match them. A frame smaller than its corners gives negative values
    // here, which stretch turns into 0.
    const Size inner(size.width - fixedSize.width, size.height - fixedSize.height);
    stretch(pieces[Left], textureSize(pieces[Left]).width, inner.height);
    stretch(pieces[Top], inner.width, textureSize(pieces[Top]).height);
    stretch(pieces[Centre], inner.width, inner.height);
    stretch(pieces[Bottom], inner.width, textureSize(pieces[Bottom]).height);
    stretch(pieces[Right], sizeOf(Right).width, inner.height);
}

// A caller's 0.5, 0.5 is stored as 0, 0, which is where the pieces have their middle; 0, 0 is
// stored as -0.5, -0.5.
void GroupSprite9x::setAnchorPoint(const Vec2& anchor) { Node::setAnchorPoint(anchor - middle); }

const Vec2& GroupSprite9x::getAnchorPoint() const {
    // The getter returns a reference, so the sum needs a member to live in. Each call overwrites
    // it.
    reportedAnchor = Node::getAnchorPoint() + middle;
    return reportedAnchor;
}

Rect GroupSprite9x::getBoundingBox() const {
    const Rect box = Node::getBoundingBox();
    return {box.origin - Vec2(box.size.width / 2, box.size.height / 2), box.size};
}

Sprite* GroupSprite9x::getSprite(int index) const { return index >= 0 && index < PieceCount ? pieces[index] : nullptr; }

// Adds up texture sizes, not the stretched pieces, so the result does not depend on the frame's
// size; a piece without a texture adds 0.
int GroupSprite9x::getSkinWidth() const {
    float width = 0;
    for (const Piece piece : {TopLeft, Top, TopRight}) width += textureSize(pieces[piece]).width;
    return static_cast<int>(width);
}

int GroupSprite9x::getSkinHeight() const {
    float height = 0;
    for (const Piece piece : {TopLeft, Left, BottomLeft}) height += textureSize(pieces[piece]).height;
    return static_cast<int>(height);
}
