#pragma once

#include <string>

#include "Network/AdminDataLoader/GameLoadingProtocol.h"
#include "Network/AdminDataLoader/VectorADLLogRecords.h"
#include "Network/ServerConnection/ServerProtocol.h"
#include "QK/QKSingleton.h"

// Tells the client API which restricted files were downloaded, and when: for each queue once it has finished, but
// never before the game has started. Main thread only.
class ADLLogger : public QKSingleton<ADLLogger>, public GameLoadingProtocol, public ServerProtocol {
public:
    ADLLogger();

    void addFileInfo(const std::string& url, int timeMs, int restrictionId, RestrictionColor color);
    void sendRedQueueInfo();
    void sendYellowQueueInfo();

    void gameStarted(void*) override;
    void fullDisconnectWithFullReset(ReconnectReason, const std::string&, const ServerErrorDesc&) override;

private:
    VectorADLLogRecords redRecords;
    VectorADLLogRecords yellowRecords;
    bool gameIsStarted = false;
    bool redSendPending = false;  // its queue has finished, and it waits for the game
    bool yellowSendPending = false;
};
