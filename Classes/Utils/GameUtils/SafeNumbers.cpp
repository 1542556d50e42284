/*
 * Reads numbers without throwing: errno, cleared first, shows a float out of range, and readInt
 * reports its own failure.
 */
#include <cerrno>
#include <cstdlib>

#include "Common/Numbers.h"
#include "Utils/GameUtils/GameUtils.h"

float GameUtils::stofSafe(const std::string& text) {
    errno = 0;
    const float number = std::strtof(text.c_str(), nullptr);
    return errno == ERANGE ? 0 : number;
}

int GameUtils::stoiSafe(const std::string& text) {
    int number = 0;
    return readInt(text, &number) ? number : 0;
}
