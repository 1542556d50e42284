#pragma once

#include <memory>
#include <string>

#include "Network/EservAsynkConnection/EservTransport.h"

class HttpLoader;
class Task;

// Carries messages in POSTs on one URL. Requests go up in short ones, whose answers are never read; whatever the server
// has to say comes down in a long poll, of which one is open at a time, on a thread of its own. All else happens on the
// background thread. An open long poll can't be called off: a destroyed transport lingers until it has ended.
class EservTransportHttp final : public EservTransport {
public:
    explicit EservTransportHttp(std::shared_ptr<EservAsynkConnection> connection);
    ~EservTransportHttp() override;

    bool connectToHost(const AuthParams::ConnectParams& params) override;  // a probe of at most 3 seconds
    bool isConnected() override { return false; }                          // there is no standing connection
    bool readAmf() override;  // opens a long poll, if none is; its failure reaches the connection later
    bool sendAmfs(const Batch& batch) override;  // authorisations first, each alone, then the rest in one bundle
    void disconnect() override;
    void clearError() override {}

private:
    bool sendAmf(const Amf& value);
    std::string makeBody(const Amf& value) const;  // empty, and reported, when it can't be compressed

    void readAmfInOneTaskThread(Task* task, void*);
    void longPoll(EservTransportReadData& data);
    void readMessagesInBackgroundThread(Task* task, std::shared_ptr<EservTransportReadData> data);

    // Null until the probe has succeeded. Two, so that a long poll never holds up a send.
    std::unique_ptr<HttpLoader> reader;  // the long poll's thread alone uses it
    std::unique_ptr<HttpLoader> sender;
};
