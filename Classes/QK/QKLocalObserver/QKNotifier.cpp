#include "QK/QKLocalObserver/QKNotifier.h"

#include <algorithm>

std::atomic<int> QKObserverProtocol::uniqObserverProtocolCounter{0};
std::atomic<int> QKNotifier::protocolCounter{0};
thread_local LiveObjects<const QKObserverProtocol> QKNotifier::threadLocalLiveObservers;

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

bool QKNotifier::isObjectValid(int id) { return threadLocalLiveObservers.find(id) != nullptr; }

QKNotifier::QKNotifier() : thread(pthread_self()) {}

QKNotifier::~QKNotifier() = default;

void QKNotifier::changeThread() { thread = pthread_self(); }

void QKNotifier::processQueue(Item& item) {
    for (const QueuedChange& change : item.queue) {
        if (change.action == QueuedChange::Add) {
            item.observers[change.id] = change.observer;
        } else {
            item.observers.erase(change.id);
        }
    }
    item.queue.clear();
}
