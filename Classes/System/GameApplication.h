#pragma once

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "engine/Director.h"

// The game as the engine and the Java side drive it: launch, start, background, foreground. applicationEntry makes the
// one object, which lives until the process ends. But for the constructor, all runs on the thread of the frames.
class GameApplication : private engine::Application, public QKCallableProtocol {
public:
    GameApplication();

    void initContextAttributes() override;
    bool applicationDidFinishLaunching() override;  // all that must be there before the first frame
    void startGame() override;                      // may come again; only the first one launches
    void stopGame() override;                       // empties the scene for good
    void applicationDidEnterBackground() override;
    void applicationWillEnterForeground() override;

private:
    static void setUpView();
    static void setUpSearchPaths();
    void mainThreadRunloop(float dt);

    engine::Scene* rootScene = nullptr;  // the director's, from the launch on
    bool launched = false;
};
