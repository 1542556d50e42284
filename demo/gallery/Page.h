#pragma once

#include <functional>
#include <string>

#include "UI/UIEditor/NodesFactory.h"
#include "UIExtensions/Windows/Window/Window.h"

// One page of the gallery: a window with the layout "gallery_NAME". A tab closes it and shows another; Back ends the
// program. The gallery trusts its layouts: every node that a page asks for is there.
class Page : public Window {
public:
    static constexpr char atlas[] = "gui/MainInterface/MainInterface";
    static constexpr char font[] = "main.fnt";

    void say(const std::string& text);  // in the line at the bottom
    void onBackClick() override;

protected:
    bool load(const std::string& name, const std::string& hint);

    template <class T>
    T* find(const std::string& name) const {
        return layout.getNode<T>(name);
    }
    // For what no layout can describe: it takes the place of the empty node of that name.
    template <class T>
    T* put(T* node, const std::string& place) {
        const Node* marker = find<Node>(place);
        node->setPosition(marker->getPosition());
        marker->getParent()->addChild(node);
        return node;
    }
    void onClick(const std::string& button, std::function<void()> action);
    QKFunctorT<void> saying(const std::string& text) { return QKFuncCreate(this, &Page::say, text); }

    NodesFactory::ResultStruct layout;
};

void showButtonsPage();
void showPopupsPage();
void showBarsPage();
void showTextsPage();
void showListsPage();
void showCurvesPage();
void showMotionPage();
void showEnginePage();
