/*
 * Makes sprites and sprite frames from atlases, which are described by XML pack files and loaded
 * on first use. getSpriteFrameData is the centre: it fetches the atlas, looks for a frame that
 * some pack has already made, and otherwise builds one from a pack's value map and keeps it there.
 * Owners registered with retainAtlas hold those frames in the cache. Without owners, releaseAtlas
 * or the periodic clearing drops the frames, while the packs stay loaded and can build them again.
 * A name that no pack knows yields the no-image frame.
 */
#include "UIExtensions/SpriteFactory/SpriteFactory.h"

#include <algorithm>
#include <cmath>

#include "Common/Numbers.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKString.h"
#include "UIExtensions/SpriteFactory/SpritePrograms.h"
#include "UIExtensions/SpriteSeparateAlpha/SpriteSeparateAlpha.h"
#include "Utils/GameUtils/GameUtils.h"
#include "engine/Director.h"

using namespace engine;

namespace {

constexpr float clearingInterval = 0.1f;  // seconds
constexpr size_t mostPolygonVertices = 65535;

// Pack files are downloaded, so any key may be absent.
const Value& valueOf(const ValueMap& map, const std::string& key) {
    // Static, because a reference to it is returned.
    static const Value none;
    const auto found = map.find(key);
    return found == map.end() ? none : found->second;
}

// What a frame entry of each format can't do without.
const std::vector<const char*> requiredKeys[] = {
    {"x", "y", "width", "height", "offsetX", "offsetY"},
    {"frame", "offset", "sourceSize"},
    {"frame", "offset", "sourceSize", "rotated"},
    {"textureRect", "spriteSize", "spriteOffset", "spriteSourceSize", "textureRotated"},
};

// The format is an index into requiredKeys, so this must be checked before that table is used.
bool isKnownFormat(int format) { return format >= 0 && format < static_cast<int>(std::size(requiredKeys)); }

SpriteFrame* madeFrame(const SpriteFactory::Pack& pack, const std::string& frameName) {
    const auto found = pack.spriteFrames.find(frameName);
    return found == pack.spriteFrames.end() ? nullptr : found->second.get();
}

// The frame is stored under the name it was built from. For an alias the caller passes the
// target's name, so both share one frame.
SpriteFrame* makeFrame(SpriteFactory::Pack& pack, const std::string& frameName) {
    SpriteFrame* frame = SpriteFactory::createSpriteFrameFromPacksValueMap(frameName, pack);
    if (frame) pack.spriteFrames[frameName] = frame;
    return frame;
}

// The frame's corner as a fraction of its texture: an origin of (256, 128) in a texture of 1024 x
// 512 gives (0.25, 0.25).
Vec2 originInTexture(const SpriteFrame& frame) {
    const Size& whole = frame.getTexture()->getContentSize();
    return {frame.getRect().origin.x / whole.width, frame.getRect().origin.y / whole.height};
}

}  // namespace

SpriteFactory::SpriteFactory() {
    SpritePrograms::addToCache();
    // The cast picks the overload that takes a float, since the name alone could also mean the one
    // for a single atlas.
    const auto clear = static_cast<void (SpriteFactory::*)(float)>(&SpriteFactory::clearSpriteFramesIfFullReleased);
    QKSingleton<QKCallManager>::instance()->schedule(QKFuncCreate(this, clear), clearingInterval, 0);
}

SpriteFactory::~SpriteFactory() { clearAllCaches(); }

// Sprites.

Sprite* SpriteFactory::createSprite(const std::string& atlasName, const std::string& frameName) {
    const SpriteFrameData data = getSpriteFrameData(atlasName, frameName);
    QK_ASSERT(data.frame, "Error during creation Sprite for " << atlasName << " : " << frameName);
    if (!data.frame) return nullptr;
    // No atlas means that the lookup fell back to the no-image frame, which is drawn as a plain
    // sprite.
    if (!data.atlas || data.atlas->batchFormat == OneTexture) return Sprite::createWithSpriteFrame(data.frame);

    QK_ASSERT(data.atlas->batchFormat == SeparateAlpha, "wrong atlas format");
    if (data.atlas->batchFormat != SeparateAlpha) return nullptr;
    // The frame refers to the colour texture alone, so the name of the alpha file has to go along.
    Sprite* sprite = SpriteSeparateAlpha::create(data.frame, data.pack->alphaTextureFileName);
    if (sprite) sprite->setGLProgram(GLProgramCache::getInstance()->getGLProgram(SpritePrograms::separateAlpha));
    return sprite;
}

