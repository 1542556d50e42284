/*
 * Spoils sound data for tests that must survive bad input; all chance comes from the caller's
 * generator, so the same seed gives the same damage.
 */
#pragma once

#include <climits>
#include <cmath>
#include <random>

#include "GameLogic/Records.h"

// A copy in which one node in so many is missing, misnamed, of another type or extreme.
inline Amf damaged(const Amf& value, unsigned oneIn, std::mt19937& dice) {
    static const List strange{Amf(),        Amf::Null, true,          0,          -1,
                              INT_MAX,      INT_MIN,   1e300,         -1e300,     0.5,
                              std::nan(""), "",        "99999999999", List{1, 2}, Record{{"choice", 1}}};
    static const Texts strangeNames{"", "x", "0", "-2147483648", "2147483647", "99999999999"};
    // Comes before the look at the type, so a whole branch, even the root, can be replaced by one
    // odd value. oneIn must not be 0.
    if (dice() % oneIn == 0) return strange[dice() % strange.size()];
    if (!value.isArray()) return value;

    Amf copy(Amf::Array);
    for (const Amf& element : value.vecValue()) copy.add(damaged(element, oneIn, dice));
    for (const auto& [name, element] : value) {
        // Names are hit half as often as values: with oneIn 5, one in ten. Two entries may get the
        // same new name; the later then overwrites the earlier.
        const std::string newName = dice() % (2 * oneIn) == 0 ? strangeNames[dice() % strangeNames.size()] : name;
        copy[newName] = damaged(element, oneIn, dice);
    }
    return copy;
}
