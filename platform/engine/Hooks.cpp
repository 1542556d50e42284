/*
 * Gives the function hooks and the maths table their defaults when hooks() is first called, and
 * returns that one shared instance from then on. wallClock stays null, so test it before a call.
 */
#include "engine/Hooks.h"

#include <cmath>
#include <cstdio>

#include "engine/Files.h"

namespace engine {

Hooks::Hooks() {
    resolveImage = [](const std::string& name) { return FileUtils::getInstance()->fullPathForFilename(name); };
    // The pointer types pick the double overloads of std::sqrt, std::sin and std::cos.
    math = {std::sqrt, std::sin, std::cos, ::sinf, ::cosf, ::tanf, ::acosf, ::atan2f};
    log = [](const std::string& text) { std::fprintf(stderr, "%s\n", text.c_str()); };
    onAssert = [](const char* file, const char* func, int line, const std::string& text) {
        std::fprintf(stderr, "ASSERT: %s (%s, %s:%d)\n", text.c_str(), func, file, line);
    };
    beforeTouch = afterTouch = [](EventDispatcher*) {};
    createAudioBackend = [] { return nullptr; };
    createGLView = [](const std::string&) { return nullptr; };
}

Hooks& hooks() {
    static Hooks& instance = *new Hooks;  // never destroyed: other threads may log to the very end
    return instance;
}

}  // namespace engine
