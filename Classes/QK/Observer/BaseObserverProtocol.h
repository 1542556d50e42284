#pragma once

#include <map>
#include <set>

// Base of every protocol class that an Observer list calls. Its destructor takes the observer out of the list it
// joined. Main thread only.
class BaseObserverProtocol {
public:
    BaseObserverProtocol();
    BaseObserverProtocol(const BaseObserverProtocol&) = delete;
    BaseObserverProtocol& operator=(const BaseObserverProtocol&) = delete;
    virtual ~BaseObserverProtocol();

    const int id;                   // above 0; observers are called in ascending order
    std::set<const void*> senders;  // the only ones it listens to; empty: all. Compared, never read

    // How an observer leaves the list it joined, by its id. Never destroyed: observers may die at exit.
    using Removal = void (*)(BaseObserverProtocol*);
    static std::map<int, Removal>& removeMap();
};
