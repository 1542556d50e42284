#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <memory>

#include "QK/QKBase64.h"
#include "QK/QKMD5.h"

TEST(QKMD5, GivesTheKnownDigests) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "d41d8cd98f00b204e9800998ecf8427e"},
        {"a", "0cc175b9c0f1b6a831c399e269772661"},
        {"abc", "900150983cd24fb0d6963f7d28e17f72"},
        {"message digest", "f96b697d7cb7938d525a2f31aaf161d0"},
        {"abcdefghijklmnopqrstuvwxyz", "c3fcd3d76192e4007dfb496cca67e13b"},
        {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789", "d174ab98d277d9f5a5611c2c9f419d9f"},
        {"12345678901234567890123456789012345678901234567890123456789012345678901234567890",
         "57edf4a22be3c955ac49da2e2107b67a"},
    };
    for (const auto& [text, digest] : cases) EXPECT_EQ(md5(text), digest) << text;
    EXPECT_EQ(md5("abcdef", 3), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(QKMD5("abc").str(), "900150983CD24FB0D6963F7D28E17F72");
}

TEST(QKMD5, HashesPiecesAndFilesLikeTheWhole) {
    const std::string path = testing::TempDir() + "md5_" + std::to_string(getpid());
    for (int length : {0, 55, 56, 63, 64, 119, 1023, 1024, 2048, 5000}) {
        const std::string text(length, 'x');
        const QKMD5 whole(text);
        QKMD5 pieces;
        pieces << QKMD5::RESET;
        for (size_t at = 0, size = 1; at < text.size(); at += size, size = size * 2 % 97) {
            pieces << text.substr(at, size);
        }
        pieces << QKMD5::FINISH;
        EXPECT_EQ(pieces.str(), whole.str()) << length;

        std::ofstream(path, std::ios::binary) << text;
        QKMD5 file;
        EXPECT_TRUE(file.file(path));
        EXPECT_EQ(file, whole) << length;
    }
    std::remove(path.c_str());
    QKMD5 kept("abc");
    EXPECT_FALSE(kept.file(path));
    EXPECT_EQ(kept, QKMD5("abc"));
}

TEST(QKMD5, ReadsItsOwnText) {
    QKMD5 digest;
    EXPECT_EQ(digest.str(), std::string(32, '0'));
    EXPECT_TRUE(digest.str(md5("abc")));
    EXPECT_EQ(digest, QKMD5("abc"));
    EXPECT_FALSE(digest.str(std::string(31, '1')));
    EXPECT_FALSE(digest.str(std::string(33, '1')));
    EXPECT_EQ(digest, QKMD5("abc")) << "a text of another length changes nothing";
    EXPECT_TRUE(digest.str("zz" + std::string(30, 'f')));
    EXPECT_EQ(digest.str(), "00" + std::string(30, 'F'));
    EXPECT_NE(QKMD5().unique(), QKMD5().unique());
}

namespace {

using Buffer = std::unique_ptr<void, decltype(&free)>;

std::string encoded(const std::string& bytes) {
    unsigned size = 99;
    const Buffer text(QKBase64::encode(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(), &size),
                      free);
    EXPECT_TRUE(text);
    return {static_cast<char*>(text.get()), size};
}

std::string decoded(const std::string& text) {
    unsigned size = 99;
    const Buffer bytes(QKBase64::decode(text.data(), text.size(), &size), free);
    EXPECT_TRUE(bytes);
    return {static_cast<char*>(bytes.get()), size};
}

}  // namespace

TEST(QKBase64, RoundTrips) {
    const std::pair<std::string, std::string> cases[] = {
        {"", ""},
        {"f", "Zg=="},
        {"fo", "Zm8="},
        {"foo", "Zm9v"},
        {"foob", "Zm9vYg=="},
        {"\xFB\xEF", "++8="},
        {std::string(3, '\xFF'), "////"},
        {std::string(2, '\0'), "AAA="},
    };
    for (const auto& [bytes, text] : cases) {
        EXPECT_EQ(encoded(bytes), text);
        EXPECT_EQ(decoded(text), bytes);
    }
}

TEST(QKBase64, ToleratesStrangeCharactersButNoStrangeLength) {
    EXPECT_EQ(decoded("Zm\n9"), decoded("ZmA9"));
    unsigned size = 99;
    EXPECT_EQ(QKBase64::decode("Zm9vYg", 6, &size), nullptr);
    EXPECT_EQ(size, 99u);
    EXPECT_EQ(QKBase64::encode(nullptr, 3221225470u, &size), nullptr) << "the text would need more than 4 GB";
}

TEST(GetMTime, CountsMicroseconds) { EXPECT_EQ(getmtime(2000000000, 5), 2000000000000005); }
