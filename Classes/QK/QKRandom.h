#pragma once

#include <cstdint>

// The battle's source of random numbers: the same results from the same seed on every device and with every standard
// library. Its whole state is two integers, which may be copied, stored or sent; the n-th draw depends on the seed and
// n alone.
class QKRandom {
public:
    void setSeed(int seed);

    float random(float a, float b);  // between a and b, and b itself can come out
    int randomInt(int a, int b);     // in [a, b]

    int32_t seed = 0;
    int32_t counter = 0;  // draws since setSeed(): each call of random() or randomInt() adds 1

private:
    uint32_t nextEngineSeed();
};
