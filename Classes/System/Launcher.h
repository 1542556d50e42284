#pragma once

#include <memory>
#include <string>

#include "Network/Authorization/AuthAnswer.h"
#include "Network/ServerConnection/ServerProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "QK/QKSingleton.h"
#include "engine/Node.h"

class AdminDataLoader;
class Authorization;

// Takes the game from a launched application to its first screen. Each step begins when the one before it calls back:
//
//     login -> admin data -> game server -> start
//
// A step that fails raises a full reset, as a lost session does. That leaves the loading window under the reconnect
// window, whose button begins again at the login. A login or a load that is running at a reset goes on.
//
// It must be made before UserController: observers hear in the order of their construction, and a battle that a reset
// breaks off must still find its record. Main thread only.
class Launcher : public QKSingleton<Launcher>, public QKCallableProtocol, public ServerProtocol {
public:
    Launcher();
    ~Launcher() override;

    void setRootNode(engine::Node* node) { rootNode = node; }  // before launch
    engine::Node* getRootNode() const { return rootNode; }
    engine::Node* getGuiNode() const { return guiNode.get(); }  // in the middle of the screen; null before launch
    bool isStarted() const { return started; }                  // from the first screen to the next full reset

    void launch();          // once
    void relaunch();        // after a full reset
    void loadStaticData();  // and goes on from there; developers call it to get the data anew

    void fullDisconnectWithFullReset(ReconnectReason, const std::string&, const ServerErrorDesc&) override;

private:
    static void instantiateGlobals();
    static void initFonts();
    void initGUI();
    void initSound();

    void authOnPhp();
    void onAuthPhpSuccess(AuthParams params);
    void onAuthPhpFail(AuthError error, Amf answer);
    void loadAndParseStaticDataFinished();
    void loadAndParseStaticDataFailed();
    void connectToEserv();
    void onConnectToEservCallback(bool connected);
    void start();
    static void openHub();

    void raiseFullReset(ReconnectReason reason, const std::string& text);

    bool started = false;
    engine::Node* rootNode = nullptr;      // the director's scene
    engine::RefPtr<engine::Node> guiNode;  // held, since stopGame empties the scene
    std::shared_ptr<AdminDataLoader> adminDataLoader;
    int loadCount = 0;  // tells the running loader from one that it has replaced, which may still call back
    std::shared_ptr<Authorization> authorization;
};
