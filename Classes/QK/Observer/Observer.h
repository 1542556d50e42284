#pragma once

#include <set>
#include <utility>
#include <vector>

#include "QK/Debug/QKLog.h"
#include "QK/Observer/BaseObserverProtocol.h"

struct ObserverItemLess {
    template <class Item>
    bool operator()(const Item& a, const Item& b) const {
        return a.first < b.first;
    }
};

// The game-wide list of observers of one protocol class P, called in the order in which they were constructed. Handlers
// may add and destroy observers and notify again: who joins during a notification is called from the next one on, who
// dies is not called any more. Main thread only.
template <class P>
class Observer {
public:
    // A null sender: hears everybody, unless the observer was also added with one.
    static void add(P* observer, const void* sender = nullptr);

    // The arguments are taken once and converted to the member's parameters for every observer.
    template <class R, class... B, class... A>
    static void notify(const void* sender, R (P::*member)(B...), A... args);

    static void addImpl();                                   // lets those in who were added
    static void removeImpl(BaseObserverProtocol* observer);  // its P part may be gone already
    static void realRemoveImpl();                            // erases those who left

private:
    using Items = std::set<std::pair<int, P*>, ObserverItemLess>;  // observers by their id
    struct Lists {
        Items observers;
        Items addingQueue;       // added, not yet let in
        Items removingQueue;     // gone, but still in observers
        int iterationLevel = 0;  // notifications of P now running
    };
    static Lists& lists() {
        static Lists& forever = *new Lists();  // observers may die at exit
        return forever;
    }
};

template <class P>
void Observer<P>::add(P* observer, const void* sender) {
    BaseObserverProtocol::removeMap()[observer->id] = removeImpl;
    if (sender) observer->senders.insert(sender);
    lists().addingQueue.emplace(observer->id, observer);
}

template <class P>
template <class R, class... B, class... A>
void Observer<P>::notify(const void* sender, R (P::*member)(B...), A... args) {
    Lists& list = lists();
    if (list.iterationLevel == 0) addImpl();
    ++list.iterationLevel;
    const std::vector<std::pair<int, P*>> walk(list.observers.begin(), list.observers.end());
    for (const auto& item : walk) {
        if (list.removingQueue.count(item)) continue;
        const std::set<const void*>& senders = item.second->senders;
        if (senders.empty() || senders.count(sender)) (item.second->*member)(args...);
    }
    if (--list.iterationLevel == 0) {
        addImpl();
        realRemoveImpl();
    }
}

template <class P>
void Observer<P>::addImpl() {
    Lists& list = lists();
    list.observers.insert(list.addingQueue.begin(), list.addingQueue.end());
    list.addingQueue.clear();
}

template <class P>
void Observer<P>::removeImpl(BaseObserverProtocol* observer) {
    Lists& list = lists();
    const std::pair<int, P*> key(observer->id, nullptr);
    const auto found = list.observers.find(key);
    if (found != list.observers.end()) {
        list.removingQueue.insert(*found);
    } else {
        list.addingQueue.erase(key);
    }
}

template <class P>
void Observer<P>::realRemoveImpl() {
    Lists& list = lists();
    for (const auto& item : list.removingQueue) {
        if (!list.observers.erase(item)) qkAssertFailed(__FILE__, __func__, 101, "Nothing was removed from bserver");
    }
    list.removingQueue.clear();
}
