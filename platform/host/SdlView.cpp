/*
 * Gives the game a window with an OpenGL ES 2 context and turns what was drawn into pixels or a
 * PNG file. Opening goes from the video subsystem through the attributes and the window to the
 * context, and the destructor undoes it in reverse. While the view isn't watched, drawing is bound
 * to a framebuffer of one pixel and swapping becomes a mere flush.
 */
#include "host/SdlView.h"

#include <GLES2/gl2.h>
#include <SDL.h>
#include <SDL_image.h>

#include <algorithm>

// Read only by the address sanitizer. It guesses the extent of a loaded GL driver's thread-local blocks from where they
// happen to lie, and a wrong guess crashes the leak check at exit. The blocks are searched without the guess, too.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }

namespace host {

namespace {

// The video subsystem must be running, since SDL has no current driver to name before that.
bool isDriverVisible() {
    const std::string driver = SDL_GetCurrentVideoDriver();
    return driver != "offscreen" && driver != "dummy";
}

// A framebuffer of one pixel. It goes with the context.
GLuint makePixelBuffer() {
    GLuint pixel = 0, buffer = 0;
    glGenRenderbuffers(1, &pixel);
    glBindRenderbuffer(GL_RENDERBUFFER, pixel);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_RGB565, 1, 1);
    glGenFramebuffers(1, &buffer);
    glBindFramebuffer(GL_FRAMEBUFFER, buffer);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, pixel);
    return buffer;
}

// Where a window of that size stands on the main screen.
SDL_Rect fitOnScreen(int width, int height, SdlView::Place place) {
    SDL_Rect room;
    if (SDL_GetDisplayUsableBounds(0, &room) != 0) {
        // Without known bounds the window keeps its full size, and SDL centres it.
        return {SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height};
    }
    // The width is halved first, so the right half begins one halved width further on.
    if (place != SdlView::Place::centre) room.w /= 2;
    if (place == SdlView::Place::right) room.x += room.w;

    constexpr double share = 0.92;  // the rest is for the window's title and borders
    // A window of 960 by 640 on a free area of 1920 by 1080 keeps its size in the centre, as 1.0
    // is the smallest of the three. On the left it has 960 to fit in, so the scale is 0.92 and it
    // becomes 883 by 588, at 38,246. One scale for both sides keeps the shape.
    const double scale = std::min({1.0, share * room.w / width, share * room.h / height});
    width = static_cast<int>(width * scale);
    height = static_cast<int>(height * scale);
    return {room.x + (room.w - width) / 2, room.y + (room.h - height) / 2, width, height};
}

}  // namespace

SdlView* SdlView::create(const std::string& title, int width, int height, Place place) {
    return engine::createAutoreleased<SdlView>([&](SdlView* view) {
        if (view->open(title, width, height, place)) return true;
        engine::hooks().log(std::string("No window with OpenGL ES 2: ") + SDL_GetError());
        return false;
    });
}

bool SdlView::hasScreen() {
    if (!SDL_getenv("DISPLAY") && !SDL_getenv("WAYLAND_DISPLAY")) return false;  // or the search for one complains
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
    const bool visible = isDriverVisible();
    // SDL counts starts and quits of a subsystem, so this leaves a view that is already open
    // alone.
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return visible;
}

bool SdlView::isOnScreen() const { return isDriverVisible(); }

bool SdlView::open(const std::string& title, int width, int height, Place place) {
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // or a click that is read with the gain of focus is lost
    const ContextAttributes& bits = getContextAttributes();
    // SDL chooses the window's pixel format from these, so they have to be set before the window
    // is made.
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 2);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_RED_SIZE, bits.red);
    SDL_GL_SetAttribute(SDL_GL_GREEN_SIZE, bits.green);
    SDL_GL_SetAttribute(SDL_GL_BLUE_SIZE, bits.blue);
    SDL_GL_SetAttribute(SDL_GL_ALPHA_SIZE, bits.alpha);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, bits.depth);
    SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, bits.stencil);
    // Without a visible screen nothing has to fit, and the frame keeps exactly the size asked for.
    const SDL_Rect frame = isOnScreen() ? fitOnScreen(width, height, place) : SDL_Rect{0, 0, width, height};
    window =
        SDL_CreateWindow(title.c_str(), frame.x, frame.y, frame.w, frame.h, SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE);
    if (!window) return false;
    context = SDL_GL_CreateContext(window);
    engine::GLState::contextChanged();
    return context != nullptr;
}

SdlView::~SdlView() {
    // The context goes before the window it was made for.
    if (context) SDL_GL_DeleteContext(context);
    engine::GLState::contextChanged();
    if (window) SDL_DestroyWindow(window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

engine::Size SdlView::getFrameSize() const {
    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(window, &width, &height);
    return {static_cast<float>(width), static_cast<float>(height)};
}

void SdlView::makeCurrent(bool value) { SDL_GL_MakeCurrent(window, value ? context : nullptr); }

void SdlView::setWatched(bool value) {
    watched = value;
    // Made when first needed and then kept for later switches. The context must be current here.
    if (!watched && pixelBuffer == 0) pixelBuffer = makePixelBuffer();
    // Framebuffer 0 is the window's own.
    glBindFramebuffer(GL_FRAMEBUFFER, watched ? 0 : pixelBuffer);
}

// Unwatched there is nothing to show, but the flush still sends the commands on their way.
void SdlView::swapBuffers() { watched ? SDL_GL_SwapWindow(window) : glFlush(); }
void SdlView::setTextInput(bool value) { value ? SDL_StartTextInput() : SDL_StopTextInput(); }

std::vector<uint8_t> SdlView::readPixels() const {
    const engine::Size frame = getFrameSize();
    const int width = static_cast<int>(frame.width), height = static_cast<int>(frame.height);
    const size_t row = static_cast<size_t>(width) * 4;
    std::vector<uint8_t> pixels(row * static_cast<size_t>(height));
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    // Reads whichever framebuffer is bound. Rows of four-byte pixels meet the alignment of 4
    // without padding, so the vector's size is exact.
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    // GL delivers the bottom row first, so rows are swapped from both ends towards the middle.
    // With three rows the first and last change places, then top meets bottom and the middle one
    // stays.
    for (size_t top = 0, bottom = pixels.size(); top + row < bottom; top += row) {
        bottom -= row;
        std::swap_ranges(pixels.data() + top, pixels.data() + top + row, pixels.data() + bottom);
    }
    return pixels;
}

bool SdlView::savePng(const std::string& file) const {
    std::vector<uint8_t> pixels = readPixels();
    // Alpha left over from blending would make parts of the picture transparent.
    for (size_t i = 3; i < pixels.size(); i += 4) pixels[i] = 255;
    const engine::Size frame = getFrameSize();
    const int width = static_cast<int>(frame.width), height = static_cast<int>(frame.height);
    // The surface borrows the pixels without copying them, so the vector must live until the
    // surface is freed.
    SDL_Surface* surface =
        SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), width, height, 32, width * 4, SDL_PIXELFORMAT_RGBA32);
    const bool saved = surface && IMG_SavePNG(surface, file.c_str()) == 0;
    SDL_FreeSurface(surface);
    return saved;
}

}  // namespace host
