/*
 * Keeps the server clock as a pair: an estimate and the wall clock reading at which it was made.
 * Received times replace the estimate, and a call in every frame, started at CONNECTED, adds the
 * wall time passed since; both go through setServerTime, which renews the pair. While either value
 * is 0 the clock stands still, until setServerTime is given a time.
 */
#include "Network/ServerConnection/ServerTimeController.h"

#include <algorithm>
#include <cmath>

#include "Common/Numbers.h"
#include "QK/AMF/Amf.h"
#include "QK/Observer/Observer.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "Utils/TimeUtils.h"

namespace {
constexpr int updateLoopTag = 325436;
}

double (*ServerTimeController::wallClock)() = TimeUtils::getTime;

ServerTimeController::ServerTimeController() { Observer<AppStateProtocol>::add(this); }

void ServerTimeController::connectionStateChanged(ConnectionState state) {
    QKCallManager* calls = QKSingleton<QKCallManager>::instance();
    if (state == ConnectionState::FULL_DISCONNECTED) {
        calls->breakByTargetAndTag(this, updateLoopTag);
        reset();
    } else if (state == ConnectionState::DISCONNECTED) {
        ignoreUntilUniqId.clear();  // the clock runs on: a silent reconnect has its deadline in server time
    } else if (state == ConnectionState::CONNECTED) {
        // Removes a loop left from an earlier connect, so that a silent reconnect does not end up
        // with two.
        calls->breakByTargetAndTag(this, updateLoopTag);
        QK_LOG("NET_CLOGC", "\tstart update timer loop");
        calls->scheduleEveryFrame(QKFuncCreate(updateLoopTag, this, &ServerTimeController::updateServerTime));
    }
}

void ServerTimeController::serverTimeReceived(double time, const std::string& uniqId) {
    // The awaited answer ends the ignoring and is itself used: with the id cleared, the next check
    // lets its time through.
    if (!ignoreUntilUniqId.empty() && ignoreUntilUniqId == uniqId) {
        ignoreUntilUniqId.clear();
        QK_LOG("NET_CLOGC", "stop ignore received server time");
    }
    if (!ignoreUntilUniqId.empty() || !std::isfinite(time)) {
        QK_LOG("NET_CLOGC", "\tignor received time " << toInt(time));
        return;
    }
    // An estimate of 1000 made 5 seconds ago first becomes 1005; a received 1003 then logs a dt of
    // -2, and maxServerTime stays at least 1005.
    updateServerTime(0);  // so that maxServerTime shows how far the received time sets the clock back
    QK_LOG("NET_CLOGC", "server time received " << toInt(time) << " dt:" << time - serverTime << " uniqId:" << uniqId);
    setServerTime(time);
}

void ServerTimeController::setIgnoreReceivedTimeUntilAnswerWithUniqId(const std::string& uniqId) {
    ignoreUntilUniqId = uniqId;
    QK_LOG("NET_CLOGC", "ignore server time received until:" << uniqId);
}

void ServerTimeController::updateServerTime(float) {
    if (serverTime <= 0 || lastUpdateTime <= 0) return;
    const double delay = wallClock() - lastUpdateTime;
    // A long gap is only logged; it is still added in full below, and a negative one moves the
    // estimate back.
    if (std::abs(delay) > 60) {
        const std::string message = "server time update delay over 60 seconds " + Amf(delay).toStr();
        QK_LOG("NET_CLOGC", message);
        QKLog::logError(__FILE__, __func__, __LINE__, message);
    }
    setServerTime(serverTime + delay);
}

// The time away is added before any ordinary observer of the return reads the clock.
void ServerTimeController::applicationWillEnterForegroundHighPriority() { updateServerTime(0); }

void ServerTimeController::setServerTime(double time) {
    serverTime = time;
    // Each update starts from this reading, so no stretch of wall time is added twice.
    lastUpdateTime = wallClock();
    maxServerTime = std::max(maxServerTime, time);
}

void ServerTimeController::reset() {
    // maxServerTime is left as it was.
    serverTime = 0;
    lastUpdateTime = 0;
}
