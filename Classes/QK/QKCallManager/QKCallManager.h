#pragma once

#include <pthread.h>

#include <list>
#include <map>
#include <set>

#include "QK/LiveObjects.h"
#include "QK/QKCallManager/QKFunctor.h"
#include "QK/QKSingleton.h"

// Calls functors later: after a delay, every period, or at every tick, in the order in which they were queued. It has
// no clock; its owner ticks it, in a unit of its own. The game's manager is QKSingleton<QKCallManager>::instance(),
// ticked with seconds once per frame; a battle has one of its own.
//
// It serves one thread. A callback may queue and cancel anything (what it queues runs from the next tick on), but must
// not tick or destroy the manager that calls it. A functor is queued once: build a fresh one to call again.
class QKCallManager : public Noncopyable {
public:
    enum BreakType { ByTag = 0, ByTarget = 1, ByFunction = 2, All = 3, ByTargetAndTag = 4 };

    QKCallManager();
    virtual ~QKCallManager();  // drops what is queued

    void changeThread();  // from now on it serves the calling thread

    void perform(QKFunctorT<void> functor, float delay);
    void performInNextFrame(QKFunctorT<void> functor);
    // Calls with the time since the last call; repeatNum 0: for ever, otherwise 2 or more.
    void schedule(QKFunctorT<void, float> functor, float interval, int repeatNum);
    void scheduleEveryFrame(QKFunctorT<void, float> functor);

    QKFunctionBase getFirstFunctonByTargetAndTag(const QKCallableProtocol* target, int tag) const;

    void breakFunc(BreakType type, const QKFunctionBase& function, const QKCallableProtocol* target, int tag);
    void removeFunctor(const QKFunctionBase& function);
    void breakByFunction(const QKFunctionBase& function);
    void breakByTarget(const QKCallableProtocol* target);
    void breakByTargetAndTag(const QKCallableProtocol* target, int tag);

    void tick(float dt);

    float lastDt = 0;  // of the latest tick

    // The calling thread's live objects. A group moves to another thread by leaving this one and, there, entering.
    static void onCallableCreated(const QKCallableProtocol* object);
    static void onCallableDestructed(const QKCallableProtocol* object);
    static void onCallablesLeaveThread(std::set<const QKCallableProtocol*> objects);
    static void onCallablesEnterThread(std::set<const QKCallableProtocol*> objects);
    static bool isObjectValid(int id);
    static bool isObjectValid(const QKCallableProtocol* object);
    static bool isFunctorValid(const QKFuncBase* function);
    static bool isFunctorValid(const QKFunctionBase& function);
    template <class T>
    static std::map<const QKCallableProtocol*, const T*> getTypedLiveCallables();  // those that are a T as well

private:
    bool isNativeThread() const { return pthread_equal(thread, pthread_self()); }
    void append(QKFunctionBase function, float interval, int repeat);

    inline static thread_local LiveObjects<const QKCallableProtocol> threadLocalLiveCallables;

    pthread_t thread;  // the one it serves
    bool ticking = false;
    // In queueing order. A cancel only empties an entry; tick() alone unlinks, so it can always go on to the next one.
    std::list<QKFunctionBase> entries;
};

template <class T>
std::map<const QKCallableProtocol*, const T*> QKCallManager::getTypedLiveCallables() {
    std::map<const QKCallableProtocol*, const T*> typed;
    threadLocalLiveCallables.forEach([&](int, const QKCallableProtocol* callable) {
        if (const T* object = dynamic_cast<const T*>(callable)) typed.emplace(callable, object);
    });
    return typed;
}
