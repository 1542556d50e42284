/*
 * Writes a packed page as a picture plus a text file that tells where each named piece lies. Both
 * writers save the PNG beside the description under one stem. The description names the picture
 * without its folder, so the two files must stay together.
 */
#include "Atlas.h"

#include <fmt/core.h>

namespace demo {
namespace {

// Doubled braces come out as single ones: a place at 10, 20 of size 30 by 40 gives a frame of
// {{10,20},{30,40}} and a source size of {30,40}.
constexpr char FRAME[] = R"(  <key>{0}.png</key><dict>
    <key>frame</key><string>{{{{{1},{2}}},{{{3},{4}}}}}</string><key>rotated</key><false/>
    <key>offset</key><string>{{0,0}}</string><key>sourceSize</key><string>{{{3},{4}}}</string>
  </dict>
)";

constexpr char PACK[] = R"(<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0"><dict>
<key>frames</key><dict>
{}</dict>
<key>metadata</key><dict>
  <key>format</key><integer>2</integer>
  <key>realTextureFileName</key><string>{}.png</string>
  <key>size</key><string>{{{},{}}}</string>
</dict>
</dict></plist>
)";

}  // namespace

void writeSpriteAtlas(const Page& page, const Path& stem) {
    std::string frames;
    for (const auto& [name, place] : page.places) {
        frames += fmt::format(FRAME, name, place.x, place.y, place.w, place.h);
    }
    page.picture.save(withEnding(stem, ".png"));
    writeFile(withEnding(stem, ".xml"),
              fmt::format(PACK, frames, stem.filename().string(), page.picture.width(), page.picture.height()));
}

void writeFigureAtlas(const Page& page, const Path& stem) {
    std::string text =
        fmt::format("{}.png\nsize: {}, {}\n", stem.filename().string(), page.picture.width(), page.picture.height());
    for (const auto& [name, place] : page.places) {
        text += fmt::format("{}\n  rotate: false\n  xy: {}, {}\n  size: {}, {}\n", name, place.x, place.y, place.w,
                            place.h);
    }
    page.picture.save(withEnding(stem, ".png"));
    writeFile(withEnding(stem, ".txt.atlas"), text);
}

}  // namespace demo