Sprite* SpriteFactory::createSprite(const std::string& fileName) { return Sprite::create(fileName, ""); }

Sprite* SpriteFactory::createSpriteAlphaShift(const std::string& atlasName, const std::string& imageName,
                                              const std::string& alphaImageName, MaskedImageMode mode) {
    const auto placeholder = [this] { return Sprite::createWithSpriteFrame(getNoImageSpriteFrame()); };

    const SpriteFrameData image = getSpriteFrameData(atlasName, imageName);
    QK_ASSERT(image.frame, "Error during creation Sprite for " << atlasName << " : " << imageName);
    // The image was not found, so this shows the no-image frame.
    if (!image.atlas) return Sprite::createWithSpriteFrame(image.frame);
    const bool oneTexture = image.atlas->batchFormat == OneTexture;
    QK_ASSERT(oneTexture, "no way to create SpriteAlphaShift from SeparatedAlpha atlas");
    if (!oneTexture) return placeholder();

    const SpriteFrameData mask = getSpriteFrameData(atlasName, alphaImageName);
    QK_ASSERT(mask.frame, "Error during creation Sprite for " << atlasName << " : " << alphaImageName);
    if (!mask.frame) return nullptr;
    // The mask was not found, so the image is shown without one.
    if (!mask.atlas) return Sprite::createWithSpriteFrame(image.frame);

    GLProgram* program = GLProgramCache::getInstance()->getGLProgram(mode == SEPIA ? SpritePrograms::alphaShiftedSepia
                                                                                   : SpritePrograms::alphaShifted);
    QK_ASSERT(program, "shader SeparateAlphaShifted not found");
    if (!program) return placeholder();
    // The uniforms below carry two origins and the ratio of the textures, but nothing to scale one
    // frame to the other, so the frames must match in size.
    const bool sameSize = image.frame->getOriginalSize() == mask.frame->getOriginalSize();
    QK_ASSERT(sameSize, "image and alpha image should have same fragment size");
    if (!sameSize) return placeholder();
    Sprite* sprite = Sprite::createWithSpriteFrame(image.frame);
    QK_ASSERT(sprite, "fail to create sprite " << imageName);
    if (!sprite) return placeholder();

    const Size imageTexture = image.frame->getTexture()->getContentSize();
    const Size maskTexture = mask.frame->getTexture()->getContentSize();
    // The sprite gets a state of its own, because these uniforms belong to this pair of frames. In
    // a shared state, the next sprite would overwrite them.
    GLProgramState* state = GLProgramState::create(program);
    sprite->setGLProgramState(state);
    state->setUniformVec2("u_maskOrigin", originInTexture(*mask.frame));
    state->setUniformVec2("u_spriteOrigin", originInTexture(*image.frame));
    // Converts distances between the two textures: with an image texture of 2048 x 1024 and a mask
    // texture of 1024 x 1024 it is (2, 1), so 0.1 of the image texture's width is 0.2 of the
    // mask's.
    state->setUniformVec2("u_sizeRatio",
                          {imageTexture.width / maskTexture.width, imageTexture.height / maskTexture.height});
    state->setUniformTexture("u_maskTexture", mask.frame->getTexture());
    return sprite;
}

// Frames.

SpriteFactory::SpriteFrameData SpriteFactory::getSpriteFrameData(const std::string& atlasName,
                                                                 const std::string& frameName) {
    // The result points into this atlas and its packs, so it must not be used after the atlas has
    // been cleared.
    Atlas& atlas = getAtlas(atlasName);
    // What any pack has made already comes before what an earlier pack could make.
    for (Pack& pack : atlas.packs) {
        // Within a pack, a frame's own name comes before an alias of the same name.
        SpriteFrame* frame = madeFrame(pack, frameName);
        const auto alias = pack.aliases.find(frameName);
        if (!frame && alias != pack.aliases.end()) frame = madeFrame(pack, alias->second);
        if (frame) return {&atlas, &pack, frame};
    }
    for (Pack& pack : atlas.packs) {
        // Null here usually means that the pack has no such entry, and the next one is asked.
        if (SpriteFrame* frame = makeFrame(pack, frameName)) return {&atlas, &pack, frame};
    }
    // An alias must work also when its frame has just left the cache.
    for (Pack& pack : atlas.packs) {
        const auto alias = pack.aliases.find(frameName);
        if (alias == pack.aliases.end()) continue;
        if (SpriteFrame* frame = makeFrame(pack, alias->second)) return {&atlas, &pack, frame};
    }
    QK_ASSERT(false, "Fail to create SpriteFrame " << atlasName << " : " << frameName);
    // The null atlas and pack let callers tell the placeholder from a frame they asked for.
    return {nullptr, nullptr, getNoImageSpriteFrame()};
}

