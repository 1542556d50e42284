/*
 * Writes a running number, with an optional prefix, into the target label at each step of the
 * action.
 */
#include "UI/CommonHelpers/NumberAction/NumberAction.h"

#include <cstdint>

#include "engine/Label.h"

NumberAction* NumberAction::create(const std::string& prefix, int from, int to, float seconds) {
    auto* action = new NumberAction(from, to, prefix);
    action->initWithDuration(seconds);
    action->autorelease();
    return action;
}

NumberAction::NumberAction(int from, int to, std::string prefix) : from(from), to(to), prefix(std::move(prefix)) {}

void NumberAction::update(float t) {
    auto* label = dynamic_cast<engine::LabelProtocol*>(target);
    if (!label) return;
    // A float can't hold every long way exactly, and would miss the end.
    const float way = static_cast<float>(int64_t{to} - from);
    // The fraction is cut off: from 10 to 20 at t = 0.55 shows 15. Widening to 64 bits keeps the
    // difference of two far-apart ints from overflowing.
    const int64_t value = t == 1 ? to : from + static_cast<int64_t>(way * t);
    label->setString(prefix + std::to_string(value));
}
