#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/Geometry.h"
#include "support/Folder.h"

// Made-up pictures and atlases, as the contents of files.

// An opaque picture, y down. The engine reads it under any name.
inline std::string picture(int width, int height, const std::function<engine::Color3(int x, int y)>& colorAt) {
    std::string bytes = "P6 " + std::to_string(width) + " " + std::to_string(height) + " 255 ";
    for (int i = 0; i < width * height; ++i) {
        const engine::Color3 color = colorAt(i % width, i / width);
        bytes += {static_cast<char>(color.r), static_cast<char>(color.g), static_cast<char>(color.b)};
    }
    return bytes;
}

inline std::string picture(int width, int height, engine::Color3 color = {255, 255, 255}) {
    return picture(width, height, [&](int, int) { return color; });
}

// Values are texts, or XML where they begin with "<".
using Dictionary = std::map<std::string, std::string>;

inline std::string xmlOf(const Dictionary& dictionary) {
    std::string xml = "<dict>";
    for (const auto& [key, value] : dictionary) {
        xml += "<key>" + key + "</key>" + (value[0] == '<' ? value : "<string>" + value + "</string>");
    }
    return xml + "</dict>";
}

inline std::string packFile(const Dictionary& metadata, const std::map<std::string, Dictionary>& frames) {
    Dictionary entries;
    for (const auto& [name, entry] : frames) entries[name] = xmlOf(entry);
    return "<plist>" + xmlOf({{"metadata", xmlOf(metadata)}, {"frames", xmlOf(entries)}}) + "</plist>";
}

// An untrimmed, upright frame of a pack of format 3.
inline Dictionary frameEntry(int x, int y, int width, int height) {
    const auto pair = [](int a, int b) { return "{" + std::to_string(a) + "," + std::to_string(b) + "}"; };
    const std::string size = pair(width, height);
    return {{"textureRect", "{" + pair(x, y) + "," + size + "}"},
            {"spriteSize", size},
            {"spriteSourceSize", size},
            {"spriteOffset", "{0,0}"},
            {"textureRotated", "<false/>"},
            {"aliases", "<array/>"}};
}

struct MadeUpFrame {
    std::string name;
    int width = 30, height = 30;
    engine::Color3 color{255, 255, 255};
};

// A pack with its texture: the whole atlas "gui/a" for that path, its second pack for "gui/a1".
inline void writeAtlas(const Folder& folder, const std::string& path, const std::vector<MadeUpFrame>& frames,
                       Dictionary metadata = {}) {
    std::map<std::string, Dictionary> entries;
    std::vector<engine::Color3> columns;  // side by side, each with a rim of its colour against the filter
    int height = 1;
    for (const MadeUpFrame& frame : frames) {
        entries[frame.name] = frameEntry(static_cast<int>(columns.size()) + 1, 0, frame.width, frame.height);
        columns.insert(columns.end(), static_cast<size_t>(frame.width + 2), frame.color);
        height = std::max(height, frame.height);
    }
    metadata.insert({{"format", "3"}, {"realTextureFileName", path.substr(path.rfind('/') + 1) + ".png"}});
    folder.write(path + ".xml", packFile(metadata, entries));
    folder.write(path + ".png", picture(static_cast<int>(columns.size()), height,
                                        [&](int x, int) { return columns[static_cast<size_t>(x)]; }));
}
