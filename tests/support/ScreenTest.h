#pragma once

#include <string>
#include <vector>

#include "GameLogic/UserController/UserController.h"
#include "support/ScriptedServer.h"
#include "support/WindowTest.h"

// A screen as the game has it: over the real logic with the demo's catalogue, made of the demo's package, for a user
// who is logged in at a server that the test plays. Library test_screens.
//
//     given({{"tutorialGroupSteps", Members{{"1", 104}}}});
//     open<HubWindow>();
//     tap("btnSettings");
//     EXPECT_EQ(textOf("uidLabel"), "Your ID: 7");
//     savePicture("settings");
//
// Nothing is drawn, unless somebody wants to look: with GRAVETIDE_PICTURES=FOLDER in the environment savePicture writes
// there, and GRAVETIDE_SCREEN=936x1248 gives every test that screen.
class ScreenTest : public WindowTest {
protected:
    using Members = ScriptedServer::Members;

    // The user has finished the tutorial. He is a boy with the first hero, 100 caps and all of his 10 energy.
    static constexpr int userId = 7;
    explicit ScreenTest(engine::Size screen = {702, 1248});

    // User data from the server; what they lack stays as it is.
    void given(const Members& userData) { server.push("userInfo", userData); }
    void givenMoney(int caps, int energy, int secondsUntilFull = 0);
    void givenTutorialStep(int step) { given({{"tutorialGroupSteps", Members{{"1", step}}}}); }
    int tutorialStep() const;
    int balance(int currency) const;
    Texts takeRequests();  // each as "rc name=value ...", without what all requests carry

    // A layout of the package with some nodes renamed, so that a screen misses them; and none at all.
    void removeFromLayout(const std::string& file, const Texts& names);
    void removeLayout(const std::string& file) { folder.write(file, ""); }

    template <class T, class... Args>
    T* open(Args&&... args) {
        T* window = Window::show<T>(std::forward<Args>(args)...);
        settle();
        return window;
    }
    void settle() { step(8, 0.06f); }  // until a popup has opened or closed

    // The first node of that name below `root`, or else in the overlays, or else in the top window. Null when there is
    // none, which fails the calls below.
    engine::Node* find(const std::string& name, const engine::Node* root = nullptr) const;
    std::string textOf(const std::string& name, const engine::Node* root = nullptr) const;
    bool isShown(const std::string& name, const engine::Node* root = nullptr) const;  // it and all above it
    bool showsFrame(const std::string& name, const std::string& frame, const engine::Node* root = nullptr) const;
    using WindowTest::tap;
    void tap(const char* name) { tap(find(name)); }

    void savePicture(const std::string& name);  // of the screen as it is now, as NAME.png

    const Amf sections;  // the demo's admin data, by name; all are delivered
    ScriptedServer server;
    UserController& user = *UserController::instance();
};
