#pragma once

#include <atomic>

#include "QK/Noncopyable.h"

// Base of every object that deferred calls aim at. The object is live, and called, only in the thread that constructed
// it, until its destructor; see QKCallManager::onCallablesLeaveThread for moving it to another one.
class QKCallableProtocol : public virtual Noncopyable {
public:
    QKCallableProtocol();

    // Multiplies the time that passes for the calls queued for this object.
    virtual void setCallerTimeScale(float scale) { callerTimeScale = scale; }
    virtual float getCallerTimeScale() const { return callerTimeScale; }

    virtual int getCallableProtocolTypeId() const { return getCallableProtocolTypeId<QKCallableProtocol>(); }
    virtual int getCallableProtocolObjectId() const { return objectId; }

    virtual ~QKCallableProtocol();

    template <class T>
    static int getCallableProtocolTypeId() {
        static const int uniqId = ++uniqCallableProtocolCounter;
        return uniqId;
    }

private:
    static std::atomic<int> uniqCallableProtocolCounter;

    const int objectId;  // above 0, never used again in this run
    float callerTimeScale = 1;
};
