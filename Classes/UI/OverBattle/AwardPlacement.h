#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "GameLogic/Bonus/BonusResult.h"
#include "engine/Node.h"

// A screen has a row of three slots for icons. Fewer icons are centred by moving the slots, so a row is filled once.
namespace OverBattleHelpers {

using Slots = std::array<engine::Node*, 3>;  // from left to right; null for what the layout lacks

// The rewards are single components, as BonusResult::getSubBonusResults gives them. One that can't be shown leaves its
// slot empty.
void placeAwardHelper(engine::Node* slot1, engine::Node* slot2, engine::Node* slot3,
                      const std::vector<BonusResult>& rewards);

void centerSlots(const Slots& slots, std::size_t iconCount);

// The same for any kind of icon: Icon::create makes one of an item, or gives null.
template <class Icon, class Item>
void fillSlots(const Slots& slots, const std::vector<Item>& items) {
    centerSlots(slots, items.size());
    for (std::size_t i = 0; i < slots.size() && i < items.size(); ++i) {
        Icon* icon = Icon::create(items[i]);
        if (icon && slots[i]) slots[i]->addChild(icon);
    }
}

}  // namespace OverBattleHelpers
