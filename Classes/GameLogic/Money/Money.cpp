/*
 * Does the arithmetic on an amount of one currency. Comparing, setting, adding and subtracting
 * another amount go through checkSameType, which reports a mismatch; operator+ checks for itself,
 * because type 0 is neutral there. Whole-number sums, differences and products use the wrapping
 * helpers.
 */
#include "GameLogic/Money/Money.h"

#include "Common/Numbers.h"
#include "GameLogic/Money/MoneyHolder.h"
#include "QK/Debug/QKLog.h"

Money::Money(const Amf& record) : Money(record, "money", "moneyType") {}

Money::Money(const Amf& record, const std::string& countKey, const std::string& typeKey)
    : count(record.at(countKey).intValue()), type(record.at(typeKey).intValue()) {}

// try_emplace makes the entry at the first request only. Later insertions into a std::map don't
// move it, so references given out before stay good.
const Money& Money::getNullMoney(int type) { return nullMoneys().try_emplace(type, 0, type).first->second; }

const MoneyArticle& Money::getArticle() const { return MoneyHolder::instance()->getArticle(type); }

bool Money::isEnough(const Money& price) const { return checkSameType(price, __func__) && count >= price.count; }

void Money::set(const Money& other) {
    if (checkSameType(other, __func__)) count = other.count;
}

void Money::add(const Money& other) {
    if (checkSameType(other, __func__)) add(other.count);
}

void Money::add(int more) { count = wrappingSum(count, more); }

void Money::sub(const Money& other) {
    if (!checkSameType(other, __func__)) return;
    if (count < other.count) QKLog::logError(__FILE__, __func__, __LINE__, "substraction error : not enough money ");
    count = wrappingDifference(count, other.count);
}

// 7 times 0.5 gives 3. A float holds each whole number exactly only up to 16777216, so larger
// counts may come out rounded.
void Money::mult(float factor) { count = toInt(static_cast<float>(count) * factor); }

Money Money::operator*(int factor) const { return {wrappingProduct(count, factor), type}; }

Money Money::operator+(const Money& other) const {
    // Money() plus 5 of type 1 is 5 of type 1: the sum takes over the currency of its first real
    // amount.
    if (type == 0) return other;
    if (other.type == 0) return *this;
    QK_ASSERT(type == other.type, "wrong summ operation, money has different types");
    return type == other.type ? Money(wrappingSum(count, other.count), type) : *this;
}

bool Money::checkSameType(const Money& other, const char* operation) const {
    if (type == other.type) return true;
    // The operation is the caller's own name, so the report shows which call failed and not this
    // helper.
    qkAssertFailed(__FILE__, operation, __LINE__,
                   "Money types mismatch (" + std::to_string(type) + " " + std::to_string(other.type) + ")");
    return false;
}

std::map<int, Money>& Money::nullMoneys() {
    // Never deleted, so the references outlast even the destruction of other static objects at
    // exit.
    static auto& forever = *new std::map<int, Money>();
    return forever;
}
