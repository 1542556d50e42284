/*
 * Checks how a Value turns into other kinds, how property lists become nested Values, and how
 * points, sizes and rectangles are read from text. A parsed list is a map whose entries are
 * reached through asMap() and asVector(), and geometry is kept there as text until a second
 * function reads it. Input that can't be read gives an empty map or a zero value instead of an
 * error.
 */
#include "engine/Value.h"

#include "EngineTest.h"

using namespace engine;

TEST(Value, KindsConvertFreely) {
    // Text gives the number it starts with, so " 12.5px" is 12 as an int and 12.5 as a double.
    // 1e300 stops at the largest int, and a vector has neither number nor text.
    struct {
        Value value;
        bool asBool;
        int asInt;
        double asDouble;
        std::string asString;
    } cases[] = {
        {Value(), false, 0, 0, ""},
        {Value(true), true, 1, 1, "true"},
        {Value(-3), true, -3, -3, "-3"},
        {Value(2.5), true, 2, 2.5, "2.5"},
        {Value(1e300), true, 2147483647, 1e300, "1e+300"},
        {Value(" 12.5px"), true, 12, 12.5, " 12.5px"},
        {Value("0"), false, 0, 0, "0"},
        {Value("true"), true, 1, 1, "true"},
        {Value("false"), false, 0, 0, "false"},
        {Value(ValueVector{Value(1)}), false, 0, 0, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.asString);
        EXPECT_EQ(c.value.asBool(), c.asBool);
        EXPECT_EQ(c.value.asInt(), c.asInt);
        EXPECT_EQ(c.value.asDouble(), c.asDouble);
        EXPECT_EQ(c.value.asString(), c.asString);
        EXPECT_TRUE(c.value.asMap().empty());
    }
}

TEST(Value, ReadsPropertyLists) {
    // The key inside the comment must not count, which leaves four entries. The text mixes decimal
    // and hexadecimal references, a lone ampersand and a CDATA section whose tag stays plain text.
    const ValueMap map = parsePropertyList(R"(<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//X//DTD PLIST 1.0//EN" "http://x/y.dtd" [<!ENTITY a "b">]>
<plist version="1.0"><dict>
    <!-- <key>not</key> -->
    <key>frames</key><dict>
        <key>a &amp; b.png</key><dict><key>frame</key><string>{{2,2},{30,-4.5}}</string></dict>
    </dict>
    <key>flags</key><array><true/><false/><integer>-17</integer><real>0.25</real><string/></array>
    <key>text</key><string>x&#233;&#x20AC;&#x1F600; & <![CDATA[<raw>]]>!</string>
    <key>empty</key><dict/>
</dict></plist>)");
    ASSERT_EQ(map.size(), 4u);
    const ValueMap& frame = map.at("frames").asMap().at("a & b.png").asMap();
    EXPECT_EQ(rectFromString(frame.at("frame").asString()), Rect(2, 2, 30, -4.5f));
    const ValueVector& flags = map.at("flags").asVector();
    ASSERT_EQ(flags.size(), 5u);
    EXPECT_TRUE(flags[0].asBool());
    EXPECT_FALSE(flags[1].asBool());
    EXPECT_EQ(flags[2].asInt(), -17);
    EXPECT_EQ(flags[3].asFloat(), 0.25f);
    EXPECT_EQ(map.at("text").asString(), "x\u00e9\u20ac\U0001F600 & <raw>!");
}

TEST(Value, BrokenPropertyListsAreEmpty) {
    const std::string good = "<plist><dict><key>a</key><array><integer>1</integer></array></dict></plist>";
    ASSERT_EQ(parsePropertyList(good).size(), 1u);
    // The closing plist tag has 8 characters and the whole text 75, so the cuts run from 0 to 66
    // characters. The longest one lacks only the last character of the closing dict tag.
    for (size_t length = 0; length < good.size() - 8; ++length) {  // the last tag is not missed
        EXPECT_TRUE(parsePropertyList(good.substr(0, length)).empty()) << length;
    }
    // The arrays are never closed. A parser that called itself for each of them without a limit
    // would run out of stack.
    std::string deep = "<plist><dict><key>a</key>";
    for (int i = 0; i < 100000; ++i) deep += "<array>";
    EXPECT_TRUE(parsePropertyList(deep).empty());
}

TEST(Value, ReadsPointsSizesAndRectangles) {
    EXPECT_EQ(pointFromString("{12,-3.5}"), Vec2(12, -3.5f));
    EXPECT_EQ(sizeFromString(" { 64 , 32 } "), Size(64, 32));
    EXPECT_EQ(rectFromString("{{0,1},{64,32}}"), Rect(0, 1, 64, 32));
    // Each text is wrong for both functions, and a part that could be read, such as the 12 in
    // "{12}", must not show in the result.
    for (const char* broken : {"", "12,3", "{12}", "{a,b}", "{{1,2},{3,4}", "{1 2}"}) {
        EXPECT_EQ(pointFromString(broken), Vec2()) << broken;
        EXPECT_EQ(rectFromString(broken), Rect()) << broken;
    }
}
