#pragma once

#include <string>
#include <vector>

namespace host {

// What a person would do, written down for a run without one. A line holds the frame in which something begins, from 1
// up, and what it is; places are pixels of the window, y down:
//   12 tap 480 320                 down in frame 12, up in the next one
//   20 drag 100 300 500 300 8      one move a frame, 8 of them (10 unless told), then up
//   40 back                        the Back key
//   44 type two words              the rest of the line, on the keyboard
//   46 backspace
//   48 enter
//   50 background                  as if the window was minimised
//   60 foreground
// A "#" begins a comment.
struct Script {
    struct Step {
        enum Kind { down, move, up, back, type, backspace, background, foreground };
        int frame;
        Kind kind;
        float x, y;
        std::string text;
    };

    // "" or what is wrong with it.
    std::string load(const std::string& file);

    std::vector<Step> steps;  // by frame, then as written
};

}  // namespace host
