// The desktop program: it plays the device for the game that it is linked with.

#include <SDL.h>
#include <jni.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <map>
#include <thread>

#include "engine/Director.h"
#include "engine/Files.h"
#include "host/Script.h"
#include "host/SdlView.h"
#include "java/Answers.h"
#include "java/JniHelper.h"
#include "java/Machine.h"

// What the game exports.
extern "C" {
void applicationEntry();  // makes the engine::Application
void Java_org_vexel_lib_VexelRenderer_nativeSurfaceCreated(JNIEnv*, jclass);
void Java_org_vexel_lib_VexelRenderer_nativeStartGame(JNIEnv*, jclass);
void Java_org_vexel_lib_VexelRenderer_nativeStopGame(JNIEnv*, jclass);
}

namespace {

using engine::EventTouch;
using host::Script;

constexpr char usage[] = R"(Options:
  --size WxH        of the window, in pixels (960x640)
  --data DIR        the folder that holds assets/ (this one)
  --home DIR        where the game keeps its files; no dot in its path (a scratch folder below /tmp)
  --frames N        ends after so many frames
  --dt SECONDS      every frame takes as long, whatever the clock says, and none waits for it
  --shot N:FILE.png writes what frame N shows; may be given several times
  --script FILE     taps and keys by frame
Without a screen: SDL_VIDEODRIVER=offscreen; to keep it quiet: SDL_AUDIODRIVER=dummy
)";

struct Options {
    int width = 960, height = 640;
    std::string data, home;
    int frames = 0;  // 0: no end
    float dt = -1;   // below 0: real time
    std::map<int, std::string> shots;
    Script script;

    std::string read(int count, char** words);  // "" or what is wrong
};

std::string Options::read(int count, char** words) {
    for (int i = 1; i < count; i += 2) {
        const std::string name = words[i], value = i + 1 < count ? words[i + 1] : "";
        char rest = 0;
        int frame = 0, length = 0;
        bool good = !value.empty();
        if (name == "--size") {
            good = std::sscanf(value.c_str(), "%dx%d%c", &width, &height, &rest) == 2 && width > 0 && height > 0;
        } else if (name == "--data") {
            data = value;
        } else if (name == "--home") {
            home = value;
        } else if (name == "--frames") {
            good = std::sscanf(value.c_str(), "%d%c", &frames, &rest) == 1 && frames > 0;
        } else if (name == "--dt") {
            good = std::sscanf(value.c_str(), "%f%c", &dt, &rest) == 1 && dt >= 0;
        } else if (name == "--shot") {
            good = std::sscanf(value.c_str(), "%d:%n", &frame, &length) == 1 && frame > 0 && length > 0 &&
                   value.size() > static_cast<size_t>(length);
            // Seen from here, wherever the data is.
            if (good) shots[frame] = std::filesystem::absolute(value.substr(static_cast<size_t>(length))).string();
        } else if (name == "--script") {
            const std::string error = script.load(value);
            if (!error.empty()) return error;
        } else {
            good = false;
        }
        if (!good) return "can't understand " + name + " " + value;
    }
    return "";
}

// The window, the finger and the keys.
class Device {
public:
    Device(engine::GLView& view, engine::Application& application) : view(view), application(application) {}

    void readEvents();
    void play(const Script::Step& step);

    bool closed = false;

private:
    void finger(EventTouch::Code code, float x, float y) {
        const int id = 0;
        view.handleTouches(code, 1, &id, &x, &y);
        down = code == EventTouch::began || (down && code == EventTouch::moved);
        lastX = x;
        lastY = y;
    }
    void pressBack(bool pressed) { view.handleKey(engine::EventDispatcher::keyBack, pressed); }
    void setBackground(bool value);

    engine::GLView& view;
    engine::Application& application;
    bool background = false;
    bool down = false;           // the finger
    float lastX = 0, lastY = 0;  // pixels, y down
};

void Device::setBackground(bool value) {
    if (background == value) return;
    if (value && down) finger(EventTouch::cancelled, lastX, lastY);
    background = value;
    value ? application.applicationDidEnterBackground() : application.applicationWillEnterForeground();
}

void Device::readEvents() {
    // A mouse reports far more moves than there are frames: the last one counts.
    bool moved = false;
    float x = 0, y = 0;
    const auto move = [&] {
        if (std::exchange(moved, false) && down) finger(EventTouch::moved, x, y);
    };
    SDL_Event event;
    while (SDL_PollEvent(&event)) {
        if (event.type == SDL_QUIT) {
            closed = true;
        } else if (event.type == SDL_MOUSEMOTION) {
            moved = true;
            x = static_cast<float>(event.motion.x);
            y = static_cast<float>(event.motion.y);
        } else if (event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP) {
            if (event.button.button != SDL_BUTTON_LEFT) continue;
            move();
            finger(event.type == SDL_MOUSEBUTTONDOWN ? EventTouch::began : EventTouch::ended,
                   static_cast<float>(event.button.x), static_cast<float>(event.button.y));
        } else if (event.type == SDL_KEYDOWN || event.type == SDL_KEYUP) {
            const SDL_Keycode key = event.key.keysym.sym;
            if ((key == SDLK_ESCAPE || key == SDLK_AC_BACK) && !event.key.repeat) pressBack(event.type == SDL_KEYDOWN);
            if (event.type == SDL_KEYDOWN && key == SDLK_BACKSPACE) view.handleBackspace();
            if (event.type == SDL_KEYDOWN && (key == SDLK_RETURN || key == SDLK_KP_ENTER)) view.handleText("\n");
        } else if (event.type == SDL_TEXTINPUT) {
            view.handleText(event.text.text);
        } else if (event.type == SDL_WINDOWEVENT) {
            if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) setBackground(true);
            if (event.window.event == SDL_WINDOWEVENT_RESTORED) setBackground(false);
            if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) {
                engine::Director::getInstance()->setProjection2D();
                application.applicationScreenSizeChanged(event.window.data1, event.window.data2);
            }
        }
    }
    move();
}