// Null comes back only when the no-image file can't be loaded either.
SpriteFrame* SpriteFactory::getSpriteFrame(const std::string& atlasName, const std::string& frameName) {
    return getSpriteFrameData(atlasName, frameName).frame;
}

SpriteFrame* SpriteFactory::getNoImageSpriteFrame() {
    // Made on first demand. If loading fails the member stays null, and the next call tries again.
    if (!noImageSpriteFrame) {
        if (Sprite* sprite = Sprite::create(noImageFile)) noImageSpriteFrame = sprite->getSpriteFrame();
    }
    return noImageSpriteFrame;
}

// Atlases.

SpriteFactory::Atlas& SpriteFactory::getAtlas(const std::string& atlasName) {
    const auto found = atlases.find(atlasName);
    return found == atlases.end() ? loadAtlas(atlasName) : found->second;
}

SpriteFactory::Atlas& SpriteFactory::loadAtlas(const std::string& atlasName) {
    QK_ASSERT(!atlases.count(atlasName), "atlas " << atlasName << " already exists");
    const FileUtils* files = FileUtils::getInstance();
    std::vector<Pack> packs;
    const auto read = [&](const std::string& path) {
        ValueMap document = files->getValueMapFromFile(path + ".xml");  // empty when missing
        if (document.empty()) return false;
        // The index counts the files read, not the packs kept: if the second of three is dropped
        // below, the atlas holds indices 0 and 2.
        packs.push_back(readPack(path, std::move(document), static_cast<int>(packs.size())));
        return true;
    };
    while (read(atlasName + std::to_string(packs.size()))) continue;
    if (packs.empty()) read(atlasName);
    QK_ASSERT(!packs.empty(), "no .xml for atlas " << atlasName << " not found");

    Atlas atlas;
    atlas.name = atlasName;
    for (Pack& pack : packs) {
        const bool hasColors = getTexture(pack.textureFileName);
        QK_ASSERT(hasColors, "fail to load texture " << pack.textureFileName);
        if (!hasColors) continue;

        const BatchFormat kind = pack.alphaTextureFileName.empty() ? OneTexture : SeparateAlpha;
        const bool hasAlpha = kind == OneTexture || getTexture(pack.alphaTextureFileName);
        QK_ASSERT(hasAlpha, "fail to load texture " << pack.alphaTextureFileName);
        if (!hasAlpha) continue;

        // The first pack with loaded textures decides for the whole atlas. Packs of the other kind
        // are left out, because createSprite chooses the type of sprite by the atlas and not by
        // the pack.
        if (atlas.batchFormat == NoPacks) atlas.batchFormat = kind;
        QK_ASSERT(atlas.batchFormat == kind, "different packs format");
        if (atlas.batchFormat == kind) atlas.packs.push_back(std::move(pack));
    }
    // Stored even when no pack was kept, so later lookups of a missing atlas don't search for its
    // files again.
    return atlases[atlasName] = std::move(atlas);
}

bool SpriteFactory::tryLoadAtlas(const std::string& atlasName) { return !loadAtlas(atlasName).name.empty(); }

// Loads the atlas if need be. The owner is used as a key and not dereferenced; releaseAtlas must
// get the same pointer.
void SpriteFactory::retainAtlas(const std::string& atlasName, const void* owner) {
    getAtlas(atlasName).owners.insert(owner);
}

void SpriteFactory::releaseAtlas(const std::string& atlasName, const void* owner) {
    // Searched directly rather than through getAtlas, which would load an atlas just to release
    // it.
    const auto found = atlases.find(atlasName);
    if (found == atlases.end()) return;
    found->second.owners.erase(owner);
    clearSpriteFramesIfFullReleased(found->second);
}

// The constructor schedules this. Frames of an atlas without owners last until the next pass, so
// lookups in quick succession can still share them.
void SpriteFactory::clearSpriteFramesIfFullReleased(float) {
    for (auto& [name, atlas] : atlases) clearSpriteFramesIfFullReleased(atlas);
}

void SpriteFactory::clearSpriteFramesIfFullReleased(Atlas& atlas) {
    if (!atlas.owners.empty()) return;
    // The value maps and aliases stay, so a later lookup rebuilds a frame without reading the XML
    // again.
    for (Pack& pack : atlas.packs) pack.spriteFrames.clear();
}

