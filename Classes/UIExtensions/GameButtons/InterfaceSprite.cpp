/*
 * Loads a named interface picture and puts an empty sprite in place of a null result.
 */
#include "UIExtensions/GameButtons/InterfaceSprite.h"

#include "UIExtensions/SpriteFactory/SpriteFactory.h"

engine::Sprite* interfaceSprite(const std::string& frame) {
    engine::Sprite* sprite = SpriteFactory::crSprite("gui/MainInterface/MainInterface", frame);
    return sprite ? sprite : engine::Sprite::create();
}
