/*
 * Logs the user in over HTTP and turns the answer into a session or an error. sendAuth builds the
 * request, a worker task performs the transfer, and sendAuthStage2 goes on in the main thread,
 * where the answer can lead to one of the two functors, to another sendAuth after a pause, or to
 * the wrong-version hook. A shared_ptr must own the object, as the task takes a share in it. The
 * static hooks may stay null. What a session answer changes globally, such as language and server
 * time, is in place before onSuccess runs.
 */
#include "Network/Authorization/Authorization.h"

#include <cstdlib>

#include "GameLogic/Catalogue/ContentRestrictionsHolder.h"
#include "Network/ForLog.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Curl/HttpLoader.h"
#include "QK/Debug/QKLog.h"
#include "QK/KORV/android/KORVDeviceInfo.h"
#include "QK/KORV/android/KORVUser.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "QK/QKBuild.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "QK/UniqData/QKUniqData.h"
#include "QK/UniqData/Reachability.h"
#include "Utils/Screen/ScreenUtils.h"
#include "Utils/TimeUtils.h"

namespace {

// Seconds
constexpr int transferTimeout = 15;
constexpr float retryDelay = 1;

Amf loginRequest(AuthAction action) {
    QKUniqData* device = QKUniqData::instance();
    Amf request(Amf::Array);
    if (action == AuthAction::LOGIN) {
        request["action"] = "login";
    } else if (action == AuthAction::REGISTER) {
        request["action"] = "register";
        // The zone goes out in seconds: 5.5 becomes 19800.
        request["timezoneOffset"] = static_cast<double>(TimeUtils::getDeviceTimezone() * 3600.f);
    }
    request["version"] = buildNumber;
    request["platform"] = device->getPlatformName();
    request["auth"] = Authorization::getAuthParams();
    request["lang"] = device->getLanguage();
    request["country"] = device->getCountry();
    request["config_platform"] = GameUtils::getCompressedBinaryDirName();
    return request;
}

// The query of the long-poll URL may name the session as well as its key does.
Amf answerForLog(const Amf& answer) {
    Amf printable = forLog(answer);
    if (printable.isSet("http")) printable["http"] = urlForLog(printable.getString("http", ""));
    return printable;
}

void tellUserToGamesService(const std::string& cid) {
    // Removing and registering happen just when the user changes; the sign-in below follows on
    // each session.
    if (korv::KORVUser::getLastAuthorizedUserId() != cid) {
        korv::KORVUser::removeCurrentUser();
        korv::KORVUser::registerNewUser(cid);
    }
    korv::KORVUser::authUser(cid);
}

void applyRestrictions(const Amf& answer) {
    ContentRestrictionsHolder* restrictions = ContentRestrictionsHolder::instance();
    // A missing id reads as 0 and replaces the one of an earlier login, whereas missing
    // loginRestrictions pass nothing on.
    restrictions->setABTestIsARestrictionId(answer.getInt("ABTestIsARestrictionId", 0));
    restrictions->setABTestIsBRestrictionId(answer.getInt("ABTestIsBRestrictionId", 0));
    if (answer.isSet("loginRestrictions")) restrictions->loginRestrictionReceived(answer.at("loginRestrictions"));
}

void applyLogSettings(const Amf& answer) {
    if (answer.isSet("logEnabled")) QKLog::setEnableLogging(answer.getInt("logEnabled", 0) > 0);
    for (const char* channels : {"logChannels", "clientLogSettings"}) {
        if (answer.isSet(channels)) QKLog::enableLogChannels(answer.at(channels));
    }
    if (answer.isSet("sendClientLogEnabled")) {
        // The key's presence alone turns logging on, and being handled last it overrules a
        // logEnabled of 0. Its value decides only about sending logs on asserts.
        QKLog::setEnableLogging(true);
        QKLog::enableSendLogsOnAssert = answer.getInt("sendClientLogEnabled", 0) > 0;
    }
}

}  // namespace

