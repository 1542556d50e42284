#pragma once

#include <string>

#include "GameLogic/UserController/UserProtocol.h"
#include "UI/CommonHelpers/AlignNodes/AlignNodes.h"
#include "UI/CommonWidgets/QKButton/QKButton.h"
#include "UI/UIEditor/NodesFactory.h"
#include "UIExtensions/Windows/WindowManager/WindowManager.h"
#include "engine/Shapes.h"

class BattlesController;
class UserController;

// What all screens do alike. A layout may lack any node, so whatever takes a node here passes over null.
// Main thread only.
namespace Screens {

using Layout = NodesFactory::ResultStruct;

constexpr const char* atlas = "gui/MainInterface/MainInterface";

// A length of the small device, on this one.
float deviceScaled(double length);

engine::Vec2 middleOf(const engine::Node& node);  // in its own space

// --- what they show

UserController& user();
BattlesController& battles();

int secondsUntil(int serverTime);  // 0 from then on

// --- building

// Who reports a layout that can't be loaded.
struct Reporter {
    const char* file;
    int line;
    const char* function = "init";
};

// Without a root, "fail load layout" has been reported.
//
//     const Layout layout = loadLayout("layout/house.amf", this, this, {__FILE__, 29});
//     if (!layout.root) return false;
Layout loadLayout(const std::string& file, engine::Node* parent, Window* window, const Reporter& reporter, int z = 0);

// Puts a button in the place of the layout's sprite. Null, and reported, when there is no such sprite.
QKButton* makeButton(const Layout& layout, const std::string& spriteName, const QKFunctorT<void>& click);

// Puts a progress timer in the place of the sprite, which becomes its picture.
engine::ProgressTimer* makeProgressTimer(engine::Sprite* sprite);

// A picture of the folder "back/"; an empty sprite when not even the placeholder is there.
engine::Sprite* createBackground(const std::string& fileName);

// --- filling

void setVisible(engine::Node* node, bool visible);
void setText(engine::Node* label, const std::string& text);  // of any kind of label

// Of our atlas. False, and the sprite stays as it is, when not even the placeholder is there.
bool setFrame(engine::Sprite* sprite, const std::string& frameName);

// A player's name has any length: the label shrinks to stay on its plate, which is its parent.
void showName(engine::Node* label, const std::string& name);

// These leave the sprite as it is unless the gender is a boy's or a girl's.
void showAvatar(engine::Sprite* sprite, Gender gender);  // the face
void showFigure(engine::Sprite* sprite, Gender gender);  // the whole hero

// Left to right around the centre, by the nodes' scaled sizes. Hidden nodes keep their room.
void centerRow(const AlignNodes::Nodes& nodes, const engine::Vec2& center, float gap);

// --- finding; each gives the lowest match, or null

template <class T>
T* findFirstWindow() {  // also one that is closing
    for (Window* window : WindowManager::instance()->stack.getObjects()) {
        if (T* found = dynamic_cast<T*>(window)) return found;
    }
    return nullptr;
}

template <class T>
T* findOpenWindow() {
    for (Window* window : WindowManager::instance()->stack.getObjects()) {
        if (T* found = dynamic_cast<T*>(window); found && window->isOpen()) return found;
    }
    return nullptr;
}

template <class T>
T* findOverlay() {
    for (engine::Node* overlay : WindowManager::instance()->getOverlays()) {
        if (T* found = dynamic_cast<T*>(overlay)) return found;
    }
    return nullptr;
}

}  // namespace Screens
