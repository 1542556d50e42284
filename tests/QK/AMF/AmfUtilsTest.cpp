#include "QK/AMF/AmfUtils.h"

#include <gtest/gtest.h>
#include <openssl/crypto.h>

#include <cstdlib>

namespace {

std::string fromHex(const std::string& hex) {
    std::string bytes;
    for (size_t i = 0; i < hex.size(); i += 2) bytes += static_cast<char>(std::stoi(hex.substr(i, 2), nullptr, 16));
    return bytes;
}

std::string decipher(const std::string& bytes) {
    int size = -1;
    unsigned char* out = AmfUtils::decryptAmf(bytes.data(), static_cast<int>(bytes.size()), size);
    EXPECT_EQ(size, static_cast<int>(bytes.size()));
    std::string result(reinterpret_cast<char*>(out), size);
    free(out);
    return result;
}

}  // namespace

// Values computed with the openssl program and the passphrase for tests.
TEST(AmfUtils, DeciphersAFile) {
    const std::string plain = decipher(fromHex("6bee2cbafc1fa6b3d4916ceed2e4ac09"));
    EXPECT_EQ(plain, fromHex("09010361040501000000000000000000"));
    Amf value;
    EXPECT_EQ(value.decode(plain.data(), static_cast<int>(plain.size()), false), 7);
    EXPECT_EQ(value["a"].intValue(), 5);

    std::string counting;
    for (char c = 0; c < 40; ++c) counting += c;
    EXPECT_EQ(decipher(counting).substr(32), fromHex("44b8bf9d64dbdfae"));  // a last block that is not whole
    EXPECT_EQ(decipher(""), "");

    int size = 5;
    EXPECT_EQ(AmfUtils::decryptAmf("", -1, size), nullptr);
    EXPECT_EQ(size, 0);
}

TEST(AmfUtils, PatchesAtTheEndOfAPath) {
    const auto patched = [](const std::vector<std::string>& path, AmfUtils::PatchApplyingWay way, bool create) {
        Amf value(Amf::Array);
        value["a"]["x"] = 1;
        const bool applied = AmfUtils::applyPatchToAmf(value, path, "new", way, create);
        return std::pair<bool, std::string>(applied, value.serializeAmf());
    };
    const auto encoded = [](const std::function<void(Amf&)>& build) {
        Amf value(Amf::Array);
        build(value);
        return value.serializeAmf();
    };
    using Result = std::pair<bool, std::string>;
    const std::string unchanged = encoded([](Amf& v) { v["a"]["x"] = 1; });

    EXPECT_EQ(patched({"a", "x"}, AmfUtils::ReplaceValue, false),
              Result(true, encoded([](Amf& v) { v["a"]["x"] = "new"; })));
    EXPECT_EQ(patched({"a", "b"}, AmfUtils::ReplaceValue, false), Result(false, unchanged));
    EXPECT_EQ(patched({}, AmfUtils::ReplaceValue, false), Result(true, Amf("new").serializeAmf()));
    EXPECT_EQ(patched({"p", "q"}, AmfUtils::ReplaceValue, true), Result(true, encoded([](Amf& v) {
                                                                            v["a"]["x"] = 1;
                                                                            v["p"]["q"] = "new";
                                                                        })));

    EXPECT_EQ(patched({"a", "b"}, AmfUtils::SetKey, false), Result(true, encoded([](Amf& v) {
                                                                       v["a"]["x"] = 1;
                                                                       v["a"]["b"] = "new";
                                                                   })));
    EXPECT_EQ(patched({"b", "c"}, AmfUtils::SetKey, false), Result(false, unchanged));
    EXPECT_EQ(patched({}, AmfUtils::SetKey, true), Result(false, unchanged));

    EXPECT_EQ(patched({"a"}, AmfUtils::RemoveKey, false), Result(true, Amf(Amf::Array).serializeAmf()));
    EXPECT_EQ(patched({}, AmfUtils::RemoveKey, false), Result(false, unchanged));
    EXPECT_EQ(patched({"p", "q"}, AmfUtils::RemoveKey, true), Result(true, encoded([](Amf& v) {
                                                                         v["a"]["x"] = 1;
                                                                         v["p"].array1();
                                                                     })));
}

TEST(AmfUtils, APatchMayComeFromInsideTheTarget) {
    Amf value(Amf::Array);
    value["a"]["b"] = "a text that is too long to stay inside";
    EXPECT_TRUE(AmfUtils::applyPatchToAmf(value, {"a"}, value["a"]["b"], AmfUtils::ReplaceValue, false));
    EXPECT_EQ(value["a"].toStr(), "a text that is too long to stay inside");
}

// A thread may still decipher while the process ends and the cipher library takes itself apart.
TEST(AmfUtils, DeciphersWithoutTheLibrarysGlobalState) {
    const std::string bytes(32, 'x');
    const std::string plain = decipher(bytes);
    OPENSSL_cleanup();
    EXPECT_EQ(decipher(bytes), plain);
}
