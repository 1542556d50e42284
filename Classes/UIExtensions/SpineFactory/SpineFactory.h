#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "QK/QKSingleton.h"
#include "UIExtensions/SpineFactory/SkeletonData.h"
#include "skeleton/SkeletonNode.h"

// Makes the animated figures. A pair of files is read once for each group; a screen names a group of its own and
// releases it when it goes. A missing or broken pair is reported once and shown as a placeholder. Main thread only.
//
//     addChild(SpineFactory::crSkeleton(10, "effects/callbox.json", "effects/callbox.txt.atlas"));
class SpineFactory : public QKSingleton<SpineFactory> {
public:
    // Autoreleased and never null: without the placeholder's files, an empty figure.
    static skeleton::SkeletonNode* crSkeleton(int group, const std::string& jsonFile, const std::string& atlasFile);
    skeleton::SkeletonNode* createSkeleton(int group, const std::string& jsonFile, const std::string& atlasFile);

    // Both null when the placeholder fails, too.
    std::shared_ptr<SkeletonData> getSkeletonData(int group, const std::string& jsonFile, const std::string& atlasFile);
    static std::shared_ptr<SkeletonData> createSkeletonDataCache(int group, const std::string& jsonFile,
                                                                 const std::string& atlasFile);  // past the cache

    void releaseGroup(int group);  // its figures go on playing
    static std::string makeKey(int group, const std::string& jsonFile, const std::string& atlasFile);

private:
    std::unordered_map<std::string, std::shared_ptr<SkeletonData>> cache;
};
