/*
 * Reads a script into a flat list of steps, unfolding a tap or a drag into single downs, moves and
 * ups. The first bad line stops the reading and is returned with its file and number. Steps are
 * appended to those already there, and sorted only when the whole file was good.
 */
#include "host/Script.h"

#include <algorithm>
#include <fstream>
#include <sstream>

namespace host {

std::string Script::load(const std::string& file) {
    std::ifstream stream(file);
    if (!stream) return "can't read " + file;
    std::string line;
    for (int number = 1; std::getline(stream, line); ++number) {
        std::istringstream words(line.substr(0, line.find('#')));
        int frame = 0, moves = 10;
        std::string what, rest;
        float x = 0, y = 0, toX = 0, toY = 0;
        if (!(words >> std::ws) || words.eof()) continue;
        words >> frame >> what;
        const auto add = [&](int after, Step::Kind kind, float atX, float atY) {
            steps.push_back({frame + after, kind, atX, atY, ""});
        };
        // A missing or unreadable number leaves 0 in frame, so this catches it as well.
        bool good = frame > 0;
        if (what == "tap") {
            good &= !(words >> x >> y).fail();
            add(0, Step::down, x, y);
            add(1, Step::up, x, y);
        } else if (what == "drag") {
            good &= !(words >> x >> y >> toX >> toY).fail();
            // Nothing after the four places means that the count was left out, and moves stays 10.
            if (good && !(words >> std::ws).eof()) good = !(words >> moves).fail() && moves > 0 && moves < 100000;
            add(0, Step::down, x, y);
            for (int i = 1; good && i <= moves; ++i) {
                const float part = static_cast<float>(i) / static_cast<float>(moves);
                // In "20 drag 100 300 500 300 8" the first move is in frame 21 at x 150, the
                // eighth in frame 28 at 500, and the finger lifts in frame 29.
                add(i, Step::move, x + (toX - x) * part, y + (toY - y) * part);
            }
            add(moves + 1, Step::up, toX, toY);
        } else if (what == "back") {
            add(0, Step::back, 0, 0);
        } else if (what == "type") {
            add(0, Step::type, 0, 0);
            std::string& text = steps.back().text;
            good &= !std::getline(words >> std::ws, text).fail();
            text.erase(text.find_last_not_of(" \t\r") + 1);
        } else if (what == "enter") {
            steps.push_back({frame, Step::type, 0, 0, "\n"});
        } else if (what == "backspace") {
            add(0, Step::backspace, 0, 0);
        } else if (what == "background") {
            add(0, Step::background, 0, 0);
        } else if (what == "foreground") {
            add(0, Step::foreground, 0, 0);
        } else {
            good = false;
        }
        // A word left over spoils the line too.
        if (!good || words >> rest) return file + ":" + std::to_string(number) + ": " + line;
    }
    // Stable, so steps of one frame keep their written order.
    std::stable_sort(steps.begin(), steps.end(), [](const Step& a, const Step& b) { return a.frame < b.frame; });
    return "";
}

}  // namespace host
