#pragma once

#include <iosfwd>
#include <map>
#include <vector>

#include "GameLogic/Money/Money.h"

// Amounts of several currencies, in the order of their types: a price, a reward, the whole wallet. A set that allows no
// negative counts reports one when it arises, and keeps it all the same. An entry of 0 is an entry like any other.
class MoneySet {
public:
    explicit MoneySet(bool negativeAllowed) : negativeAllowed(negativeAllowed) {}
    MoneySet(const Money& amount, bool negativeAllowed);
    MoneySet(const Amf& data, bool negativeAllowed);  // {"type": count}, or a list of amounts

    void allowNegative(bool allowed) { negativeAllowed = allowed; }

    const Money& getMoney(int type) const;  // 0 of that type when there is no entry
    std::vector<int> getCurrencyList() const;
    std::vector<Money> getSortedMoney() const;
    MoneySet getNegativeComponents() const;
    MoneySet getPositiveComponents() const;
    bool isEmpty() const;                        // all counts are 0
    bool isEnough(const MoneySet& price) const;  // for its counts above 0

    void setMoney(const Money& amount);
    void add(const Money& amount);
    void add(const MoneySet& other);
    void add(int type, int count);  // the other way round than Money's, and never reports
    void sub(const Money& amount);
    void sub(const MoneySet& other);
    void operator+=(const MoneySet& other);
    void operator-=(const MoneySet& other);  // alone drops the entries that come to 0
    void operator*=(double factor);          // rounds up
    MoneySet operator*(double factor) const;
    void inverValues();
    void removeZeroAndNegative();
    void clear() { entries.clear(); }

    friend bool operator==(const MoneySet& a, const MoneySet& b) { return a.entries == b.entries; }
    friend std::ostream& operator<<(std::ostream& out, const MoneySet& set);

private:
    Money& entry(int type);  // makes it
    void checkNegative(const Money& amount, const char* operation,
                       const char* message = "detect negatice money value") const;

    std::map<int, Money> entries;  // by their types
    bool negativeAllowed;
};
