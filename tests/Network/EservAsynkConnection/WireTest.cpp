/*
 * Checks EservWire alone, without a connection: the exact bytes it writes, and what it makes of
 * whole, cut, oversized and wrong input. Written bytes are compared with hex, while much of the
 * input for reading comes from the same writing code. Faults show in the returned error, in the
 * asserts raised, or in both.
 */
#include <gtest/gtest.h>

#include "Network/EservAsynkConnection/Messages.h"
#include "support/Asserts.h"

namespace {

using namespace EservWire;

Amf ping(const std::string& id) {
    return object({{"buildNum", "151"}, {"rc", "fp"}, {"sq", "fp_" + id}, {"uniqid", id}});
}

TEST(EservWire, WritesTheBytesThatTheServerKnows) {
    EXPECT_EQ(socketFrame(Amf(), false), bytesOf("00 00 00 01 00"));
    // After the marker comes the count of bytes that follow, 13, highest byte first; then the
    // unpacked size, 1, lowest byte first; then the zlib data.
    EXPECT_EQ(socketFrame(Amf(), true), bytesOf("70 61 63 6B 00 00 00 0D 01 00 00 00 78 9C 63 00 00 00 01 00 01"));
    EXPECT_EQ(socketFrame(ping("1700000000;1"), false),
              bytesOf("00 00 00 41 09 01 11 62 75 69 6C 64 4E 75 6D 06 07 31 35 31 05 72 63 06 05 66 70 05 73 71 06 1F "
                      "66 70 5F 31 37 30 30 30 30 30 30 30 30 3B 31 0D 75 6E 69 71 69 64 06 19 31 37 30 30 30 30 30 30 "
                      "30 30 3B 31 01"));
    EXPECT_EQ(postBody(Amf::Null, false), bytesOf("01"));
    // A packed post has the marker and the unpacked size, but no count of following bytes as the
    // frame above has.
    EXPECT_EQ(postBody(Amf::Null, true), bytesOf("70 61 63 6B 01 00 00 00 78 9C 63 04 00 00 02 00 02"));
    EXPECT_EQ(zlibCompress(std::string(300, 'x')).substr(0, 4), bytesOf("2C 01 00 00"));

    const std::string bundle = postBody(makeBundle({std::make_shared<const Amf>(ping("100;1"))}), false);
    EXPECT_EQ(bundle.size(), 100u);
    EXPECT_EQ(bundle.substr(0, 12), bytesOf("09 01 05 72 63 06 17 62 75 6C 6B 52"));
}

TEST(EservWire, ReadsALoginAnswerWholeOrNotAtAll) {
    const std::string answer = bytesOf(
        "09 01 05 65 76 09 03 01 09 01 05 65 63 06 11 75 73 65 72 49 6e 66 6f 07 75 69 64 04 07 01 05 72 73 04 01 05 "
        "73 "
        "71 06 17 61 75 74 68 52 65 71 75 65 73 74 07 74 6d 73 05 41 d9 54 fc 40 30 00 00 01");
    for (const bool zip : {false, true}) {
        // The cut is made before packing, so the zlib data is whole and it is the decoding that
        // must notice.
        const auto packed = [zip](const std::string& bytes) { return zip ? zlibCompress(bytes) : bytes; };
        Amf value;
        ASSERT_TRUE(decodeMessage(packed(answer + "surplus"), zip, &value));
        EXPECT_EQ(value.getDouble("tms", 0), 1700000000.75);
        for (size_t length = 0; length < answer.size(); ++length) {
            // Filled anew each round, to see that a failure clears the value rather than leaving
            // an old one.
            value = "left over";
            EXPECT_FALSE(decodeMessage(packed(answer.substr(0, length)), zip, &value)) << length;
            EXPECT_TRUE(value.isUndef());
        }
    }
}

TEST(EservWire, BoundsTheLengthOfAFrame) {
    // 65239999 is the largest length accepted; 65240000, zero and a negative one are refused.
    EXPECT_EQ(readFrameHeader(bytesOf("03 E3 7B BF"), false).fault, FrameHeader::None);
    EXPECT_EQ(readFrameHeader("pack" + bytesOf("03 E3 7B BF"), true).length, 65239999);
    for (const char* length : {"03 E3 7B C0", "00 00 00 00", "FF FF FF FF"}) {
        EXPECT_EQ(readFrameHeader(bytesOf(length), false).fault, FrameHeader::WrongLength) << length;
    }
}

TEST(EservWire, ReadsALongPollUpToItsFirstFault) {
    // Where "z" stands behind the message under test, it shows whether reading went on: it does
    // after an event or an error of another kind, but not after an unhandled request, a refused
    // bundle or a cut message. In an unpacked body the marker is read as a length, 0x7061636B or
    // 1885430635.
    const std::string a = frame("a"), z = frame("z");
    const auto with = [](const std::map<std::string, Amf>& members) { return socketFrame(object(members), false); };
    const std::string wrong = "Wrong number of bytes readed: ";
    const struct {
        const char* what;
        std::string body;
        Texts messages;
        std::string error;
        Texts asserts;
    } cases[] = {
        {"empty", "", {}, "", {}},
        {"an event", a + with({{"ev", 1}}) + z, {"a", "?", "z"}, "", {}},
        {"neither answer nor event", a + with({{"rs", 1}}) + z, {"a"}, "", {}},
        {"unhandled", a + with({{"sq", "b"}, {"error", "Unhandled request"}}) + z, {"a"}, "", {}},
        {"another error", with({{"sq", "b"}, {"error", "other"}}) + z, {"b", "z"}, "", {}},
        {"refused bundle", a + with({{"sq", "bulkRequestResult"}, {"rs", 0}, {"err", "%s"}}) + z, {"a"}, "%s", {"%s"}},
        {"refused without a reason", a + with({{"sq", "bulkRequestResult"}}) + z, {"a"}, "", {""}},
        {"empty bundle", with({{"sq", "bulkRequestResult"}, {"rs", 1}}) + z, {"z"}, "", {}},
        {"cut message",
         a + withLength(z.substr(4, z.size() - 5)) + z,
         {"a"},
         "",
         {"Failed to decode amf! Gzipped skill: 0. Transport: http."}},
        {"marker", "pack" + a, {}, wrong + "1885430635", {wrong + "1885430635"}},
        {"too long", bytesOf("03 E3 7B C0"), {}, wrong + "65240000", {wrong + "65240000"}},
        {"negative", a + bytesOf("FF FF FF FF"), {"a"}, wrong + "-1", {wrong + "-1"}},
        {"cut length", a + bytesOf("00 00 00"), {"a"}, "our of border", {}},
        {"cut frame", a + z.substr(0, z.size() - 1), {"a"}, "our of border", {}},
    };
    ExpectedAsserts asserts;
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        const LongPollAnswer answer = readLongPollBody(one.body, false);
        EXPECT_EQ(namesOf(answer.messages), one.messages);
        EXPECT_EQ(answer.error, one.error);
        EXPECT_EQ(asserts.take(), one.asserts);
    }
}

