#pragma once

#include <string>
#include <unordered_map>

#include "QK/AMF/Amf.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "QK/QKSingleton.h"

class Task;

// The channel for service reports: logs, statistics, failed downloads. It posts each from the background thread to the
// server that the last login named, and tells the log and the ClientApiProtocol observers how it ended; no sender waits
// for that. Main thread only.
class ClientApiController : public QKSingleton<ClientApiController>, public QKCallableProtocol {
public:
    // Lets the log and the memory warning, which lie below the network, send their reports. Once, at start.
    static void serveReports();

    // All three give the request's id, or 0 when nothing was sent.
    int request(const std::string& action);
    int request(const std::string& action, const Amf& params, const std::string& mode, bool logParams);
    int requestCustomDomain(const std::string& url, const std::string& action, const Amf& params,
                            const std::string& mode, bool logParams);

    int requestSync(const std::string& action, const Amf& params);  // blocks, and tells nobody; always 0

private:
    struct ClientApiRequest {
        int requestId;
        std::string action;
        Amf params;
    };
    // All that the background thread gets to see.
    struct RequestParams {
        int requestId;
        std::string url;
        std::string body;
    };

    int createRequestAmf(Amf& envelope, const std::string& action, const Amf& params,
                         const std::string& mode);  // its id
    void performAsynkSendAuth(int requestId, const std::string& url, Amf envelope, bool logParams);
    void sendReqInThread(Task* task, RequestParams params);

    void requestResult(int requestId, bool ok, const std::string& answer);
    void sccCallback(int requestId, const Amf& data);
    void failCallback(int requestId);
    const ClientApiRequest* findPending(int requestId, const char* func, int line) const;  // asserts when it is not

    int requestCounter = 0;                                     // the last id given
    std::unordered_map<int, ClientApiRequest> pendingRequests;  // by id, until their result is told
};
