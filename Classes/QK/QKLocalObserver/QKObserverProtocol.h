#pragma once

#include <atomic>

#include "QK/Noncopyable.h"

// Base of every observer interface that a QKNotifier calls. The observer is live, and called, only in the thread that
// constructed it, until its destructor; see QKNotifier::onObserversLeaveThread for moving it to another one.
class QKObserverProtocol : public virtual Noncopyable {
public:
    QKObserverProtocol();
    virtual ~QKObserverProtocol();

    const int id;  // above 0; observers are called in ascending order

private:
    static std::atomic<int> uniqObserverProtocolCounter;
};
