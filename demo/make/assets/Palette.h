#pragma once

#include <array>
#include <map>
#include <string>

#include "Files.h"

namespace demo {

// The named colours that all drawings share. "$sea" is the colour itself, "$sea.light" and "$sea.dark" are its tones,
// and three gradients go with it: ".lit" from above, ".glow" from the middle into nothing, ".fade" downwards into
// nothing.
class Palette {
public:
    explicit Palette(const Path& file);

    // "rrggbb" of a colour or tone, named without the "$".
    std::string digits(const std::string& name) const;

    // The SVG elements with every "$name" replaced, behind the gradients that they use.
    std::string paint(const std::string& elements) const;

private:
    using Rgb = std::array<int, 3>;

    const Rgb& find(const std::string& color) const;
    std::string gradient(const std::string& name) const;  // empty for a plain colour

    std::map<std::string, Rgb> colors;
};

}  // namespace demo
