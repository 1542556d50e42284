#include "QK/AMF/Amf.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

namespace {

Amf date(double milliseconds) {
    Amf result(Amf::Date);
    result.val(Amf::Val(milliseconds));
    return result;
}

std::vector<std::string> keys(const Amf& value) {
    std::vector<std::string> result;
    for (const AmfEntry& entry : value) result.push_back(entry.first);
    return result;
}

}  // namespace

TEST(Amf, ConvertsEveryTypeWithoutFailing) {
    const int most = std::numeric_limits<int>::max();
    const int least = std::numeric_limits<int>::min();
    const struct {
        Amf value;
        int number;
        double real;
        std::string text;
    } cases[] = {
        {Amf(), 0, 0, ""},
        {Amf(Amf::Null), 0, 0, ""},
        {true, 1, 0, "1"},
        {false, 0, 0, "0"},
        {-42, -42, -42, "-42"},
        {least, least, least, "-2147483648"},
        {-2.9, -2, -2.9, "-2.900000"},
        {0.1, 0, 0.1, "0.100000"},
        {1e12, most, 1e12, "1000000000000.000000"},
        {-1e300, least, -1e300, Amf(-1e300).toStr()},
        {" 42", 42, 42, " 42"},
        {"-17x", -17, -17, "-17x"},
        {"abc", 0, 0, "abc"},
        {"", 0, 0, ""},
        {"99999999999", most, 99999999999.0, "99999999999"},
        {"-99999999999999999999999", least, -99999999999999999999999.0, "-99999999999999999999999"},
        {"0x10", 0, 16, "0x10"},
        {" 2.5kg", 2, 2.5, " 2.5kg"},
        {"+-5", 0, 0, "+-5"},
        {Amf("1\0002", 3), 1, 1, std::string("1\0002", 3)},
        {date(1000), 0, 0, ""},
        {Amf(Amf::Array), 0, 0, ""},
        {Amf::Bytes{'1'}, 0, 0, ""},
        {Amf(Amf::Type(-1)), 0, 0, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        const Amf::Type type = c.value.type();
        EXPECT_EQ(c.value.intValue(), c.number);
        EXPECT_EQ(c.value.longValue(), c.number);
        EXPECT_EQ(c.value.doubleValue(), c.real);
        EXPECT_EQ(c.value.toStr(), c.text);
        EXPECT_EQ(c.value.type(), type);
    }
    EXPECT_EQ(Amf(NAN).intValue(), 0);
}

TEST(Amf, KeepsTextsOfEveryLength) {
    for (size_t length = 0; length < 40; ++length) {
        std::string text(length, 'x');
        if (length > 3) text[3] = 0;
        const Amf value(text);
        Amf copy(value);
        EXPECT_EQ(copy.toStr(), text);
        EXPECT_EQ(copy.strLen(), static_cast<int>(length));
        EXPECT_EQ(copy.getConstCharWithoutConversion()[length], 0);
        const Amf moved(std::move(copy));
        EXPECT_EQ(moved.toStr(), text);
        EXPECT_TRUE(copy.isUndef());
    }
    EXPECT_STREQ(Amf(5).getConstCharWithoutConversion(), "");
}

TEST(Amf, LooksUpWithoutFailing) {
    Amf value(Amf::Array);
    value["a"] = 1;
    value[""] = 2;
    const Amf& constant = value;
    EXPECT_EQ(constant["a"].intValue(), 1);
    EXPECT_EQ(constant[""].intValue(), 2);
    EXPECT_TRUE(constant.at("").isUndef());
    EXPECT_TRUE(constant["b"]["c"]["d"].isUndef());
    EXPECT_FALSE(constant.isSet("b"));
    EXPECT_TRUE(value["b"].isUndef());
    EXPECT_TRUE(constant.isSet("b"));
    EXPECT_EQ(constant.getInt("b", 7), 0);
    EXPECT_EQ(constant.getInt("x", 7), 7);
    EXPECT_EQ(constant.getString("a", "-"), "1");
    EXPECT_EQ(constant.getString("x", "-"), "-");

    // Only some ways of reading leave a value that is no array alone.
    const Amf seven(7);
    EXPECT_TRUE(seven.at("k").isUndef());
    EXPECT_EQ(seven.getInt("k", 3), 3);
    EXPECT_EQ(seven.size(), 0);
    EXPECT_EQ(seven.intValue(), 7);
    EXPECT_TRUE(seven["k"].isUndef());
    EXPECT_TRUE(seven.isArray());
    EXPECT_TRUE(seven.empty());
    const Amf eight(8);
    EXPECT_TRUE(eight.begin() == eight.end());
    EXPECT_TRUE(eight.isArray());
    EXPECT_TRUE(eight.byteArray().empty());
    EXPECT_EQ(eight.type(), Amf::ByteArray);
}

TEST(Amf, AMissBelongsToItsOwnerAndIsForgotten) {
    Amf list(std::vector<Amf>{"x", 2.5});
    list[9] = 5;
    EXPECT_EQ(list.size(), 2);
    Amf& missing = list[-1];
    EXPECT_TRUE(missing.isUndef());
    missing["deep"] = 1;
    EXPECT_EQ(&list[2], &missing);
    EXPECT_TRUE(missing.isUndef());

    // It outlives all content, and no copy shares it.
    const Amf copy(list);
    EXPECT_NE(&copy[9], &missing);
    for (const Amf& other : {Amf(5), Amf("a text that is too long to stay inside"), Amf(2.5), Amf(Amf::Array)}) {
        list = other;
        EXPECT_EQ(&list.undefined(), &missing);
        EXPECT_EQ(list.dump(), other.dump());
        EXPECT_EQ(list.type(), other.type());
    }
    list = list.undefined();
    EXPECT_TRUE(list.isUndef());
    Amf moved(std::move(list));
    EXPECT_NE(&moved.undefined(), &missing);
}

// Every step beside a std::map; references must stay good.
TEST(Amf, NamedElementsStayInOrderAndInPlace) {
    std::mt19937 random(1);
    Amf value(Amf::Array);
    std::map<std::string, int> model;
    std::map<std::string, const Amf*> places;
    for (int step = 0; step < 20000; ++step) {
        const std::string key(random() % 3 + 1, static_cast<char>(random() % 40 * 6));
        if (random() % 3 == 0) {
            value.unset(key);
            model.erase(key);
            places.erase(key);
        } else {
            value[key] = step;
            model[key] = step;
            places.emplace(key, &value[key]);
        }
        if (step % 500 == 0) {
            // From here on most elements lie in one block.
            value = Amf(value);
            for (auto& place : places) place.second = &value[place.first];
        }
        if (step % 50 != 0) continue;
        ASSERT_EQ(value.assocSize(), static_cast<int>(model.size()));
        auto expected = model.begin();
        for (const AmfEntry& entry : value) {
            ASSERT_EQ(entry.first, expected->first);
            ASSERT_EQ(entry.second.intValue(), expected->second);
            ASSERT_EQ(&entry.second, places[entry.first]);
            ++expected;
        }
    }
}

TEST(Amf, WalksOnWhileElementsComeAndGo) {
    Amf value(std::map<std::string, Amf>{{"b", 1}, {"d", 2}, {"f", 3}});
    std::string seen;
    for (AmfEntry& entry : value) {
        seen += entry.first;
        value["a"];
        value["e"];
        value.unset("b2");
        if (entry.first == "d") value.unset("b");
    }
    EXPECT_EQ(seen, "bdef");
    EXPECT_EQ(keys(value), (std::vector<std::string>{"a", "d", "e", "f"}));
}

TEST(Amf, EditsAList) {
    Amf list;
    list.add(2);
    list.addAtFront(1);
    list.add() = "three, a text of some length";
    list.resize(5, 9);
    EXPECT_EQ(list.indexedSize(), 5);
    list.unset(0);
    list.unset(2, 4);
    EXPECT_EQ(list.indexedSize(), 2);
    EXPECT_EQ(list[0].intValue(), 2);
    EXPECT_EQ(list[1].toStr(), "three, a text of some length");

    // The size counts one part only.
    list["name"] = 1;
    EXPECT_EQ(list.size(), 2);
    list.assign(std::vector<Amf>{});
    EXPECT_EQ(list.size(), 1);
    list.assign(std::list<Amf>{5, 3, 8, 1});
    EXPECT_EQ(list.assocSize(), 1);
    list.sort([](const Amf& a, const Amf& b) { return a.intValue() > b.intValue(); });
    EXPECT_EQ(list[0].intValue(), 8);
    EXPECT_EQ(list[3].intValue(), 1);
    EXPECT_TRUE(list.comporator(2, 1));
    list.assign(std::map<std::string, Amf>{{"x", 1}, {"y", 2}});
    EXPECT_EQ(keys(list), (std::vector<std::string>{"x", "y"}));
    EXPECT_EQ(list.indexedSize(), 4);
    list.clear();
    EXPECT_TRUE(list.isArray());
    EXPECT_TRUE(list.empty());
}

TEST(Amf, ChangesTypeAndCounts) {
    Amf value(2.5);
    value += 2;
    EXPECT_EQ(value.type(), Amf::Integer);
    EXPECT_EQ(value.intValue(), 2);
    value = std::numeric_limits<int>::max();
    value += 1;
    EXPECT_EQ(value.intValue(), std::numeric_limits<int>::min());
    value -= 1;
    EXPECT_EQ(value.intValue(), std::numeric_limits<int>::max());
    EXPECT_TRUE(value.empty());
    value.clear();
    EXPECT_EQ(value.intValue(), 0);
    EXPECT_EQ(value.type(), Amf::Integer);
    value.setType(Amf::Type(1000));
    EXPECT_EQ(value.type(), 1000);
    value.setType(Amf::String);
    EXPECT_EQ(value.toStr(), "");
    value = "text";
    value.setType(Amf::String);
    EXPECT_EQ(value.toStr(), "text");
    value = Amf::Bytes{1, 2};
    EXPECT_EQ(value.byteArray().size(), 2u);
}

TEST(Amf, MergesWhatIsMissing) {
    Amf value(std::map<std::string, Amf>{{"a", 2}, {"b", 3}});
    Amf other(std::vector<Amf>{"x"});
    other["a"] = 1;
    other["c"] = 4;
    value.merge(other);
    EXPECT_EQ(value["a"].intValue(), 2);
    EXPECT_EQ(value["c"].intValue(), 4);
    EXPECT_EQ(value.indexedSize(), 1);
    value.merge(5);
    EXPECT_EQ(value.assocSize(), 3);
    Amf four(4);
    four.merge(four);
    EXPECT_EQ(four.intValue(), 4);
    four.merge(value);
    EXPECT_EQ(four.dump(), value.dump());
}

// A value may be given a part of itself.
TEST(Amf, TakesFromItself) {
    const std::string text = "a text that is too long to stay inside";
    Amf value;
    value["x"]["y"] = text;
    value["x"].add(text);
    Amf tree(value);
    value = value["x"];
    EXPECT_EQ(value["y"].toStr(), text);
    value = value["y"];
    EXPECT_EQ(value.toStr(), text);
    value = value.getConstCharWithoutConversion();
    EXPECT_EQ(value.toStr(), text);

    Amf list(std::vector<Amf>{text});
    for (int i = 0; i < 3; ++i) list.add(list[0]);
    list.addAtFront(list[3]);
    list.resize(20, list[1]);
    EXPECT_EQ(list[19].toStr(), text);
    list.add(list);
    EXPECT_EQ(list[20].size(), 20);
    list.assign(list[20].vecValue());
    EXPECT_EQ(list.size(), 20);
    list.merge(list);
    EXPECT_EQ(list.size(), 40);
    list[3] = tree;
    list.merge(list[3]);
    EXPECT_EQ(list["x"]["y"].toStr(), text);
    tree["x"] = tree;
    EXPECT_EQ(tree["x"]["x"]["y"].toStr(), text);
    tree["copy"] = tree["x"];
    EXPECT_EQ(tree["copy"].dump(), tree["x"].dump());
}

TEST(Amf, Dumps) {
    Amf value(Amf::Array);
    value["a"] = 1;
    value["b"].add(true);
    value["b"].add("x");
    EXPECT_EQ(value.dump(),
              " {\n"
              "    \"a\":1, \n"
              "    \"b\": [\n"
              "        true, \"x\"\n"
              "     ]    \n"
              " }");
    EXPECT_EQ(Amf(Amf::Array).dump(), " {\n    \n }");
    EXPECT_EQ(Amf(0.1).dump(), "0.1000");
    EXPECT_EQ(date(-1500.7).dump(), "-1500");
    EXPECT_EQ(date(-0.5).dump(), "0");
    EXPECT_EQ(Amf(std::vector<Amf>{Amf::Bytes{1}, Amf(), false}).dump(), " [\n    , null, false\n ]");
    std::ostringstream out;
    out << Amf(Amf::Null) << 'x';
    EXPECT_EQ(out.str(), "nullx");
}
