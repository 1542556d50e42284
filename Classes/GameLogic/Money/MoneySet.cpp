/*
 * Does the arithmetic of amounts held in a map from currency type to Money. Changes to a single
 * currency reach their amount through entry(), which creates a 0 where there is none, and mostly
 * end in checkNegative(), which reports but changes nothing. Whether a 0 stays as an entry depends
 * on the operation, and operator== sees the difference.
 */
#include "GameLogic/Money/MoneySet.h"

#include <algorithm>
#include <cmath>
#include <ostream>

#include "GameLogic/AdminData.h"
#include "QK/Debug/QKLog.h"

MoneySet::MoneySet(const Money& amount, bool negativeAllowed)
    : entries{{amount.getType(), amount}}, negativeAllowed(negativeAllowed) {}

MoneySet::MoneySet(const Amf& data, bool negativeAllowed) : negativeAllowed(negativeAllowed) {
    const auto addOnce = [this](const Money& amount) {
        // Of two records with one type the first counts; the second is reported and dropped rather
        // than summed.
        const bool isNew = entries.count(amount.getType()) == 0;
        QK_ASSERT(isNew, "duplicate money currency at MoneySet");
        if (isNew) add(amount);
    };
    // The two sizes agree when all entries are named, and the names are then the types. Otherwise
    // each element is a record that carries its own type.
    if (data.size() == data.assocSize()) {
        forEachNumbered(data, [&](int type, const Amf& count) { addOnce(Money(count.intValue(), type)); });
    } else {
        forEachByIndex(data, [&](const Amf& record) { addOnce(Money(record)); });
    }
}

// Looks up without entry(), so asking for a currency doesn't add it to getCurrencyList().
const Money& MoneySet::getMoney(int type) const {
    const auto found = entries.find(type);
    return found == entries.end() ? Money::getNullMoney(type) : found->second;
}

std::vector<int> MoneySet::getCurrencyList() const {
    std::vector<int> types;
    for (const auto& [type, amount] : entries) types.push_back(type);
    return types;
}

std::vector<Money> MoneySet::getSortedMoney() const {
    std::vector<Money> amounts;
    for (const auto& [type, amount] : entries) amounts.push_back(amount);
    return amounts;
}

MoneySet MoneySet::getNegativeComponents() const {
    // Has to allow negative counts, or each add() below would report.
    MoneySet negative(true);
    for (const auto& [type, amount] : entries) {
        if (amount.getCount() < 0) negative.add(amount);
    }
    return negative;
}

MoneySet MoneySet::getPositiveComponents() const {
    MoneySet positive = *this;
    // The result allows negative counts even where this set doesn't, so later subtractions from it
    // go unreported.
    positive.allowNegative(true);
    positive.removeZeroAndNegative();
    return positive;
}

bool MoneySet::isEmpty() const {
    // Counts aren't summed across currencies: {1: 5, 2: -5} is not empty, while {1: 0} is.
    return std::all_of(entries.begin(), entries.end(), [](const auto& held) { return held.second.getCount() == 0; });
}

bool MoneySet::isEnough(const MoneySet& price) const {
    return std::all_of(price.entries.begin(), price.entries.end(), [this](const auto& asked) {
        // A count of 0 or less asks for nothing. With {1: 5} held, the price {1: 3, 2: -4} passes,
        // but {2: 1} is measured against 0.
        return asked.second.getCount() <= 0 || getMoney(asked.first).isEnough(asked.second);
    });
}

void MoneySet::setMoney(const Money& amount) {
    entry(amount.getType()) = amount;
    checkNegative(amount, __func__);
}

void MoneySet::add(const Money& amount) {
    Money& held = entry(amount.getType());
    held.add(amount);
    // The new balance is checked, not the amount: adding -3 to 5 passes quietly, adding -7
    // reports.
    checkNegative(held, __func__, "negative money value detected");
}

void MoneySet::add(const MoneySet& other) {
    for (const auto& [type, amount] : other.entries) add(amount);
}

void MoneySet::add(int type, int count) { entry(type).add(count); }

void MoneySet::sub(const Money& amount) { add(amount * -1); }

void MoneySet::sub(const MoneySet& other) {
    for (const auto& [type, amount] : other.entries) sub(amount);
}

void MoneySet::operator+=(const MoneySet& other) {
    for (const auto& [type, amount] : other.entries) {
        Money& held = entry(type);
        held.add(amount);
        checkNegative(held, __func__);
    }
}

// Taking {1: 5} from {1: 5, 2: 3} leaves {2: 3}, where sub() would leave {1: 0, 2: 3}. The two
// results are unequal for operator==.
void MoneySet::operator-=(const MoneySet& other) {
    if (&other == this) return clear();  // or we would erase what we walk over
    for (const auto& [type, amount] : other.entries) {
        Money& held = entry(type);
        held.add(amount * -1);
        checkNegative(held, __func__);
        // Erasing ends the life of held, so this must come last.
        if (held.getCount() == 0) entries.erase(type);
    }
}

void MoneySet::operator*=(double factor) {
    for (auto& [type, amount] : entries) {
        // Rounds towards positive infinity: 5 times 0.5 gives 3, but -5 times 0.5 gives -2.
        amount.setCount(toInt(std::ceil(amount.getCount() * factor)));
        checkNegative(amount, __func__);
    }
}

MoneySet MoneySet::operator*(double factor) const {
    MoneySet product = *this;
    product *= factor;
    return product;
}

void MoneySet::inverValues() {
    for (auto& [type, amount] : entries) amount = amount * -1;
}

void MoneySet::removeZeroAndNegative() {
    for (auto held = entries.begin(); held != entries.end();) {
        // erase() hands back the following entry; stepping on from the erased one would be
        // invalid.
        held = held->second.getCount() <= 0 ? entries.erase(held) : std::next(held);
    }
}

std::ostream& operator<<(std::ostream& out, const MoneySet& set) {
    out << "[";
    for (const auto& [type, amount] : set.entries) out << type << ": " << amount.getCount() << ", ";
    return out << "]";
}

// An existing amount is left alone. The reference stays good while other types are added, until
// this entry is erased.
Money& MoneySet::entry(int type) { return entries.try_emplace(type, 0, type).first->second; }

void MoneySet::checkNegative(const Money& amount, const char* operation, const char* message) const {
    if (!negativeAllowed && amount.getCount() < 0) qkAssertFailed(__FILE__, operation, __LINE__, message);
}
