#include "Network/ClientApiRequest/ClientApiController.h"

#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/ClientApiRequest/ClientApiProtocol.h"
#include "Network/EservAsynkConnection/EservWire.h"
#include "Network/ForLog.h"
#include "QK/Curl/HttpLoader.h"
#include "QK/Observer/Observer.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "QK/UniqData/QKUniqData.h"
#include "Utils/GameUtils/GameUtils.h"

namespace {

constexpr int timeoutSeconds = 15;

std::string endpointUrl() {
    const std::string url = DataHolder::instance()->authParams.serverUrl + "/proj/pub/client_api.php";
    return url.rfind("http://", 0) == 0 ? url : "http://" + url;
}

bool post(HttpLoader& loader, const std::string& body, std::string& answer) {
    // Before the first login there is no host. libcurl would take the first word of the path for one, and the report
    // would go to whoever answers to that name.
    if (loader.getUrl().rfind("http:///", 0) == 0) return false;
    loader.setPostRequestData(body.data(), static_cast<unsigned>(body.size()));
    return loader.perform(answer);
}

}  // namespace

void ClientApiController::serveReports() {
    const auto send = [](const std::string& action, const Amf& params, const std::string& mode, bool logParams) {
        instance()->request(action, params, mode, logParams);
    };
    QKLog::setUploadRequest(send);
    GameUtils::clientApiRequest = send;
}

int ClientApiController::request(const std::string& action) { return request(action, Amf(""), "", true); }

int ClientApiController::request(const std::string& action, const Amf& params, const std::string& mode,
                                 bool logParams) {
    return requestCustomDomain(endpointUrl(), action, params, mode, logParams);
}

int ClientApiController::requestCustomDomain(const std::string& url, const std::string& action, const Amf& params,
                                             const std::string& mode, bool logParams) {
    Amf envelope;
    const int requestId = createRequestAmf(envelope, action, params, mode);
    if (requestId) performAsynkSendAuth(requestId, url, std::move(envelope), logParams);
    return requestId;
}

int ClientApiController::requestSync(const std::string& action, const Amf& params) {
    Amf envelope;
    if (const int requestId = createRequestAmf(envelope, action, params, "")) {
        HttpLoader loader(endpointUrl());
        std::string answer;
        post(loader, envelope.serializeAmf(), answer);
        pendingRequests.erase(requestId);
    }
    return 0;
}

int ClientApiController::createRequestAmf(Amf& envelope, const std::string& action, const Amf& params,
                                          const std::string& mode) {
    // The counter may move on before we are done: any assertion from here on can send a report of its own.
    const int requestId = ++requestCounter;
    if (!pendingRequests.emplace(requestId, ClientApiRequest{requestId, action, params}).second) {
        qkAssertFailed(__FILE__, __func__, 51, "duplicate requestId " + std::to_string(requestId) + " detected");
        return 0;
    }
    envelope["action"] = action;
    envelope["device_id"] = QKUniqData::instance()->getUniqueIdentifier();
    envelope["uid"] = GameUtils::currentUserId ? GameUtils::currentUserId() : 1;
    envelope["format"] = "amf";
    if (!mode.empty()) envelope["mode"] = mode;
    if (!params.isNull() && !params.isUndef()) envelope["data"] = params;
    return requestId;
}

void ClientApiController::performAsynkSendAuth(int requestId, const std::string& url, Amf envelope, bool logParams) {
    ThreadManager::instance()->addTask(TaskCreate::create(this, &ClientApiController::sendReqInThread, nullptr,
                                                          RequestParams{requestId, url, envelope.serializeAmf()}));
    if (!logParams && envelope.isSet("data")) envelope["data"] = "{ ... params logging disabled ... }";
    QK_LOG("NET", "client_api request: " << urlForLog(url) << "\n" << forLog(envelope));
}

void ClientApiController::sendReqInThread(Task* task, RequestParams params) {
    HttpLoader loader(params.url);
    loader.setMaxConnectTime(timeoutSeconds);
    loader.setMaxRequestTime(timeoutSeconds);
    std::string answer;
    const bool ok = post(loader, params.body, answer);
    task->addCompleteCallback(
        [this, requestId = params.requestId, ok, answer = std::move(answer)] { requestResult(requestId, ok, answer); });
}

void ClientApiController::requestResult(int requestId, bool ok, const std::string& answer) {
    Amf result;
    if (ok) EservWire::decodeMessage(answer, false, &result);
    const bool success = result.getInt("status", 0) == 1 && !result.isSet("error");
    if (ok) {
        QK_LOG("NET", "client_api " << (success ? "success" : "fail") << " result: " << forLog(result));
    } else {
        QK_LOG("NET", "client_api fail result: " << rawBodyForLog(answer));
    }
    if (success) {
        sccCallback(requestId, result.at("data"));
    } else {
        failCallback(requestId);
    }
    pendingRequests.erase(requestId);
}

void ClientApiController::sccCallback(int requestId, const Amf& data) {
    if (const ClientApiRequest* pending = findPending(requestId, __func__, 120)) {
        Observer<ClientApiProtocol>::notify(this, &ClientApiProtocol::clientApiSuccess, requestId, pending->action,
                                            data);
    }
}

void ClientApiController::failCallback(int requestId) {
    if (const ClientApiRequest* pending = findPending(requestId, __func__, 115)) {
        Observer<ClientApiProtocol>::notify(this, &ClientApiProtocol::clientApiFail, requestId, pending->action);
    }
}

const ClientApiController::ClientApiRequest* ClientApiController::findPending(int requestId, const char* func,
                                                                              int line) const {
    const auto found = pendingRequests.find(requestId);
    if (found != pendingRequests.end()) return &found->second;
    qkAssertFailed(__FILE__, func, line, "client api requestId " + std::to_string(requestId) + " not found");
    return nullptr;
}
