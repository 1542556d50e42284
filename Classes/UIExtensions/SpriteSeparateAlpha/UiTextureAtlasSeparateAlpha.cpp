/*
 * Binds the alpha texture to unit 1 before the base class draws the batch's quads.
 */
#include "UIExtensions/SpriteSeparateAlpha/UiTextureAtlasSeparateAlpha.h"

void UiTextureAtlasSeparateAlpha::drawNumberOfQuads(unsigned count, unsigned start) {
    if (count == 0) return;
    if (alphaTexture) engine::GLState::bindTexture(1, alphaTexture->getName());
    TextureAtlas::drawNumberOfQuads(count, start);
}
