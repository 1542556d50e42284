/*
 * Reads files out of zip archives held in memory and compares them with what was packed.
 * ZipArchive builds the archives, with wrong sizes or wide directory records where a test asks for
 * them, and read turns the raw buffer and its size into a Result, in which a missing file differs
 * from an empty one.
 */
#include <gtest/gtest.h>

#include <memory>

#include "Utils/GameUtils/GameUtils.h"
#include "support/Asserts.h"
#include "support/ZipArchive.h"

namespace {

struct Result {
    bool found;
    std::string content;

    bool operator==(const Result& other) const { return found == other.found && content == other.content; }
};

Result read(const std::string& archive, const std::string& name) {
    // Must be overwritten even on a miss: data is null then, and 99 would make the string read
    // from it.
    int size = 99;
    const std::unique_ptr<void, decltype(&free)> data(
        GameUtils::getDataFromMemoryZip(archive.data(), static_cast<int>(archive.size()), name, &size), free);
    return {data != nullptr, std::string(static_cast<char*>(data.get()), size)};
}

const Result nothing = {false, ""};

}  // namespace

TEST(MemoryZip, ReadsStoredAndDeflatedFiles) {
    std::string text;
    for (int i = 0; i < 5000; ++i) text += std::to_string(i * i);
    ZipArchive zip;
    zip.add("empty", "");
    zip.add("a/b.pkm", text, true);
    zip.add("a/stored", text);
    // So uniform a text packs about a thousandfold, close to deflate's limit of some 1032 to 1; a
    // check for impossible sizes has to let it pass.
    zip.add("bomb", std::string(1000000, 'x'), true);
    // A comment at the end moves the directory's end record away from the last bytes, so it must
    // be searched for.
    for (const std::string& archive : {zip.bytes(), zip.bytes("a comment")}) {
        EXPECT_EQ(read(archive, "empty"), (Result{true, ""})) << "an empty file has a buffer, too";
        EXPECT_EQ(read(archive, "a/b.pkm"), (Result{true, text}));
        EXPECT_EQ(read(archive, "a/stored"), (Result{true, text}));
        EXPECT_EQ(read(archive, "bomb"), (Result{true, std::string(1000000, 'x')}));
        for (const char* name : {"b.pkm", "A/B.PKM", "a/b.pk", "a/b.pkm2", ""}) {
            EXPECT_EQ(read(archive, name), nothing) << name;
        }
    }
    EXPECT_EQ(read("", "a"), nothing);
    EXPECT_EQ(read("no archive, but a text that is long enough for one", "a"), nothing);
    int size = 99;
    EXPECT_EQ(GameUtils::getDataFromMemoryZip(nullptr, -1, "a", &size), nullptr);
    EXPECT_EQ(size, 0);
}

TEST(MemoryZip, ReportsAFileOfAnotherSizeThanStated) {
    ExpectedAsserts asserts;
    ZipArchive zip;
    // The fourth argument is the size the archive states; the two bytes beyond abc are expected as
    // zeros.
    zip.add("short", "abc", true, 5);
    zip.add("stored", "abc", false, 5);
    zip.add("broken", "abc", true, 3, "\xFF\xFF\xFF");
    for (const char* name : {"short", "stored"}) {
        EXPECT_EQ(read(zip.bytes(), name), (Result{true, std::string("abc\0\0", 5)})) << name;
        EXPECT_EQ(asserts.take(), std::vector<std::string>{"the file size is wrong"});
    }
    EXPECT_EQ(read(zip.bytes(), "broken").content.size(), 3u);
    EXPECT_EQ(asserts.take(), std::vector<std::string>{"the file size is wrong"});

    ZipArchive liar;
    // This size doesn't fit into an int; the next one does, but is refused for the few packed
    // bytes behind it.
    liar.add("huge", "abc", true, 0xFFFFFFFF);
    liar.add("large", "abc", true, 0x7FFFFFFF);
    EXPECT_EQ(read(liar.bytes(), "huge"), nothing);
    EXPECT_EQ(read(liar.bytes(), "large"), nothing) << "so few bytes can't hold it";
}

TEST(MemoryZip, ReadsTheLongFormOfTheDirectory) {
    ZipArchive zip;
    zip.zip64 = true;
    zip.add("first", "stored");
    zip.add("second", std::string(1000, 'x'), true);
    EXPECT_EQ(read(zip.bytes(), "first"), (Result{true, "stored"}));
    EXPECT_EQ(read(zip.bytes("a comment"), "second"), (Result{true, std::string(1000, 'x')}));
}
