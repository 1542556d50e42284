/*
 * Hands out skeleton nodes whose rig data comes from a cache keyed by group and file names. On a
 * miss, getSkeletonData has createSkeletonDataCache read the files, or the placeholder pair when
 * that fails. Cache and nodes hold a record through shared pointers, so releasing a group frees a
 * record only once its last node is gone.
 */
#include "UIExtensions/SpineFactory/SpineFactory.h"

#include "QK/Debug/QKLog.h"
#include "QK/QKFormat/QKFmt.h"

using namespace skeleton;

namespace {

constexpr char placeholderJson[] = "not_found/no_anim.json";
constexpr char placeholderAtlas[] = "not_found/no_anim.txt.atlas";

}  // namespace

SkeletonNode* SpineFactory::crSkeleton(int group, const std::string& jsonFile, const std::string& atlasFile) {
    return instance()->createSkeleton(group, jsonFile, atlasFile);
}

SkeletonNode* SpineFactory::createSkeleton(int group, const std::string& jsonFile, const std::string& atlasFile) {
    const std::shared_ptr<SkeletonData> record = getSkeletonData(group, jsonFile, atlasFile);
    // The node's pointer to the rig is a share of the whole record.
    return SkeletonNode::createWithSkeletonDataPtr({record, record ? record->skeletonData : nullptr});
}

std::shared_ptr<SkeletonData> SpineFactory::getSkeletonData(int group, const std::string& jsonFile,
                                                            const std::string& atlasFile) {
    const std::string key = makeKey(group, jsonFile, atlasFile);
    if (const auto found = cache.find(key); found != cache.end()) return found->second;
    std::shared_ptr<SkeletonData> record = createSkeletonDataCache(group, jsonFile, atlasFile);
    QK_ASSERT(record, "fail to load SkeletonData");
    // A placeholder is cached under the requested names too, so a broken pair is not read again
    // until its group is released. Null is not cached, and the next call tries anew.
    if (record) cache.emplace(key, record);
    return record;
}

std::shared_ptr<SkeletonData> SpineFactory::createSkeletonDataCache(int group, const std::string& jsonFile,
                                                                    const std::string& atlasFile) {
    auto record = std::make_shared<SkeletonData>();
    record->atlas = spAtlas_createFromFile(atlasFile.c_str(), nullptr);
    QK_ASSERT(record->atlas, "fail to load " << atlasFile);
    // Without an atlas skeletonData stays null, which leads to the placeholder below.
    if (record->atlas) {
        record->attachmentLoader = createAttachmentLoader(record->atlas);
        SkeletonJson* reader = spSkeletonJson_createWithLoader(record->attachmentLoader);
        record->skeletonData = spSkeletonJson_readSkeletonDataFile(reader, jsonFile.c_str());
        // The message is taken from the reader, so the reader is disposed of afterwards.
        QK_ASSERT(record->skeletonData, "fail to load " << jsonFile << "\n\"" << reader->error << '"');
        spSkeletonJson_dispose(reader);
    }
    if (!record->skeletonData) {
        // Ends the recursion: a placeholder that can't be loaded would otherwise ask for itself
        // again and again.
        if (jsonFile == placeholderJson || atlasFile == placeholderAtlas) return nullptr;
        record = createSkeletonDataCache(group, placeholderJson, placeholderAtlas);
        if (!record) return nullptr;
    }
    record->group = group;
    record->jsonFileName = jsonFile;
    record->atlasFileName = atlasFile;
    return record;
}

void SpineFactory::releaseGroup(int group) {
    for (auto entry = cache.begin(); entry != cache.end();) {
        // erase returns the following entry, so the loop does not step from an erased one.
        entry = entry->second->group == group ? cache.erase(entry) : std::next(entry);
    }
}

// Group 10 with a.json and a.atlas gives "10_a.json_a.atlas". The same files asked for by two
// groups therefore make two records, and each group can be released alone.
std::string SpineFactory::makeKey(int group, const std::string& jsonFile, const std::string& atlasFile) {
    return QKFmt("{}_{}_{}", group, jsonFile, atlasFile);
}
