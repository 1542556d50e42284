#pragma once

#include <map>
#include <string>
#include <vector>

#include "Palette.h"
#include "Picture.h"

namespace demo {

// Named drawings from SVG files. A file is one drawing of its own name, or a sheet of <symbol id viewBox> elements.
// A <use href="#id"> stands for the elements of that symbol, with its `color` in place of every "$own"; a symbol
// without a view box serves only for that. Shapes have the bold outline of the game unless they say otherwise.
class Drawings {
public:
    struct Box {
        double left = 0, top = 0, width = 0, height = 0;
    };

    // Begins with the palette and the shared symbols of the art folder.
    explicit Drawings(const Path& art);

    // Gives the names of the file's drawings that have a view box.
    std::vector<std::string> add(const Path& svg);

    bool has(const std::string& name) const { return drawings.count(name) != 0; }
    const Box& box(const std::string& name) const { return find(name).box; }
    Picture render(const std::string& name, double zoom = 1, double outline = 3) const;  // in its own units

    const Palette palette;

private:
    struct Drawing {
        Box box;
        std::string elements;
    };

    const Drawing& find(const std::string& name) const;
    std::string expand(const std::string& name, int depth) const;

    std::map<std::string, Drawing> drawings;
};

}  // namespace demo
