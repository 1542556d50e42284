/*
 * Checks how NodesFactory turns layout records into a node tree and what it does with records or
 * files it cannot use. Records come from record() or are written out, get serialized by the
 * fixture and loaded, and the tree is then compared through outline() or through lookups in the
 * result. A result finds nodes by name, carries the window's parameters and shares its animations
 * with its copies, so they end with the last one.
 */
#include "LayoutTest.h"
#include "UIExtensions/GameButtons/ScaleButton.h"
#include "UIExtensions/NodeAnimation/NodeAnimationsManager.h"
#include "UIExtensions/NodePrefab/NodePrefab.h"
#include "engine/Label.h"
#include "engine/Sprite.h"

using namespace engine;

namespace {

using Layouts = LayoutTest;

// "a(b c(d))"
std::string outline(const Node* node) {
    std::string children;
    for (const Node* child : node->getChildren()) children += (children.empty() ? "" : " ") + outline(child);
    return node->getName() + (children.empty() ? "" : "(" + children + ")");
}

// One record serves several types: the fields for buttons and prefabs are written each time, and
// other types ignore them.
std::string record(const std::string& type, const std::string& name, const std::string& children = "") {
    return "{'base': {'type': '" + type + "', 'name': '" + name + "', 'zorder': 3}, 'children': [" + children +
           "], 'buttonBatch': 'a', 'buttonSprite': 'button', 'srcFilename': 'part.amf'}";
}

TEST_F(Layouts, WhatCannotBeBuiltIsLeftOutWithItsChildren) {
    const auto layout = load(R"({'nodes': [{'base': {'type': 'Node', 'name': 'root'}, 'children': [
        {'base': {'type': 'Node', 'name': 'first'}, 'children': [{'base': {'type': 'Node', 'name': 12}}]},
        {'base': {'type': 'label'}, 'children': [{'base': {'type': 'Node', 'name': 'below an unknown type'}}]},
        {'base': {'type': 'Label'}, 'fontName': 'none.ttf', 'color': 'FF0000', 'children': [{'base': {'type': 'Node'}}]},
        {'base': {'type': 'Prefab'}, 'srcFilename': 'none.amf', 'children': [{'base': {'type': 'Node'}}]},
        {'children': 5}, 'text', null,
        {'base': {'type': 'Node', 'name': 'last'}, 'children': {'named': {'base': {'type': 'Node'}}}}]},
      {'base': {'type': 'Node', 'name': 'second root'}}]})");
    ASSERT_TRUE(layout.root);
    // The root takes the name of its file, the number 12 serves as a name, and children that are
    // not a list are passed over.
    EXPECT_EQ(outline(layout.root), "layout/a.amf(first(12) last)");
    EXPECT_FALSE(window->findByName("second root"));
    EXPECT_FALSE(layout.animations);
}

TEST_F(Layouts, AMissingOrBrokenFileGivesNoRoot) {
    const std::string whole = parse("{'nodes': [" + record("Node", "root") + "]}").serializeAmf();
    folder.write("empty.amf", "");
    // Begins like a proper file but ends after 12 bytes; the number below is readable data that is
    // no layout.
    folder.write("cut.amf", whole.substr(0, 12));
    folder.write("number.amf", Amf(7).serializeAmf());
    for (const char* path : {"none.amf", "empty.amf", "cut.amf", "number.amf"}) {
        const auto layout = factory->createNodeFromFile(path, scene, nullptr, 0, true);
        EXPECT_FALSE(layout.root) << path;
        EXPECT_FALSE(layout.getNode<Node>("any")) << path;
    }
}

TEST_F(Layouts, TheWindowsParametersAreCarriedAlongUnscaled) {
    const auto layout =
        load(R"({'animations': {}, 'windowParams': {'sizeX': 100.9, 'sizeY': 50, 'posX': -7, 'posY': '30',
        'title': 'Shop', 'titleWidth': 200, 'commonWindowClosePolice': 1, 'commonWindowBackType': 2}})");
    EXPECT_EQ(layout.size, Size(100, 50));
    EXPECT_EQ(layout.position, Vec2(-7, 30));
    EXPECT_EQ(std::tie(layout.title, layout.titleWidth, layout.commonWindowClosePolice, layout.commonWindowBackType),
              std::make_tuple("Shop", 200, 1, 2));
    EXPECT_TRUE(layout.animations);  // even without a root
}

TEST_F(Layouts, TheZOrderOfTheLoadReplacesThatOfTheRecordsButForRootAndButtons) {
    const std::string controller = record("ButtonsController", "buttons", record("Scale9Button", "managed"));
    const std::string root = record("Node", "root", controller + "," + record("Scale9Button", "stray"));
    ExpectedAsserts asserts;
    const auto layout = factory->createNodeFromAmf(parse("{'nodes': [" + root + "]}"), nullptr, window, 10, true);
    EXPECT_EQ(asserts.take(), Texts{"Buttons must be added at ButtonsController! Button \"stray\" will not work!"});

    EXPECT_EQ(layout.root->getName(), "root");
    EXPECT_EQ(layout.root->getLocalZOrder(), 3);
    // The load passes 10 and the records say 3. The controller gets 10 and the root keeps 3; a
    // button gets 0 inside its controller and keeps 3, with a report, outside of one.
    for (const auto& [name, z] : {std::pair{"buttons", 10}, {"managed", 0}, {"stray", 3}}) {
        EXPECT_EQ(layout.getNode<Node>(name)->getLocalZOrder(), z) << name;
    }
}

