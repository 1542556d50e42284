#pragma once

#include <map>
#include <memory>
#include <string>

#include "QK/QKSingleton.h"
#include "engine/Node.h"

class Amf;
class NodeAnimationsManager;
class NodeReader;
class Window;

// Builds the nodes of a screen from its layout file. No load fails: what can't be built is left out, with all that
// lies below it. Nothing is cached. Main thread only.
//
//     layout = NodesFactory::instance()->createNodeFromFile("layout/settings.amf", this, this, 0, true);
//     if (!layout.root) return false;
//     if (auto* label = layout.getNode<engine::Label>("uidLabel")) label->setString(uid);
class NodesFactory : public QKSingleton<NodesFactory> {
public:
    // What a load gives. The window's parameters are only carried along; applying them is up to the screen.
    struct ResultStruct {
        // The first node of that name below the root, depth first, in the tree as it is now. Null, and reported, when
        // there is none or it is no T.
        template <class T>
        T* getNode(const std::string& name) const;

        engine::Node* root = nullptr;  // its parent's, or only autoreleased; null when nothing was built
        engine::Size size;
        engine::Vec2 position;
        std::string title;
        int titleWidth = 0;
        int commonWindowClosePolice = 0;
        int commonWindowBackType = 0;
        std::shared_ptr<NodeAnimationsManager> animations;  // null unless the file has some

    private:
        engine::Node* findNode(const std::string& name) const;
        void reportWrongType(const std::string& name) const;
    };

    NodesFactory();
    ~NodesFactory() override;

    // Parent and window may be null; the window owns the buttons of the layout. Every node but the buttons is attached
    // with zOrder, whatever its record says, so siblings are drawn in the order of the file.
    ResultStruct createNodeFromFile(const char* path, engine::Node* parent, Window* window, int zOrder,
                                    bool allowPrefabs);  // the root is named after the path
    ResultStruct createNodeFromAmf(const Amf& layout, engine::Node* parent, Window* window, int zOrder,
                                   bool allowPrefabs);  // without the timelines
    engine::Node* createNode(const Amf& record, engine::Node* parent, Window* window, int zOrder, bool allowPrefabs);

    static void readWindowParams(ResultStruct& result, const Amf& params);
    static bool readFile(const std::string& path, Amf& layout);  // whether it exists, whatever it holds

private:
    enum class Role { Plain, Button, OfWindow, Prefab };  // the readers of the last two get the window
    struct NodeType {
        std::unique_ptr<NodeReader> reader;
        Role role;
    };

    template <class Reader>
    void addType(const char* name, Role role = Role::Plain);

    std::map<std::string, NodeType> types;  // by the "type" of a record
};

template <class T>
T* NodesFactory::ResultStruct::getNode(const std::string& name) const {
    engine::Node* node = findNode(name);
    T* typed = dynamic_cast<T*>(node);
    if (node && !typed) reportWrongType(name);
    return typed;
}
