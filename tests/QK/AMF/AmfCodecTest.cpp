/*
 * Checks how Amf values turn into bytes and back, down to the exact bytes, and how they are saved
 * to files. Tables of cases pair values with encodings, and the decode() helper returns the number
 * of bytes read or -1. Other tests cover faulty and hostile nesting, compressed messages, the
 * single pieces of the format, and the state that lets several values of one message refer to each
 * other. The file tests each work in a temporary folder of their own.
 */
#include "QK/AMF/AmfCodec.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <cmath>
#include <cstdio>
#include <fstream>
#include <future>
#include <iterator>
#include <limits>

#include "QK/AMF/SameAmf.h"
#include "QK/AMF/Strap.h"
#include "support/Asserts.h"

namespace {

using namespace std::string_literals;

Amf date(double milliseconds) {
    Amf result(Amf::Date);
    result.val(Amf::Val(milliseconds));
    return result;
}

Amf map(const std::map<std::string, Amf>& entries) { return entries; }
Amf list(const std::vector<Amf>& elements) { return elements; }

int decode(Amf& value, const std::string& bytes) {
    // A copy of just this size, so that the address sanitizer sees a byte too far.
    const std::vector<char> exact(bytes.begin(), bytes.end());
    return value.decode(exact.data(), static_cast<int>(exact.size()), false);
}

// Puts the announced size in front of the zlib stream as four bytes, lowest first: 5000 = 0x1388
// becomes 88 13 00 00. The size is a parameter of its own so that a test can announce a wrong one.
// The buffer starts at zlib's worst case and is then cut to what compress() used.
std::string compressed(const std::string& bytes, uint32_t announced) {
    std::string out(4 + compressBound(bytes.size()), 0);
    for (int i = 0; i < 4; ++i) out[i] = static_cast<char>(announced >> (8 * i));
    uLongf size = out.size() - 4;
    compress(reinterpret_cast<Bytef*>(&out[4]), &size, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
    out.resize(4 + size);
    return out;
}

// A file that cannot be opened gives an empty text.
std::string fileContent(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

class AmfFile : public testing::Test {
protected:
    // mkdtemp replaces the XXXXXX in place with a unique ending, so folder holds the real path
    // afterwards.
    void SetUp() override { ASSERT_TRUE(mkdtemp(&folder[0])); }
    void TearDown() override {
        const std::string command = "rm -r " + folder;
        EXPECT_EQ(system(command.c_str()), 0);
    }

    std::string folder = testing::TempDir() + "amfXXXXXX";
};

}  // namespace

TEST(AmfCodec, WritesAndReadsEveryType) {
    // Elements and names in one value. "b" is set before "a", yet the expected bytes have "a"
    // first: 09, 03 for one element, 03 61 03 for a = true, 03 62 01 for b = null, 01 for the
    // empty name that ends the names, and 02 for the element false.
    Amf mixed = list({false});
    mixed["b"].null();
    mixed["a"] = true;
    const std::string a200(200, 'a');
    // Lengths are written as length * 2 + 1, so "ab" starts with 5; an even number instead refers
    // back to something earlier, index * 2. Numbers take seven bits a byte with the top bit
    // meaning "more follows", except that a fourth byte carries eight: 128 is 81 00. Names and
    // texts share one numbering, which is why the value "a" after a key "a" is just 06 00. The
    // empty text is never given a number.
    const struct {
        Amf value;
        std::string bytes;
    } cases[] = {
        {Amf(), "\x00"s},
        {Amf(Amf::Null), "\x01"},
        {false, "\x02"},
        {true, "\x03"},
        {0, "\x04\x00"s},
        {127, "\x04\x7F"},
        {128, "\x04\x81\x00"s},
        {16383, "\x04\xFF\x7F"},
        {16384, "\x04\x81\x80\x00"s},
        {2097151, "\x04\xFF\xFF\x7F"},
        {2097152, "\x04\x80\xC0\x80\x00"s},
        {268435455, "\x04\xBF\xFF\xFF\xFF"},
        {-1, "\x04\xFF\xFF\xFF\xFF"},
        {-268435456, "\x04\xC0\x80\x80\x00"s},
        {1.5, "\x05\x3F\xF8\x00\x00\x00\x00\x00\x00"s},
        {"", "\x06\x01"},
        {"ab", "\x06\x05\x61\x62"},
        {Amf("a\0b", 3), "\x06\x07\x61\x00\x62"s},
        {a200, "\x06\x83\x11" + a200},
        {date(1.5), "\x08\x01\x3F\xF8\x00\x00\x00\x00\x00\x00"s},
        {Amf(Amf::Array), "\x09\x01\x01"},
        {mixed, "\x09\x03\x03\x61\x03\x03\x62\x01\x01\x02"},
        {list({"ab", "ab", ""}), "\x09\x07\x01\x06\x05\x61\x62\x06\x00\x06\x01"s},
        {map({{"a", 5}, {"b", false}, {"c", "a"}}), "\x09\x01\x03\x61\x04\x05\x03\x62\x02\x03\x63\x06\x00\x01"s},
        {Amf::Bytes{7, 0}, "\x0C\x05\x07\x00"s},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.value.dump());
        EXPECT_EQ(c.value.serializeAmf(), c.bytes);
        Strap out;
        // With a byte already in the Strap, encode() must return the length of its own output and
        // not the size of the whole.
        out.append("x", 1);
        EXPECT_EQ(c.value.encode(out), static_cast<int>(c.bytes.size()));

        // The target holds another value, which decoding has to replace, and the additional "rest"
        // must be left unread.
        Amf back("something else");
        EXPECT_EQ(decode(back, c.bytes + "rest"), static_cast<int>(c.bytes.size()));
        EXPECT_TRUE(sameAmf(back, c.value));
        // Cut off anywhere, it must fail.
        for (size_t length = 0; length < c.bytes.size(); ++length) {
            EXPECT_EQ(decode(back, c.bytes.substr(0, length)), -1);
        }
    }
    // These change on the way.
    Amf back;
    // 268435456 is 2^28, one more than a signed 29-bit integer can hold, so it is written as a
    // double: the marker and eight bytes.
    const std::string large = "\x05\x41\xB0\x00\x00\x00\x00\x00\x00"s;
    EXPECT_EQ(Amf(268435456).serializeAmf(), large);
    EXPECT_EQ(decode(back, large), 9);
    EXPECT_EQ(back.type(), Amf::Double);
    Strap out;
    EXPECT_EQ(Amf(Amf::Object).encode(out), 1);
    EXPECT_EQ(Amf(Amf::Type(-1)).serializeAmf(), "\x00"s);
    // An empty name marks the end of the names, so an entry stored under one cannot be written and
    // is left out.
    EXPECT_EQ(map({{"", 5}, {"a", 1}}).serializeAmf(), map({{"a", 1}}).serializeAmf());
}

TEST(AmfCodec, ALargeValueComesBack) {
    Amf value(Amf::Array);
    for (int i = 0; i < 3000; ++i) {
        Amf& record = value["list"].add();
        // From i = 2685 on, the product 268508055 is above 268435455, so these ids travel as
        // doubles.
        record["id"] = i * 100003;
        // The texts repeat after 1400 records, the least common multiple of 40 and 700, so
        // references to earlier strings occur as well as new ones.
        record["name"] = "name " + std::string(i % 40, 'x') + std::to_string(i % 700);
        record["real"] = std::sqrt(i) * (i % 2 ? 1 : -1);
        if (i % 3 == 0) record["path"] = "icons/mobs/" + std::to_string(i) + ".png";
        if (i % 5 == 0) record["when"] = date(i * 1e9);
        record["pair"].add(i).add(record);
        value["by id"][std::to_string(i)] = i;
    }
    // Values that a comparison with == would not tell apart or would call unequal: NAN differs
    // from itself and -0.0 equals 0. Comparing bytes is exact for them.
    value["special"] = list({NAN, -0.0, INFINITY, 5e-324, Amf::Bytes(3000, 7)});
    Amf back;
    const std::string bytes = value.serializeAmf();
    EXPECT_EQ(decode(back, bytes), static_cast<int>(bytes.size()));
    // An integer beyond 29 bits comes back as a double, so the second way must be exact.
    Amf again;
    EXPECT_EQ(decode(again, back.serializeAmf()), static_cast<int>(bytes.size()));
    EXPECT_TRUE(sameAmf(back, again));
    EXPECT_EQ(back.serializeAmf(), bytes);
    // Texts such as "17" stay names and do not turn into positions.
    EXPECT_EQ(back["by id"].assocSize(), 3000);
    EXPECT_EQ(back["list"][2999]["name"].toStr(), value["list"][2999]["name"].toStr());

    // A part outlives the rest.
    Amf part(std::move(back["list"][30]));
    const std::string expected = part.dump();
    back = Amf();
    EXPECT_EQ(part.dump(), expected);
}

// Parts of one message share memory, and may still go to different threads.
TEST(AmfCodec, PartsGoTheirOwnWays) {
    Amf value(Amf::Array);
    for (int i = 0; i < 2000; ++i) value.add(map({{"id", i}, {"name", "a name that is too long to stay inside"}}));
    const std::string bytes = value.serializeAmf();
    ASSERT_GT(decode(value, bytes), 0);
    // Copies, changes and destroys records in each thread, so that memory shared between records
    // of different threads is used and released at the same time.
    const auto work = [](std::vector<Amf>& records) {
        int sum = 0;
        for (const Amf& record : records) {
            Amf copy(record);
            copy["more"] = copy["id"].intValue();
            copy.unset("id");
            sum += copy["more"].intValue();
        }
        records.clear();
        return sum;
    };
    std::vector<Amf> records[4];
    // Dealing the records out in turn puts neighbours of the message into different threads.
    for (int i = 0; i < 2000; ++i) records[i % 4].push_back(std::move(value[i]));
    // Drops the message before the threads start, so that only the records keep the shared memory
    // alive.
    value = Amf();
    std::vector<std::future<int>> sums;
    for (auto& part : records) sums.push_back(std::async(std::launch::async, work, std::ref(part)));
    int sum = 0;
    for (auto& part : sums) sum += part.get();
    // The ids 0 to 1999 add up to 1999 * 2000 / 2 = 1999000.
    EXPECT_EQ(sum, 1999000);
}

TEST(AmfCodec, ReadsWhatOthersWrite) {
    // Encodings in forms that Amf does not write itself but has to read. In the repeated names,
    // "a" comes first with 1, then as text with 2 and as reference 00 with 3; the 1 stays. An
    // array that refers to itself gets an undefined value in that place, since it is not complete
    // yet.
    const struct {
        const char* what;
        std::string bytes;
        Amf value;
    } cases[] = {
        {"names out of order",
         "\x09\x01\x03"
         "c\x04\x01\x03"
         "a\x04\x02\x03"
         "b\x04\x03\x01",
         map({{"a", 2}, {"b", 3}, {"c", 1}})},
        {"the first of repeated names stays",
         "\x09\x01\x03"
         "a\x04\x01\x03"
         "b\x04\x05\x03"
         "a\x04\x02\x00\x04\x03\x01"s,
         map({{"a", 1}, {"b", 5}})},
        {"a reference to an array under a name",
         "\x09\x03\x03"
         "a\x09\x03\x01\x04\x07\x01\x09\x02",
         [] {
             // Arrays are numbered as they open: the outer one is 0 and the one under "a" is 1, so
             // the element 09 02 (1 * 2) is a second [7].
             Amf v = list({list({7})});
             v["a"] = list({7});
             return v;
         }()},
        {"references to a date and bytes, whatever their marker",
         "\x09\x09\x01\x08\x01\x3F\xF8\x00\x00\x00\x00\x00\x00\x0C\x03\x07\x08\x02\x09\x04"s,
         list({date(1.5), Amf::Bytes{7}, date(1.5), Amf::Bytes{7}})},
        {"a reference to a dropped value",
         "\x09\x03\x03"
         "a\x04\x01\x00\x09\x03\x01\x04\x07\x01\x09\x02"s,
         [] {
             // The second "a" is dropped because the name is taken, but its array still counts as
             // number 1. Otherwise 09 02 would point to the wrong value.
             Amf v = list({list({7})});
             v["a"] = 1;
             return v;
         }()},
        {"an array inside itself", "\x09\x05\x01\x09\x00\x04\x05"s, list({Amf(), 5})},
    };
    for (const auto& c : cases) {
        Amf value;
        EXPECT_EQ(decode(value, c.bytes), static_cast<int>(c.bytes.size())) << c.what;
        EXPECT_TRUE(sameAmf(value, c.value)) << c.what << value;
    }
}

TEST(AmfCodec, RefusesWhatIsWrong) {
    // Three bytes open an array with one element, repeated depth times around the integer 5.
    const auto nested = [](int depth) {
        std::string bytes;
        for (int i = 0; i < depth; ++i) bytes += "\x09\x03\x01";
        return bytes + "\x04\x05";
    };
    // Each array refers twice to the one before it.
    std::string doubling = "\x09\x03\x01\x04\x05";
    for (int i = 0; i < 30; ++i) {
        const char reference = static_cast<char>((i + 1) << 1);
        doubling += "\x09\x05\x01\x09"s + reference + "\x09" + reference;
    }
    // 3F is 31 * 2 + 1: an outer array, number 0, holding the 31 others, which is why the
    // references above use i + 1. Some 200 bytes would unfold to 2^30 integers in the last array
    // if each reference were copied.
    doubling = "\x09\x3F\x01" + doubling;
    // One long string and many references to it
    std::string repeated = "\x09\x87\xFF\x7F\x01\x06\x87\xFF\x7F" + std::string(65535, 'x');
    // 87 FF 7F stands for 65535 * 2 + 1. With these references the array repeats a text of 65535
    // characters 65535 times: under 200 KB of input, but over 4 GB if each were a copy.
    for (int i = 1; i < 65535; ++i) repeated += "\x06\x00"s;
    std::string repeatedName = "\x09\x01\x87\xFF\x7F" + std::string(65535, 'x') + "\x01";
    for (int i = 0; i < 3000; ++i) repeatedName += "\x00\x01"s;
    const struct {
        const char* what;
        std::string bytes;
    } cases[] = {
        {"nothing", ""},
        {"an XML document", "\x07\x01"},
        {"an object", "\x0A\x01"},
        {"a marker beyond the last", "\x0D"},
        {"a negative marker", "\xFF"},
        {"a string longer than the rest",
         "\x06\x07"
         "ab"},
        {"an unknown string", "\x06\x02"},
        {"an unknown string as a name", "\x09\x01\x02\x01"},
        {"an unknown date", "\x08\x02"},
        {"an unknown array", "\x09\x02"},
        {"unknown bytes", "\x0C\x02"},
        {"more bytes than there are",
         "\x0C\x07"
         "ab"},
        {"more elements than bytes", "\x09\x09\x01\x01\x01"},
        {"arrays that together promise more than all bytes",
         "\x09\x09\x01\x09\x09\x01\x09\x09\x01\x01\x01\x01\x01\x01\x01"},
        {"arrays without end", nested(100000)},
        {"references that double", doubling},
        {"long strings without end", repeated},
        {"a long name without end", repeatedName},
    };
    for (const auto& c : cases) {
        Amf value(5);
        EXPECT_EQ(decode(value, c.bytes), -1) << c.what;
    }
    Amf deep;
    // 512 arrays inside each other are the limit; one more is refused.
    EXPECT_GT(decode(deep, nested(512)), 0);
    EXPECT_EQ(decode(deep, nested(513)), -1);
    // A reference must not lead deeper than an array may.
    EXPECT_GT(decode(deep, "\x09\x05\x01" + nested(400) + nested(111).replace(333, 2, "\x09\x02")), 0);
    // nested(112) is 336 bytes of openings, and the integer after them is replaced by a reference
    // to array 1, the top of the 400. That makes 1 + 112 + 400 = 513 levels; with 111 in the line
    // above it is exactly 512.
    EXPECT_EQ(decode(deep, "\x09\x05\x01" + nested(400) + nested(112).replace(336, 2, "\x09\x02")), -1);

    // What was read before the fault stays.
    Amf partly;
    // "a" is complete, and "b" announces two elements of which the first is 7. FF is no marker, so
    // the call fails, but both parts already read can be used.
    EXPECT_EQ(decode(partly,
                     "\x09\x03\x03"
                     "a\x04\x01\x03"
                     "b\x09\x05\x01\x04\x07\xFF"),
              -1);
    EXPECT_EQ(partly["a"].intValue(), 1);
    EXPECT_EQ(partly["b"][0].intValue(), 7);
    Amf whole(5);
    // The start position 3 lies beyond the length 1. This is refused before anything is read, so
    // the old value 5 remains.
    EXPECT_EQ(whole.decode("\x01", 3, 1, *std::make_unique<Amf::DecodeEnv>()), -1);
    EXPECT_EQ(whole.intValue(), 5);
}

TEST(AmfCodec, ReadsCompressedMessages) {
    const std::string bytes = map({{"text", std::string(5000, 'x')}}).serializeAmf();
    const auto read = [](const std::string& from) {
        Amf value;
        return value.decode(from.data(), static_cast<int>(from.size()), true);
    };
    // The result is the number of compressed bytes used. In the cases below -1 stands for a
    // message that cannot be unpacked or announces too little or too much, and -2 for one whose
    // content is not exactly one value.
    const uint32_t size = static_cast<uint32_t>(bytes.size());
    const std::string good = compressed(bytes, size);
    EXPECT_EQ(read(good), static_cast<int>(good.size()));
    EXPECT_GT(read(compressed(bytes, size + 1000)), 0);  // less than announced
    EXPECT_EQ(read(compressed(bytes, size - 1)), -1);
    EXPECT_EQ(read(compressed(bytes, 1 << 27)), -1);
    EXPECT_EQ(read(compressed(bytes + "\x01", size + 1)), -2);  // something behind the value
    EXPECT_EQ(read(compressed("\xFF", 1)), -2);
    EXPECT_EQ(read("\0\0\0\0"s), -2);
    EXPECT_EQ(read("\5\0\0"s), -1);
    EXPECT_EQ(read("\5\0\0\0garbage"s), -1);
    EXPECT_EQ(read(good.substr(0, good.size() / 2)), -1);
    Amf value;
    EXPECT_EQ(value.decode(good.data(), -1, true), -1);
}

TEST(AmfCodec, ReadsAndWritesPieces) {
    // The numbers sit on both sides of the points where another byte is needed, and at the two
    // ends of the signed range.
    for (int number : {0, 127, 128, 16384, 2097151, 2097152, 268435455, -1, -268435456}) {
        unsigned char bytes[4];
        const int length = Amf::encodeU29(number, bytes);
        int back;
        EXPECT_EQ(Amf::decodeU29(back, bytes, length, true), length);
        EXPECT_EQ(back, number);
        EXPECT_EQ(Amf::decodeU29(back, bytes, length, false), length);
        // With the flag false the 29 bits are read without a sign: -1 comes back as 536870911.
        EXPECT_EQ(back, number & 0x1FFFFFFF);
        EXPECT_EQ(Amf::decodeU29(back, bytes, length - 1, true), -1);
    }
    unsigned char bytes[8];
    EXPECT_EQ(Amf::encodeInt(-2, bytes), 4);
    // encodeInt writes four full bytes, highest first, so -2 is FF FF FF FE.
    EXPECT_EQ(bytes[0], 0xFF);
    EXPECT_EQ(bytes[3], 0xFE);
    int number = 5;
    EXPECT_EQ(Amf::decodeInt(number, bytes, 4), 4);
    EXPECT_EQ(number, -2);
    EXPECT_EQ(Amf::decodeInt(number, bytes, 3), -1);
    // A failed decodeInt sets the number to 0 instead of leaving the earlier -2; decodeDouble
    // below does the same.
    EXPECT_EQ(number, 0);
    double real = 5;
    EXPECT_EQ(Amf::encodeDouble(-1.5, bytes), 8);
    EXPECT_EQ(Amf::decodeDouble(real, bytes, 8), 8);
    EXPECT_EQ(real, -1.5);
    EXPECT_EQ(Amf::decodeDouble(real, bytes, 7), -1);
    EXPECT_EQ(real, 0);
    // One byte for the length, 3 * 2 + 1 = 7, and three letters; these functions neither write nor
    // expect a type marker.
    EXPECT_EQ(Amf::encodeStr("abc", bytes), 4);
    std::string text;
    EXPECT_EQ(Amf::decodeStr(text, bytes, 8), 4);
    EXPECT_EQ(text, "abc");
    EXPECT_EQ(Amf::decodeStr(text, bytes, 3), -1);
    // An even length byte is a reference, and without a DecodeEnv there is nothing it could refer
    // to.
    EXPECT_EQ(Amf::decodeStr(text, "\x06", 1), -1);

    Strap out;
    EXPECT_EQ(Amf::encodeChar(out, 9), 1);
    EXPECT_EQ(Amf::encodeU29(out, 200), 2);
    EXPECT_EQ(Amf::encodeDouble(out, 1), 8);
    EXPECT_EQ(out.size(), 11);
}

// Several values of one message may share what references point to.
TEST(AmfCodec, StateLastsOverSeveralValues) {
    Strap out;
    Amf::EncodeEnv written;
    // getStrIdx returns -1 for a text it has not met and gives it the next number. The empty text
    // gets none, so the long one is 0 and "b" is 1.
    EXPECT_EQ(written.getStrIdx(""), -1);
    EXPECT_EQ(written.getStrIdx("long enough to leave the value"), -1);
    EXPECT_EQ(written.getStrIdx("b"), -1);
    EXPECT_EQ(written.getStrIdx("b"), 1);
    // "b" is known by now, so the marker and a reference suffice. The new "c" takes its length
    // byte and letter the first time and a one-byte reference the second.
    EXPECT_EQ(Amf("b").encode(out, written), 2);
    EXPECT_EQ(Amf::encodeStr(out, "c", written), 2);
    EXPECT_EQ(Amf::encodeStr(out, "c", written), 1);

    // Three values in a row: an array with a = 5 and the element 6 in nine bytes, then a reference
    // to that array, then one to the string "a". The positions 0, 9 and 11 below are their starts,
    // and the same DecodeEnv has to go along for the last two to be found.
    const std::string bytes =
        "\x09\x03\x03"
        "a\x04\x05\x01\x04\x06\x09\x00\x06\x00"s;
    const int length = static_cast<int>(bytes.size());
    Amf::DecodeEnv read;
    Amf first, second, third;
    EXPECT_EQ(first.decode(bytes.data(), 0, length, read), 9);
    EXPECT_EQ(second.decode(bytes.data(), 9, length, read), 2);
    EXPECT_EQ(third.decode(bytes.data(), 11, length, read), 2);
    EXPECT_TRUE(sameAmf(first, second));
    EXPECT_EQ(third.toStr(), "a");

    std::string text;
    // "a" already has number 0, so "xy" becomes 1, which 02 refers to, and the "own" added by hand
    // becomes 2.
    EXPECT_EQ(Amf::decodeStr(text, "\x05xy", 3, read), 3);
    EXPECT_EQ(Amf::decodeStr(text, "\x02", 1, read), 1);
    EXPECT_EQ(text, "xy");
    read.putStr("own");
    EXPECT_TRUE(read.getStr(text, 2));
    EXPECT_EQ(text, "own");
    EXPECT_FALSE(read.getStr(text, 3));
    EXPECT_FALSE(read.getStr(text, -1));
    read.putObj(third);
    // third is changed after putObj, and getObj then delivers the 8: the DecodeEnv keeps hold of
    // the value itself, not of its state at that time. Such a value must stay alive as long as it
    // can be referred to. Its number is 1, after the array read first.
    third = 8;
    EXPECT_TRUE(read.getObj(second, 1));
    EXPECT_EQ(second.intValue(), 8);
    EXPECT_FALSE(read.getObj(second, 2));
}

TEST_F(AmfFile, HoldsTheOldOrTheNewValue) {
    const std::string path = folder + "/value.amf";
    EXPECT_TRUE(Amf("old").save(path));
    EXPECT_TRUE(Amf("new").save(path));
    EXPECT_EQ(fileContent(path), Amf("new").serializeAmf());
    // save() does not create missing folders; it returns false.
    EXPECT_FALSE(Amf(1).save(folder + "/missing/value.amf"));
    ExpectedAsserts asserts;
    EXPECT_FALSE(Amf(1).save(""));
    EXPECT_EQ(asserts.take(), std::vector<std::string>{""});

    // What is no plain file is written to, not replaced.
    const std::string link = folder + "/link";
    ASSERT_EQ(symlink(path.c_str(), link.c_str()), 0);
    EXPECT_TRUE(Amf("through").save(link));
    // The text arrives in the file behind the link.
    EXPECT_EQ(fileContent(path), Amf("through").serializeAmf());
    EXPECT_FALSE(Amf("lost").save("/dev/full"));
    struct stat device;
    ASSERT_EQ(stat("/dev/full", &device), 0);
    // /dev/full is still a character device, so the failed save did not put a plain file in its
    // place.
    EXPECT_TRUE(S_ISCHR(device.st_mode));
}

TEST_F(AmfFile, IsWholeWhileTwoSaveIt) {
    const std::string path = folder + "/value.amf";
    // The texts differ in length as well as letters, so a mixture or a longer text's leftover tail
    // would match neither.
    const std::string texts[] = {std::string(100000, 'a'), std::string(70000, 'b')};
    // One save beforehand, so that the file exists before either side starts reading it.
    ASSERT_TRUE(Amf(texts[0]).save(path));
    const auto saveAndRead = [&](const std::string& text) {
        // Counts failed saves as well as contents that are neither of the two whole values.
        // Reading the other side's text is fine, since that one may have saved last.
        int torn = 0;
        for (int i = 0; i < 200; ++i) {
            torn += !Amf(text).save(path);
            const std::string found = fileContent(path);
            torn += found != Amf(texts[0]).serializeAmf() && found != Amf(texts[1]).serializeAmf();
        }
        return torn;
    };
    // One saver runs in its own thread while the other runs in this one, 200 rounds each.
    auto other = std::async(std::launch::async, saveAndRead, texts[1]);
    EXPECT_EQ(saveAndRead(texts[0]) + other.get(), 0);
}
