#pragma once

#include <chrono>
#include <memory>
#include <string>

#include "engine/Director.h"
#include "host/SdlView.h"

namespace host {

// Plays the phone for the game that the program is linked with: its Java side, its screen, a finger and the keys. The
// game brings applicationEntry() and the natives of the renderer class. One to a process.
class Device {
public:
    struct Options {
        std::string title;
        int width = 960, height = 640;  // pixels; a screen that is too small shrinks both alike
        SdlView::Place place = SdlView::Place::centre;
        std::string data;  // the folder that holds assets/; empty: the current one
        std::string home;  // where the game keeps its files; empty: a scratch folder
        float dt = -1;     // seconds that each frame takes for the game, whose clock then follows; below 0: real time
    };

    // Loads the game and opens its window. Null, with a line on stderr, when that can't be done.
    static std::unique_ptr<Device> create(const Options& options);
    bool start();  // false: the game refuses to launch
    void stop();

    void readEvents();      // what a person has done to the window
    void frame();           // in real time it returns when the next one is due
    bool isClosed() const;  // by a person or by the game
    SdlView& getView() const { return view; }

    void touch(engine::EventTouch::Code code, float x, float y);  // pixels, y down
    void pressBack();
    void setBackground(bool value);
    bool isInBackground() const { return background; }

private:
    Device(SdlView& view, float dt) : view(view), dt(dt) {}

    SdlView& view;  // the director's
    const float dt;
    std::chrono::steady_clock::time_point due = std::chrono::steady_clock::now();  // of the next frame
    bool background = false;
    bool down = false;           // the finger
    float lastX = 0, lastY = 0;  // where it was
};

// Ends the process. Threads of the game work to the very end, as on a phone: nothing is taken apart below them.
[[noreturn]] void exitProcess(int code);

}  // namespace host