void Device::play(const Script::Step& step) {
    switch (step.kind) {
        case Script::Step::down:
            return finger(EventTouch::began, step.x, step.y);
        case Script::Step::move:
            return finger(EventTouch::moved, step.x, step.y);
        case Script::Step::up:
            return finger(EventTouch::ended, step.x, step.y);
        case Script::Step::back:
            pressBack(true);
            return pressBack(false);
        case Script::Step::type:
            return view.handleText(step.text);
        case Script::Step::backspace:
            return view.handleBackspace();
        case Script::Step::background:
            return setBackground(true);
        case Script::Step::foreground:
            return setBackground(false);
    }
}

// Every device has a loudspeaker, and the game counts on it. Without a sound card it gets one that nobody hears.
void provideSoundOutput() {
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
        SDL_AudioSpec anything{};
        const SDL_AudioDeviceID device = SDL_OpenAudioDevice(nullptr, 0, &anything, nullptr, 0);
        if (device != 0) return SDL_CloseAudioDevice(device);
    }
    const std::string reason = SDL_GetError();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return;  // the game will report it
    std::cerr << "No sound (" << reason << "): playing silently on the " << SDL_GetCurrentAudioDriver() << " driver\n";
}

int run(Options& options, const std::string& title) {
    engine::FileUtils* files = engine::FileUtils::getInstance();
    if (!options.home.empty()) files->setWritablePath(options.home);
    if (!options.data.empty() && chdir(options.data.c_str()) != 0) {
        std::cerr << "No folder " << options.data << "\n";
        return 2;
    }

    static std::atomic<bool> closed{false};  // by the game, from any thread
    java::installAnswers({files->getWritablePath(), "", [] { closed = true; }});
    provideSoundOutput();
    applicationEntry();
    engine::Application* application = engine::Application::getInstance();
    application->initContextAttributes();
    host::SdlView* view = host::SdlView::create(title, options.width, options.height);
    if (!view) return 1;
    if (options.frames == 0 && !view->isOnScreen()) {
        std::cerr << "There is no screen to open a window on. For a picture instead: --frames 60 --shot 60:FILE.png\n";
        return 2;
    }
    engine::Director* director = engine::Director::getInstance();
    director->setGLView(view);
    engine::hooks().createGLView = [=](const std::string&) { return view; };  // there is only this one
    if (!application->applicationDidFinishLaunching()) return 1;
    JNIEnv* java = java::JniHelper::getEnv();
    Java_org_vexel_lib_VexelRenderer_nativeSurfaceCreated(java, nullptr);
    Java_org_vexel_lib_VexelRenderer_nativeStartGame(java, nullptr);

    int frame = 0;
    bool saved = true;
    director->getEventDispatcher()->addCustomListener(engine::Director::EVENT_AFTER_DRAW, [&](engine::Event*) {
        const auto shot = options.shots.begin();
        if (shot == options.shots.end() || shot->first > frame) return;
        saved &= view->savePng(shot->second);
        options.shots.erase(shot);
    });

    Device device(*view, *application);
    auto step = options.script.steps.begin();
    auto due = std::chrono::steady_clock::now();
    while (!closed && !device.closed && (options.frames == 0 || frame < options.frames)) {
        ++frame;
        device.readEvents();
        for (; step != options.script.steps.end() && step->frame <= frame; ++step) device.play(*step);
        java::Machine::get().runLater();
        if (options.dt >= 0) {
            director->mainLoop(options.dt);
            continue;
        }
        director->mainLoop();
        using Clock = std::chrono::steady_clock;
        const std::chrono::duration<double> interval(director->getAnimationInterval());
        due = std::max(Clock::now(), due + std::chrono::duration_cast<Clock::duration>(interval));
        std::this_thread::sleep_until(due);
    }
    Java_org_vexel_lib_VexelRenderer_nativeStopGame(java, nullptr);

    for (const auto& shot : options.shots) std::cerr << "There was no frame " << shot.first << " to write\n";
    if (!saved) std::cerr << "Can't write a picture: " << SDL_GetError() << "\n";
    return saved && options.shots.empty() ? 0 : 1;
}

}  // namespace

int main(int count, char** words) {
    Options options;
    const std::string error = options.read(count, words);
    if (!error.empty()) {
        std::cerr << error << "\n" << usage;
        return 2;
    }
    std::string title = std::filesystem::path(words[0]).filename().string();
    title[0] = static_cast<char>(std::toupper(title[0]));
    const int result = run(options, title);
    // Threads of the game work to the very end, as on a device: nothing is taken apart below them.
    std::cout.flush();
    std::fflush(nullptr);
    std::_Exit(result);
}
