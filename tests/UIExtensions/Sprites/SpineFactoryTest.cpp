/*
 * Checks how SpineFactory caches the data of a json and atlas pair by group, and what it hands out
 * when a pair cannot be loaded. The tests write small figures whose single bone has a telling
 * name, so that finding a bone reveals which version of the files, or whether the placeholder, was
 * used.
 */
#include "UIExtensions/SpineFactory/SpineFactory.h"

#include "support/WidgetTest.h"

namespace {

class SpineFactoryTest : public WidgetTest {
protected:
    ~SpineFactoryTest() override {
        // The factory is a singleton and would carry the cached pairs over into the next test.
        for (const int group : {10, 20}) factory.releaseGroup(group);
    }

    void writeFigure(const std::string& stem, const std::string& bone) {
        folder.write(stem + ".json", R"({"bones":[{"name":")" + bone + R"("}]})");
        // The atlas names its picture without the folder. For a stem without a slash, npos + 1
        // wraps to 0 and the whole stem is used.
        folder.write(stem + ".txt.atlas", stem.substr(stem.rfind('/') + 1) + ".png\nsize: 4,4\n");
        folder.write(stem + ".png", picture(4, 4));
    }
    static skeleton::SkeletonNode* make(int group, const std::string& stem) {
        return SpineFactory::crSkeleton(group, stem + ".json", stem + ".txt.atlas");
    }

    SpineFactory& factory = *SpineFactory::instance();
    ExpectedAsserts asserts;
};

TEST_F(SpineFactoryTest, APairIsReadOnceForEachGroupUntilThatIsReleased) {
    writeFigure("hero", "first");
    make(10, "hero");
    writeFigure("hero", "second");
    EXPECT_TRUE(make(10, "hero")->findBone("first"));
    EXPECT_TRUE(make(20, "hero")->findBone("second"));
    writeFigure("hero", "third");
    factory.releaseGroup(10);
    EXPECT_TRUE(make(10, "hero")->findBone("third"));
    // Group 20 keeps its own copy, untouched by the release of group 10.
    EXPECT_TRUE(make(20, "hero")->findBone("second"));
}

TEST_F(SpineFactoryTest, ReleasedDataLastsAsLongAsItsFigures) {
    writeFigure("hero", "root");
    scene->addChild(make(10, "hero"));
    const std::weak_ptr<SkeletonData> data = factory.getSkeletonData(10, "hero.json", "hero.txt.atlas");
    factory.releaseGroup(10);
    step();
    EXPECT_FALSE(data.expired());
    // The figure was the last holder of the data.
    scene->removeAllChildren();
    EXPECT_TRUE(data.expired());
}

TEST_F(SpineFactoryTest, ABrokenPairIsReportedOnceAndShowsThePlaceholder) {
    writeFigure("not_found/no_anim", "placeholder");
    writeFigure("broken", "root");
    std::filesystem::remove(folder.path + "broken.json");
    // With a placeholder to show, a failure is remembered, so the second round adds no reports.
    for (const char* stem : {"gone", "broken", "gone", "broken"}) EXPECT_TRUE(make(10, stem)->findBone("placeholder"));
    EXPECT_EQ(asserts.take(), (Texts{"fail to load gone.txt.atlas", "fail to load broken.json\n\"no such file\""}));
    EXPECT_EQ(factory.getSkeletonData(10, "gone.json", "gone.txt.atlas")->jsonFileName, "gone.json");
}

TEST_F(SpineFactoryTest, WithoutThePlaceholderTheFigureIsEmptyAndTriedAgain) {
    EXPECT_FALSE(make(10, "hero")->setAnimation(0, "idle", true));
    EXPECT_EQ(asserts.take(), (Texts{"fail to load hero.txt.atlas", "fail to load not_found/no_anim.txt.atlas",
                                     "fail to load SkeletonData"}));
    writeFigure("hero", "root");
    // A complete failure is not cached, so the same pair loads once its files exist.
    EXPECT_TRUE(make(10, "hero")->findBone("root"));
}

}  // namespace
