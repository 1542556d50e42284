/*
 * Holds what transports of either kind share: the connection, swapped atomically, the record that
 * a read fills, and a deletion that waits for a read in flight.
 */
#include "Network/EservAsynkConnection/EservTransport.h"

#include <chrono>
#include <thread>

#include "Network/EservAsynkConnection/EservAsynkConnection.h"
#include "QK/ThreadManager/ThreadManager.h"

void (*EservTransport::pauseReading)() = [] { std::this_thread::sleep_for(std::chrono::milliseconds(500)); };

EservTransport::EservTransport(std::shared_ptr<EservAsynkConnection> connection) : connection(std::move(connection)) {}

void EservTransport::destroy() {
    if (reading) {
        // The reading thread still uses this object. The end of its read clears the flag, finds no
        // connection and calls destroy() again.
        std::atomic_store(&connection, {});
    } else {
        delete this;
    }
}

std::shared_ptr<EservAsynkConnection> EservTransport::getConnection() const { return std::atomic_load(&connection); }

std::shared_ptr<EservTransportReadData> EservTransport::makeReadData() const {
    auto data = std::make_shared<EservTransportReadData>();
    data->connection = getConnection();
    return data;
}

void EservTransport::deliver(const std::shared_ptr<EservTransportReadData>& data) {
    // The task holds the record, and the record the connection, so the transport may be gone by
    // then.
    ThreadManager::instance()->performInMainThread([data] { data->connection->readMessagesInMainThread(data); });
}
