/*
 * Exchanges messages by POST: a short probe finds out whether the host answers, after which one
 * loader sends and another waits in a long poll. readAmf() starts the poll on a one-time thread
 * and returns at once. The poll fills a record, and a follow-up task on the background thread
 * clears the reading flag and passes the messages, or the failure, on to the main thread.
 * connectToHost() must have succeeded before the first send or read, since it makes both loaders.
 */
#include "Network/EservAsynkConnection/EservTransportHttp.h"

#include "Network/EservAsynkConnection/EservAsynkConnection.h"
#include "Network/EservAsynkConnection/EservWire.h"
#include "QK/Curl/HttpLoader.h"
#include "QK/ThreadManager/ThreadAsserts.h"

namespace {

constexpr int probeSeconds = 3;
constexpr int connectSeconds = 5;
constexpr int sendSeconds = 10;
constexpr int longPollSeconds = 900;

std::unique_ptr<HttpLoader> makeKeptLoader(const std::string& url, int requestSeconds) {
    auto loader = std::make_unique<HttpLoader>(url);
    loader->setKeepHandle(true);
    loader->setMaxConnectTime(connectSeconds);
    loader->setMaxRequestTime(requestSeconds);
    return loader;
}

}  // namespace

EservTransportHttp::EservTransportHttp(std::shared_ptr<EservAsynkConnection> connection)
    : EservTransport(std::move(connection)) {
    QK_ASSERT_BACKGROUND_THREAD();
    QK_LOG("NET_EHTTP", "create EservTransportHttp");
}

EservTransportHttp::~EservTransportHttp() {
    QK_ASSERT_BACKGROUND_THREAD();
    QK_LOG("NET_EHTTP", "destroy EservTransportHttp");
}

bool EservTransportHttp::connectToHost(const AuthParams::ConnectParams& params) {
    QK_ASSERT_BACKGROUND_THREAD();
    QK_LOG("NET_EHTTP", "connect to " << urlForLog(params.httpUrl));
    zipEnabled = params.zipEnabled;

    // The probe carries the null value and drops the answer: what counts is whether the transfer
    // succeeds.
    const std::string body = makeBody(Amf(Amf::Null));
    if (body.empty()) return false;
    Curl probe(params.httpUrl);
    probe.setPostRequestData(body.data(), static_cast<unsigned>(body.size()));
    probe.setMaxConnectTime(probeSeconds);
    probe.setMaxRequestTime(probeSeconds);
    std::string ignored;
    if (!probe.perform(ignored)) return false;

    reader = makeKeptLoader(params.httpUrl, longPollSeconds);
    sender = makeKeptLoader(params.httpUrl, sendSeconds);
    return true;
}

void EservTransportHttp::disconnect() {
    QK_ASSERT_BACKGROUND_THREAD();
    QK_LOG("NET_EHTTP", "disconnect");
}

bool EservTransportHttp::sendAmfs(const Batch& batch) {
    QK_ASSERT_BACKGROUND_THREAD();
    Batch bundled;
    for (const auto& request : batch) {
        if (!request) {
            QKLog::logError(__FILE__, __func__, __LINE__, "reinterpreting of sending amf failed!");
            return false;
        }
        // An authRequest goes out at once while the others gather: A, authRequest, B becomes the
        // authRequest alone, then one bundle of A and B. When a null handle ends the loop, an
        // authRequest before it has already gone, but nothing of the bundle has.
        if (request->getString("sq", "") != "authRequest") {
            bundled.push_back(request);
        } else if (!sendAmf(*request)) {
            return false;
        }
    }
    // With nothing gathered there is no second POST, and the batch counts as sent.
    return bundled.empty() || sendAmf(EservWire::makeBundle(bundled));
}

bool EservTransportHttp::sendAmf(const Amf& value) {
    QK_ASSERT_BACKGROUND_THREAD();
    const std::string body = makeBody(value);
    if (body.empty()) return false;
    sender->setPostRequestData(body.data(), static_cast<unsigned>(body.size()));
    std::string ignored;
    return sender->perform(ignored);
}

std::string EservTransportHttp::makeBody(const Amf& value) const {
    std::string body = EservWire::postBody(value, zipEnabled);
    QK_ASSERT(!body.empty(), "Failed to compress data!");
    return body;
}

bool EservTransportHttp::readAmf() {
    // An open poll counts as success, so the caller may ask again at any time without starting a
    // second one.
    if (reading) return true;
    QK_ASSERT_BACKGROUND_THREAD();
    // Set before the task is queued: from here on destroy() must not delete the object that the
    // task will use.
    reading = true;
    ThreadManager::instance()->addOneTimeTask(
        TaskCreate::create(this, &EservTransportHttp::readAmfInOneTaskThread, nullptr, nullptr));
    return true;
}

void EservTransportHttp::readAmfInOneTaskThread(Task*, void*) {
    QK_ASSERT_THREAD(ThreadManager::instance()->checkIsOneTimeTaskThread());
    auto data = makeReadData();
    // Made outside the try block, so that a failing poll still has its follow-up. It shares the
    // record and so sees what the poll puts there later.
    Task* followUp = TaskCreate::create(this, &EservTransportHttp::readMessagesInBackgroundThread, nullptr, data);
    try {
        longPoll(*data);
    } catch (const std::exception& exception) {  // the server decides how much memory its answer takes
        data->error = exception.what();
        QKLog::logError(__FILE__, __func__, __LINE__, data->error);
    }
    data.reset();                                  // the connection must not die with our share, on this thread
    ThreadManager::instance()->addTask(followUp);  // which may delete the transport at once
}

void EservTransportHttp::longPoll(EservTransportReadData& data) {
    QK_LOG("NET_EHTTP", "begin reading amf at one_task_thread");
    std::string body;
    reader->setPostRequestData("", 0);
    if (reader->perform(body)) {
        EservWire::LongPollAnswer answer = EservWire::readLongPollBody(body, zipEnabled);
        // Neither messages nor an error are set here, so the follow-up merely clears the way for
        // the next poll.
        if (answer.markerMissing) {
            pauseReading();  // an error page comes at once, and the next poll would follow within a frame
            return;
        }
        // Messages from before a fault travel with its error, but the follow-up looks at the error
        // first and then asks for a reconnect instead of delivering them.
        data.messages = std::move(answer.messages);
        data.error = std::move(answer.error);
    } else {
        data.error = "Nothing is readed!";
        QK_ASSERT(false, data.error);
    }
    QK_LOG("NET_EHTTP", "\tend reading amf at one_task_thread");
    QK_LOG("NET_EHTTP", "\tperform read messages in background thread");
}

void EservTransportHttp::readMessagesInBackgroundThread(Task*, std::shared_ptr<EservTransportReadData> data) {
    QK_ASSERT_BACKGROUND_THREAD();
    // Must come before destroy() below, which would otherwise let go of the connection once more
    // and never delete the transport.
    reading = false;
    const auto owner = getConnection();  // not the record's, which may be older than destroy()
    if (!owner) {
        destroy();
    } else if (!data->error.empty()) {
        // The task holds the connection and not the transport, which may be deleted before the
        // main thread gets to it.
        ThreadManager::instance()->performInMainThread([owner] { owner->readTransportErrorNeedReconnect(); });
    } else if (!data->messages.empty()) {
        QK_LOG("NET_EHTTP", "perform read messages in main thread");
        deliver(data);
    }
}
