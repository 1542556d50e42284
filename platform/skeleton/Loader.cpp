/*
 * Loads atlases and rigs from files and hands them out as raw pointers, which the caller gives
 * back to the matching dispose function. An atlas comes first, then a loader around it, then a
 * reader around that loader, which finally reads the rig.
 */
#include "skeleton/Loader.h"

#include "engine/Director.h"
#include "skeleton/Reader.h"

namespace skeleton {

Atlas* spAtlas_createFromFile(const char* path, void*) {
    std::string error;
    const std::string file = path;
    auto atlas = readAtlas(engine::FileUtils::getInstance()->getStringFromFile(file), error);
    if (!atlas) return nullptr;
    // Pictures are named relative to the atlas: "rigs/hero.atlas" gives "rigs/". Without a slash,
    // npos + 1 wraps to 0 and the folder is empty.
    const std::string folder = file.substr(0, file.rfind('/') + 1);
    for (const auto& page : atlas->pages) {
        const std::string picture = engine::hooks().resolveImage(folder + page->file);
        engine::Texture* texture = engine::Director::getInstance()->getTextureCache()->addImage(picture);
        if (!texture) return nullptr;
        // This retain() is paired with the release() in the deleter below, so the page holds its
        // own reference to the texture.
        texture->retain();
        page->texture.reset(texture, [](engine::Texture* held) { held->release(); });
    }
    return atlas.release();
}

void spAtlas_dispose(Atlas* atlas) { delete atlas; }

AttachmentLoader* createAttachmentLoader(Atlas* atlas) { return new AttachmentLoader{atlas}; }

void spAttachmentLoader_dispose(AttachmentLoader* loader) { delete loader; }

SkeletonJson* spSkeletonJson_createWithLoader(AttachmentLoader* loader) { return new SkeletonJson{loader, 1, ""}; }

RigData* spSkeletonJson_readSkeletonDataFile(SkeletonJson* reader, const char* path) {
    // Without a reader there is nowhere to leave an error text.
    if (!reader) return nullptr;
    if (!reader->loader || !reader->loader->atlas) {
        reader->error = "no atlas";
        return nullptr;
    }
    const std::string json = engine::FileUtils::getInstance()->getStringFromFile(path);
    // An empty file ends here as well, with the same text.
    if (json.empty()) {
        reader->error = "no such file";
        return nullptr;
    }
    return readRig(json, *reader->loader->atlas, reader->scale, reader->error).release();
}

void spSkeletonJson_dispose(SkeletonJson* reader) { delete reader; }

void spSkeletonData_dispose(RigData* data) { delete data; }

}  // namespace skeleton
