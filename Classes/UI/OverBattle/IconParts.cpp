/*
 * Fits loaded layouts to their content: a plate to the width of its count, an icon to its
 * background.
 */
#include "UI/OverBattle/IconParts.h"

#include "QK/Screen/QKDefine.h"
#include "engine/Label.h"

using namespace engine;

namespace IconParts {

void showCount(const Screens::Layout& layout, int count) {
    auto* label = layout.getNode<Label>("cnt");
    if (!label) return;
    label->setString("x" + std::to_string(count));

    auto* plate = layout.getNode<Node>("cntBg");
    if (!plate) return;
    // The label must have its text by now, since its width counts: 40 with a padding of 18 makes a
    // plate of 58. The height stays.
    const double width = label->getContentSize().width + QKDefine::forDevice(18.0, 23.4, 36.0);
    plate->setContentSize({static_cast<float>(width), plate->getContentSize().height});
}

void fitToBackground(Node& icon, const Screens::Layout& layout, const Sprite& background) {
    icon.setContentSize(background.getContentSize());
    layout.root->setPosition(Screens::middleOf(icon));
}

}  // namespace IconParts