// The owners go with the atlas: after the next lookup has loaded it again, they must retain it
// anew.
void SpriteFactory::clearCacheForAtlas(const std::string& atlasName) { atlases.erase(atlasName); }

void SpriteFactory::clearAllCaches() {
    atlases.clear();
    noImageSpriteFrame = nullptr;
}

// Pack files.

SpriteFactory::Pack SpriteFactory::readPack(const std::string& path, ValueMap document, int index) {
    const ValueMap& metadata = valueOf(document, "metadata").asMap();
    Pack pack;
    pack.index = index;
    pack.fileName = path + ".xml";

    // "atlases/ui0" gives "atlases/". Without a slash rfind returns npos, which wraps to 0 when 1
    // is added, and the directory is empty.
    const std::string directory = path.substr(0, path.rfind('/') + 1);
    pack.textureFileName = directory + valueOf(metadata, "realTextureFileName").asString();
    // This only gives notice. The pack is still returned, and loadAtlas drops it if the texture
    // doesn't load.
    if (!FileUtils::getInstance()->isFileExist(pack.textureFileName)) {
        GameUtils::missContentFileNotify(pack.textureFileName);
    }
    if (valueOf(metadata, "custom_batch_format").asString() == "separate_alpha") {
        pack.alphaTextureFileName = valueOf(metadata, "alpha_atlas_name").asString();  // with its own directory
        QK_ASSERT(!pack.alphaTextureFileName.empty(), "no alpha_atlas_name in " << pack.fileName);
    }

    // A missing format must not pass for format 0, so it becomes -1, which isKnownFormat refuses.
    pack.format = metadata.count("format") ? metadata.at("format").asInt() : -1;
    QK_ASSERT(isKnownFormat(pack.format), "unknown atlas format");
    pack.textureSize = sizeFromString(valueOf(metadata, "size").asString());
    // Turns the file's lists around: a frame "a" with the aliases "b" and "c" gives the entries b
    // -> a and c -> a.
    if (pack.format == 3) {
        for (const auto& [frameName, entry] : valueOf(document, "frames").asMap()) {
            for (const Value& alias : valueOf(entry.asMap(), "aliases").asVector()) {
                pack.aliases[alias.asString()] = frameName;
            }
        }
    }
    // Moved last, because metadata refers into the document.
    pack.valueMap = std::move(document);
    return pack;
}

Texture* SpriteFactory::getTexture(const std::string& fileName) {
    Director* director = Director::getInstance();
    // addImage returns a texture that is already cached, so asking again for each frame costs
    // little more than a lookup.
    if (Texture* texture = director->getTextureCache()->addImage(fileName)) return texture;
    director->purgeCachedData();  // memory may have run out
    return director->getTextureCache()->addImage(fileName);
}

