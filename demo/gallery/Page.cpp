/*
 * Loads a page's layout and wires what the pages share: the row of tabs, the status line and the
 * Back button. A page calls load() from its init() before it looks for nodes. The table of tabs
 * ties a button's name to the function that opens its page.
 */
#include "gallery/Page.h"

#include "UIExtensions/GameButtons/Scale9SpriteButtonText.h"
#include "Utils/GameUtils/GameUtils.h"
#include "engine/Label.h"

namespace {

constexpr struct Tab {
    const char* name;
    void (*showPage)();
} tabs[] = {{"buttons", showButtonsPage}, {"popups", showPopupsPage}, {"bars", showBarsPage},
            {"texts", showTextsPage},     {"lists", showListsPage},   {"curves", showCurvesPage},
            {"motion", showMotionPage},   {"engine", showEnginePage}};

}  // namespace

bool Page::load(const std::string& name, const std::string& hint) {
    if (!Window::init()) return false;
    setLocalWindowScale(1);
    layout =
        NodesFactory::instance()->createNodeFromFile(("layout/gallery_" + name + ".amf").c_str(), this, this, 0, true);
    if (!layout.root) return false;
    for (const Tab& tab : tabs) {
        // Compares the text, as name is a std::string. All tabs but the current one are tinted.
        if (tab.name != name) find<Scale9SpriteButtonText>(tab.name)->getScale9Sprite()->setColor({100, 110, 170});
        // showPage is copied into the function, so nothing is read from this page after it has
        // been closed.
        onClick(tab.name, [this, showPage = tab.showPage] {
            clcClose(this);
            showPage();
        });
    }
    say(hint);
    return true;
}

void Page::say(const std::string& text) { find<engine::Label>("status")->setString(text); }

void Page::onBackClick() { GameUtils::closeApplication(); }

void Page::onClick(const std::string& button, std::function<void()> action) {
    // Drops the sender that the button passes along.
    find<AButton>(button)->setCallback([action = std::move(action)](RefCounted*) { action(); });
}
