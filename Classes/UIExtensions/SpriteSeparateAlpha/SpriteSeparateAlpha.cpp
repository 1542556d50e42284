/*
 * Draws a sprite from two textures, colours on unit 0 and alpha on unit 1. draw() only queues a
 * command; when its turn comes, the command calls render(), which issues the GL calls. The alpha
 * texture is held through a plain pointer, so its reference is counted by hand.
 */
#include "UIExtensions/SpriteSeparateAlpha/SpriteSeparateAlpha.h"

#include <cstdio>

#include "QK/Debug/QKLog.h"
#include "engine/Director.h"

using namespace engine;

SpriteSeparateAlpha* SpriteSeparateAlpha::createWithSpriteFrame(SpriteFrame* frame) {
    if (!frame) return nullptr;
    return createAutoreleased<SpriteSeparateAlpha>([&](SpriteSeparateAlpha* sprite) {
        if (!sprite->initWithTexture(frame->getTexture(), frame->getRect(), false)) return false;
        sprite->setSpriteFrame(frame);
        return true;
    });
}

SpriteSeparateAlpha* SpriteSeparateAlpha::create(SpriteFrame* frame, const std::string& alphaFileName) {
    SpriteSeparateAlpha* sprite = createWithSpriteFrame(frame);
    if (!sprite) return nullptr;
    if (Texture* alpha = Director::getInstance()->getTextureCache()->addImage(alphaFileName)) {
        // setAlphaTexture() takes over this reference, and the destructor gives it back.
        alpha->retain();
        sprite->setAlphaTexture(alpha);
    }
    return sprite;
}

SpriteSeparateAlpha::SpriteSeparateAlpha() {
    command.func = [this] { render(); };
}

SpriteSeparateAlpha::~SpriteSeparateAlpha() {
    if (alphaTexture) alphaTexture->release();
}

// It waits for its turn like all else: drawn at once, it would lie below everything that is queued.
void SpriteSeparateAlpha::draw(Renderer* renderer, const Mat4&, uint32_t) {
    QK_ASSERT(!getBatchNode(), "A sprite that is rendered by a sprite batch node must not be drawn by itself");
    QK_ASSERT(getGLProgram(), "No shader program set for this node");
    if (!getGLProgram()) return;
    command.init(getGlobalZOrder());
    // The renderer gets the address of a member, so the sprite must stay alive until the queue has
    // run.
    renderer->addCommand(&command);
}

void SpriteSeparateAlpha::render() {
    getGLProgram()->use();
    // The matrix is the member modelView; the one passed to draw() is not used.
    getGLProgram()->setUniformsForBuiltins(modelView);
    GLState::blend(getBlendFunc());
    GLState::bindTexture(0, getTexture() ? getTexture()->getName() : 0);
    // Name 0 unbinds the unit, so no texture of an earlier draw stays in use.
    GLState::bindTexture(1, alphaTexture ? alphaTexture->getName() : 0);
    GLState::drawQuad(getQuad());
    if (const unsigned error = GLState::takeError()) {
        char text[256];
        std::snprintf(text, sizeof text, "OpenGL error 0x%04X in %s %s %d\n", error, __FILE__, __func__, __LINE__);
        hooks().log(text);
    }
    Director::getInstance()->getRenderer()->addDrawnBatches(1);
}
