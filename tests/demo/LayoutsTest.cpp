// The layouts of the package, and the short form that they are written in, as the game reads them.
#include <cstdlib>
#include <filesystem>

#include "QK/AMF/Amf.h"
#include "UI/UIEditor/NodesFactory.h"
#include "UIExtensions/GameButtons/ScaleButton.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"
#include "UIExtensions/UiScrollView2/UiScrollView2.h"
#include "engine/Label.h"
#include "support/WindowTest.h"

using namespace engine;

namespace {

// Gives each test an open window to load layouts into, and a way to build layouts of its own from
// the short form.
class PackageLayouts : public WindowTest {
protected:
    PackageLayouts() {
        // With the test's folder in the search paths, what make() builds there loads by the same
        // kind of path as the package's files.
        FileUtils::getInstance()->setSearchPaths({PACKAGE, folder.path});
        window = Window::show<Window>();
        wait(0.5f);
    }

    NodesFactory::ResultStruct load(const std::string& path, bool allowPrefabs = true) const {
        return NodesFactory::instance()->createNodeFromFile(path.c_str(), window, window, 0, allowPrefabs);
    }

    // Whether the tool makes TARGET/NAME.amf of it.
    bool make(const std::string& target, const std::string& name, const std::string& source) const {
        // The source is written first, and its path is the tool's last argument.
        const std::string arguments = folder.path + target + " " + folder.write(name + ".json", source);
        return std::system(("'" MAKE_ASSETS "' layout demo/data/art " + arguments).c_str()) == 0;
    }

    Window* window = nullptr;
};

TEST_F(PackageLayouts, EveryLayoutAndPrefabLoadsWhole) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(PACKAGE)) {
        const std::filesystem::path path = entry.path().lexically_relative(PACKAGE);
        // Only files directly in these two folders count; anything deeper is skipped.
        const bool isPrefab = path.parent_path() == "UIWindows";
        if (!isPrefab && path.parent_path() != "layout") continue;
        SCOPED_TRACE(path.string());

        // Prefabs are loaded with prefabs forbidden, so one that contains another doesn't pass.
        Node* root = load(path, !isPrefab).root;  // an assertion fails the test
        ASSERT_TRUE(root);
        step();
        // Otherwise the layouts would pile up in the one window.
        root->removeFromParent();

        // An unknown type, a missing font and a missing prefab are left out without one.
        Amf layout;
        // The raw records are therefore walked as well, and each node is created by itself, where
        // a failure shows as null.
        NodesFactory::readFile(path, layout);
        // A list of records still to do takes the place of recursion. Each layout is taken to have
        // one root, the first of its nodes.
        for (std::vector<Amf> left{layout["nodes"][0]}; !left.empty();) {
            Amf record = std::move(left.back());
            left.pop_back();
            for (const Amf& child : record["children"].vecValue()) left.push_back(child);
            // The children are already in the list by now. Without them the record makes a single
            // node, and a failure points to exactly that one.
            record.unset("children");
            EXPECT_TRUE(NodesFactory::instance()->createNode(record, nullptr, window, 0, !isPrefab)) << record;
        }
    }
}

TEST_F(PackageLayouts, TheShortFormCountsPixelsFromTheMiddleOfTheParent) {
    // The sample refers to this one as a prefab, so it must exist before the sample is loaded.
    ASSERT_TRUE(make("UIWindows", "badge", R"({"children": [{"name": "badge", "sprite": "skull"}]})"));
    ASSERT_TRUE(make("layout", "sample", R"({"windowParams": {"title": "Shop"}, "children": [
        {"name": "panel", "slices": "panel", "size": [520, 100], "at": [10, 20], "children": [
            {"name": "buy", "sprite": "btn-green", "at": [0, -120], "children": [
                {"name": "word", "text": "Buy now", "fontSize": 42, "at": [0, 4]}]}]},
        {"name": "back", "sprite": "back/hub-bg", "children": [{"name": "zone", "size": 130, "at": [-172, 170]}]},
        {"type": "ButtonsController", "children": [{"name": "ok", "button": "btn-red", "at": [0, 300]}]},
        {"name": "list", "type": "ScrollView", "size": [260, 390], "at": [5, 0]},
        {"name": "story", "html": "A B", "width": 20},
        {"prefab": "badge", "at": [7, 8]}]})"));
    const auto layout = load("layout/sample.amf");
    ASSERT_TRUE(layout.root);
    EXPECT_EQ(layout.title, "Shop");

    // Offsets add up along the parents: the button is at (10, 20) + (0, -120) = (10, -100), and
    // its word 4 higher at (10, -96).
    const std::pair<const char*, Vec2> places[] = {{"panel", {10, 20}},   {"buy", {10, -100}}, {"word", {10, -96}},
                                                   {"zone", {-172, 170}}, {"ok", {0, 300}},    {"badge", {7, 8}}};
    for (const auto& [name, place] : places) {
        const Vec2 found = layout.root->convertToNodeSpace(centreOf(layout.getNode<Node>(name)));
        EXPECT_TRUE(found.fuzzyEquals(place, 0.01f)) << name << " is at " << found.x << ", " << found.y;
    }
    // The width is kept as asked, while the height of 100 comes out as 144.
    EXPECT_EQ(layout.getNode<Scale9Sprite>("panel")->getContentSize(), Size(520, 144));
    EXPECT_EQ(layout.getNode<Label>("word")->getContentSize(),
              Label::create("Buy now", "fonts/rub_cb.ttf", 42)->getContentSize());
    // The place in the layout is the middle, and the box starts at the corner: 5 - 260 / 2 = -125
    // and 0 - 390 / 2 = -195.
    EXPECT_EQ(layout.getNode<UiScrollView2>("list")->getBoundingBox(), Rect(-125, -195, 260, 390));
    // A width of 20 is too narrow for both letters, so the space becomes a line break.
    EXPECT_EQ(layout.getNode<UiHtmlLabel>("story")->getLaidOutText(), "A\nB");
    EXPECT_TRUE(layout.getNode<ScaleButton>("ok"));
}

TEST_F(PackageLayouts, ASlipOfThePenStopsTheBuild) {
    // One mistake each: a sprite that doesn't exist, a font size on a sprite, a colour that isn't
    // accepted, and a place with three numbers. The rest of each source must be right, or it would
    // be refused for another reason.
    for (const char* source : {R"({"sprite": "scull"})", R"({"sprite": "skull", "fontSize": 20})",
                               R"({"text": "A", "color": "gold"})", R"({"children": [{"at": [1, 2, 3]}]})"}) {
        EXPECT_FALSE(make("layout", "wrong", source)) << source;
    }
}

}  // namespace
