#pragma once

#include <functional>
#include <string>

namespace engine {

class AudioBackendInterface;
class EventDispatcher;
class GLView;

// What the game plugs into the engine, which never includes a header of the game. Every member has a default, so the
// engine runs alone. Set at start-up, before other threads exist.
struct Hooks {
    // The file to load for the name of a picture; any text, also one that names no file.
    std::function<std::string(const std::string& name)> resolveImage;

    // All roots and trigonometry of the engine's geometry, so that the game can give every device the same bits.
    struct Math {
        double (*sqrt)(double);
        double (*sin)(double);
        double (*cos)(double);
        float (*sinf)(float);
        float (*cosf)(float);
        float (*tan)(float);
        float (*acos)(float);
        float (*atan2)(float y, float x);
    } math;

    // Called from any thread.
    std::function<void(const std::string& text)> log;
    std::function<void(const char* file, const char* func, int line, const std::string& text)> onAssert;

    // Around the dispatch of each single touch to all its listeners.
    std::function<void(EventDispatcher*)> beforeTouch;
    std::function<void(EventDispatcher*)> afterTouch;

    std::function<AudioBackendInterface*()> createAudioBackend;     // null: no sound
    std::function<GLView*(const std::string& title)> createGLView;  // null: a view without GL

    // For the game, from a host whose frames don't take real time: seconds since 1970, on any thread.
    double (*wallClock)() = nullptr;

    Hooks();
};

Hooks& hooks();

}  // namespace engine

// ENGINE_ASSERT(index < size, "bad index " + std::to_string(index)): reports when the condition does not hold. The
// program goes on, so the safe path stands right below it.
#define ENGINE_ASSERT(condition, text)                                                      \
    do {                                                                                    \
        if (!(condition)) ::engine::hooks().onAssert(__FILE__, __func__, __LINE__, (text)); \
    } while (false)
