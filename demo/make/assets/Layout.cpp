/*
 * Turns the short JSON form of a layout into AMF in the game's units. writeLayout takes the
 * file-level keys off the root and hands the rest to Translator, which recurses through the
 * children and tells each one where its position counts from. Reading a key removes it from its
 * Source, so order matters. Keys that remain are an error if the node's kind was inferred, and are
 * merged into the record if its type was spelled out. Drawings are consulted only for the sizes of
 * pictures.
 */
#include "Layout.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "Drawings.h"
#include "sources/Sources.h"

namespace demo {
namespace {

constexpr double DEVICE_FACTOR = 1.3;  // sources are in pixels, and the game multiplies a layout's lengths by this
constexpr char MAIN_ATLAS[] = "gui/MainInterface/MainInterface";
constexpr char TRUE_TYPE_FONT[] = "fonts/rub_cb.ttf";
constexpr char BITMAP_FONT[] = "main.fnt";
constexpr int FONT_SIZE = 32;
constexpr int OUTLINE = 2;

struct Pair {
    double x = 0, y = 0;
};

// A node as it is written. Each key is taken out when it is understood, so what remains was not.
class Source {
public:
    explicit Source(const Amf& written) : rest(written) {}

    bool has(const char* key) const { return rest.isSet(key); }
    Amf take(const char* key, const Amf& otherwise = {}) {
        const Amf value = has(key) ? rest.at(key) : otherwise;
        rest.unset(key);
        return value;
    }
    Pair takePair(const char* key, double otherwise) {  // [x, y], or one number for both
        const Amf value = take(key, otherwise);
        if (!value.isArray()) return {value.doubleValue(), value.doubleValue()};
        if (value.indexedSize() != 2) throw std::runtime_error('"' + std::string(key) + "\" wants two numbers");
        return {value[0].doubleValue(), value[1].doubleValue()};
    }

    Amf rest;
};

// Rounds to the nearest unit: 100 pixels are 76.9 units and become 77.
int wholeUnits(double pixels) { return static_cast<int>(std::lround(pixels / DEVICE_FACTOR)); }

// Their children count from their lower-left corner; the other types have their origin where children want it.
bool hasOriginInCorner(const std::string& type) {
    return type == "Node" || type == "Sprite" || type == "Scale9Sprite" || type == "Scale9Button" ||
           type == "Scale9SpriteButton" || type == "ProgressScale9x";
}

class Translator {
public:
    explicit Translator(const Path& art) : art(art), palette(art / "palette.json") {}

    // `origin` is where "at": [0, 0] lies in the parent, in pixels.
    Amf recordOf(Source source, Pair origin) {
        Amf record;
        Pair pictureSize;
        // Asked before the key is taken out, because the check for leftover keys below depends on
        // it.
        const bool isSpelledOut = source.has("type");
        // As an argument, readKind runs before the type is taken, even if one is spelled out. Its
        // picture or html keys still fill the record, but the written type wins.
        const std::string type = source.take("type", readKind(source, record, pictureSize)).stringValue();
        const bool isWindowOnContent = type == "ScrollView" || type == "ScissorBox";

        Amf& base = record["base"];
        base["type"] = type;
        for (const char* key : {"name", "angle", "opacity", "visible", "zorder", "nodeId"}) {
            if (source.has(key)) base[key] = source.take(key);
        }
        const Pair at = source.takePair("at", 0), size = source.takePair("size", 0);
        const Pair anchor = source.takePair("anchor", isWindowOnContent ? 0 : 0.5), scale = source.takePair("scale", 1);
        base["posX"] = (origin.x + at.x) / DEVICE_FACTOR;
        base["posY"] = (origin.y + at.y) / DEVICE_FACTOR;
        base["anchorX"] = anchor.x;
        base["anchorY"] = anchor.y;
        base["scaleX"] = scale.x;
        base["scaleY"] = scale.y;
        const int width = wholeUnits(size.x), height = wholeUnits(size.y);
        base["sizeX"] = width;
        base["sizeY"] = height;
        if (type == "ScrollView")
            record["viewSize"].assign(std::map<std::string, Amf>{{"width", width}, {"height", height}});

        // Goes back to pixels from the rounded units, so that children are centred on the size
        // that is written: 100 pixels became 77 units, or 100.1 pixels.
        Pair extent{width * DEVICE_FACTOR, height * DEVICE_FACTOR};
        // A Scale9Sprite counts as no smaller than its picture. A Scale9Button takes the picture's
        // size whatever "size" says, and so does a node whose size rounds to 0 by 0. Without a
        // picture that stays zero.
        if (type == "Scale9Sprite") extent = {std::max(extent.x, pictureSize.x), std::max(extent.y, pictureSize.y)};
        if (type == "Scale9Button" || (width == 0 && height == 0)) extent = pictureSize;
        // Where a child's [0, 0] falls: in an extent of 200 by 100 it is (100, 50) from the
        // corner. Other types pass on zero.
        const Pair middle = hasOriginInCorner(type) ? Pair{extent.x / 2, extent.y / 2} : Pair{};
        const Amf children = source.take("children");
        for (const Amf& child : children.vecValue()) record["children"].add(recordOf(Source(child), middle));

        if (!isSpelledOut && source.rest.assocSize() > 0) {
            throw std::runtime_error("a " + type + " has no \"" + source.rest.begin()->first + '"');
        }
        // Only a node with a spelled-out type can have keys left here. They reach the record
        // untranslated, so lengths among them must already be in the game's units.
        record.merge(source.rest);
        return record;
    }

private:
    // Writes the keys that the kind of node has, and gives its type.
    std::string readKind(Source& source, Amf& record, Pair& pictureSize) {
        // The first key found decides. A node with both "sprite" and "slices" becomes a Sprite,
        // and "slices" stays behind as a leftover.
        for (const auto& [key, type] :
             {std::pair{"sprite", "Sprite"}, {"slices", "Scale9Sprite"}, {"button", "Scale9Button"}}) {
            if (!source.has(key)) continue;
            pictureSize = readPicture(source.take(key).stringValue(), record);
            return type;
        }
        // Beside a written type, "text" stays in the source and is merged as it stands, without a
        // Label's font and colours.
        if (source.has("text") && !source.has("type")) {
            readLabel(source, record);
            return "Label";
        }
        if (source.has("html")) {
            record["text"] = source.take("html");
            record["textFont"] = BITMAP_FONT;
            record["labelContentWidth"] = source.take("width", 0);
            return "HtmlLabel";
        }
        if (source.has("prefab")) {
            record["srcFilename"] = source.take("prefab").stringValue() + ".amf";
            return "Prefab";
        }
        return "Node";
    }

