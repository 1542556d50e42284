/*
 * Loads an icon's layout into a node of its own and fills in background, picture and count on
 * request. init has to succeed first, because the setters and hideCount look up their nodes in the
 * layout that it keeps.
 */
#include "UI/OverBattle/AwardBaseNode.h"

#include "QK/Debug/QKLog.h"
#include "UI/OverBattle/IconParts.h"
#include "engine/Label.h"

using namespace engine;

AwardBaseNode* AwardBaseNode::create(const std::string& layoutFile) {
    return createAutoreleased<AwardBaseNode>([&](AwardBaseNode* node) { return node->init(layoutFile); });
}

bool AwardBaseNode::init(const std::string& layoutFile) {
    Node::init();
    // Placed by its middle, so at position (0, 0) the icon is centred on its parent's origin.
    setAnchorPoint({0.5f, 0.5f});
    layout = Screens::loadLayout(layoutFile, this, nullptr, {__FILE__, __LINE__});
    // With false, create gives null instead of an icon without content.
    return layout.root != nullptr;
}

void AwardBaseNode::setBackgound(const std::string& frameName) {
    auto* background = layout.getNode<Sprite>("bg");
    if (!background) return;
    IconParts::fitToBackground(*this, layout, *background);
    const bool shown = Screens::setFrame(background, frameName);
    QK_ASSERT(shown, "icon frame not found");
}

void AwardBaseNode::setIcon(const std::string& frameName) {
    auto* icon = layout.getNode<Sprite>("icon");
    if (!icon) return;
    const bool shown = Screens::setFrame(icon, frameName);
    QK_ASSERT(shown, "icon frame not found");
}

void AwardBaseNode::setCount(int count) { IconParts::showCount(layout, count); }

void AwardBaseNode::hideCount() {
    // A layout may well do without them, so nothing is reported.
    Screens::setVisible(dynamic_cast<Label*>(layout.root->findByName("cnt")), false);
    // Looked up as a plain node, so the plate may be of any type, while "cnt" counts only if it is
    // a label.
    Screens::setVisible(layout.root->findByName("cntBg"), false);
}
