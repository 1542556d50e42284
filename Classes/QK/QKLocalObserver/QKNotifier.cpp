#include "QK/QKLocalObserver/QKNotifier.h"

#include <algorithm>

std::atomic<int> QKObserverProtocol::uniqObserverProtocolCounter{0};
std::atomic<int> QKNotifier::protocolCounter{0};

QKObserverProtocol::QKObserverProtocol() : id(++uniqObserverProtocolCounter) { QKNotifier::onObserverCreated(this); }

QKObserverProtocol::~QKObserverProtocol() { QKNotifier::onObserverDestructed(this); }

void QKNotifier::onObserverCreated(const QKObserverProtocol* observer) {
    if (threadLocalLiveObservers.insert(observer->id, observer)) return;
    qkAssertFailed(__FILE__, __func__, 20,
                   "QKObserverProtocol " + std::to_string(observer->id) + " already in live list");
}

void QKNotifier::onObserverDestructed(const QKObserverProtocol* observer) {
    if (threadLocalLiveObservers.erase(observer->id)) return;
    qkAssertFailed(__FILE__, __func__, 31,
                   "QKObserverProtocol " + std::to_string(observer->id) + " was created in different thread?");
}

void QKNotifier::onObserversLeaveThread(std::set<const QKObserverProtocol*> observers) {
    threadLocalLiveObservers.eraseAll(observers);
}

void QKNotifier::onObserversEnterThread(std::set<const QKObserverProtocol*> observers) {
    for (const QKObserverProtocol* observer : observers) onObserverCreated(observer);
}

bool QKNotifier::isObjectValid(const QKObserverProtocol* observer) { return observer && isObjectValid(observer->id); }

QKNotifier::QKNotifier() : thread(pthread_self()) {}

QKNotifier::~QKNotifier() = default;

void QKNotifier::changeThread() { thread = pthread_self(); }

std::vector<QKNotifier::Entry>::iterator QKNotifier::Item::place(int id) {
    return std::lower_bound(observers.begin(), observers.end(), id,
                            [](const Entry& entry, int id) { return entry.id < id; });
}

void QKNotifier::processQueue(Item& item) {
    for (const QueuedChange& change : item.queue) {
        const auto entry = item.place(change.id);
        if (entry != item.observers.end() && entry->id == change.id) {
            entry->observer = change.observer;
        } else if (change.action == QueuedChange::Add) {
            item.observers.insert(entry, {change.id, change.observer});
        }
    }
    item.queue.clear();
    const auto removed = [](const Entry& entry) { return !entry.observer; };
    item.observers.erase(std::remove_if(item.observers.begin(), item.observers.end(), removed), item.observers.end());
}
