#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/Base.h"
#include "engine/Files.h"
#include "engine/Geometry.h"

namespace engine {

// A decoded picture: rows of RGBA bytes from the top down. The format is recognised by the content, never by the name.
class Image : public RefCounted {
public:
    // Whether PNG files get their colours multiplied by their alpha while loading; on only while a font page loads.
    static bool premultiplyPng;

    bool initWithFile(const std::string& file);
    bool initWithData(const Data& data);

    int width = 0, height = 0;  // pixels
    std::vector<uint8_t> pixels;
    bool premultipliedAlpha = false;
};

// A picture that sprites are drawn from. Its size is known also without GL; then its name is 0.
class Texture : public RefCounted {
public:
    ~Texture() override;
    bool initWithImage(const Image& image, const std::string& path = "");
    bool initWithPixels(const uint8_t* rgba, int width, int height, bool premultipliedAlpha);

    unsigned getName() const { return name; }  // of the GL texture
    Size getContentSize() const { return {static_cast<float>(pixelsWide), static_cast<float>(pixelsHigh)}; }  // points
    int getPixelsWide() const { return pixelsWide; }
    int getPixelsHigh() const { return pixelsHigh; }
    bool hasPremultipliedAlpha() const { return premultipliedAlpha; }
    const std::string& getPath() const { return path; }  // of its file, "" when it has none

    void setFilter(bool linear);               // linear at first
    void setWrap(bool repeatX, bool repeatY);  // clamped at first; odd sizes repeat too

private:
    unsigned name = 0;
    int pixelsWide = 0, pixelsHigh = 0;
    bool premultipliedAlpha = false;
    std::string path;
};

// Every texture loaded from a file, by the full path of that file. Holds one reference to each.
class TextureCache {
public:
    Texture* addImage(const std::string& file);  // loads it unless it is here; missing or broken: null, no report
    Texture* getTextureForKey(const std::string& file) const;
    void removeTextureForKey(const std::string& file);
    void removeAllTextures();
    void removeUnusedTextures();  // those that only this cache holds
    size_t getTextureCount() const { return textures.size(); }

private:
    std::unordered_map<std::string, RefPtr<Texture>> textures;
};

}  // namespace engine
