/*
 * Runs delayed and repeating functors on one thread, driven by tick. The perform and schedule
 * functions append to a list; tick adds the time step to each entry, calls what is due and unlinks
 * what is no longer valid. Validity comes from a thread-local table of ids, which objects enter on
 * construction and leave on destruction. Cancelling only empties an entry and leaves the unlinking
 * to tick, so a functor may cancel others, or itself, while the list is being walked.
 */
#include "QK/QKCallManager/QKCallManager.h"

#include <cfloat>

#include "QK/Debug/QKLog.h"

// Atomic, because objects may be constructed on several threads. The first id is 1, as the live
// table uses 0 for a free slot.
std::atomic<int> QKCallableProtocol::uniqCallableProtocolCounter{0};

QKCallableProtocol::QKCallableProtocol() : objectId(++uniqCallableProtocolCounter) {
    QKCallManager::onCallableCreated(this);
}

QKCallableProtocol::~QKCallableProtocol() { QKCallManager::onCallableDestructed(this); }

bool QKFuncBase::isValid() const { return QKCallManager::isObjectValid(targetId); }

void QKCallManager::onCallableCreated(const QKCallableProtocol* object) {
    const int id = object->getCallableProtocolObjectId();
    QK_ASSERT(threadLocalLiveCallables.insert(id, object), "QKCallableProtocol " << id << " already in live list");
}

void QKCallManager::onCallableDestructed(const QKCallableProtocol* object) {
    const int id = object->getCallableProtocolObjectId();
    QK_ASSERT(threadLocalLiveCallables.erase(id), "QKCallableProtocol " << id << " was created in different thread?");
}

// Call this on the thread that the objects leave and onCallablesEnterThread on the one they join,
// since each changes the table of the calling thread. Here the pointers are only compared; on
// entering they are read, so the objects must be alive.
void QKCallManager::onCallablesLeaveThread(std::set<const QKCallableProtocol*> objects) {
    threadLocalLiveCallables.eraseAll(objects);
}

void QKCallManager::onCallablesEnterThread(std::set<const QKCallableProtocol*> objects) {
    for (const QKCallableProtocol* object : objects) onCallableCreated(object);
}

// An object that lives on another thread counts as invalid here.
bool QKCallManager::isObjectValid(int id) { return threadLocalLiveCallables.find(id) != nullptr; }

bool QKCallManager::isObjectValid(const QKCallableProtocol* object) {
    return object && isObjectValid(object->getCallableProtocolObjectId());
}

bool QKCallManager::isFunctorValid(const QKFuncBase* function) { return function && isObjectValid(function->targetId); }

bool QKCallManager::isFunctorValid(const QKFunctionBase& function) { return isFunctorValid(function.get()); }

QKCallManager::QKCallManager() : thread(pthread_self()) {}

QKCallManager::~QKCallManager() {
    // One at a time: what a functor holds may still ask this manager for something when it dies.
    while (!entries.empty()) {
        // Moved out and popped first, so the list is consistent again by the time the functor dies
        // at the end of the pass.
        const QKFunctionBase last = std::move(entries.front());
        entries.pop_front();
    }
}

// The calling thread becomes the owner, so call it from the new thread.
void QKCallManager::changeThread() { thread = pthread_self(); }

void QKCallManager::perform(QKFunctorT<void> functor, float delay) {
    if (!isNativeThread()) {
        QK_ASSERT(false, "You can use this function only from native thread!");
        return;
    }
    if (!functor) {
        QK_ASSERT(false, "Functor can't be NULL!");
        return;
    }
    QK_ASSERT(delay >= 0, "delay must be greater than zero");
    QK_ASSERT(functor.get()->isIdle(), "alredy performed");
    append(std::move(functor), delay, QKFuncBase::OneShot);
}

// A delay of 0 is due at the first tick that reaches it. When asked for inside a tick, that is the
// next one.
void QKCallManager::performInNextFrame(QKFunctorT<void> functor) { perform(std::move(functor), 0); }

void QKCallManager::schedule(QKFunctorT<void, float> functor, float interval, int repeatNum) {
    if (!isNativeThread()) {
        QK_ASSERT(false, "executing '" << __func__ << "' at wrong thread");
        return;
    }
    if (!functor) {
        QK_ASSERT(false, "Functor can't be NULL!");
        return;
    }
    QK_ASSERT(interval > 0, "interval must be greater than zero");
    QK_ASSERT(repeatNum != 1, "repeatNum = 1 mean perform");
    QK_ASSERT(repeatNum == 0 || repeatNum >= 2, "incorrect repeatNum");
    QK_ASSERT(functor.get()->isIdle(), "alredy performed");
    append(std::move(functor), interval, repeatNum);
}

// The tiny interval passes the check for more than 0, and any ordinary time step reaches it. A
// step of 0 does not, so the functor is not called in such a frame.
void QKCallManager::scheduleEveryFrame(QKFunctorT<void, float> functor) { schedule(std::move(functor), FLT_MIN, 0); }