SpriteFrame* SpriteFactory::createSpriteFrameFromPacksValueMap(const std::string& frameName, const Pack& pack) {
    const ValueMap& entries = valueOf(pack.valueMap, "frames").asMap();
    const auto found = entries.find(frameName);
    // No assert here: getSpriteFrameData asks the packs in turn, and a name missing from one of
    // them is normal.
    if (found == entries.end()) return nullptr;
    Texture* texture = getTexture(pack.textureFileName);
    QK_ASSERT(texture, "fail to find texture " << pack.textureFileName);
    if (!texture || !isKnownFormat(pack.format)) return nullptr;

    const ValueMap& entry = found->second.asMap();
    // Checking every required key first lets the code below read them without further tests,
    // including at("rotated"), which would throw for a missing key.
    for (const char* key : requiredKeys[pack.format]) {
        QK_ASSERT(entry.count(key), "no " << key << " for " << frameName << " in " << pack.fileName);
        if (!entry.count(key)) return nullptr;
    }
    const auto real = [&](const char* key) { return valueOf(entry, key).asFloat(); };
    const auto integer = [&](const char* key) { return valueOf(entry, key).asInt(); };
    const auto text = [&](const char* key) { return valueOf(entry, key).asString(); };

    if (pack.format == 0) {
        // The sign is dropped, so -64 counts as 64. These two keys are not among the required
        // ones: without them the frame is still made, and the log tells of it.
        const Size untrimmed(std::abs(static_cast<float>(integer("originalWidth"))),
                             std::abs(static_cast<float>(integer("originalHeight"))));
        if (untrimmed.width == 0 || untrimmed.height == 0) {
            QKLog::logError(__FILE__, __func__, __LINE__,
                            "vexel2d: WARNING: originalWidth/Height not found on the SpriteFrame. AnchorPoint won't "
                            "work as expected. Regenrate the .plist");
        }
        return SpriteFrame::create(texture, {real("x"), real("y"), real("width"), real("height")}, false,
                                   {real("offsetX"), real("offsetY")}, untrimmed);
    }
    if (pack.format <= 2) {
        // Format 1 does not require "rotated", so the format is tested first and at() is not
        // reached for it.
        const bool rotated = pack.format == 2 && entry.at("rotated").asBool();
        return SpriteFrame::create(texture, rectFromString(text("frame")), rotated, pointFromString(text("offset")),
                                   sizeFromString(text("sourceSize")));
    }

    // The position comes from textureRect but the size from spriteSize: "{{10,20},{30,40}}" with
    // "{40,30}" gives a rect at (10, 20) that is 40 wide and 30 high.
    const Rect rect(rectFromString(text("textureRect")).origin, sizeFromString(text("spriteSize")));
    const Size untrimmed = sizeFromString(text("spriteSourceSize"));
    SpriteFrame* frame = SpriteFrame::create(texture, rect, integer("textureRotated") != 0,
                                             pointFromString(text("spriteOffset")), untrimmed);
    // The mesh is optional; a frame without vertices keeps its plain rectangle.
    if (entry.count("vertices")) {
        std::vector<int> vertices, verticesUV, triangles;
        parseIntegerList(text("vertices"), vertices);
        parseIntegerList(text("verticesUV"), verticesUV);
        parseIntegerList(text("triangles"), triangles);
        PolygonInfo polygon;
        initializePolygonInfo(pack.textureSize, untrimmed, vertices, verticesUV, triangles, polygon);
        frame->setPolygon(polygon);
    }
    if (entry.count("anchor")) frame->setAnchorPoint(pointFromString(text("anchor")));
    return frame;
}

// "0 1 2" becomes the numbers 0, 1 and 2. Earlier contents of out are replaced.
void SpriteFactory::parseIntegerList(const std::string& text, std::vector<int>& out) {
    std::vector<std::string> pieces;
    explode(text, " ", &pieces);
    out.clear();
    for (const std::string& piece : pieces) out.push_back(readInt(piece));
}

void SpriteFactory::initializePolygonInfo(const Size& textureSize, const Size& spriteSize,
                                          const std::vector<int>& vertices, const std::vector<int>& verticesUV,
                                          const std::vector<int>& triangles, PolygonInfo& out) {
    out = {};
    // The numbers come in pairs of x and y, so 8 of them make 4 vertices, and an odd one at the
    // end is ignored.
    const size_t count = vertices.size() / 2;
    // Whole triangles only: the renderer joins meshes, and one index too many would shift all those behind it.
    std::vector<uint16_t> indices(triangles.size() / 3 * 3);
    for (size_t i = 0; i < indices.size(); ++i) indices[i] = static_cast<uint16_t>(triangles[i]);
    // With 4 vertices, a highest index of 3 passes and 4 fails. The test for empty indices must
    // stand before max_element, whose result can't be dereferenced for an empty range.
    const bool sound = textureSize.width > 0 && textureSize.height > 0 && count <= mostPolygonVertices &&
                       verticesUV.size() >= count * 2 && !indices.empty() &&
                       *std::max_element(indices.begin(), indices.end()) < count;
    QK_ASSERT(sound, "broken polygon of a sprite frame");
    // out has been reset above, so the caller gets an empty polygon and not a half-filled one.
    if (!sound) return;

    const float scale = Director::getInstance()->getContentScaleFactor();
    out.verts.resize(count);
    for (size_t i = 0; i < count; ++i) {
        Vertex& vertex = out.verts[i];
        vertex.x = static_cast<float>(vertices[2 * i]) / scale;
        // The file measures y down from the top edge, the vertex up from the bottom: with a height
        // of 100, a y of 30 and a scale of 2, this is (100 - 30) / 2 = 35.
        vertex.y = (spriteSize.height - static_cast<float>(vertices[2 * i + 1])) / scale;
        // Texture coordinates are fractions of the pack's stated size, so the content scale plays
        // no part: 512 of 1024 gives 0.5.
        vertex.u = static_cast<float>(verticesUV[2 * i]) / textureSize.width;
        vertex.v = static_cast<float>(verticesUV[2 * i + 1]) / textureSize.height;
    }
    out.indices = std::move(indices);
    // The rect spans the whole untrimmed sprite, even where the mesh covers less.
    out.rect = {Vec2(), spriteSize};
}
