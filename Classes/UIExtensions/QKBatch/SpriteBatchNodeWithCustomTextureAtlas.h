#pragma once

#include "engine/Sprite.h"

// A batch node that draws through a kind of texture atlas of the caller's choice.
class SpriteBatchNodeWithCustomTextureAtlas : public engine::SpriteBatchNode {
public:
    using SpriteBatchNode::initWithTexture;

    template <class Atlas>
    bool initWithTexture(engine::Texture* texture, int capacity) {
        if (!texture) return false;
        if (capacity <= 0) capacity = defaultCapacity;
        if (textureAtlas) textureAtlas->release();
        textureAtlas = new Atlas;
        textureAtlas->initWithTexture(texture, capacity);
        updateBlendFunc();
        reserve(static_cast<size_t>(capacity), static_cast<size_t>(capacity));
        setGLProgramState(engine::GLProgramState::forName("Sprite"));
        return true;
    }

private:
    static constexpr int defaultCapacity = 29;  // quads
};
