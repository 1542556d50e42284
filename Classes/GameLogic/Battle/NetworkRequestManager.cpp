/*
 * Files each request under a unique tag before handing it to the server connection, and settles it
 * when an answer or error brings that tag back.
 */
#include "GameLogic/Battle/NetworkRequestManager.h"

#include <algorithm>

#include "Network/ServerConnection/ServerConnection.h"

int NetworkRequestManager::reqCounter = 0;

void NetworkRequestManager::put(Amf& request, const std::string& key, const std::vector<int>& list) {
    for (int element : list) request[key].add(element);
}

NetworkRequestManager::Request& NetworkRequestManager::sendRequest(Amf request) {
    const int id = ++reqCounter;
    const std::string command = request.at("rc").stringValue();
    // The seventh request, if it is coopQueueIn, gets the tag "coopQueueIn_7".
    const std::string tag = command + "_" + std::to_string(id);
    request["sq"] = tag;

    Request& entry = pending[tag];
    entry.id = id;
    entry.rc = command;
    entry.sq = tag;
    // A copy, since the original is moved into the connection below; it already carries the tag.
    entry.data = request;

    ServerConnection::instance()->request(std::move(request));
    // A size of 1 means that nothing was pending before, so further requests don't report again.
    if (pending.size() == 1 && waitingCallback) waitingCallback(true);
    return entry;
}

bool NetworkRequestManager::isWaitingFor(const std::string& command) const {
    return std::any_of(pending.begin(), pending.end(), [&](const auto& entry) { return entry.second.rc == command; });
}

void NetworkRequestManager::processAnswer(const std::string& sq, const Amf&, const Callback& onAnswer) {
    settle(sq, onAnswer);
}

void NetworkRequestManager::processError(const std::string& sq, const std::string& error, bool* handled,
                                         const Callback& onHandledError) {
    // An error that the sender didn't list settles the request too, but leaves handled untouched.
    settle(sq, [&](const Request& request) {
        if (request.handledErrors.count(error) == 0) return;
        *handled = true;
        onHandledError(request);
    });
}

void NetworkRequestManager::settle(const std::string& sq, const Callback& callback) {
    // Extracting keeps the request alive for the callback while the map may change, and a second
    // answer with this tag finds nothing.
    const auto entry = pending.extract(sq);
    if (entry.empty()) return;
    callback(entry.mapped());  // may send the next request, and then the waiting goes on
    if (pending.empty() && waitingCallback) waitingCallback(false);
}
