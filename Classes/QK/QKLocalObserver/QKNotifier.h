#pragma once

#include <pthread.h>

#include <map>
#include <memory>
#include <set>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "QK/Debug/QKLog.h"
#include "QK/LiveObjects.h"
#include "QK/QKLocalObserver/QKObserverProtocol.h"

// Calls a member function of an observer interface on all observers that joined for that interface, in the order in
// which they were constructed. It belongs to one object and serves one thread. Handlers may add, remove and destroy
// observers and notify again: changes take effect when the outermost notification of the interface ends, except that a
// removed or destroyed observer is not called any more.
//
// An interface with many observers that override little may list its handlers, whose defaults must do nothing:
//     template <class T>
//     static constexpr auto handlers = std::make_tuple(&T::turnStarted, &T::turnFinished);
// Then an observer that joins as an object of a final class is not even called where it keeps the default.
class QKNotifier : public Noncopyable {
public:
    struct QueuedChange {
        enum Action { Add = 1, Remove = 2 } action;
        int id;
        QKObserverProtocol* observer;  // null for a remove
        uint32_t lists;                // a bit for each that it concerns
    };

    struct Entry {
        int id;
        QKObserverProtocol* observer;  // null: removed, waiting to be erased
    };

    // By ascending id. Only processQueue adds or erases entries.
    struct Observers : std::vector<Entry> {
        iterator place(int id);  // where the observer is, or would be
        void replace(int id, QKObserverProtocol* observer);
    };

    // What one interface has here.
    struct Item {
        explicit Item(size_t handlers) : lists(1 + handlers) {}

        int iterationLevel = 0;           // notifications of the interface now running
        std::vector<Observers> lists;     // all observers; then those that hear the first listed handler, and so on
        std::vector<QueuedChange> queue;  // in order of arrival
    };

    QKNotifier();
    virtual ~QKNotifier();  // tells nobody

    void changeThread();  // from now on it serves the calling thread

    // P is the interface: notifier.addObserver<BattleMobProtocol>(this)
    template <class P, class T>
    void addObserver(T* observer);
    template <class P>
    void removeObserver(int id);

    // Every observer gets the same arguments, converted afresh to the parameters of the member.
    template <class P, class R, class... B, class... A>
    void notify(R (P::*member)(B...), A&&... args) {
        notifyList<P>(listOf<P>(member), member, args...);
    }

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

    template <class P, class = void>
    struct ListsHandlers : std::false_type {};
    template <class P>
    struct ListsHandlers<P, std::void_t<decltype(P::template handlers<P>)>> : std::true_type {};
    template <class P, class T>
    static constexpr auto handlersOf();

    template <class P, class Member>
    static size_t listOf(Member member);
    template <class P, class T>
    static uint32_t listsOf();
    template <class P, class Member, class... A>
    void notifyList(size_t list, Member member, A&... args);

    static std::atomic<int> protocolCounter;
    inline static thread_local LiveObjects<const QKObserverProtocol> threadLocalLiveObservers;

    pthread_t thread;                          // the one it serves
    std::vector<std::unique_ptr<Item>> items;  // by the number of the interface; null: never named here
};

template <class P>
QKNotifier::Item& QKNotifier::itemOf() {
    static const size_t number = protocolCounter++;
    if (number >= items.size()) items.resize(number + 1);
    if (!items[number]) {
        constexpr size_t handlers = std::tuple_size_v<decltype(handlersOf<P, P>())>;
        static_assert(handlers < 32);
        items[number] = std::make_unique<Item>(handlers);
    }
    return *items[number];
}

template <class P, class T>
constexpr auto QKNotifier::handlersOf() {
    if constexpr (ListsHandlers<P>::value) {
        return P::template handlers<T>;
    } else {
        return std::tuple<>();
    }
}

// The number of the list that a handler is told to: that of all observers for one that isn't listed. Where the handler
// is written out, as it always is, the compiler knows the result.
template <class P, class Member>
inline __attribute__((always_inline)) size_t QKNotifier::listOf(Member member) {
    size_t list = 0;
    size_t number = 0;
    const auto compare = [&](auto handler) __attribute__((always_inline)) {
        ++number;
        if constexpr (std::is_same_v<decltype(handler), Member>) {
            if (handler == member) list = number;
        }
    };
    std::apply(
        [&](auto... handler) __attribute__((always_inline)) { (compare(handler), ...); }, handlersOf<P, P>());
    return list;
}

// What an observer hears: all, unless nobody can derive from T and override more.
template <class P, class T>
uint32_t QKNotifier::listsOf() {
    if constexpr (std::is_final_v<T>) {
        uint32_t lists = 1;
        uint32_t bit = 1;
        const auto add = [&](auto inherited, auto own) {
            bit <<= 1;
            if (!std::is_same_v<decltype(inherited), decltype(own)>) lists |= bit;  // T declares it itself
        };
        std::apply(
            [&](auto... inherited) {
                std::apply([&](auto... own) { (add(inherited, own), ...); }, handlersOf<P, T>());
            },
            handlersOf<P, P>());
        return lists;
    }
    return ~0u;
}

template <class P, class T>
void QKNotifier::addObserver(T* observer) {
    if (!isNativeThread()) {
        qkAssertFailed(__FILE__, __func__, 49, "You can use this function only from native thread!");
        return;
    }
    if (!isObjectValid(static_cast<P*>(observer))) {
        qkAssertFailed(__FILE__, __func__, 50, "object already destroyed or created at different thread");
        return;
    }
    QKObserverProtocol* base = static_cast<P*>(observer);
    itemOf<P>().queue.push_back({QueuedChange::Add, base->id, base, listsOf<P, T>()});
}

template <class P>
void QKNotifier::removeObserver(int id) {
    if (!isNativeThread()) {
        qkAssertFailed(__FILE__, __func__, 68, "You can use this function only from native thread!");
        return;
    }
    Item& item = itemOf<P>();
    item.queue.push_back({QueuedChange::Remove, id, nullptr, ~0u});
    for (Observers& observers : item.lists) observers.replace(id, nullptr);
}

template <class P, class Member, class... A>
void QKNotifier::notifyList(size_t list, Member member, A&... args) {
    if (!isNativeThread()) {
        qkAssertFailed(__FILE__, "notify", 87, "You can use this function only from native thread!");
        return;
    }
    Item& item = itemOf<P>();
    if (item.iterationLevel == 0 && !item.queue.empty()) processQueue(item);
    ++item.iterationLevel;
    for (const Entry& entry : item.lists[list]) {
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
