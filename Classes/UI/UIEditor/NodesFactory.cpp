/*
 * Builds a tree of nodes from a decoded layout. A load copies the window's parameters into the
 * result, then walks down from the first record: the type picks a reader and a role from one
 * table, the reader makes the node, the node is attached to its parent, and its children follow.
 * Timelines come last, since they refer to nodes that must exist by then. A record that gives no
 * node ends its own branch and leaves its siblings alone. The readers are shared by all loads.
 */
#include "UI/UIEditor/NodesFactory.h"

#include "QK/AMF/Amf.h"
#include "QK/Debug/QKLog.h"
#include "UI/UIEditor/Readers/ContainerReaders.h"
#include "UI/UIEditor/Readers/ControlReaders.h"
#include "UI/UIEditor/Readers/PictureReaders.h"
#include "UI/UIEditor/Readers/TextReaders.h"
#include "UIExtensions/GameButtons/ButtonsController.h"
#include "UIExtensions/NodeAnimation/NodeAnimationsManager.h"
#include "engine/Files.h"

using namespace engine;

namespace {

// A button goes to its controller, without a z order. Under another kind of parent it is attached
// all the same, so that it has an owner, and the mistake is reported.
void attachButton(AButton* button, Node* parent) {
    if (auto* controller = dynamic_cast<ButtonsController*>(parent)) {
        controller->addButton(button);
        return;
    }
    parent->addChild(button);
    QK_ASSERT(false,
              "Buttons must be added at ButtonsController! Button \"" << button->getName() << "\" will not work!");
}

}  // namespace

// A name that is already in the table keeps its first reader, because emplace doesn't overwrite.
template <class Reader>
void NodesFactory::addType(const char* name, Role role) {
    types.emplace(name, NodeType{std::make_unique<Reader>(), role});
}

// The names are what records give as their "type". Role::Button is for readers whose nodes derive
// from AButton: createNode casts to it without a check, so a wrong role here means undefined
// behaviour there.
NodesFactory::NodesFactory() {
    addType<NodeReader>("Node");
    addType<SpriteNodeReader>("Sprite");
    addType<Scale9SpriteReader>("Scale9Sprite");
    addType<HtmlLabelReader>("HtmlLabel", Role::OfWindow);
    addType<LabelReader>("Label");
    addType<ScaleButtonReader>("Scale9Button", Role::Button);
    addType<Scale9SpriteButtonReader>("Scale9SpriteButton", Role::Button);
    addType<GroupSprite9xReader>("GroupSprite9x");
    addType<GroupSprite3xReader>("GroupSprite3x");
    addType<GroupSprite1xReader>("GroupSprite1x");
    addType<LabeledCheckboxReader>("LabeledCheckbox");
    addType<ProgressbarReader>("ProgressScale9x");
    addType<ScrollViewReader>("ScrollView", Role::OfWindow);
    addType<ButtonControllerReader>("ButtonsController", Role::OfWindow);
    addType<ScissorBoxReader>("ScissorBox", Role::OfWindow);
    addType<PrefabReader>("Prefab", Role::Prefab);
}

// Defined here, where NodeReader is a complete type, as the unique_ptrs in the table need that for
// deleting.
NodesFactory::~NodesFactory() = default;

NodesFactory::ResultStruct NodesFactory::createNodeFromFile(const char* path, Node* parent, Window* window, int zOrder,
                                                            bool allowPrefabs) {
    Amf layout;
    if (!readFile(path, layout)) return {};

    ResultStruct result = createNodeFromAmf(layout, parent, window, zOrder, allowPrefabs);
    // Replaces the name that the root got from its own record.
    if (result.root) result.root->setName(path);
    if (layout.isSet("animations")) {
        result.animations = std::make_shared<NodeAnimationsManager>();
        result.animations->fromAmf(layout.at("animations"), result.root);
    }
    return result;
}

NodesFactory::ResultStruct NodesFactory::createNodeFromAmf(const Amf& layout, Node* parent, Window* window, int zOrder,
                                                           bool allowPrefabs) {
    ResultStruct result;
    readWindowParams(result, layout.at("windowParams"));
    const Amf& nodes = layout.at("nodes");
    // Records after the first are ignored, as a result has one root.
    if (nodes.indexedSize() > 0) result.root = createNode(nodes[0], parent, window, zOrder, allowPrefabs);
    return result;
}

// The recursion is bounded for every file: the decoder limits how deep arrays lie, and prefabs hold no prefabs.
Node* NodesFactory::createNode(const Amf& record, Node* parent, Window* window, int zOrder, bool allowPrefabs) {
    const auto type = types.find(record.at("base").at("type").stringValue());
    if (type == types.end()) return nullptr;
    const auto& [reader, role] = type->second;
    if (role == Role::Prefab && !allowPrefabs) return nullptr;

    const bool getsWindow = role == Role::OfWindow || role == Role::Prefab;
    Node* node = reader->createNodeFromAmf(record, getsWindow ? window : nullptr);
    if (!node) return nullptr;

    if (parent && role == Role::Button) {
        attachButton(static_cast<AButton*>(node), parent);
    } else if (parent) {
        parent->addChild(node, zOrder);
    }

    const Amf& children = record.at("children");
    // The parent is now the node just made, so a button right below a ButtonsController record
    // finds its controller.
    for (int i = 0; i < children.indexedSize(); ++i) createNode(children[i], node, window, zOrder, allowPrefabs);
    return node;
}

void NodesFactory::readWindowParams(ResultStruct& result, const Amf& params) {
    // Fractions are dropped, and nothing is scaled to the device: these numbers stay in the units
    // of the layout.
    const auto whole = [&](const char* key) { return static_cast<float>(params.at(key).intValue()); };
    result.size = {whole("sizeX"), whole("sizeY")};
    result.position = {whole("posX"), whole("posY")};
    result.title = params.at("title").stringValue();
    result.titleWidth = params.at("titleWidth").intValue();
    result.commonWindowClosePolice = params.at("commonWindowClosePolice").intValue();
    result.commonWindowBackType = params.at("commonWindowBackType").intValue();
}

bool NodesFactory::readFile(const std::string& path, Amf& layout) {
    const FileUtils* files = FileUtils::getInstance();
    if (!files->isFileExist(path)) return false;
    const Data data = files->getDataFromFile(path);
    layout.decode(data.bytes.data(), static_cast<int>(data.bytes.size()), false);  // it logs what is wrong
    return true;
}

Node* NodesFactory::ResultStruct::findNode(const std::string& name) const {
    // A layout that wasn't built answers null without a report, as the message below needs the
    // root's name.
    if (!root) return nullptr;
    Node* node = root->findByName(name);
    QK_ASSERT(node, "fail to FIND child: " << name << " layout: " << root->getName());
    return node;
}

// getNode calls this after findNode has found a node, so the root is not null here.
void NodesFactory::ResultStruct::reportWrongType(const std::string& name) const {
    QK_ASSERT(false, "wrong TYPE of child: " << name << " layout: " << root->getName());
}
