#pragma once

#include "engine/Sprite.h"

// The quads of a batch node whose alpha lies in a texture of its own.
class UiTextureAtlasSeparateAlpha : public engine::TextureAtlas {
public:
    void setAlphaTexture(engine::Texture* value) { alphaTexture = value; }
    void drawNumberOfQuads(unsigned count, unsigned start) override;

private:
    engine::RefPtr<engine::Texture> alphaTexture;
};
