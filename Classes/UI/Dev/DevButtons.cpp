/*
 * Finds the labels among a button's direct children and shrinks them to 88% of its width: 88 for a
 * button 100 wide.
 */
#include "UI/Dev/DevButtons.h"

#include "UI/CommonWidgets/QKButton/QKButton.h"
#include "Utils/Screen/NodeUtils.h"
#include "engine/Label.h"

void DevButtons::fitText(QKButton* button) {
    const float room = 0.88f * button->getContentSize().width;  // the rest is its rim
    for (engine::Node* layer : button->getChildren()) {
        if (dynamic_cast<engine::Label*>(layer)) GameUtils::shrinkToWidth(layer, room);
    }
}
