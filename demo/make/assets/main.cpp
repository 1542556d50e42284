// Makes files of the game's package from their sources. The build runs it once for each source that has changed.
#include <iostream>
#include <stdexcept>
#include <vector>

#include "Atlas.h"
#include "Drawings.h"
#include "Figure.h"
#include "Font.h"
#include "FrameAnimation.h"
#include "Layout.h"
#include "sources/Sources.h"

using namespace demo;

namespace {

constexpr char USAGE[] = R"(make_assets KIND ART TARGET SOURCE...
  ART is the folder of the palette and the shared symbols.
  pictures  TARGET is a folder; a PNG for each drawing of the SVG files
  atlas     TARGET is the atlas without an ending; a frame for each drawing of the SVG files
  figures   TARGET is a folder; the figures of a JSON file, with the drawings of the SVG file after it
  frames    TARGET is a folder; the frame animations of a JSON file, likewise
  font      TARGET is the bitmap font without an ending; from a TrueType file
  layout    TARGET is a folder; from a JSON file
)";

constexpr int FONT_SIZE = 27;  // pixels, as the game's smallest TrueType labels

// Loads all sources into one Drawings before rendering, so names are shared between the files. A
// name that comes up twice still gives one picture, as emplace keeps the first.
std::map<std::string, Picture> renderAll(const Path& art, const std::vector<Path>& sources) {
    Drawings drawings(art);
    std::vector<std::string> names;
    for (const Path& source : sources) {
        for (const std::string& name : drawings.add(source)) names.push_back(name);
    }
    std::map<std::string, Picture> pictures;
    for (const std::string& name : names) pictures.emplace(name, drawings.render(name));
    return pictures;
}

// Picks the writer for a kind. Figures and frames need exactly two sources, the JSON file and then
// the SVG file; with another number they fall through to the usage error.
void make(const std::string& kind, const Path& art, const Path& target, const std::vector<Path>& sources) {
    if (kind == "pictures") {
        for (const auto& [name, picture] : renderAll(art, sources)) picture.save(target / (name + ".png"));
    } else if (kind == "atlas") {
        writeSpriteAtlas(pack(renderAll(art, sources)), target);
    } else if (kind == "figures" && sources.size() == 2) {
        Drawings drawings(art);
        // The drawings must be loaded before the figures that are made from them are written.
        drawings.add(sources[1]);
        writeFigures(readJson(sources[0]), drawings, target);
    } else if (kind == "frames" && sources.size() == 2) {
        Drawings drawings(art);
        drawings.add(sources[1]);
        writeFrameAnimations(readJson(sources[0]), drawings, target);
    } else if (kind == "font") {
        // Fonts and layouts use the first source alone; further ones are ignored.
        writeBitmapFont(sources[0], FONT_SIZE, target);
    } else if (kind == "layout") {
        writeLayout(sources[0], art, target);
    } else {
        // main catches this and prints the usage behind the first source's name, with status 1.
        throw std::runtime_error(USAGE);
    }
}

}  // namespace

int main(int count, char** arguments) {
    // The program's name, KIND, ART, TARGET and at least one SOURCE make five, so make can rely on
    // sources[0].
    if (count < 5) {
        std::cerr << USAGE;
        return 2;
    }
    try {
        make(arguments[1], arguments[2], arguments[3], {arguments + 4, arguments + count});
    } catch (const std::exception& error) {
        // Names the first source, even if a later one failed.
        std::cerr << arguments[4] << ": " << error.what() << '\n';
        return 1;
    }
}
