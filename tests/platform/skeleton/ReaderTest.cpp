/*
 * Checks how readAtlas and readRig turn text into pages, regions, bones, skins and timelines, and
 * which message they leave when they refuse it. Rigs that should load come from makeRig and have
 * their fields compared. The failing cases expect a null result and compare the error word for
 * word, so a reworded message breaks them. Rigs are written with single quotes to keep the JSON
 * legible inside C++ strings.
 */
#include "skeleton/Reader.h"

#include <cmath>

#include "platform/skeleton/Figures.h"

using namespace skeleton;

namespace {

std::string corners(const Attachment& attachment) {
    std::string text;
    char corner[100];
    for (const auto& c : attachment.corners) {
        snprintf(corner, sizeof corner, "(%g,%g %g,%g)", c.x, c.y, c.u, c.v);
        text += corner;
    }
    return text;
}

// Takes the text by value because the quotes are swapped in place, so a case cannot hold an
// apostrophe of its own. SMALL_ATLAS must load, since the rig is read against *atlas.
std::string rigError(std::string json) {
    for (char& c : json) c = c == '\'' ? '"' : c;
    std::string error;
    const auto atlas = readAtlas(SMALL_ATLAS, error);
    EXPECT_EQ(readRig(json, *atlas, 1, error), nullptr) << json;
    return error;
}

}  // namespace

TEST(Reader, PlacesPiecesWithTheirPartOfThePage) {
    // The first piece is 16 wide around x 10, so it spans 2 to 18. The second lies turned in the
    // page: its height runs along u, its width along v. The third would fill -20 to 20 by -10 to
    // 10, but its quad covers just -2 to 14 by -6 to 2, the part kept in the page. The last takes
    // the region's own 16 x 32; scaleX makes it 8 wide before the turn by 90 degrees.
    const auto rig = makeRig(
        "{'bones': [{'name': 'b'}], 'slots': [{'name': 's', 'bone': 'b'}], 'skins': {'default': {'s': {"
        "'1': {'path': 'a', 'x': 10, 'width': 16, 'height': 32}, '2': {'path': 'rotated', 'width': 12, 'height': 30},"
        "'3': {'path': 'cut', 'width': 40, 'height': 20}, '4': {'path': 'a', 'rotation': 90, 'scaleX': 0.5}}}}}");
    // Upper left, lower left, upper right, lower right: place on the bone, then place in the page.
    const char* const expected[] = {
        "(2,16 0,0)(2,-16 0,0.5)(18,16 0.25,0)(18,-16 0.25,0.5)",
        "(-6,15 0.59375,0.25)(-6,-15 0.125,0.25)(6,15 0.59375,0.4375)(6,-15 0.125,0.4375)",
        "(-2,2 0.5,0)(-2,-6 0.5,0.0625)(14,2 0.625,0)(14,-6 0.625,0.0625)",
        "(-16,-4 0,0)(16,-4 0,0.5)(-16,4 0.25,0)(16,4 0.25,0.5)",
    };
    ASSERT_EQ(rig->skins[0].attachments.size(), 4u);
    int number = 0;
    for (const char* text : expected) {
        Attachment attachment = rig->skins[0].attachments.at({0, number++});
        for (auto& corner : attachment.corners) {  // the turned one is only nearly exact
            // Adding 0.f turns a -0 left by the rounding into 0; %g would print "-0" and the texts
            // would differ.
            corner.x = std::round(corner.x * 1000) / 1000 + 0.f;
            corner.y = std::round(corner.y * 1000) / 1000 + 0.f;
        }
        EXPECT_EQ(corners(attachment), text);
    }
}

TEST(Reader, ScaleAppliesToLengthsAlone) {
    const auto rig = makeRig(
        "{'bones': [{'name': 'b', 'x': 3, 'y': 4, 'rotation': 5, 'scaleX': 6}], 'slots': [{'name': 's', 'bone': 'b'}],"
        "'skins': {'default': {'s': {'a': {}}}},"
        "'animations': {'go': {'bones': {'b': {'translate': [{'x': 1}], 'rotate': [{'angle': 1}]}}}}}",
        2);
    const Placing& setup = rig->bones[0].setup;
    EXPECT_EQ(setup.x, 6);
    EXPECT_EQ(setup.y, 8);
    EXPECT_EQ(setup.rotation, 5);
    EXPECT_EQ(setup.scaleX, 6);
    // Corner 2 is the upper right one: half of the region's width of 16, times the scale of 2.
    EXPECT_EQ(rig->skins[0].attachments.at({0, 0}).corners[2].x, 16);
    // The rotation's timeline comes first although the text names translate first. Its angle stays
    // 1, while the shift of 1 in the next timeline becomes 2.
    EXPECT_EQ(rig->animations.at("go").timelines[0].keys[0].value[0], 1);
    EXPECT_EQ(rig->animations.at("go").timelines[1].keys[0].value[0], 2);
}