    // "NAME" is a frame of the main atlas, "FOLDER/NAME" a file. Gives its size.
    Pair readPicture(const Path& picture, Amf& record) {
        // "icons/coin" is looked up as coin in pictures/icons, and a bare "coin" in the folder of
        // the main atlas.
        const bool isFile = picture.has_parent_path();
        const std::string name = picture.filename().string();
        record["buttonBatch"] = isFile ? picture.parent_path().string() : MAIN_ATLAS;
        record["buttonSprite"] = name + ".png";
        if (isFile) record["oneByOneBatch"] = 1;

        const Path folder = isFile ? art / "pictures" / picture.parent_path() : art / "atlases" / MAIN_ATLAS;
        const Drawings::Box& box = drawingsIn(folder).box(name);
        return {box.width, box.height};
    }

    void readLabel(Source& source, Amf& record) const {
        const std::string color = source.take("color", "$bone").stringValue();
        const int outline = source.take("outline", color == "$ink" ? 0 : OUTLINE).intValue();
        const double size = source.take("fontSize", FONT_SIZE).doubleValue();
        record["text"] = source.take("text");
        record["fontName"] = TRUE_TYPE_FONT;
        // The default of 32 gives 25, which the factor turns into 32.5. With 24 it would be only
        // 31.2.
        record["fontSize"] = static_cast<int>(std::ceil(size / DEVICE_FACTOR));  // the game rounds down
        record["color"] = digitsOf(color);
        record["hasOutline"] = outline > 0;
        record["outlineSize"] = outline;
        record["outlineColor"] = digitsOf(source.take("outlineColor", "$ink").stringValue());
    }

    std::string digitsOf(const std::string& color) const {
        // An empty string has its terminating zero here, so it goes on to the length check and is
        // refused.
        if (color[0] == '$') return palette.digits(color.substr(1));
        if (color.size() != 6) throw std::runtime_error('"' + color + "\" is neither $NAME nor RRGGBB");
        return color;
    }

    const Drawings& drawingsIn(const Path& folder) {
        // Each folder is read once, when its first picture is asked for. The reference outlives
        // later additions, because a std::map doesn't move its entries.
        const auto [entry, isNew] = drawings.try_emplace(folder, art);
        if (!isNew) return entry->second;
        for (const auto& file : std::filesystem::directory_iterator(folder)) {
            if (file.path().extension() == ".svg") entry->second.add(file.path());
        }
        return entry->second;
    }

    const Path art;
    const Palette palette;
    std::map<Path, Drawings> drawings;  // by their folder
};

}  // namespace

void writeLayout(const Path& source, const Path& art, const Path& folder) {
    Source root(readJson(source));
    Amf files = root.take("files");
    if (files.empty()) files.add(source.stem().string() + ".amf");

    Amf layout;
    // These belong to the file, not to the root node. Left in, they would count as leftover keys
    // of that node.
    for (const char* key : {"windowParams", "animations"}) {
        if (root.has(key)) layout[key] = root.take(key);
    }
    layout["nodes"].add(Translator(art).recordOf(root, {}));
    for (const Amf& file : files.vecValue()) writeFile(folder / file.stringValue(), layout.serializeAmf());
}

}  // namespace demo