TEST(EservWire, TakesTheAnswerToABundleApart) {
    Amf bundle = object({{"sq", "bulkRequestResult"}, {"rs", 1}, {"tm", 100}, {"tms", "100.5"}});
    // Members are taken in the order of their names as text, so "10" comes before "2" and "a"
    // before "b"; "sq" holds no object and is passed over.
    bundle["ev"].add(
        object({{"2", object({{"sq", "b"}, {"tm", 5}})}, {"10", message("a")}, {"sq", "bulkRequestResult"}}));
    bundle["ev"].add(7);
    bundle["ev"].add(object({{"0", message("c")}}));
    // Only the list part of "ev" is read: this entry under a name yields no message, and neither
    // does the bare 7 above.
    bundle["ev"]["keyed"] = object({{"0", message("never")}});

    const auto messages = readLongPollBody(packedLongPoll({bundle}), true).messages;
    ASSERT_EQ(namesOf(messages), (Texts{"a", "b", "c"}));
    // "a" has no times of its own and takes those of the bundle, the text "100.5" becoming a
    // number; "b" keeps its 5.
    EXPECT_EQ(messages[0]->dump(), object({{"sq", "a"}, {"tm", 100}, {"tms", 100.5}}).dump());
    EXPECT_EQ(messages[1]->getInt("tm", 0), 5);
}

TEST(EservWire, StopsALongPollThatUnfoldsWithoutEnd) {
    std::string body;
    // About 3 MB that would unfold to 10 GB. Reading ends with the third message, and unlike on
    // the socket this is an error, though the three are kept.
    for (int i = 0; i < 100; ++i) body += withLength(referenceBomb());
    ExpectedAsserts asserts;
    const LongPollAnswer answer = readLongPollBody(body, false);
    EXPECT_EQ(answer.messages.size(), 3u);
    EXPECT_EQ(answer.error, "Long poll answer is too large");
    EXPECT_EQ(asserts.take(), Texts{answer.error});
}

}  // namespace
