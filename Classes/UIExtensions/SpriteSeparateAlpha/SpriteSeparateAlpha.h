#pragma once

#include <string>

#include "engine/Sprite.h"

// A sprite whose alpha lies in a texture of its own. It needs a GL program that reads both; SpriteFactory gives it one.
// Alone it costs a draw call; a QKBatch draws many at once.
class SpriteSeparateAlpha : public engine::Sprite {
public:
    static SpriteSeparateAlpha* createWithSpriteFrame(engine::SpriteFrame* frame);
    // Without an alpha texture when that file can't be loaded.
    static SpriteSeparateAlpha* create(engine::SpriteFrame* frame, const std::string& alphaFileName);
    SpriteSeparateAlpha();
    ~SpriteSeparateAlpha() override;

    virtual engine::Texture* getAlphaTexture() const { return alphaTexture; }
    virtual void setAlphaTexture(engine::Texture* value) { alphaTexture = value; }  // with the caller's reference

    void draw(engine::Renderer* renderer, const engine::Mat4& transform, uint32_t flags) override;

private:
    void render();

    engine::Texture* alphaTexture = nullptr;  // retained
    engine::CallbackCommand command;
};
