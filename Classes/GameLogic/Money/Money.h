#pragma once

#include <map>
#include <string>

#include "QK/AMF/Amf.h"

struct MoneyArticle;

// An amount of one currency: a price, a reward, a balance. Amounts of different currencies don't mix: the attempt is
// reported and changes nothing. Sums wrap; only the wallet keeps a count within limits.
class Money {
public:
    // The two currencies that the game knows by their type
    static constexpr int kCaps = 1;    // pays for everything in the lobby
    static constexpr int kEnergy = 5;  // pays for fights

    Money() = default;
    Money(int count, int type) : count(count), type(type) {}
    explicit Money(const Amf& record);  // {"money": count, "moneyType": type}
    Money(const Amf& record, const std::string& countKey, const std::string& typeKey);

    static const Money& getNullMoney(int type);  // nothing of that currency; the reference is good for ever

    int getCount() const { return count; }
    int getType() const { return type; }
    std::string getCountStr() const { return std::to_string(count); }
    const MoneyArticle& getArticle() const;
    bool isEnough(const Money& price) const;

    void setCount(int newCount) { count = newCount; }
    void set(const Money& other);
    void add(const Money& other);
    void add(int more);
    void sub(const Money& other);  // going below zero is logged, and done
    void mult(float factor);       // rounds towards zero

    Money operator*(int factor) const;
    Money operator+(const Money& other) const;  // type 0 counts as nothing, so a sum can start from Money()

private:
    bool checkSameType(const Money& other, const char* operation) const;
    static std::map<int, Money>& nullMoneys();

    int count = 0;  // may be negative
    int type = 0;   // a MoneyArticle's code; 0: no currency
};

inline bool operator==(const Money& a, const Money& b) {
    return a.getType() == b.getType() && a.getCount() == b.getCount();
}
inline bool operator!=(const Money& a, const Money& b) { return !(a == b); }