std::string getDefaultDomain() {
    const char* host = std::getenv("GRAVETIDE_AUTH_HOST");
    // The environment wins over the built-in host; a variable that is set but empty counts as
    // unset.
    return host && *host ? host : GRAVETIDE_AUTH_HOST;
}

void (*Authorization::setUserId)(int) = nullptr;
void (*Authorization::openWrongVersion)(const std::string&) = nullptr;

Authorization::Authorization(QKFunctorT<void, AuthParams> onSuccess, QKFunctorT<void, AuthError, Amf> onError)
    : onSuccess(std::move(onSuccess)), onError(std::move(onError)) {
    QK_LOG("AUTHORISATION", "create Authorisation " << this);
}

Authorization::~Authorization() { QK_LOG("AUTHORISATION", "destroy Authorisation " << this); }

// --- the request

std::string Authorization::getAuthPHPUrl() { return "http://" + getDefaultDomain() + "/proj/auth.php"; }

Amf Authorization::getAuthParams() {
    const std::string deviceId = QKUniqData::instance()->getUniqueIdentifier();
    Amf auth;
    auth["mob"]["device_id"] = deviceId;
    auth["mob"]["unique_user_key"] = deviceId;
    auth["mob"]["idfa"] = korv::KORVDeviceInfo::getAdvertisingIdentifier();
    return auth;
}

void Authorization::sendAuth(AuthAction action) {
    const Amf request = loginRequest(action);
    QK_LOG("NET", "Auth amf: " << forLog(request));
    // The old game connection goes before the login is tried, so it is gone even when the device
    // proves to be offline.
    if (ServerConnection::exists()) ServerConnection::instance()->fullDisconnect();

    if (Reachability::isOnline() == Reachability::offline) {
        // Told a frame later, so that onError doesn't run inside the caller's sendAuth.
        QKSingleton<QKCallManager>::instance()->performInNextFrame(
            QKFuncCreate(this, &Authorization::offlineDisconnect));
        return;
    }
    ContentRestrictionsHolder::instance()->clearResolvedAtStartRestrictions();  // the answer alone decides them
    performAsynkSendAuth(request);
}

void Authorization::offlineDisconnect() { onError(AuthError::ERROR_CURL_PERFORM, Amf()); }

void Authorization::performAsynkSendAuth(const Amf& request) {
    // The worker gets finished bytes instead of the Amf, and a shared_ptr that keeps this object
    // alive until the answer is handled.
    const AuthAsynkParams params{getAuthPHPUrl(), request.serializeAmf(), shared_from_this()};
    QK_LOG("AUTHORISATION", "perform authorisation in thread " << this);
    // Holds until sendAuthStage2 begins; the pause before a repeated request doesn't count as in
    // flight.
    requestInFlight = true;
    ThreadManager::instance()->addOneTimeTask(
        TaskCreate::create(this, &Authorization::sendAuthInThread, nullptr, params));
}

void Authorization::sendAuthInThread(Task* task, AuthAsynkParams params) {
    QK_LOG("AUTHORISATION", "send authorisation by curl");
    HttpLoader loader(params.url);
    loader.setMaxConnectTime(transferTimeout);
    loader.setMaxRequestTime(transferTimeout);
    // The loader is given a pointer into params, which is this call's own copy and outlives
    // perform().
    loader.setPostRequestData(params.body.data(), static_cast<unsigned>(params.body.size()));
    std::string answer;
    const bool transferred = loader.perform(answer);
    // The callback owns all it needs, as the worker's locals are gone when it runs; mutable lets
    // it move the answer on.
    task->addCompleteCallback([self = params.self, transferred, answer = std::move(answer)]() mutable {
        self->sendAuthStage2(self, transferred, std::move(answer));
    });
}

void Authorization::sendAgainSoon(AuthAction action) {
    QKSingleton<QKCallManager>::instance()->perform(QKFuncCreate(this, &Authorization::sendAuth, action), retryDelay);
}

// --- the answer

