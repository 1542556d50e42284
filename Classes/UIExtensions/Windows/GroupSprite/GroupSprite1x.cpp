/*
 * Fills the node's size with one repeating picture, by giving the sprite a texture area as large
 * as the node instead of scaling it.
 */
#include "UIExtensions/Windows/GroupSprite/GroupSprite1x.h"

#include "UIExtensions/Windows/GroupSprite/SkinPiece.h"

using namespace engine;

GroupSprite1x* GroupSprite1x::createWithGroupName(const char* name, const Size& size, const char* folder) {
    auto* skin = new GroupSprite1x(name, folder);
    skin->setContentSize(size);
    skin->autorelease();
    return skin;
}

// The empty last argument keeps a missing picture from being reported; the sprite is then an empty
// one, not null.
GroupSprite1x::GroupSprite1x(const char* name, const char* folder) : sprite(SkinPiece::create(name, folder, "")) {
    addChild(sprite);
    SkinPiece::setTiled(sprite, true, true);
    setCascadeOpacityEnabled(true);
    setCascadeColorEnabled(true);
}

void GroupSprite1x::setContentSize(const Size& size) {
    Node::setContentSize(size);
    SkinPiece::stretch(sprite, size.width, size.height);
}
