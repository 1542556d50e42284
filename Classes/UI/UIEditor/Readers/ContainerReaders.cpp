/*
 * Makes the nodes that hold others and ties their buttons to the window: scroll views and buttons
 * controllers are registered as observers of its button state. Without a window they are made all
 * the same, but not registered. A prefab is handed the window, and a scissor box does without it.
 */
#include "UI/UIEditor/Readers/ContainerReaders.h"

#include "QK/AMF/Amf.h"
#include "UI/CommonWidgets/ScissorBox/ScissorBox.h"
#include "UIExtensions/NodePrefab/NodePrefab.h"
#include "UIExtensions/TableView/TableView.h"
#include "UIExtensions/Windows/Window/Window.h"

using namespace engine;

Node* ScrollViewReader::createNode(const Amf& record, Window* window) {
    const Amf& written = record.at("viewSize");
    const Size viewSize = sizeForThisDevice(written.at("width"), written.at("height"));
    UiScrollView2* view = record.at("tableView").intValue() > 0
                              ? TableView::create(nullptr, viewSize, ScrollingDirection::VERTICAL)
                              : UiScrollView2::create(viewSize, ScrollingDirection::VERTICAL);
    if (window) window->addButtonStateObserver(view->buttons);
    return view;
}

// Reads the z order from baseParams, so it relies on createNodeFromAmf having read the base of
// this very record first.
Node* ButtonControllerReader::createNode(const Amf&, Window* window) {
    ButtonsController* controller =
        ButtonsController::create(window, baseParams.zOrder != 0, ButtonsController::defaultPriority);
    if (window) window->addButtonStateObserver(controller);
    return controller;
}

Node* ScissorBoxReader::createNode(const Amf&, Window*) { return ScissorBox::create(); }

Node* PrefabReader::createNode(const Amf& record, Window* window) {
    return NodePrefab::create(record.at("srcFilename").stringValue(), window);
}
