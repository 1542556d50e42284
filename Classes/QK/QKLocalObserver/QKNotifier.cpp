/*
 * Keeps a thread's table of live observers and merges queued changes into an interface's lists. An
 * observer enters the table in its constructor and leaves it in its destructor, so an id can be
 * checked without touching an object that may be gone. Additions and removals wait in an Item's
 * queue; notifyList has processQueue apply them while no notification of that interface runs,
 * because inserting and erasing would upset its loop over the entries.
 */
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

// With ids 2, 5 and 9, both 5 and 4 lead to the entry of 5, and 10 leads to end(), so callers must
// compare the id before they use the entry.
QKNotifier::Observers::iterator QKNotifier::Observers::place(int id) {
    return std::lower_bound(begin(), end(), id, [](const Entry& entry, int id) { return entry.id < id; });
}

void QKNotifier::Observers::replace(int id, QKObserverProtocol* observer) {
    const auto entry = place(id);
    if (entry != end() && entry->id == id) entry->observer = observer;
}

void QKNotifier::processQueue(Item& item) {
    for (size_t list = 0; list < item.lists.size(); ++list) {
        Observers& observers = item.lists[list];
        bool removed = false;
        // Arrival order decides. A remove followed by an add of the same id first nulls the entry
        // and then fills it again, so the erasing below, which looks for null alone, keeps it.
        for (const QueuedChange& change : item.queue) {
            if (!(change.lists >> list & 1)) continue;
            const auto entry = observers.place(change.id);
            if (entry != observers.end() && entry->id == change.id) {
                entry->observer = change.observer;
            } else if (change.action == QueuedChange::Add) {
                observers.insert(entry, {change.id, change.observer});
            }
            removed |= change.action == QueuedChange::Remove;
        }
        if (!removed) continue;
        const auto isGone = [](const Entry& entry) { return !entry.observer; };
        observers.erase(std::remove_if(observers.begin(), observers.end(), isGone), observers.end());
    }
    item.queue.clear();
}
