/*
 * Spreads one to three icons evenly over a row by moving the slots before they are filled.
 */
#include "UI/OverBattle/AwardPlacement.h"

#include "QK/Debug/QKLog.h"
#include "UI/OverBattle/AwardNode.h"

using namespace engine;

namespace OverBattleHelpers {

namespace {

void moveHalfway(Node* slot, const Node* towards) {
    if (slot && towards) slot->setPosition((slot->getPosition() + towards->getPosition()) * 0.5f);
}

}  // namespace

void placeAwardHelper(Node* slot1, Node* slot2, Node* slot3, const std::vector<BonusResult>& rewards) {
    QK_ASSERT(slot1, "slot1 is empty");
    if (slot1) fillSlots<AwardNode>({slot1, slot2, slot3}, rewards);
}

void centerSlots(const Slots& slots, std::size_t iconCount) {
    const auto [left, middle, right] = slots;
    // Icons are dealt out from the left, so a single one lands in the left slot, which therefore
    // moves to the middle.
    if (iconCount == 1 && left && middle) left->setPosition(middle->getPosition());
    if (iconCount == 2) {
        // Slots at 0, 100 and 200 end at 50 and 150. In the other order the left one would end at
        // 75.
        moveHalfway(left, middle);  // before the middle one moves
        moveHalfway(middle, right);
    }
}

}  // namespace OverBattleHelpers
