#pragma once

#include <memory>
#include <string>

#include "Network/Authorization/Authorization.h"
#include "Network/ServerConnection/ServerProtocol.h"

class AdminDataLoader;

// The game's start without a screen: logs in at GRAVETIDE_AUTH_HOST, loads the admin data and connects, all with the
// game's own classes. Its battles are HeadlessBattles. One to a process, on the thread that then steps it.
//
//     HeadlessLauncher launcher(folder, "ann");
//     launcher.launch();
//     while (launcher.getStage() != HeadlessLauncher::Stage::Started) HeadlessLauncher::frame(dt);
class HeadlessLauncher : public QKCallableProtocol, public ServerProtocol {
public:
    enum class Stage { Stopped, LoggingIn, Loading, Connecting, Started };

    // The folder ends in "/" and takes the downloads. The device names the account; empty: the folder keeps one.
    HeadlessLauncher(const std::string& folder, const std::string& deviceId);
    ~HeadlessLauncher() override;

    void launch();                      // while stopped: at first, and after each full reset
    void stop(const std::string& why);  // a full reset
    static void frame(float seconds);   // what other threads have left for this one, then the game's timers

    Stage getStage() const { return stage; }
    bool isStarted() const { return stage == Stage::Started; }
    int getResetCount() const { return resetCount; }
    const std::string& getResetCause() const { return resetCause; }  // of the last one

    void fullDisconnectWithFullReset(ReconnectReason, const std::string& text, const ServerErrorDesc&) override;

private:
    void loggedIn(AuthParams params);
    void loginFailed(AuthError error, Amf answer);
    void loaded();
    void connected(bool success);

    static const HeadlessLauncher* running;

    Stage stage = Stage::Stopped;
    std::shared_ptr<Authorization> authorization;
    std::shared_ptr<AdminDataLoader> loader;
    int resetCount = 0;
    std::string resetCause;
};
