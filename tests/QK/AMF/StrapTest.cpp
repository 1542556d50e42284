#include "QK/AMF/Strap.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

std::vector<int> chunks(const Strap& strap) {
    std::vector<int> sizes;
    for (auto chunk = strap.begin(); chunk != strap.end(); chunk++) sizes.push_back(chunk.size());
    return sizes;
}

std::string content(const Strap& strap) {
    std::string bytes(strap.size(), 0);
    strap.output(&bytes[0]);
    return bytes;
}

std::string counting(int length) {
    std::string bytes;
    for (int i = 0; i < length; ++i) bytes += static_cast<char>(i % 251);
    return bytes;
}

}  // namespace

TEST(Strap, FillsEachChunkBeforeTheNext) {
    const std::string bytes = counting(2500);
    Strap whole;
    EXPECT_EQ(whole.append(bytes.data(), 2500), 2500);
    EXPECT_EQ(chunks(whole), (std::vector<int>{1000, 1000, 500}));

    Strap pieces;
    for (int at = 0; at < 2500; at += 625) pieces.append(bytes.data() + at, 625);
    EXPECT_EQ(chunks(pieces), chunks(whole));
    EXPECT_EQ(content(pieces), bytes);

    Strap full;
    full.append(bytes.data(), 1000);
    EXPECT_EQ(chunks(full), std::vector<int>{1000});
    full.append("x", 1);
    EXPECT_EQ(chunks(full), (std::vector<int>{1000, 1}));
}

TEST(Strap, NothingAppendedIsStillAChunk) {
    for (int length : {0, -5}) {
        Strap strap;
        EXPECT_TRUE(chunks(strap).empty());
        EXPECT_EQ(strap.append("x", length), 0);
        EXPECT_TRUE(strap.empty());
        EXPECT_EQ(chunks(strap), std::vector<int>{0});
    }
}

TEST(Strap, CopiesAreApart) {
    const std::string bytes = counting(1500);
    Strap strap;
    strap.append(bytes.data(), 1500);
    Strap copy(strap);
    Strap assigned;
    assigned.append("old", 3);
    assigned = strap;
    strap.clear();
    EXPECT_TRUE(strap.empty());
    strap.append("new", 3);
    EXPECT_EQ(content(strap), "new");
    EXPECT_EQ(content(copy), bytes);

    // With itself
    copy.append(copy);
    EXPECT_EQ(content(copy), bytes + bytes);
    Strap& same = assigned;
    assigned = same;
    EXPECT_EQ(content(assigned), bytes);
}

TEST(Strap, FreesAnyNumberOfChunks) {
    Strap strap;
    const std::string bytes(1000, 'x');
    for (int i = 0; i < 300000; ++i) strap.append(bytes.data(), 1000);
    EXPECT_EQ(strap.size(), 300000000);
}
