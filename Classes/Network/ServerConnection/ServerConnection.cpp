/*
 * Joins the connection machinery of ConnectionLogic to the observers of ServerProtocol. It
 * supplies the login request and the admin settings, and turns parsed answers, events and errors
 * into notifications. The object observes the same protocol, and that is how errors end a session:
 * handleError and requestReconnectToEserv only notify fullDisconnectWithFullReset, and the
 * override here then calls fullDisconnect. Returning to the foreground can also restart a connect
 * that has not been completed.
 */
#include "Network/ServerConnection/ServerConnection.h"

#include <zlib.h>

#include <cmath>

#include "Common/Numbers.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/ClientApiRequest/ClientApiController.h"
#include "Network/ForLog.h"
#include "QK/Observer/Observer.h"
#include "QK/QKSettings.h"
#include "QK/UniqData/QKUniqData.h"
#include "Utils/GameUtils/GameUtils.h"
#include "Utils/TimeUtils.h"
#include "engine/Files.h"

namespace {

// A message without "rs" counts as a success, because the default is 1. The login's answer is also
// an error when it carries "err", whatever its "rs" says.
bool isError(const Amf& message) {
    if (message.getInt("rs", 1) == 0) return true;
    return message.getString("sq", "") == "authRequest" && message.isSet("err");
}

bool writeGzip(const std::string& path, const std::string& text) {
    const gzFile file = gzopen(path.c_str(), "wb");
    if (!file) return false;
    const int written = gzwrite(file, text.data(), static_cast<unsigned>(text.size()));
    // Closed before the result is judged, so the handle is released after a short write too.
    const bool closed = gzclose(file) == Z_OK;  // zlib buffers: a full disk shows only here
    return closed && static_cast<size_t>(written) == text.size();
}

}  // namespace

template <class Member, class... Args>
void ServerConnection::notify(Member member, Args&&... args) {
    Observer<ServerProtocol>::notify(this, member, std::forward<Args>(args)...);
}

ServerConnection::ServerConnection() {
    Observer<ServerProtocol>::add(this);
    Observer<UpdateStaticAmfProtocol>::add(this);
    Observer<AppStateProtocol>::add(this);
    uploadOutOfSyncLog();
    // Last: until the constructor has returned, asking for the instance would make another one.
    TimeUtils::serverClock = [] { return instance()->getServerTime(); };
}

void ServerConnection::updateAdminAmf(const std::string& name, const std::shared_ptr<const Amf>& section) {
    if (name != "settings") return;
    const int trustTime = section->getInt("serverMaxRequestTrustTime", 0);
    // A setting of 30 gives 28; one of 2 or less, or a missing one, gives 0 and not a negative
    // time.
    sendingBuffer.maxRequestTrustTime = trustTime > 2 ? trustTime - 2 : 0;  // two seconds for the way there
    pingHighDelay = section->getInt("pingHighDelay", 0);
    pingLowDelay = section->getInt("pingLowDelay", 0);
    setPingFrequency(PingFrequency::Low);
    // A missing setting replaces the initial 60 by 0, which switches off the restart on return to
    // the foreground.
    sleepToRestartConnect = section->getInt("sleepToRestartConnect", 0);
}

void ServerConnection::applicationDidEnterBackground() { backgroundEnterTime = ServerTimeController::wallClock(); }

void ServerConnection::applicationWillEnterForeground() {
    // The absolute value also covers a device clock that was set back meanwhile: -100 counts as
    // 100 seconds away.
    const double timeAway = std::abs(ServerTimeController::wallClock() - backgroundEnterTime);
    backgroundEnterTime = 0;
    if (sleepToRestartConnect == 0 || timeAway <= sleepToRestartConnect) return;

    // An authorised session is left alone: its unanswered requests tell whether the connection has died.
    const ConnectionState state = getState();
    // A silent reconnect, whether trying or waiting, is started again; a link that still awaits
    // the login's answer is dropped and built anew. The other states, CONNECTING among them, match
    // neither branch and stay as they are.
    if (state == ConnectionState::LOOP_CONNECTING || state == ConnectionState::LOOP_TIMEOUT) {
        QK_LOG("NET", "detect enter foreground at state " << static_cast<int>(state) << " let's reconnect!");
        reconnect(0);
    } else if (state == ConnectionState::CONNECTED) {
        QK_LOG("NET", "detect enter foreground at state " << static_cast<int>(state)
                                                          << " let's disconnect and connect again!");
        disconnect();
        connectToHostImpl();
    }
}

void ServerConnection::sendAuth() {
    const AuthParams& login = DataHolder::instance()->authParams;
    QKUniqData* device = QKUniqData::instance();

    // Shared, because the same request object goes to performAuthRequest and then into the sending
    // buffer. The hook comes first, so a change it makes to the request is still in what gets
    // queued.
    const auto shared = std::make_shared<Amf>(Amf::Array);
    Amf& auth = *shared;
    auth["sq"] = "authRequest";
    auth["rc"] = "auth";
    auth["lang"] = device->getLanguage();
    auth["country"] = device->getCountry();
    auth["cid"] = login.cid;
    auth["eid"] = login.eid;
    auth["key"] = login.key;
    auth["deviceId"] = device->getUniqueIdentifier();
    auth["build_ts_server"] = login.buildTimestamp;
    auth["build_ts_client"] = QKSettings::instance()->stringForKey("content_build_ts");  // the admin data we do hold
    performAuthRequest(shared);
    addToSendingBuffer(shared, true);
}

