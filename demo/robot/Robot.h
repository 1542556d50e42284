#pragma once

#include <functional>
#include <memory>
#include <stdexcept>
#include <string>

#include "QK/QKString.h"
#include "UIExtensions/Windows/WindowManager/WindowManager.h"
#include "host/Device.h"

// A player's eyes and finger on the real game. It may look at anything, but acts only by touches and the Back key. It
// runs the frames itself, so what it does reads from top to bottom:
//
//     robot.waitFor<HubWindow>();
//     robot.tap("btnSettings");
//     robot.waitFor<SettingsWindow>();
//     robot.takePicture("settings");
//     robot.back();
//
// On a device whose frames have a fixed length it plays as fast as it can, but never outruns a server or a partner.
class Robot {
public:
    // What it has waited for has not come. Says what that was, and what is on the screen instead.
    struct Stuck : std::runtime_error {
        using runtime_error::runtime_error;
    };

    // Starts the game on a device that nobody sees or hears, with frames of a fixed length and always the same luck.
    // Throws when it can't.
    static std::unique_ptr<host::Device> startUnseen(host::Device::Options options);

    // The device has been started. Without a folder no pictures are taken.
    explicit Robot(host::Device& device, const std::string& pictureFolder = "");

    host::Device& getDevice() const { return device; }

    // --- time, in the game's seconds

    void frame();
    void setPace(std::function<void()> afterFrame) { pace = std::move(afterFrame); }  // instead of its own waiting
    void wait(double seconds);
    void waitUntil(const std::string& what, const std::function<bool()>& condition, double patience = 120);
    void waitForServer();  // until it has answered all that the game has asked
    [[noreturn]] void giveUp(const std::string& awaited);

    template <class Screen>
    Screen& waitFor() {
        waitUntil(className(typeid(Screen)), [] { return sees<Screen>(); });
        return *sees<Screen>();
    }

    // --- eyes

    template <class Screen>
    static Screen* sees() {  // null unless it is the top window, and ready for a finger
        return dynamic_cast<Screen*>(readyWindow());
    }
    // The first visible node of that name below `root`; without one, in the overlays or else in the top window.
    static engine::Node* find(const std::string& name, const engine::Node* root = nullptr);
    std::string read(const std::string& labelName);  // waits for it

    void takePicture(const std::string& name);  // of the next frame, as NN-name.png; says so on stdout

    // --- finger; places are points of the scene

    void tap(const std::string& name);  // waits for it
    void tap(const engine::Node& node) { tap(middleOf(node)); }
    void tap(engine::Vec2 place);
    void press(engine::Vec2 place) { touch(engine::EventTouch::began, place); }
    void move(engine::Vec2 place) { touch(engine::EventTouch::moved, place); }
    void lift(engine::Vec2 place) { touch(engine::EventTouch::ended, place); }
    void back();

    static engine::Vec2 middleOf(const engine::Node& node);

private:
    void lookAway();  // between pictures nobody sees a window that is not on a screen
    static Window* readyWindow();
    engine::Node& waitForNode(const std::string& name);
    void touch(engine::EventTouch::Code code, engine::Vec2 place);  // takes a frame

    host::Device& device;
    const std::string pictureFolder;
    int pictureCount = 0;
    std::function<void()> pace;
    double serverWait = 0;  // seconds since the server last owed nothing
};
