#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/Director.h"

struct SDL_Window;

namespace host {

// A window with the GL ES 2 context that the engine draws with. With SDL_VIDEODRIVER=offscreen there is only the
// picture. Textures and programs live in its context: a process has one such view.
class SdlView : public engine::GLView {
public:
    enum class Place { centre, left, right };  // on the screen

    // Pixels; a window that does not fit in its place is made smaller, in the same shape. Null without GL, with a log
    // line.
    static SdlView* create(const std::string& title, int width, int height, Place place = Place::centre);
    ~SdlView() override;

    engine::Size getFrameSize() const override;
    void swapBuffers() override;
    void setTextInput(bool value) override;
    void makeCurrent(bool value);  // false: GL calls go nowhere
    // False: frames are drawn as ever, but into one pixel, and not shown. Without a graphics card, filling the window
    // is most of a frame's work.
    void setWatched(bool value);

    // What was drawn since the last swap.
    std::vector<uint8_t> readPixels() const;      // RGBA, rows from the top down
    bool savePng(const std::string& file) const;  // opaque, like the window

    static bool hasScreen();  // whether a window would be seen
    bool isOnScreen() const;  // false: nobody can see or close it
    SDL_Window* getWindow() const { return window; }

private:
    bool open(const std::string& title, int width, int height, Place place);

    SDL_Window* window = nullptr;
    void* context = nullptr;
    bool watched = true;
    unsigned pixelBuffer = 0;  // drawn to while nobody watches
};

}  // namespace host
