// The desktop program: it runs the game that it is linked with on a Device, for a person or for a script.

#include <SDL.h>

#include <cstdio>
#include <filesystem>
#include <iostream>
#include <map>

#include "host/Device.h"
#include "host/Script.h"

namespace {

using engine::EventTouch;
using host::Device;
using host::Script;

constexpr char usage[] = R"(Options:
  --size WxH        of the window, in pixels (960x640); smaller when the screen is
  --place SIDE      left or right: the window takes that half of the screen
  --data DIR        the folder that holds assets/ (this one)
  --home DIR        where the game keeps its files (a scratch folder below /tmp)
  --frames N        ends after so many frames
  --dt SECONDS      every frame takes as long, whatever the clock says, and none waits for it
  --shot N:FILE.png writes what frame N shows; may be given several times
  --script FILE     taps and keys by frame
Without a screen: SDL_VIDEODRIVER=offscreen; to keep it quiet: SDL_AUDIODRIVER=dummy
)";

// Extends the device's own options, so that run can hand the same object to Device::create and
// still read its own part.
struct Options : Device::Options {
    int frames = 0;  // 0: no end
    // By frame, so the first entry is the next one due. A second --shot for the same frame
    // replaces the first.
    std::map<int, std::string> shots;
    Script script;

    std::string read(int count, char** words);  // "" or what is wrong
};

std::string Options::read(int count, char** words) {
    // Words go in pairs from words[1] on, as words[0] is the program. A name at the very end gets
    // an empty value, which leaves good false or fails the checks below.
    for (int i = 1; i < count; i += 2) {
        const std::string name = words[i], value = i + 1 < count ? words[i + 1] : "";
        char rest = 0;
        int frame = 0, length = 0;
        bool good = !value.empty();
        if (name == "--size") {
            // The trailing %c catches leftovers: "960x640" fills two values and passes, "960x640a"
            // fills three and is refused. --frames and --dt use the same trick with one value.
            good = std::sscanf(value.c_str(), "%dx%d%c", &width, &height, &rest) == 2 && width > 0 && height > 0;
        } else if (name == "--place") {
            good = value == "left" || value == "right";
            place = value == "left" ? host::SdlView::Place::left : host::SdlView::Place::right;
        } else if (name == "--data") {
            data = value;
        } else if (name == "--home") {
            home = value;
        } else if (name == "--frames") {
            good = std::sscanf(value.c_str(), "%d%c", &frames, &rest) == 1 && frames > 0;
        } else if (name == "--dt") {
            good = std::sscanf(value.c_str(), "%f%c", &dt, &rest) == 1 && dt >= 0;
        } else if (name == "--shot") {
            // %n stores how many characters were read and does not count in the result. For
            // "60:a.png" the result is 1 and length is 3, so the file name starts at "a.png".
            // Without the colon length stays 0, and "60:" has nothing after it; both are refused.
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

void play(Device& device, const Script::Step& step) {
    switch (step.kind) {
        case Script::Step::down:
            return device.touch(EventTouch::began, step.x, step.y);
        case Script::Step::move:
            return device.touch(EventTouch::moved, step.x, step.y);
        case Script::Step::up:
            return device.touch(EventTouch::ended, step.x, step.y);
        case Script::Step::back:
            return device.pressBack();
        case Script::Step::type:
            return device.getView().handleText(step.text);
        case Script::Step::backspace:
            return device.getView().handleBackspace();
        case Script::Step::background:
            return device.setBackground(true);
        case Script::Step::foreground:
            return device.setBackground(false);
    }
}

// Gives the exit code: 2 when the options or the screen don't allow a run, 1 when the start fails
// or a picture is missing, otherwise 0.
int run(Options& options) {
    const std::unique_ptr<Device> device = Device::create(options);
    if (!device) return 2;
    // Without a frame limit only closing the window ends the loop, and nobody could close this
    // one.
    if (options.frames == 0 && !device->getView().isOnScreen()) {
        std::cerr << "There is no screen to open a window on. For a picture instead: --frames 60 --shot 60:FILE.png\n";
        return 2;
    }
    if (!device->start()) return 1;

    int frame = 0;
    bool saved = true;
    engine::EventDispatcher* events = engine::Director::getInstance()->getEventDispatcher();
    // Pictures are taken right after drawing, because the view can only read what was drawn since
    // the last swap. The listener refers to local variables of this function.
    events->addCustomListener(engine::Director::EVENT_AFTER_DRAW, [&](engine::Event*) {
        const auto shot = options.shots.begin();
        // A shot is due from its frame on, so one whose frame sent no such event is taken at the
        // next.
        if (shot == options.shots.end() || shot->first > frame) return;
        saved &= device->getView().savePng(shot->second);
        // What is still in the map after the loop was never attempted, and is reported there.
        options.shots.erase(shot);
    });

    // Walks the steps once and in order, so they have to be sorted by frame: a step for frame 9
    // holds back everything behind it until then.
    auto step = options.script.steps.begin();
    while (!device->isClosed() && (options.frames == 0 || frame < options.frames)) {
        ++frame;
        device->readEvents();
        // Played before the frame is drawn, so that frame N already shows what its steps did.
        // Several steps may share a frame.
        for (; step != options.script.steps.end() && step->frame <= frame; ++step) play(*device, *step);
        device->frame();
    }
    device->stop();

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
    // The window is named after the program: "build/game" gives "Game".
    options.title = std::filesystem::path(words[0]).filename().string();
    options.title[0] = static_cast<char>(std::toupper(options.title[0]));
    // The device is gone by the time the process ends, since run owns it and has returned.
    host::exitProcess(run(options));
}
