#pragma once

#include <string>

#include "skeleton/Rig.h"

// Loads a figure's pair of files through the engine. Whoever creates something here disposes it; null is accepted
// everywhere. The rig data stays valid without the atlas, the loader and the reader.
namespace skeleton {

struct AttachmentLoader {
    const Atlas* atlas;
};

struct SkeletonJson {
    const AttachmentLoader* loader;
    float scale = 1;    // of all lengths
    std::string error;  // why the last reading failed
};

// Null when the file or one of its pictures, which lie beside it, is missing or broken.
Atlas* spAtlas_createFromFile(const char* path, void* unused);
void spAtlas_dispose(Atlas*);

AttachmentLoader* createAttachmentLoader(Atlas*);
void spAttachmentLoader_dispose(AttachmentLoader*);

SkeletonJson* spSkeletonJson_createWithLoader(AttachmentLoader*);
RigData* spSkeletonJson_readSkeletonDataFile(SkeletonJson*, const char* path);  // null: see error
void spSkeletonJson_dispose(SkeletonJson*);
void spSkeletonData_dispose(RigData*);

}  // namespace skeleton
