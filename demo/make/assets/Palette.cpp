/*
 * Keeps named colours as RGB numbers and puts them into SVG text. paint finds each "$name" and
 * asks gradient for a definition; if that is empty, the name is a colour or tone and digits writes
 * it out. Both rely on find, which throws for a name that the palette lacks.
 */
#include "Palette.h"

#include <fmt/core.h>

#include <algorithm>
#include <stdexcept>

#include "sources/Sources.h"

namespace demo {
namespace {

// "sea.dark" gives "sea" and "dark".
std::pair<std::string, std::string> split(const std::string& name) {
    // Without a dot, npos makes the first part the whole name, and the second is empty.
    const size_t dot = name.find('.');
    return {name.substr(0, dot), dot == std::string::npos ? "" : name.substr(dot + 1)};
}

std::string stop(int percent, const std::string& digits, double opacity = 1) {
    return fmt::format(R"(<stop offset="{}%" stop-color="#{}" stop-opacity="{}"/>)", percent, digits, opacity);
}

}  // namespace

Palette::Palette(const Path& file) {
    for (const auto& color : readJson(file)) {
        // Red, green and blue are two hex digits each: "1a2b3c" becomes 26, 43 and 60.
        const int rgb = std::stoi(color.second.stringValue(), nullptr, 16);
        colors[color.first] = {rgb >> 16, rgb >> 8 & 0xFF, rgb & 0xFF};
    }
}

const Palette::Rgb& Palette::find(const std::string& color) const {
    const auto found = colors.find(color);
    if (found == colors.end()) throw std::runtime_error("the palette has no colour \"" + color + '"');
    return found->second;
}

std::string Palette::digits(const std::string& name) const {
    const auto [color, tone] = split(name);
    Rgb rgb = find(color);
    if (!tone.empty()) {
        if (tone != "light" && tone != "dark") throw std::runtime_error("unknown tone \"" + name + '"');
        const Rgb& towards = find(tone == "light" ? "white" : "ink");
        // Goes 35 percent of the way, in whole numbers that round towards the start: 100 towards
        // 255 gives 100 + 54 = 154, and 100 towards 20 gives 72.
        for (size_t i = 0; i < rgb.size(); i++) rgb[i] += (towards[i] - rgb[i]) * 35 / 100;
    }
    return fmt::format("{:02x}{:02x}{:02x}", rgb[0], rgb[1], rgb[2]);
}

std::string Palette::gradient(const std::string& name) const {
    const auto [color, kind] = split(name);
    const std::string own = digits(color);
    const auto downwards = [&name](const std::string& stops) {
        return fmt::format(R"(<linearGradient id="{}" x1="0%" y1="0%" x2="0%" y2="100%">{}</linearGradient>)", name,
                           stops);
    };
    if (kind == "lit") {
        return downwards(stop(0, digits(color + ".light")) + stop(25, own) + stop(60, own) +
                         stop(100, digits(color + ".dark")));
    }
    if (kind == "fade") return downwards(stop(0, own) + stop(100, own, 0));
    // Tones and plain colours end here. So does a misspelled kind, which paint then passes to
    // digits, where it throws as an unknown tone.
    if (kind != "glow") return "";
    return fmt::format(R"(<radialGradient id="{}" cx="50%" cy="50%" r="50%">{}</radialGradient>)", name,
                       stop(0, own) + stop(50, own, 0.4) + stop(75, own, 0.12) + stop(100, own, 0));
}

std::string Palette::paint(const std::string& elements) const {
    std::map<std::string, std::string> gradients;
    std::string painted;
    size_t done = 0;
    for (size_t mark; (mark = elements.find('$', done)) != std::string::npos;) {
        painted.append(elements, done, mark - done);
        // A name runs up to the closing quote of its attribute, or to the end of the text if there
        // is none.
        done = std::min(elements.find('"', mark), elements.size());
        const std::string name = elements.substr(mark + 1, done - mark - 1);
        // A gradient used many times is defined once, since its name is also its id.
        const auto [entry, isNew] = gradients.try_emplace(name);
        if (isNew) entry->second = gradient(name);
        painted += entry->second.empty() ? '#' + digits(name) : "url(#" + name + ')';
    }
    std::string definitions;
    for (const auto& entry : gradients) definitions += entry.second;
    return "<defs>" + definitions + "</defs>" + painted + elements.substr(done);
}

}  // namespace demo
