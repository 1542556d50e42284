#include "engine/Texture.h"

#include <GLES2/gl2.h>
#include <SDL_image.h>

#include <cstring>

#include "engine/Render.h"

namespace engine {

bool Image::premultiplyPng = false;

bool Image::initWithFile(const std::string& file) {
    return initWithData(FileUtils::getInstance()->getDataFromFile(file));
}

bool Image::initWithData(const Data& data) {
    if (data.bytes.empty()) return false;
    SDL_Surface* decoded =
        IMG_Load_RW(SDL_RWFromConstMem(data.bytes.data(), static_cast<int>(data.bytes.size())), /*freesrc*/ 1);
    SDL_Surface* surface = decoded ? SDL_ConvertSurfaceFormat(decoded, SDL_PIXELFORMAT_RGBA32, 0) : nullptr;
    SDL_FreeSurface(decoded);
    if (!surface) return false;
    width = surface->w;
    height = surface->h;
    const size_t row = static_cast<size_t>(width) * 4;
    pixels.resize(row * static_cast<size_t>(height));
    for (size_t y = 0; y < static_cast<size_t>(height); ++y) {
        std::memcpy(&pixels[y * row], static_cast<uint8_t*>(surface->pixels) + y * static_cast<size_t>(surface->pitch),
                    row);
    }
    SDL_FreeSurface(surface);

    static const uint8_t png[] = {0x89, 'P', 'N', 'G'};
    premultipliedAlpha = premultiplyPng && data.bytes.size() > sizeof png && !std::memcmp(data.bytes.data(), png, 4);
    if (premultipliedAlpha) {
        for (size_t i = 0; i < pixels.size(); i += 4) {
            const int alpha = pixels[i + 3];
            for (size_t k = i; k < i + 3; ++k) pixels[k] = static_cast<uint8_t>((pixels[k] * alpha + 127) / 255);
        }
    }
    return true;
}

Texture::~Texture() { GLState::deleteTexture(name); }

bool Texture::initWithImage(const Image& image, const std::string& newPath) {
    path = newPath;
    return initWithPixels(image.pixels.data(), image.width, image.height, image.premultipliedAlpha);
}

bool Texture::initWithPixels(const uint8_t* rgba, int width, int height, bool premultiplied) {
    const int largest = GLState::maxTextureSize();
    if (width <= 0 || height <= 0 || width > largest || height > largest) return false;
    pixelsWide = width;
    pixelsHigh = height;
    premultipliedAlpha = premultiplied;
    if (!GLState::available()) return true;
    if (!name) {
        glGenTextures(1, &name);
        setFilter(true);
        setWrap(false, false);
    }
    GLState::bindTexture(0, name);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
    return true;
}

void Texture::setFilter(bool linear) {
    if (!name) return;
    GLState::bindTexture(0, name);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, linear ? GL_LINEAR : GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, linear ? GL_LINEAR : GL_NEAREST);
}

void Texture::setWrap(bool repeatX, bool repeatY) {
    if (!name) return;
    GLState::bindTexture(0, name);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, repeatX ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, repeatY ? GL_REPEAT : GL_CLAMP_TO_EDGE);
}

namespace {

std::string keyOf(const std::string& file) {
    const std::string path = FileUtils::getInstance()->fullPathForFilename(file);
    return path.empty() ? file : path;  // the file may be gone, its texture not
}

}  // namespace

Texture* TextureCache::addImage(const std::string& file) {
    const std::string key = keyOf(file);
    const auto found = textures.find(key);
    if (found != textures.end()) return found->second;
    Image image;
    const auto texture = RefPtr<Texture>::adopt(new Texture);
    if (!image.initWithFile(key) || !texture->initWithImage(image, key)) return nullptr;
    textures[key] = texture;
    return texture;
}

Texture* TextureCache::getTextureForKey(const std::string& file) const {
    const auto found = textures.find(keyOf(file));
    return found == textures.end() ? nullptr : found->second.get();
}

void TextureCache::removeTextureForKey(const std::string& file) { textures.erase(keyOf(file)); }
void TextureCache::removeAllTextures() { textures.clear(); }

void TextureCache::removeUnusedTextures() {
    for (auto i = textures.begin(); i != textures.end();) {
        i = i->second->getReferenceCount() == 1 ? textures.erase(i) : std::next(i);
    }
}

}  // namespace engine
