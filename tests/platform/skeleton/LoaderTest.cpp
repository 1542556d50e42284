/*
 * Loads an atlas and a skeleton from disk, first from files that are absent or broken, then from a
 * sound pair. The atlas feeds the attachment loader and this the reader; all three are disposed of
 * before the data is used, which must not depend on them.
 */
#include "skeleton/Loader.h"

#include "platform/engine/EngineTest.h"
#include "platform/skeleton/Figures.h"

using namespace skeleton;

// Needs the engine's pictures.
TEST(Loader, LoadsAPairOrSaysWhatIsBroken) {
    const std::string folder = engine::FileUtils::getInstance()->getWritablePath();
    engine::FileUtils::getInstance()->setSearchPaths({folder, "demo/data/"});
    // The temporary stream closes at the end of the statement, so the file is complete before it
    // is read. The picture it names does not exist.
    std::ofstream(folder + "lonely.txt.atlas") << "missing.png\nsize: 8,8\n";
    std::ofstream(folder + "broken.json") << "{";
    EXPECT_EQ(spAtlas_createFromFile("none.txt.atlas", nullptr), nullptr);
    EXPECT_EQ(spAtlas_createFromFile("lonely.txt.atlas", nullptr), nullptr);
    Atlas* atlas = spAtlas_createFromFile("skeletons/figure.txt.atlas", nullptr);
    ASSERT_TRUE(atlas);

    AttachmentLoader* loader = createAttachmentLoader(atlas);
    SkeletonJson* reader = spSkeletonJson_createWithLoader(loader);
    EXPECT_EQ(spSkeletonJson_readSkeletonDataFile(reader, "none.json"), nullptr);
    EXPECT_EQ(reader->error, "no such file");
    EXPECT_EQ(spSkeletonJson_readSkeletonDataFile(reader, "broken.json"), nullptr);
    EXPECT_EQ(reader->error, "byte 1: Missing a name for object member.");
    RigData* data = spSkeletonJson_readSkeletonDataFile(reader, "skeletons/figure.json");
    ASSERT_TRUE(data) << reader->error;
    spSkeletonJson_dispose(reader);
    spAtlas_dispose(atlas);
    spAttachmentLoader_dispose(loader);
    EXPECT_EQ(data->pages[0]->texture->getPixelsWide(), 128);  // still held
    spSkeletonData_dispose(data);
}
