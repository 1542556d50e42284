/*
 * Sets up a process in which the game runs against an SDL window, then feeds it input and frames.
 * Device::create prepares folders, clock, Java answers, sound and view in an order that later
 * steps rely on, and start launches the application that applicationEntry made. After that
 * readEvents turns SDL events into touches, keys and text for the view, while frame advances the
 * director once. The closed flag and the frame clock belong to the whole process, not to a Device.
 */
#include "host/Device.h"

#include <SDL.h>
#include <fcntl.h>
#include <jni.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <thread>

#include "engine/Files.h"
#include "engine/Hooks.h"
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

namespace host {

namespace {

using engine::Application;
using engine::Director;
using engine::EventTouch;

// Any thread of the game may come to these.
std::atomic<bool> closed{false};
std::atomic<double> frameClock{0};  // seconds since 1970, as frames of a fixed length count them

// Makes the folder, and gives a path to it that the game can use; empty when it can't be made. The game cuts paths at
// their first dot, so a folder below one with a dot goes by the name of a descriptor, which stays open.
std::string openHome(const std::string& folder) {
    std::error_code error;
    const std::string path = std::filesystem::absolute(folder, error).lexically_normal().string();
    std::filesystem::create_directories(path, error);
    if (error) return "";
    if (path.find('.') == std::string::npos) return path;
    // With descriptor 5, /data/my.game becomes /proc/self/fd/5, which has no dot. Closing the
    // descriptor would break the path.
    const int descriptor = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    return descriptor < 0 ? "" : "/proc/self/fd/" + std::to_string(descriptor);
}

// Every device has a loudspeaker, and the game counts on it. Without a sound card it gets one that nobody hears.
void provideSoundOutput() {
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
        SDL_AudioSpec anything{};
        // Starting the subsystem can succeed where no device opens, so one is opened as a test and
        // closed at once. The subsystem stays up.
        const SDL_AudioDeviceID device = SDL_OpenAudioDevice(nullptr, 0, &anything, nullptr, 0);
        if (device != 0) return SDL_CloseAudioDevice(device);
    }
    // Copied now, because later SDL calls may replace the text.
    const std::string reason = SDL_GetError();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    // SDL reads this variable when the audio subsystem starts, hence the quit before it and the
    // second start after it.
    SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return;  // the game will report it
    std::cerr << "No sound (" << reason << "): playing silently on the " << SDL_GetCurrentAudioDriver() << " driver\n";
}

}  // namespace

std::unique_ptr<Device> Device::create(const Options& options) {
    engine::FileUtils* files = engine::FileUtils::getInstance();
    // This comes before the change of folder, so a relative home counts from where the program was
    // started.
    if (!options.home.empty()) {
        const std::string home = openHome(options.home);
        if (home.empty()) {
            std::cerr << "Can't make the folder " << options.home << "\n";
            return nullptr;
        }
        files->setWritablePath(home);
    }
    if (!options.data.empty() && chdir(options.data.c_str()) != 0) {
        std::cerr << "No folder " << options.data << "\n";
        return nullptr;
    }
    // The clock starts at the present time and from then on moves only by dt in frame(). It is
    // hooked up before applicationEntry, so the game's first reading already comes from it. A dt
    // of 0 counts as fixed too: time stands still.
    if (options.dt >= 0) {
        frameClock = std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
        engine::hooks().wallClock = [] { return frameClock.load(); };
    }

    java::installAnswers({files->getWritablePath(), "", [] { closed = true; }});
    provideSoundOutput();
    applicationEntry();
    // The view reads the context attributes while it opens, so the game states them first.
    Application::getInstance()->initContextAttributes();
    SdlView* view = SdlView::create(options.title, options.width, options.height, options.place);
    if (!view) {
        std::cerr << "No window with OpenGL ES 2: " << SDL_GetError() << "\n";
        return nullptr;
    }
    Director::getInstance()->setGLView(view);
    engine::hooks().createGLView = [=](const std::string&) { return view; };  // there is only this one
    // The constructor is private, which rules out std::make_unique.
    return std::unique_ptr<Device>(new Device(*view, options.dt));
}

bool Device::start() {
    if (!Application::getInstance()->applicationDidFinishLaunching()) return false;
    Java_org_vexel_lib_VexelRenderer_nativeSurfaceCreated(java::JniHelper::getEnv(), nullptr);
    Java_org_vexel_lib_VexelRenderer_nativeStartGame(java::JniHelper::getEnv(), nullptr);
    return true;
}