TEST(Reader, AnAtlasMayHaveManyPages) {
    std::string error;
    // Mixes both kinds of line ends, leading blank lines, indented and flush keys, and a last line
    // without an end. The blank line closes the first page, so "two.png" is read as a file and not
    // as a region. Region "b" just fits, 1 + 3 = 4, and without an "orig" its original size is its
    // size.
    const auto atlas = readAtlas(
        "\r\n\none.png\r\nsize: 8,8\r\na\r\n xy: 0,0\r\n size: 8,8\r\n\r\ntwo.png\nsize: 4,4\nb\nxy:1,1\nsize:3,3",
        error);
    ASSERT_TRUE(atlas) << error;
    ASSERT_EQ(atlas->pages.size(), 2u);
    EXPECT_EQ(atlas->pages[1]->file, "two.png");
    EXPECT_EQ(atlas->regions.at("a").page, 0);
    EXPECT_EQ(atlas->regions.at("b").page, 1);
    EXPECT_EQ(atlas->regions.at("b").originalWidth, 3);
}

TEST(Reader, NamesTheFaultOfABrokenFile) {
    const char* const bones = "{'bones': [{'name': 'b'}], 'slots': [{'name': 's', 'bone': 'b'}], ";
    // 1e99 fits a double but not a float. A bone is not yet known while its own parent is looked
    // up, hence "unknown bone" for a bone that names itself. An attachment without a path, such as
    // "z", is sought in the atlas by its own name.
    const std::pair<std::string, const char*> cases[] = {
        {"", "byte 0: The document is empty."},
        {"{} x", "byte 3: The document root must not be followed by other values."},
        {"{'bones': [1e99]}", "a number is too large"},
        {std::string(100000, '[') + std::string(100000, ']'), "values are nested too deeply"},
        {"{'bones': {}}", "a list is missing"},
        {"{'bones': [{'name': 'b', 'parent': 'b'}]}", "unknown bone \"b\""},
        {"{'bones': [{'name': 'b'}, {'name': 'b'}]}", "two bones \"b\""},
        {"{'slots': [{'name': 's', 'bone': 'b'}]}", "unknown bone \"b\""},
        {"{'bones': [{'name': 'b'}], 'slots': [{'name': 's', 'bone': 'b', 'color': 'red'}]}", "bad color \"red\""},
        {bones + std::string("'skins': {'default': {'t': {}}}}"), "unknown slot \"t\""},
        {bones + std::string("'skins': {'default': {'s': {'z': {}}}}}"), "the atlas has no region \"z\""},
        {bones + std::string("'animations': {'go': {'events': [{'name': 'e'}]}}}"), "unknown event \"e\""},
        {bones + std::string("'animations': {'go': {'bones': {'b': {'scale': [{'time': -1}]}}}}}"), "a time below 0"},
    };
    for (const auto& [json, error] : cases) EXPECT_EQ(rigError(json), error);

    // In the fourth case 4 + 5 goes past the page's width of 8. In the last the region would fit
    // upright, but turned it needs 4 x 8 on a page of 8 x 4.
    const std::pair<const char*, const char*> atlases[] = {
        {"", "an atlas without a page"},
        {"p.png\nsize: 8", "bad numbers \"8\""},
        {"p.png\nsize: 99999999999,8", "bad numbers \"99999999999,8\""},
        {"p.png\nsize: 8,8\na\nxy: 4,0\nsize: 5,8", "region \"a\" leaves its page"},
        {"p.png\nsize: 8,4\na\nrotate: true\nxy: 0,0\nsize: 8,4", "region \"a\" leaves its page"},
    };
    for (const auto& [text, expected] : atlases) {
        std::string error;
        EXPECT_EQ(readAtlas(text, error), nullptr);
        EXPECT_EQ(error, expected);
    }
}

TEST(Reader, TextsMayHoldEscapes) {
    // The doubled backslashes leave the escapes to the JSON reader. The pair d83d, de00 is one
    // character, U+1F600, and must come out as four bytes of UTF-8, not as two separate halves.
    const auto rig = makeRig("{'bones': [{'name': 'a\\n\\u044f\\ud83d\\ude00'}]}");
    ASSERT_EQ(rig->bones.size(), 1u);
    EXPECT_EQ(rig->bones[0].name, "a\n\xD1\x8F\xF0\x9F\x98\x80");
}
