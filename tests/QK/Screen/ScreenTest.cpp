#include <gtest/gtest.h>

#include "QK/QKFile/QKFile.h"
#include "QK/Screen/QKDefine.h"
#include "engine/Director.h"
#include "engine/Node.h"
#include "support/WritableFolder.h"

using engine::Node;

namespace {

struct View : engine::GLView {
    engine::Size size;
    engine::Size getFrameSize() const override { return size; }
};

void showWindow(float width, float height) {
    View* view = new View;
    view->size = {width, height};
    engine::Director::getInstance()->setGLView(view);
    // Gives up the reference that new brought; from here on the Director's own reference keeps the
    // view alive.
    view->release();
}

}  // namespace

TEST(QKDefine, TheResolutionClassCountsPixels) {
    showWindow(1135, 640);
    // None of the three answers is true before getResolutionDeviceType has run, so this check has
    // to stand ahead of the loop.
    EXPECT_FALSE(QKDefine::isSmallResolution() || QKDefine::isMedResolution() || QKDefine::isBigResolution());
    const struct {
        float width, height;
        DeviceType type;
    } cases[] = {{1135, 640, DeviceType::Small},
                 {1136, 640, DeviceType::Medium},
                 {1919, 1080, DeviceType::Medium},
                 {1920, 1080, DeviceType::Big}};
    for (const auto& c : cases) {
        showWindow(c.width, c.height);
        EXPECT_EQ(QKDefine::getResolutionDeviceType(), c.type) << c.width;
        EXPECT_EQ(QKDefine::getScreenCenter(), engine::Vec2(c.width / 2, c.height / 2));
    }
    EXPECT_TRUE(QKDefine::isBigResolution());
    EXPECT_EQ(QKDefine::getResScale(), 1.875f);
    EXPECT_EQ(QKDefine::getResPrefix(), "med");
}

TEST(QKDefine, PlacesNodesOnTheScreen) {
    Node* scene = Node::create();
    Node* window = Node::create();
    Node* list = Node::create();
    Node* row = Node::create();
    scene->addChild(window);
    window->addChild(list);
    list->addChild(row);
    scene->setScale(100);
    scene->setPosition(1000, 1000);
    window->setScale(2, 7);
    window->setPosition(10, 20);
    list->setScale(3);
    list->setPosition(1, 2);
    row->setScale(0.5f);
    row->setPosition(100, 200);
    // The scales multiply up to the window, 0.5 * 3 * 2 = 3. The scene's 100 is left out, and of
    // the window's uneven scale the x part counts.
    EXPECT_EQ(QKDefine::getWorldScale(row), 3);
    // The row's own position is multiplied by its world scale, and the positions of list and
    // window are added as they are: 100 * 3 + 1 + 10 = 311 and 200 * 3 + 2 + 20 = 622.
    EXPECT_EQ(QKDefine::getWorldCoord(row), engine::Vec2(311, 622));
    EXPECT_EQ(QKDefine::getWorldScale(window), 2);
    EXPECT_EQ(QKDefine::getWorldCoord(window), engine::Vec2(20, 40));
    EXPECT_EQ(QKDefine::getWorldScale(scene), 100);
    // A node without a parent has no world position and gets (-1, -1), while null gets (0, 0).
    EXPECT_EQ(QKDefine::getWorldCoord(scene), engine::Vec2(-1, -1));
    EXPECT_EQ(QKDefine::getWorldScale(nullptr), 0);
    EXPECT_EQ(QKDefine::getWorldCoord(nullptr), engine::Vec2(0, 0));
}

TEST(QKFile, FindsTheVariantForTheDeviceFirst) {
    const WritableFolder package;
    const WritableFolder folder;
    engine::FileUtils::getInstance()->setSearchPaths({package.path});
    ASSERT_EQ(QKDefine::getDeviceType(), DeviceType::Medium);
    QKDefine::setDeviceType(DeviceType::Big);

    // Listed from the most to the least preferred: the name decides first, then the place, with
    // editor_norepo ahead of the writable folder and the package last. Files in the package are
    // found under their relative name.
    std::vector<std::pair<std::string, std::string>> places;  // on disk, and as it is found
    for (const std::string name : {"ui/coin-big.pvr", "ui/coin-med.pvr", "ui/coin.pvr", "ui/coin-big.pvr.ccz"}) {
        for (const std::string& place : {folder.path + "editor_norepo/", folder.path}) {
            places.emplace_back(place + name, place + name);
        }
        places.emplace_back(package.path + name, name);
    }
    for (const auto& place : places) {
        std::filesystem::create_directories(std::filesystem::path(place.first).parent_path());
        std::ofstream(place.first) << "x";
    }
    for (size_t i = 0; i < places.size(); ++i) {
        // All twelve files exist at the start. Each round finds the best one left and removes it,
        // so the next round must fall back by one. The device type changes after every third file,
        // when the three places of one name are used up.
        EXPECT_EQ(QKFile::fileName("ui/coin.pvr", false), places[i].second);
        std::filesystem::remove(places[i].first);
        if (i == 2) QKDefine::setDeviceType(DeviceType::Medium);
        if (i == 5) QKDefine::setDeviceType(DeviceType::Small);
        if (i == 8) QKDefine::setDeviceType(DeviceType::Big);
    }
    EXPECT_EQ(QKFile::fileName("ui/coin.pvr", false), "");
    EXPECT_EQ(QKFile::fileName(nullptr, true), "");

    // The device is Big again since round 8. The folder is dropped from the result.
    EXPECT_EQ(QKFile::fileNameForDevice("ui/coin.png"), "coin-big.png");
    QKDefine::setDeviceType(DeviceType::Small);
    EXPECT_EQ(QKFile::fileNameForDevice("ui/coin.png"), "coin.png");
}
