/*
 * Gives window tests an event log and windows that write to it. A window derived from Telling runs
 * its base's method first and then tells the current Story, which also hears the manager's opened,
 * closed and activated notices, so one string holds both kinds in the order they came. Tests read
 * and empty that string with take(), or use once() to act in the midst of an event.
 */
#pragma once

#include <functional>
#include <set>
#include <string>

#include "QK/Observer/Observer.h"
#include "UIExtensions/GameButtons/ScaleButton.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"
#include "support/WindowTest.h"

// What happened to windows, as "A open", "closed 2" and so on.
struct Story : WindowProtocol, WindowManagerModernProtocol {
    Story() {
        Observer<WindowProtocol>::add(this);
        Observer<WindowManagerModernProtocol>::add(this);
        current = this;
    }
    ~Story() override { current = nullptr; }

    static void tell(const std::string& event) {
        if (!current) return;
        current->events += event + "; ";
        // The function is copied before the call because once() clears react from inside it, which
        // would otherwise destroy the function while it runs. The event is already in the log by
        // then, so whatever the reaction causes is written after it.
        if (const auto reaction = current->react) reaction(event);
    }
    std::string take() { return std::exchange(events, ""); }

    void windowOpened(int windowId) override { tell("opened " + std::to_string(windowId)); }
    void windowClosed(int windowId) override { tell("closed " + std::to_string(windowId)); }
    void windowActivated(Window* window) override { tell(window->getName() + " activated"); }

    std::function<void(const std::string& event)> react;  // called in the midst of each
    // Filled by the constructor of Telling and emptied by its destructor, so tests can see whether
    // a closed window was really destroyed. Being static, it needs no living Story.
    inline static std::set<Window*> liveWindows;

private:
    inline static Story* current = nullptr;
    std::string events;
};

enum Trait { Covers = 1, OnTop = 2, Fails = 4, NoAnimation = 8, NoShade = 16 };

// A window that tells the story what is done to it.
template <class Base>
struct Telling : Base {
    Telling() { Story::liveWindows.insert(this); }
    ~Telling() override { Story::liveWindows.erase(this); }

    using Base::init;
    bool init(const std::string& name, int traits = 0) {
        this->setName(name);
        this->coversWindowsBelow = traits & Covers;
        if (traits & OnTop) this->kind = WindowKind::Top;
        if constexpr (std::is_same_v<Base, FarmWindow>) {
            this->withAnimation = !(traits & NoAnimation);
            this->withBackground = !(traits & NoShade);
        }
        // Base::init() runs even with Fails, so a failing window has been through its base's setup
        // before it reports false.
        const bool good = Base::init() && !(traits & Fails);
        Story::tell(name + " init");
        return good;
    }
    void open() override {
        Base::open();
        Story::tell(this->getName() + " open");
    }
    void close() override {
        Base::close();
        Story::tell(this->getName() + " close");
    }
    void fullOverlapedChanged(bool covered) override {
        Base::fullOverlapedChanged(covered);
        Story::tell(this->getName() + (covered ? " covered" : " seen"));
    }

    AButton* addButton(const engine::Vec2& place, std::function<void()> handler) {
        engine::Node* sprite = engine::Node::create();
        sprite->setAnchorPoint({0.5f, 0.5f});
        sprite->setContentSize({80, 80});
        AButton* button = this->buttonsController->addButton(ScaleButton::create(sprite, std::move(handler)));
        button->setPosition(place);
        return button;
    }
    engine::Node* shade() const { return this->background; }
};

struct Screen : Telling<Window> {};
struct Popup : Telling<FarmWindow> {};

class WindowStoryTest : public WindowTest {
protected:
    // Bottom first, as "a b* c": a star for enabled buttons.
    std::string stack() const {
        std::string names;
        for (const Window* window : manager->stack.getObjects()) {
            names += (names.empty() ? "" : " ") + window->getName();
            if (window->getButtonsController()->getIsEnabled()) names += "*";
        }
        return names;
    }
    void once(const std::string& awaited, std::function<void()> action) {
        story.react = [this, awaited, action](const std::string& event) {
            if (event != awaited) return;
            // Cleared first, so that events caused by the action don't start it again. Just one
            // awaited event can be pending at a time.
            story.react = nullptr;
            action();
        };
    }

    Story story;
};
