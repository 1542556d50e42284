#pragma once

#include <cstdint>
#include <cstring>

#include "Battle/Model/Utils/QKVec2.h"

// Sums up the state of a battle, value by value, so that two devices can tell whether theirs are the same.
class BattleStateHash {
public:
    template <class... Values>
    void add(const Values&... values) {
        (mix(values), ...);
    }

    uint64_t value = 0xcbf29ce484222325;

private:
    void mix(int32_t number) {
        value = (value ^ static_cast<uint32_t>(number)) * 0x9e3779b97f4a7c15;
        value ^= value >> 32;
    }
    void mix(bool flag) { mix(int32_t{flag}); }
    void mix(Fix16 number) { mix(number.raw()); }
    void mix(float number) {
        int32_t bits;
        std::memcpy(&bits, &number, sizeof bits);
        mix(bits);
    }
    template <class T>
    void mix(QKVec2<T> vector) {
        add(vector.x, vector.y);
    }
};