void QKCallManager::append(QKFunctionBase function, float interval, int repeat) {
    // The timing is kept in the functor, not in the entry. Two entries of one functor would share
    // it, which is why perform and schedule expect an idle one.
    function.get()->interval = interval;
    function.get()->elapsed = 0;
    function.get()->repeat = repeat;
    entries.push_back(std::move(function));
}

QKFunctionBase QKCallManager::getFirstFunctonByTargetAndTag(const QKCallableProtocol* target, int tag) const {
    if (!target) return {};
    // The address alone would also find what is left of a dead object that this one replaced.
    const int targetId = target->getCallableProtocolObjectId();
    for (const QKFunctionBase& entry : entries) {
        const QKFuncBase* function = entry.get();
        if (function && function->target == target && function->targetId == targetId && function->tag == tag)
            return entry;
    }
    return {};
}

void QKCallManager::breakFunc(BreakType type, const QKFunctionBase& function, const QKCallableProtocol* target,
                              int tag) {
    if (!isNativeThread()) {
        QK_ASSERT(false, "executing '" << __func__ << "' at wrong thread");
        return;
    }
    const int targetId = target ? target->getCallableProtocolObjectId() : 0;
    for (QKFunctionBase& entry : entries) {
        QKFuncBase* queued = entry.get();
        if (!queued) continue;
        const bool matches = type == ByTag            ? queued->tag == tag
                             : type == ByTarget       ? queued->targetId == targetId
                             : type == ByFunction     ? queued == function.get()
                             : type == ByTargetAndTag ? queued->tag == tag && queued->targetId == targetId
                                                      : type == All;
        if (!matches) continue;
        queued->target = nullptr;
        queued->interval = 123456792;
        // Emptied, not erased: tick may hold an iterator to this very entry. It takes the empty
        // one for invalid and unlinks it when it gets there.
        entry = {};
    }
}

// Unlike breakFunc, this leaves the target and interval of the functor as they are.
void QKCallManager::removeFunctor(const QKFunctionBase& function) {
    if (!isNativeThread()) {
        QK_ASSERT(false, "executing '" << __func__ << "' at wrong thread");
        return;
    }
    for (QKFunctionBase& entry : entries) {
        if (entry.get() == function.get()) entry = {};
    }
}

void QKCallManager::breakByFunction(const QKFunctionBase& function) {
    if (function) breakFunc(ByFunction, function, nullptr, 0);
}

void QKCallManager::breakByTarget(const QKCallableProtocol* target) { breakFunc(ByTarget, {}, target, 0); }

void QKCallManager::breakByTargetAndTag(const QKCallableProtocol* target, int tag) {
    breakFunc(ByTargetAndTag, {}, target, tag);
}

void QKCallManager::tick(float dt) {
    if (!isNativeThread()) {
        QK_ASSERT(false, "executing '" << __func__ << "' at wrong thread");
        return;
    }
    // It would unlink the entry that the outer one goes on with.
    QK_ASSERT(!ticking, "tick inside a tick");
    if (ticking) return;
    ticking = true;
    lastDt = dt;
    auto next = entries.begin();
    // Counts just the entries present at the start. What a functor adds goes to the end and waits
    // for the next tick; otherwise one that keeps adding itself with no delay would hold this loop
    // forever.
    for (size_t left = entries.size(); left > 0; --left) {
        const auto entry = next++;  // before anything below can run other code
        QKFuncBase* function = entry->get();
        // Catches both the entries emptied by a cancel and those whose target has died, before the
        // target is touched below.
        if (!isFunctorValid(function)) {
            entries.erase(entry);
            continue;
        }
        function->elapsed += function->target ? dt * function->target->getCallerTimeScale() : dt;
        // Written as a negation so that an elapsed time that is not a number waits too.
        if (!(function->elapsed >= function->interval)) continue;

        const QKFunctionBase held = *entry;  // the call may cancel it
        // Taken before the reset, since the functor gets the whole time that passed. With an
        // interval of 1 and steps of 0.4 it is called with about 1.2, and the 0.2 left over is not
        // carried on.
        const float elapsed = function->elapsed;
        // The last call is the one that finds 1: a repeat of 3 goes to 2, then to 1, and the third
        // call unlinks the entry. A repeat of 0 is not counted down.
        if (function->repeat == QKFuncBase::OneShot || function->repeat == 1) {
            entries.erase(entry);
        } else {
            if (function->repeat > 0) --function->repeat;
            function->elapsed = 0;
        }
        // The list holds both kinds by their base, and this flag tells which cast is right:
        // schedule takes functors with the elapsed time, perform those without.
        if (function->takesElapsed) {
            static_cast<QKFunc<void, float>*>(function)->call(elapsed);
        } else {
            static_cast<QKFunc<void>*>(function)->call();
        }
    }
    ticking = false;
}
