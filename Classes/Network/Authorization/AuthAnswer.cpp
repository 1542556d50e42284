/*
 * Turns the loose map of a login's answer into typed values. authErrorOf looks a code up in a
 * table, and authParamsOf copies key by key into a fresh AuthParams, so that fields it doesn't
 * set, such as httpFallback and mode, keep their defaults.
 */
#include "Network/Authorization/AuthAnswer.h"

#include "QK/AMF/Amf.h"

namespace {

constexpr double shortestSocketTimeout = 4.8;  // seconds

constexpr struct {
    const char* code;
    AuthError error;
} knownErrors[] = {
    {"ERROR_BAD_AUTH", AuthError::ERROR_BAD_AUTH},
    {"ERROR_USER_LOGIN_CONFLICT", AuthError::ERROR_USER_LOGIN_CONFLICT},
    {"ERROR_SERVER_UNAVAILABLE", AuthError::ERROR_SERVER_UNAVAILABLE},
    {"ERROR_BAD_INPUT", AuthError::ERROR_BAD_INPUT},
    {"ERROR_SOCNET_EXISTS", AuthError::ERROR_SOCNET_EXISTS},
    {"ERROR_USER_BANNED", AuthError::ERROR_USER_BANNED},
    {"ERROR_SERVER_TECH_WORKS", AuthError::ERROR_SERVER_TECH_WORKS},
};

}  // namespace

AuthError authErrorOf(const std::string& code) {
    for (const auto& known : knownErrors) {
        if (code == known.code) return known.error;
    }
    // ERROR_CURL_PERFORM and ERROR_ANSWER_IS_UNDEF aren't in the table, as Authorization raises
    // them itself.
    return AuthError::ERROR_UNKNOWN;
}

AuthParams authParamsOf(const Amf& answer) {
    const auto text = [&](const char* key) { return answer.getString(key, ""); };
    const auto flag = [&](const char* key) { return answer.getInt(key, 0) != 0; };

    AuthParams params;
    AuthParams::ConnectParams& connect = params.connectParams;
    connect.host = text("host");
    connect.port = text("port");
    connect.httpUrl = text("http");
    // The key says the opposite of the field: when it is missing, compression is on, although the
    // struct's own default is off. noStacktraceLog below works the same way.
    connect.zipEnabled = !flag("zipDisabled");
    connect.enableClientProfile = flag("enableClientProfile");
    const double timeout = answer.at("connectionSettings").getDouble("socketTimeout", 0);
    // A missing timeout reads as 0 and becomes 4.8, while 10 stays 10.
    connect.socketTimeout = timeout >= shortestSocketTimeout ? timeout : shortestSocketTimeout;  // NaN, too

    params.contentUrl = text("content_url");
    params.serverUrl = text("server_url");
    params.configUrl = text("config_url");
    params.buildTimestamp = text("build_timestamp");
    params.cid = text("cid");
    params.eid = text("eid");
    params.key = text("key");
    params.enableAmfsGzipping = flag("enableAmfsGzipping");
    params.downloadQueueEnabled = flag("downloadQueueEnabled");

    params.chatWsHost = text("chatWsHost");
    params.chatLpHost = text("chatLpHost");
    params.fightLogUrl = text("fightLogUrl");
    params.mobileBankAbTest = answer.getInt("mobileBankAbTest", 0);
    params.abSkillNewStart = answer.getInt("abSkillNewStart", 0);
    params.stacktraceLog = !flag("noStacktraceLog");
    // Here just 1 enables, while flag() takes any number but 0. Otherwise the threshold stays -1;
    // enabled without a thresholdSize it is 0.
    if (const Amf& upload = answer.at("uploadMD5ErrorsSettings"); upload.getInt("enable", 0) == 1) {
        params.uploadMD5Errors = true;
        params.uploadMD5ErrorsThresholdSize = upload.getInt("thresholdSize", 0);
    }
    return params;
}
