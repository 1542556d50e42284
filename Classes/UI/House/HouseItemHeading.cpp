/*
 * Looks up its nodes in the given layout at each call and keeps no state.
 */
#include "UI/House/HouseItemHeading.h"

#include "QK/QKFormat/QKFmt.h"
#include "UI/OverBattle/AwardBaseNode.h"

void HouseItemHeading::setIcon(const Screens::Layout& layout, const std::string& image) {
    auto* anchor = layout.getNode<engine::Node>("iconAnchor");
    if (!anchor) return;
    // Cleared before the new icon is made: if that fails, the place stays empty and doesn't show
    // the earlier image.
    anchor->removeAllChildren();

    AwardBaseNode* icon = AwardBaseNode::create("layout/battleAward.amf");
    if (!icon) return;
    icon->setBackgound("icon-bg.png");
    icon->setIcon(image);
    icon->hideCount();
    anchor->addChild(icon);
}

void HouseItemHeading::setTitle(const Screens::Layout& layout, const std::string& name, int level) {
    Screens::setText(layout.getNode<engine::Label>("title"), QKFmt("{} [{}]", name, level));
}
