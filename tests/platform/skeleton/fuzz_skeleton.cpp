// Changes the demo figure's kind of files in a few places, reads them and plays everything in them.

#include <cstdint>
#include <string>

#include "skeleton/Reader.h"
#include "skeleton/Tracks.h"

using namespace skeleton;

namespace {

// A valid start, so that small changes get past the first checks: a turned and trimmed region, and
// a second page without regions.
const char* const ATLAS =
    "page.png\nsize: 64,64\na\nrotate: true\nxy: 8, 16\nsize: 12, 30\norig: 20, 40\noffset: 1, 2\n\nb.png\nsize: 8,8\n";
// Holds each kind of timeline once, with both a curve of four numbers and a stepped one, keys
// without a time, an attachment set to null and an empty skin.
const char* const RIG =
    R"({"bones":[{"name":"r"},{"name":"b","parent":"r","x":1.5,"y":-2,"rotation":30,"scaleX":2,"scaleY":0.5}],
"slots":[{"name":"s","bone":"b","attachment":"a","color":"ff8000ff"}],
"skins":{"default":{"s":{"a":{"x":1,"y":2,"rotation":3,"scaleX":4,"width":5,"height":6,"path":"a"}}},"k":{}},
"events":{"e":{}},"animations":{"g":{"bones":{"b":{"rotate":[{"time":0,"angle":1,"curve":[0.1,0.2,0.3,0.4]},
{"time":1,"angle":350}],"translate":[{"x":1,"y":2,"curve":"stepped"},{"time":0.5}],"scale":[{"time":2,"x":3}]}},
"slots":{"s":{"attachment":[{"time":0.1,"name":null},{"time":0.2,"name":"a"}],"color":[{"color":"00000000"}]}},
"events":[{"time":0.3,"name":"e"}]}}})";
// Whole tokens and extreme numbers that single changed bytes would seldom form. Their positions
// are part of the input format: reordering them gives stored inputs another meaning.
const char* const PIECES[] = {
    "{",          "}",     "[",     "]",     ",",           ":",     "\"",    "\\u",           "null",
    "1e38",       "-1e38", "1e-45", "\"r\"", "\"b\"",       "\"s\"", "\"a\"", "\"g\"",         "\"time\":",
    "\"curve\":", "\n",    "\n\n",  "16384", "99999999999", "xy:",   "size:", "rotate: true\n"};

}  // namespace

// The bytes 80 05 04 00 pick the atlas, go to position 5, take out "png" with its line end and put
// in "{". One to three bytes left over at the end are ignored.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::string atlasText = ATLAS, rigText = RIG;
    for (; size >= 4; data += 4, size -= 4) {  // each four bytes are one change: where, how much goes, what comes
        std::string& text = data[0] & 0x80 ? atlasText : rigText;
        // The remainder by size + 1 lets a change append at the very end, yet never lie beyond it,
        // where replace would throw.
        const size_t at = (static_cast<size_t>(data[0] & 0x7F) << 8 | data[1]) % (text.size() + 1);
        const size_t piece = data[3];
        // Values below the number of pieces select a piece; the others are inserted as the byte
        // itself.
        text.replace(at, data[2] % 32,
                     piece < std::size(PIECES) ? PIECES[piece] : std::string(1, static_cast<char>(piece)));
    }
    std::string error;
    const auto atlas = readAtlas(atlasText, error);
    if (!atlas) return 0;
    const auto rig = readRig(rigText, *atlas, 0.5f, error);
    if (!rig) return 0;
    Pose pose(*rig);
    Tracks tracks;
    for (const auto& [name, animation] : rig->animations) {
        tracks.set(0, animation, true);
        tracks.add(0, animation, false, 0.25f);
        // The steps reach 0.15 s, before the queued entry's 0.25, then 1.15 s, after it has taken
        // over, and finally a huge jump.
        for (const float dt : {0.f, 0.15f, 1.f, 1e9f}) tracks.update(dt, pose);
    }
    for (const Skin& skin : rig->skins) {
        pose.setSkin(skin.name);
        // An attachment may differ by skin, so each slot is looked up again under each of them.
        for (size_t slot = 0; slot < rig->slots.size(); slot++) pose.getAttachment(slot);
    }
    return 0;
}
