#pragma once

#include <string>

#include "QK/Noncopyable.h"
#include "skeleton/Loader.h"

// One loaded pair of a figure's files. SpineFactory's cache and every node made from it share it.
class SkeletonData : public Noncopyable {
public:
    virtual ~SkeletonData() {
        skeleton::spSkeletonData_dispose(skeletonData);
        skeleton::spAtlas_dispose(atlas);
        skeleton::spAttachmentLoader_dispose(attachmentLoader);
    }

    int group = 0;
    std::string jsonFileName, atlasFileName;  // as they were asked for, also when this is the placeholder

    // All ours.
    skeleton::Atlas* atlas = nullptr;
    skeleton::AttachmentLoader* attachmentLoader = nullptr;
    skeleton::RigData* skeletonData = nullptr;
};
