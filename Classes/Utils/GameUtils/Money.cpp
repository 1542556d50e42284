/*
 * Splits an amount of money into its base and the bonuses already in it, working in whole
 * percents. The parts are made by subtraction from the amount, so rounding can't change their sum.
 */
#include <fmt/core.h>

#include <algorithm>
#include <cmath>

#include "Common/Numbers.h"
#include "QK/Debug/QKLog.h"
#include "Utils/GameUtils/GameUtils.h"

namespace {

// The bonus alone: 1.2 gives 20, and 1 gives 0.
int percentOf(float multiplier) { return wrappingDifference(toInt(std::round(multiplier * 100)), 100); }

}  // namespace

MoneySplit GameUtils::splitMoney(int amount, float eventMod, const MoneyMultiplier& multiplier) {
    const int subscriptionPercent = percentOf(multiplier.subscriptionMod);
    const int totalPercent = wrappingSum(wrappingSum(percentOf(eventMod), subscriptionPercent), 100);
    if (totalPercent < 1) {
        qkAssertFailed(__FILE__, __func__, 1341,
                       fmt::format("totalMod is below 0: {}, eventMod: {:g}, subscriptionMod: {:g}", totalPercent,
                                   eventMod, multiplier.subscriptionMod));
        return {amount, 0, 0};
    }
    // For 130 with eventMod 1.2 and subscriptionMod 1.1 the total is 130 percent: base 100,
    // subscription 10, event 20.
    const double base = amount * 100.0 / totalPercent;
    const int subscription = toInt(std::round(base * subscriptionPercent / 100.0));
    MoneySplit split;
    split.base = toInt(std::round(base));
    const int rest = wrappingDifference(amount, split.base);
    // Both can round up: 1 at 200 percent has base 0.5, rounded to 1, which leaves nothing for the
    // subscription.
    split.subscriptionPart = std::min(subscription, rest);
    split.eventPart = wrappingDifference(rest, split.subscriptionPart);  // with all that rounding lost
    return split;
}

MoneySplit GameUtils::splitMoneyWithDiscount(int amount, int discount, const MoneyMultiplier&) {
    return {wrappingDifference(amount, discount), discount, 0};
}
