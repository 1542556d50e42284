/*
 * Cuts SVG files into named pieces of markup and puts them together again as pictures. Adding a
 * file strips its comments and stores the text between the tags with its view box. Rendering
 * expands the uses recursively, wraps the result in the outline style, lets the palette paint it
 * and hands a complete SVG to Picture. Tags are found by plain text search, not by an XML parser,
 * so the sources must keep to the forms searched for here.
 */
#include "Drawings.h"

#include <fmt/core.h>

#include <sstream>
#include <stdexcept>

namespace demo {
namespace {

constexpr size_t NOWHERE = std::string::npos;
constexpr int DEEPEST_USE = 16;

size_t expect(const std::string& text, const std::string& wanted, size_t from) {
    const size_t found = text.find(wanted, from);
    if (found == NOWHERE) throw std::runtime_error(wanted + " is missing after " + text.substr(from, 40));
    return found;
}

std::string attribute(const std::string& tag, const std::string& name, const std::string& otherwise = "") {
    // The leading space keeps a search for x from matching the end of viewBox or rx.
    const std::string opening = ' ' + name + "=\"";
    const size_t found = tag.find(opening);
    if (found == NOWHERE) return otherwise;
    const size_t value = found + opening.size();
    return tag.substr(value, expect(tag, "\"", value) - value);
}

void replaceAll(std::string& text, const std::string& old, const std::string& replacement) {
    // The search goes on behind the replacement, so replacing "$own" with itself ends too.
    for (size_t at = 0; (at = text.find(old, at)) != NOWHERE; at += replacement.size()) {
        text.replace(at, old.size(), replacement);
    }
}

std::string withoutComments(std::string text) {
    for (size_t at = 0; (at = text.find("<!--", at)) != NOWHERE;) text.erase(at, expect(text, "-->", at) + 3 - at);
    return text;
}

}  // namespace

Drawings::Drawings(const Path& art) : palette(art / "palette.json") { add(art / "shared.svg"); }

std::vector<std::string> Drawings::add(const Path& svg) {
    const std::string text = withoutComments(readFile(svg));
    // A single symbol makes the file a sheet, and its outer svg element is then passed over.
    const std::string element = text.find("<symbol") == NOWHERE ? "svg" : "symbol";
    std::vector<std::string> names;
    for (size_t at = 0; (at = text.find('<' + element, at)) != NOWHERE;) {
        const size_t inside = expect(text, ">", at) + 1;
        const std::string tag = text.substr(at, inside - at);
        // This also moves the search on: the closing tag begins with "</" and so can't be taken
        // for the next opening one.
        at = expect(text, "</" + element, inside);

        const std::string name = element == "svg" ? svg.stem().string() : attribute(tag, "id");
        Box box;
        // Without four readable numbers the drawing is still stored for use by others, but its
        // name isn't returned.
        if (std::istringstream(attribute(tag, "viewBox")) >> box.left >> box.top >> box.width >> box.height) {
            names.push_back(name);
        }
        // The map holds the drawings of all files added so far, so a name must be unique across
        // files, not just within one.
        if (!drawings.emplace(name, Drawing{box, text.substr(inside, at - inside)}).second) {
            throw std::runtime_error("two drawings are named \"" + name + '"');
        }
    }
    if (names.empty() && element == "svg") throw std::runtime_error(svg.string() + " has no view box");
    return names;
}

const Drawings::Drawing& Drawings::find(const std::string& name) const {
    const auto found = drawings.find(name);
    if (found == drawings.end()) throw std::runtime_error("no drawing is named \"" + name + '"');
    return found->second;
}

std::string Drawings::expand(const std::string& name, int depth) const {
    // Uses that lead back to themselves would recurse without end; depths 0 to 16 are allowed.
    if (depth > DEEPEST_USE) throw std::runtime_error('"' + name + "\" uses itself");
    const std::string& elements = find(name).elements;
    std::string expanded;
    size_t done = 0;
    for (size_t use; (use = elements.find("<use ", done)) != NOWHERE;) {
        expanded.append(elements, done, use - done);
        const size_t end = expect(elements, "/>", use);
        // The slice starts at the space after "<use", which attribute() needs to find the first
        // attribute.
        const std::string attributes = elements.substr(use + 4, end - use - 4);
        done = end + 2;

        std::string used = expand(attribute(attributes, "href", "#").substr(1), depth + 1);
        // A use without a color leaves "$own" standing, so that an enclosing use can still fill it
        // in.
        replaceAll(used, "$own", attribute(attributes, "color", "$own"));
        // The outer group takes over the attributes of the use, such as a fill or a transform. A
        // group ignores x and y, so the inner one turns them into a translation.
        expanded += fmt::format(R"svg(<g{}><g transform="translate({} {})">{}</g></g>)svg", attributes,
                                attribute(attributes, "x", "0"), attribute(attributes, "y", "0"), used);
    }
    return expanded + elements.substr(done);
}

Picture Drawings::render(const std::string& name, double zoom, double outline) const {
    const Box& view = box(name);
    if (view.width <= 0 || view.height <= 0) throw std::runtime_error('"' + name + "\" has no view box");
    const std::string outlined = fmt::format(
        R"(<g fill="none" stroke="$ink" stroke-width="{}" stroke-linejoin="round" stroke-linecap="round">{}</g>)",
        outline, expand(name, 0));
    // The outline is in drawing units and grows with the zoom: a view of 50 by 40 at zoom 2 gives
    // 100 by 80 pixels, and an outline of 3 becomes 6 wide. Painting comes last, so that it also
    // reaches the colors brought in by uses.
    return Picture::fromSvg(fmt::format(R"(<svg width="{}" height="{}" viewBox="{} {} {} {}">{}</svg>)",
                                        view.width * zoom, view.height * zoom, view.left, view.top, view.width,
                                        view.height, palette.paint(outlined)));
}

}  // namespace demo