void Device::stop() { Java_org_vexel_lib_VexelRenderer_nativeStopGame(java::JniHelper::getEnv(), nullptr); }

// Moves are held back until the left button changes or the queue is empty. Three moves and a
// release thus give one move, to the third place, and then the end of the touch.
void Device::readEvents() {
    // A mouse reports far more moves than there are frames: the last one counts.
    bool moved = false;
    float x = 0, y = 0;
    const auto move = [&] {
        // The flag is cleared even with no finger down, so hovering is dropped and not saved up
        // for the next press.
        if (std::exchange(moved, false) && down) touch(EventTouch::moved, x, y);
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
            // The pending move goes out first, or the finger would travel after it was lifted.
            move();
            touch(event.type == SDL_MOUSEBUTTONDOWN ? EventTouch::began : EventTouch::ended,
                  static_cast<float>(event.button.x), static_cast<float>(event.button.y));
        } else if (event.type == SDL_KEYDOWN || event.type == SDL_KEYUP) {
            const SDL_Keycode key = event.key.keysym.sym;
            const bool pressed = event.type == SDL_KEYDOWN;
            // Holding the key down makes SDL repeat it; Back ignores the repeats, while Backspace
            // and Enter below accept them.
            if ((key == SDLK_ESCAPE || key == SDLK_AC_BACK) && !event.key.repeat) {
                view.handleKey(engine::EventDispatcher::keyBack, pressed);
            }
            if (pressed && key == SDLK_BACKSPACE) view.handleBackspace();
            if (pressed && (key == SDLK_RETURN || key == SDLK_KP_ENTER)) view.handleText("\n");
        } else if (event.type == SDL_TEXTINPUT) {
            view.handleText(event.text.text);
        } else if (event.type == SDL_WINDOWEVENT) {
            if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) setBackground(true);
            if (event.window.event == SDL_WINDOWEVENT_RESTORED) setBackground(false);
            if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) {
                Director::getInstance()->setProjection2D();
                Application::getInstance()->applicationScreenSizeChanged(event.window.data1, event.window.data2);
            }
        }
    }
    move();
}

void Device::frame() {
    Director* director = Director::getInstance();
    java::Machine::get().runLater();
    if (dt >= 0) {
        // The clock moves before the loop runs, so the game sees the new time throughout the
        // frame. Loading and storing are two separate steps here, which works because nothing else
        // writes the clock once create is done.
        frameClock = frameClock + dt;
        return director->mainLoop(dt);
    }
    director->mainLoop();
    using Clock = std::chrono::steady_clock;
    const std::chrono::duration<double> interval(director->getAnimationInterval());
    // Counting from the last due time, not from now, keeps the work of a frame from lengthening
    // the interval. With 16 ms and a last due time of 100, a frame done at 105 waits until 116.
    // One done at 130 doesn't wait, and 130 becomes the new base, so lost time isn't made up by a
    // burst of frames.
    due = std::max(Clock::now(), due + std::chrono::duration_cast<Clock::duration>(interval));
    std::this_thread::sleep_until(due);
}

bool Device::isClosed() const { return closed; }

void Device::touch(EventTouch::Code code, float x, float y) {
    const int id = 0;
    view.handleTouches(code, 1, &id, &x, &y);
    // A move keeps the finger down but can't put it down; an end or a cancel lifts it.
    down = code == EventTouch::began || (down && code == EventTouch::moved);
    lastX = x;
    lastY = y;
}

void Device::pressBack() {
    view.handleKey(engine::EventDispatcher::keyBack, true);
    view.handleKey(engine::EventDispatcher::keyBack, false);
}

void Device::setBackground(bool value) {
    // Asking twice for the same state does nothing, so the game hears the two calls in turn.
    if (background == value) return;
    // The touch is cancelled while the game is still in front, at the last known place, since no
    // release may follow.
    if (value && down) touch(EventTouch::cancelled, lastX, lastY);
    background = value;
    Application* application = Application::getInstance();
    value ? application->applicationDidEnterBackground() : application->applicationWillEnterForeground();
}

void exitProcess(int code) {
    // _Exit skips destructors and exit handlers and needn't flush streams, so both kinds of output
    // are flushed by hand.
    std::cout.flush();
    std::fflush(nullptr);
    std::_Exit(code);
}

}  // namespace host
