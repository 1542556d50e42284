/*
 * Creates and tiles the sprites that the skins are made of: setTiled lets a texture repeat, and
 * stretch then asks for an area larger than it, so a texture 64 wide shows two and a half times
 * across 160.
 */
#include "UIExtensions/Windows/GroupSprite/SkinPiece.h"

#include <algorithm>

#include "QK/Debug/QKLog.h"

using namespace engine;

Sprite* SkinPiece::create(const std::string& name, const std::string& folder, const std::string& failure) {
    Sprite* piece = Sprite::create(name, folder);
    QK_ASSERT(piece || failure.empty(), failure);
    // Callers get a sprite in either case and use it without a null check.
    return piece ? piece : Sprite::create();
}

std::string SkinPiece::fileName(const std::string& group, int number) {
    return group + std::to_string(number) + ".pvr";  // any other format of that name is found as well
}

void SkinPiece::setTiled(Sprite* piece, bool repeatX, bool repeatY) {
    if (!piece->getTexture()) return;
    piece->getTexture()->setFilter(true);
    piece->getTexture()->setWrap(repeatX, repeatY);
}

Size SkinPiece::textureSize(const Sprite* piece) {
    return piece->getTexture() ? piece->getTexture()->getContentSize() : Size();
}

void SkinPiece::stretch(Sprite* piece, float width, float height) {
    piece->setTextureRect({0, 0, std::max(0.f, width), std::max(0.f, height)});
}
