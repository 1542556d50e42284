#pragma once

#include <pthread.h>

#include <map>
#include <memory>
#include <set>
#include <utility>
#include <vector>

#include "QK/Debug/QKLog.h"
#include "QK/LiveObjects.h"
#include "QK/QKLocalObserver/QKObserverProtocol.h"

// Calls a member function of an observer interface on all observers that joined for that interface, in the order in
// which they were constructed. It belongs to one object and serves one thread. Handlers may add, remove and destroy
// observers and notify again: changes take effect when the outermost notification of the interface ends, except that a
// removed or destroyed observer is not called any more.
class QKNotifier : public Noncopyable {
public:
    struct QueuedChange {
        enum Action { Add = 1, Remove = 2 } action;
        int id;
        QKObserverProtocol* observer;  // null for a remove
    };

    struct Entry {
        int id;
        QKObserverProtocol* observer;  // null: removed, waiting to be erased
    };

    // What one interface has here.
    struct Item {
        int iterationLevel = 0;           // notifications of the interface now running
        std::vector<Entry> observers;     // by ascending id; only processQueue adds or erases entries
        std::vector<QueuedChange> queue;  // in order of arrival

        std::vector<Entry>::iterator place(int id);  // where the observer is, or would be
    };

    QKNotifier();
    virtual ~QKNotifier();  // tells nobody

    void changeThread();  // from now on it serves the calling thread

    // P is the interface: notifier.addObserver<BattleMobProtocol>(this)
    template <class P>
    void addObserver(P* observer);
    template <class P>
    void removeObserver(int id);

    // Every observer gets the same arguments, converted afresh to the parameters of the member.
    template <class P, class R, class... B, class... A>
    void notify(R (P::*member)(B...), A&&... args);

    void processQueue(Item& item);

    // The calling thread's live observers. A group moves to another thread by leaving this one and, there, entering.
    static void onObserverCreated(const QKObserverProtocol* observer);
    static void onObserverDestructed(const QKObserverProtocol* observer);
    static void onObserversLeaveThread(std::set<const QKObserverProtocol*> observers);
    static void onObserversEnterThread(std::set<const QKObserverProtocol*> observers);
    static bool isObjectValid(const QKObserverProtocol* observer);
    static bool isObjectValid(int id) { return threadLocalLiveObservers.find(id) != nullptr; }
    template <class T>
    static std::map<const QKObserverProtocol*, const T*> getTypedLiveObservers();  // those that are a T as well

private:
    bool isNativeThread() const { return pthread_equal(thread, pthread_self()); }
    template <class P>
    Item& itemOf();

    static std::atomic<int> protocolCounter;
    inline static thread_local LiveObjects<const QKObserverProtocol> threadLocalLiveObservers;

    pthread_t thread;                          // the one it serves
    std::vector<std::unique_ptr<Item>> items;  // by the number of the interface; null: never named here
};

template <class P>
QKNotifier::Item& QKNotifier::itemOf() {
    static const size_t number = protocolCounter++;
    if (number >= items.size()) items.resize(number + 1);
    if (!items[number]) items[number] = std::make_unique<Item>();
    return *items[number];
}

template <class P>
void QKNotifier::addObserver(P* observer) {
    if (!isNativeThread()) {
        qkAssertFailed(__FILE__, __func__, 49, "You can use this function only from native thread!");
        return;
    }
    if (!isObjectValid(observer)) {
        qkAssertFailed(__FILE__, __func__, 50, "object already destroyed or created at different thread");
        return;
    }
    QKObserverProtocol* base = observer;
    itemOf<P>().queue.push_back({QueuedChange::Add, base->id, base});
}

template <class P>
void QKNotifier::removeObserver(int id) {
    if (!isNativeThread()) {
        qkAssertFailed(__FILE__, __func__, 68, "You can use this function only from native thread!");
        return;
    }
    Item& item = itemOf<P>();
    item.queue.push_back({QueuedChange::Remove, id, nullptr});
    const auto entry = item.place(id);
    if (entry != item.observers.end() && entry->id == id) entry->observer = nullptr;
}

template <class P, class R, class... B, class... A>
void QKNotifier::notify(R (P::*member)(B...), A&&... args) {
    if (!isNativeThread()) {
        qkAssertFailed(__FILE__, __func__, 87, "You can use this function only from native thread!");
        return;
    }
    Item& item = itemOf<P>();
    if (item.iterationLevel == 0 && !item.queue.empty()) processQueue(item);
    ++item.iterationLevel;
    for (const Entry& entry : item.observers) {
        if (!entry.observer) continue;
        if (!isObjectValid(entry.id)) {
            removeObserver<P>(entry.id);
            continue;
        }
        // Never forwarded as rvalues: the first observer would empty them for the next.
        (static_cast<P*>(entry.observer)->*member)(args...);
    }
    if (--item.iterationLevel == 0 && !item.queue.empty()) processQueue(item);
}

template <class T>
std::map<const QKObserverProtocol*, const T*> QKNotifier::getTypedLiveObservers() {
    std::map<const QKObserverProtocol*, const T*> typed;
    threadLocalLiveObservers.forEach([&](int, const QKObserverProtocol* observer) {
        if (const T* object = dynamic_cast<const T*>(observer)) typed.emplace(observer, object);
    });
    return typed;
}
