#pragma once

#include <atomic>
#include <string>

#include "Network/ServerConnection/ConnectionState.h"
#include "QK/Observer/AppStateProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"

// The estimate of the game server's clock, in seconds since 1970: set by every message that tells the time, and moved
// on by the device's wall clock in between. A member of ConnectionLogic; main thread only, but for getServerTime.
class ServerTimeController : public AppStateProtocol, public QKCallableProtocol {
public:
    ServerTimeController();

    void connectionStateChanged(ConnectionState state);
    void serverTimeReceived(double time, const std::string& uniqId);
    // Answers that are still on their way may be old. "" ends the ignoring, and so does a disconnect.
    void setIgnoreReceivedTimeUntilAnswerWithUniqId(const std::string& uniqId);
    void updateServerTime(float);
    void applicationWillEnterForegroundHighPriority() override;

    void setServerTime(double time);
    void reset();

    // 0 while no time is known. The log calls it on any thread, under its lock: it must neither log nor assert.
    double getServerTime() const { return serverTime; }

    double maxServerTime = 0;  // the greatest estimate since the session last set this to 0

    static double (*wallClock)();  // TimeUtils::getTime, unless a test has put in its own

private:
    std::atomic<double> serverTime{0};
    double lastUpdateTime = 0;  // by the wall clock; 0: never
    std::string ignoreUntilUniqId;
};
