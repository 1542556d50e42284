#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>

#include "skeleton/Reader.h"

inline std::string readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// A page of 64 x 64 with the pieces "a", "rotated" and "cut".
inline const char* const SMALL_ATLAS =
    "page.png\nsize: 64,64\nfilter: Linear,Linear\n"
    "a\n  xy: 0, 0\n  size: 16, 32\n"
    "rotated\n  rotate: true\n  xy: 8, 16\n  size: 12, 30\n"
    "cut\n  xy: 32, 0\n  size: 8, 4\n  orig: 20, 10\n  offset: 9, 2\n";

// Quotation marks are written as ' for the sake of the tests that hold them.
inline std::unique_ptr<skeleton::RigData> makeRig(std::string json, float scale = 1) {
    for (char& c : json) c = c == '\'' ? '"' : c;
    std::string error;
    const auto atlas = skeleton::readAtlas(SMALL_ATLAS, error);
    auto rig = skeleton::readRig(json, *atlas, scale, error);
    EXPECT_EQ(error, "");
    return rig ? std::move(rig) : std::make_unique<skeleton::RigData>();
}