// --- answers and events

void ServerConnection::parseSq(const char* sq, const Amf& answer) {
    const std::string tag = sq;
    QK_LOG("NET", "Server sq = " << tag << " (" << toInt(getServerTime()) << "):");
    if (answer.isSet("data")) QK_LOG("NET", forLog(answer.at("data")));
    // These two tags are announced twice: first by a notification of their own, then by
    // serverAnswer like the rest. An observer of both hears the specific one first.
    if (tag == "ping") notify(&ServerProtocol::checkConnectionSuccess);
    if (tag == "authRequest") notify(&ServerProtocol::authorisationSuccess);
    notify(&ServerProtocol::serverAnswer, tag, answer);
}

void ServerConnection::parseEservMessage(const Amf& event) {
    ConnectionLogic::parseEservMessage(event);
    const std::string code = event.getString("ec", "");
    QK_LOG("NET", "Server command " << code << " (" << toInt(getServerTime()) << "):" << forLog(event));
    notify(&ServerProtocol::serverEvent, code, event);
    // Reports the connect as successful only after the observers of serverEvent have been given
    // the user's data.
    if (code == "userInfo" && event.isSet("uid")) connectCallback(true);
    eservMessageParsed(event);
}

// --- errors

bool ServerConnection::checkForError(const Amf& message) {
    // True lets the message go on. That holds for a message without an error, for one an observer
    // took over, and for the technical works error, whose reset has by then been notified. Hooks
    // are asked only about errors.
    if (!isError(message) || hookError(message)) return true;
    QK_ASSERT(false, "Server error: " << forLog(message));
    handleError(message);
    return false;
}

bool ServerConnection::hookError(const Amf& message) {
    const std::string err = message.getString("err", "");
    bool hooked = false;
    // All observers share one flag, so a single one that sets it is enough. They are asked before
    // the technical works check and can therefore take over that error as well.
    notify(&ServerProtocol::hookError, message.getString("sq", ""), err, &hooked);
    if (hooked) return true;
    if (err != "ERROR_SERVER_TECH_WORKS") return false;
    requestReconnectToEserv(ReconnectReason::TechWorks, "Error: server on techworks");
    return true;
}

void ServerConnection::handleError(const Amf& message) {
    // Comes before the notification below, which ends the session.
    uploadOutOfSyncLog();
    ConnectionLogic::handleError(message);
    const ServerErrorDesc description{message.getInt("errcode", 0), message.getInt("_cid", 0), message.getInt("tm", 0)};
    notify(&ServerProtocol::fullDisconnectWithFullReset, ReconnectReason::ServerError, message.getString("err", ""),
           description);
}

void ServerConnection::requestReconnectToEserv(ReconnectReason reason, const std::string& text) {
    notify(&ServerProtocol::fullDisconnectWithFullReset, reason, text, ServerErrorDesc{});
}

void ServerConnection::fullDisconnectWithFullReset(ReconnectReason, const std::string&, const ServerErrorDesc&) {
    fullDisconnect();
}

void ServerConnection::uploadOutOfSyncLog() {
    if (DataHolder::instance()->getSettings()->getInt("uploadOutOfSync", 0) != 1) return;

    engine::FileUtils* files = engine::FileUtils::getInstance();
    const std::string path = files->getWritablePath() + "/Logs/outOfSynk.log.gz";
    const std::string log = GameUtils::getEncryptedCuttedPrevSessionLog("lastLogFileName");
    // writeGzip reports success for an empty text, since 0 bytes written equals its size of 0, so
    // emptiness is tested separately. It is tested after the write, so an empty log still
    // overwrites the previous file.
    if (!writeGzip(path, log) || log.empty()) {
        QKLog::logError(__FILE__, __func__, __LINE__, "Fail to gzip out of sync report!");
        return;
    }
    // Read back from the disk because the report carries the compressed bytes, not the text.
    const auto packed = files->getDataFromFile(path).bytes;
    if (packed.empty()) {
        QKLog::logError(__FILE__, __func__, __LINE__, "fail to uploadCrashReport - logFileContents is zero size");
        return;
    }

    Amf report;
    // currentUserId is a replaceable function; while none is set, the report goes out under uid 1.
    report["uid"] = GameUtils::currentUserId ? GameUtils::currentUserId() : 1;
    // Built from the byte range, so zero bytes inside the gzip data do not cut it short.
    report["data"] = std::string(packed.begin(), packed.end());
    ClientApiController::instance()->request("Service:uploadOutOfSync", report, "outofsync", false);
}
