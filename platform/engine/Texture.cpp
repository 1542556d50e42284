#include "engine/Texture.h"

namespace engine {

bool Image::premultiplyPng = false;

bool Image::initWithFile(const std::string&) { return false; }
bool Image::initWithData(const Data&) { return false; }

Texture::~Texture() = default;
bool Texture::initWithImage(const Image&, const std::string&) { return false; }
bool Texture::initWithPixels(const uint8_t*, int, int, bool) { return false; }
void Texture::setFilter(bool) {}
void Texture::setWrap(bool, bool) {}

Texture* TextureCache::addImage(const std::string&) { return nullptr; }
Texture* TextureCache::getTextureForKey(const std::string&) const { return nullptr; }
void TextureCache::removeTextureForKey(const std::string&) {}
void TextureCache::removeAllTextures() {}
void TextureCache::removeUnusedTextures() {}

}  // namespace engine
