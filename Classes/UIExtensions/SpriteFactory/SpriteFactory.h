#pragma once

#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "QK/QKSingleton.h"
#include "engine/Sprite.h"
#include "engine/Value.h"

// Cuts the game's pictures from its atlases. An atlas is read when it is first asked for, a frame is made when it is
// first asked for, and what can't be found is reported and shown as a placeholder. Main thread only.
//
//     addChild(SpriteFactory::crSprite("gui/MainInterface/MainInterface", "bar_bg.png"));
class SpriteFactory : public QKSingleton<SpriteFactory>, public QKCallableProtocol {
public:
    static constexpr const char* noImageFile = "not_found/no.png";  // the placeholder

    // One pack file: the frames of one texture. The textures belong to the engine's cache.
    struct Pack {
        int index = 0;
        int format = 0;            // of its frame entries; only 0 to 3 yield frames
        engine::Size textureSize;  // pixels; (0, 0) when the file doesn't tell
        std::string fileName;
        std::string textureFileName;
        std::string alphaTextureFileName;            // empty: the texture has its own alpha
        engine::ValueMap valueMap;                   // the whole file
        std::map<std::string, std::string> aliases;  // to frame names
        std::unordered_map<std::string, engine::RefPtr<engine::SpriteFrame>> spriteFrames;  // those made so far
    };

    enum BatchFormat { NoPacks = 0, OneTexture = 1, SeparateAlpha = 2 };

    // The atlas "gui/a" is the packs gui/a0.xml, gui/a1.xml and so on, or gui/a.xml alone.
    struct Atlas {
        std::string name;
        BatchFormat batchFormat = NoPacks;  // of all its packs
        std::vector<Pack> packs;            // they don't move after loading
        std::set<const void*> owners;       // while there is one, made frames stay in their packs
    };

    struct SpriteFrameData {
        Atlas* atlas = nullptr;  // both valid until the atlas is cleared; null for the placeholder
        Pack* pack = nullptr;
        engine::SpriteFrame* frame = nullptr;  // null only when the placeholder is missing, too
    };

    enum MaskedImageMode : int { NORMAL = 0, SEPIA = 1 };

    SpriteFactory();
    ~SpriteFactory() override;

    // Sprites: autoreleased, and null only when the placeholder is missing, too.
    template <class... Names>
    static engine::Sprite* crSprite(const Names&... names) {
        return instance()->createSprite(std::string(names)...);
    }
    engine::Sprite* createSprite(const std::string& atlasName, const std::string& frameName);
    engine::Sprite* createSprite(const std::string& fileName);
    // The image with the alpha of another frame of the same size. Not for atlases with separate alpha.
    engine::Sprite* createSpriteAlphaShift(const std::string& atlasName, const std::string& imageName,
                                           const std::string& alphaImageName, MaskedImageMode mode);

    // Frames: whoever keeps one takes a reference, for those of an atlas without owners go within 0.1 s.
    SpriteFrameData getSpriteFrameData(const std::string& atlasName, const std::string& frameName);
    engine::SpriteFrame* getSpriteFrame(const std::string& atlasName, const std::string& frameName);
    engine::SpriteFrame* getNoImageSpriteFrame();

    // Atlases. One without usable packs is kept like any other, so it is reported once.
    Atlas& getAtlas(const std::string& atlasName);  // loads it unless it is here
    Atlas& loadAtlas(const std::string& atlasName);
    bool tryLoadAtlas(const std::string& atlasName);
    void retainAtlas(const std::string& atlasName, const void* owner);  // an owner counts once
    void releaseAtlas(const std::string& atlasName, const void* owner);
    void clearSpriteFramesIfFullReleased(float dt);  // of all atlases, ten times a second
    static void clearSpriteFramesIfFullReleased(Atlas& atlas);
    // After a download: the next request reads the pack files again. The textures stay in the engine's cache.
    void clearCacheForAtlas(const std::string& atlasName);
    void clearAllCaches();

    // Pack files.
    static Pack readPack(const std::string& path, engine::ValueMap document, int index);  // path: without ".xml"
    static engine::Texture* getTexture(const std::string& fileName);  // may purge textures that nobody holds
    static engine::SpriteFrame* createSpriteFrameFromPacksValueMap(const std::string& frameName, const Pack& pack);
    static void parseIntegerList(const std::string& text, std::vector<int>& out);
    // Lists that make no polygon are reported and leave `out` without vertices.
    static void initializePolygonInfo(const engine::Size& textureSize, const engine::Size& spriteSize,
                                      const std::vector<int>& vertices, const std::vector<int>& verticesUV,
                                      const std::vector<int>& triangles, engine::PolygonInfo& out);

private:
    engine::RefPtr<engine::SpriteFrame> noImageSpriteFrame;  // made when first needed
    std::unordered_map<std::string, Atlas> atlases;
};