TEST_F(Layouts, ButtonsAreClickedAndLockedWithTheirWindowAlsoInAPrefab) {
    const std::string children = record("Sprite", "picture") + "," + record("Scale9Button", "ok");
    // The record names just part.amf, and a prefab's file is looked for below UIWindows.
    writeLayout("UIWindows/part.amf", "{'nodes': [" + record("ButtonsController", "buttons", children) + "]}");
    auto* button = load("{'nodes': [" + record("Prefab", "part") + "]}").getNode<ScaleButton>("ok");
    ASSERT_TRUE(button);
    int clicks = 0;
    button->setCallbackVoid([&] { ++clicks; });

    tap(button);
    EXPECT_EQ(clicks, 1);
    // The button belongs to a controller inside the prefab, so this works only if that controller
    // is known to the window too.
    window->disableButtons();
    tap(button);
    EXPECT_EQ(clicks, 1);
}

TEST_F(Layouts, ALookupTakesTheFirstOfItsNameAndReportsWhatIsWrong) {
    const std::string children = record("Node", "box", record("Node", "twin")) + "," + record("Sprite", "twin");
    const auto layout = load("{'nodes': [" + record("Node", "root", children) + "]}");
    // The search goes into each child before the next one, so the twin inside the box comes before
    // the direct child.
    EXPECT_EQ(layout.getNode<Node>("twin")->getParent()->getName(), "box");

    ExpectedAsserts asserts;
    // A first match of the wrong type ends the search, although a Sprite of this name follows. The
    // root itself is not among the nodes searched.
    EXPECT_FALSE(layout.getNode<Sprite>("twin"));
    EXPECT_FALSE(layout.getNode<Label>("layout/a.amf"));
    EXPECT_EQ(asserts.take(), (Texts{"wrong TYPE of child: twin layout: layout/a.amf",
                                     "fail to FIND child: layout/a.amf layout: layout/a.amf"}));

    // Names are looked up in the live tree: with the box gone, the other twin is found.
    layout.getNode<Node>("box")->removeFromParent();
    EXPECT_TRUE(layout.getNode<Sprite>("twin"));
}

TEST_F(Layouts, APrefabThatNamesItselfIsBuiltOnceForEachUse) {
    const std::string inner = record("Prefab", "again") + "," + record("Sprite", "picture");
    // The file contains a prefab that names this same file. That nested use is left out, but two
    // uses side by side are both built, and a use's own children come after those of the file.
    writeLayout("UIWindows/part.amf", "{'nodes': [" + record("Node", "inner", inner) + "]}");
    const std::string uses = record("Prefab", "one") + "," + record("Prefab", "two", record("Node", "own"));
    const auto layout = load("{'nodes': [" + record("Node", "root", uses) + "]}");
    step();

    EXPECT_EQ(outline(layout.root), "layout/a.amf(one(inner(picture)) two(inner(picture) own))");
    EXPECT_EQ(layout.getNode<NodePrefab>("one")->getReferenceCount(), 1u);
}

TEST_F(Layouts, NodesInsideEachOtherWithoutEndDoNotExhaustTheStack) {
    const auto writeNested = [&](int depth) {
        const std::string level = parse("{'base': {'type': 'Node'}, 'children': [null]}").serializeAmf();
        std::string bytes = parse("{'nodes': [null]}").serializeAmf();
        // Both end with the null and the end of the names: each level takes the place of the null before it.
        bytes.resize(bytes.size() - 2);
        for (int i = 0; i < depth; ++i) bytes.append(level, 0, level.size() - 2);
        // Each level and the outer record lost the end of their names, and one null belongs
        // innermost: depth + 2 bytes, 252 for 250 levels. Both the null and the end of names are
        // the byte 1.
        folder.write("deep.amf", bytes + std::string(static_cast<size_t>(depth) + 2, '\1'));
    };
    writeNested(250);
    int depth = 0;
    const Node* node = factory->createNodeFromFile("deep.amf", scene, nullptr, 0, true).root;
    for (; node; ++depth) node = node->getChildren().empty() ? nullptr : node->getChildren().at(0);
    EXPECT_EQ(depth, 250);

    // Nothing is expected of the tree at this depth; the test passes if neither building nor
    // releasing it runs out of stack.
    writeNested(100000);
    factory->createNodeFromFile("deep.amf", scene, nullptr, 0, true);
    step();
}

TEST_F(Layouts, TimelinesPlayForAsLongAsACopyOfTheResultLives) {
    NodesFactory::ResultStruct kept = load(R"({
        'nodes': [{'base': {'type': 'Node'}, 'children': [{'base': {'type': 'Node', 'name': 'mover', 'nodeId': 7}}]}],
        'animations': {'timelines': [{'name': 'slide', 'nodeAnimations': [
            {'nodeId': 7, 'frames': [{'frame': 0}, {'frame': 30, 'positionX': 100}]}]}]}})");
    const Node* mover = kept.getNode<Node>("mover");
    // The copy dies at the end of this line, yet the timeline runs on, because kept shares the
    // animations.
    NodesFactory::ResultStruct(kept).animations->play("slide");
    step(2, 0.25f);
    EXPECT_EQ(mover->getPositionX(), 50);  // frames are not scaled for the device

    // With the last result gone the timeline stops. The mover is still held by the tree and stays
    // halfway, at 50 of 100.
    kept = {};
    step(2, 0.25f);
    EXPECT_EQ(mover->getPositionX(), 50);
}

}  // namespace
