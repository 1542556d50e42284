#pragma once

#include <memory>
#include <string>

#include "Network/ServerConnection/ConnectionLogic.h"
#include "Network/ServerConnection/ServerProtocol.h"
#include "QK/Observer/AppStateProtocol.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

// The game's one way to the game server. Requests go in here; answers, events and errors come out at the observers of
// ServerProtocol. Main thread only.
//
//     ServerConnection::instance()->requestTemplate("rc", "upgradePerk", "id", 3);
class ServerConnection : public ConnectionLogic,
                         public ServerProtocol,
                         public QKSingleton<ServerConnection>,
                         public UpdateStaticAmfProtocol,
                         public AppStateProtocol {
public:
    ServerConnection();  // becomes the clock of TimeUtils::serverTime

    static bool exists() { return _instance != nullptr; }  // instance() would make it

    // Takes "settings". A delivery from before the object existed must be handed to it again, or it never pings.
    void updateAdminAmf(const std::string& name, const std::shared_ptr<const Amf>& section) override;

    void applicationDidEnterBackground() override;
    void applicationWillEnterForeground() override;
    void fullDisconnectWithFullReset(ReconnectReason, const std::string&, const ServerErrorDesc&) override;

    // Sends this run's log to the client API, when the setting "uploadOutOfSync" is 1.
    static void uploadOutOfSyncLog();

private:
    void sendAuth() override;
    void parseSq(const char* sq, const Amf& answer) override;
    void parseEservMessage(const Amf& event) override;

    bool checkForError(const Amf& message) override;
    using ServerProtocol::hookError;  // the observers' namesake
    bool hookError(const Amf& message) override;
    void handleError(const Amf& message) override;
    void requestReconnectToEserv(ReconnectReason reason, const std::string& text) override;

    template <class Member, class... Args>
    void notify(Member member, Args&&... args);

    double backgroundEnterTime = 0;     // by the wall clock; 0 in the foreground
    double sleepToRestartConnect = 60;  // seconds away after which an unfinished connect starts anew; 0: never
};