// The first argument keeps the object alive to the end, as the launcher lets go of it inside either functor.
void Authorization::sendAuthStage2(std::shared_ptr<Authorization>, bool transferred, std::string body) {
    requestInFlight = false;
    QK_LOG("AUTHORISATION", "call sendAuthStage2 in main thread");
    if (!transferred) {
        QKLog::logError(__FILE__, __func__, __LINE__, "Curl perform failed! Error returned: " + rawBodyForLog(body));
        onError(AuthError::ERROR_CURL_PERFORM, Amf());
        return;
    }

    Amf answer;
    const bool decoded = answer.decode(body.data(), static_cast<int>(body.size()), false) >= 0;
    QK_LOG("NET", "Auth answer amf: " << answerForLog(answer));
    // An undefined value can decode without an error, but has none of the keys read below, so it
    // counts as unreadable, too.
    if (!decoded || answer.isUndef()) {
        QK_LOG("AUTHORISATION", "\tfail to decode with answer");
        onError(AuthError::ERROR_ANSWER_IS_UNDEF, answer);
        return;
    }
    // Looked at before the action, so an answer with both is a failure. Neither this way out nor
    // the one for "register" applies the log settings.
    if (answer.isSet("error")) {
        onErrorAnswer(answer);
        return;
    }

    const std::string action = answer.getString("action", "");
    // Here the server wants a new user made, and the login is repeated as a registration.
    // ERROR_ALREADY_REGISTERED leads the other way, from registering to logging in.
    if (action == "register") {
        sendAgainSoon(AuthAction::REGISTER);
        return;
    }
    if (!answer.isSet("action")) {
        // Without an action there is no session to read: the receiver gets default parameters,
        // with an empty host and empty URLs.
        onSuccess(AuthParams());
    } else if (action == "connect_esrv") {
        onSessionAnswer(answer);
    }
    applyLogSettings(answer);
}

void Authorization::onErrorAnswer(const Amf& answer) {
    const std::string code = answer.getString("error", "");
    QK_LOG("AUTHORISATION", "\tfail to auth '" << code << "'");
    // Done before the code is looked at, so the user id is passed on for a repeated login and a
    // wrong version as well.
    if (answer.isSet("uid") && setUserId) setUserId(answer.getInt("uid", 0));
    // The phrases are loaded first, so that they are there when onError gets the answer.
    if (answer.isSet("lang")) QKStringsFromAmf::instance()->loadErrorPhrases();

    if (code == "ERROR_ALREADY_REGISTERED") {
        QK_LOG("AUTHORISATION", "\tperform sendAuth again");
        sendAgainSoon(AuthAction::LOGIN);
    } else if (code == "ERROR_BAD_CLIENT_VERSION") {
        // A wrong version goes to the hook instead of onError; the address is "" when the settings
        // name none.
        if (openWrongVersion) openWrongVersion(answer.at("settings").getString("appStoreURL", ""));
    } else {
        onError(authErrorOf(code), answer);
    }
}

void Authorization::onSessionAnswer(const Amf& answer) {
    TimeUtils::setServerTimeOffset(answer.getInt("stime_offset", 0));
    AuthParams params = authParamsOf(answer);
    tellUserToGamesService(params.cid);
    applyRestrictions(answer);

    QKUniqData* device = QKUniqData::instance();
    // The language has to be set before the default configUrl is built, as its name contains it:
    // "en" gives "shr/ae/config_en_", then the platform's suffix and ".amf". An empty "lang" keeps
    // the device's language.
    if (!answer.at("lang").empty()) device->setLanguage(answer.getString("lang", ""));
    if (params.configUrl.empty()) {
        params.configUrl = params.contentUrl + "shr/ae/config_" + device->getLanguage() + "_" +
                           GameUtils::getPlatformConfigSuffix() + ".amf";
    }
    QK_LOG("GAME_STAGE", "Successfully Authorized.");
    // Comes last, as the receiver may start at once on what was set above.
    onSuccess(params);
}
