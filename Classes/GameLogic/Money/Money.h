#pragma once

#include "QK/AMF/Amf.h"

// An amount of one currency: a price, a reward, a balance.
class Money {
public:
    Money() = default;
    Money(int count, int type) : count(count), type(type) {}
    explicit Money(const Amf& record)
        : Money(record.at("money").intValue(), record.at("moneyType").intValue()) {}

    int getCount() const { return count; }
    int getType() const { return type; }

private:
    int count = 0;  // may be negative
    int type = 0;   // 0: no currency
};
