#pragma once

#include <pthread.h>

// The locks of the base library. A failing call of the system is an error line in the log; the caller goes on as if it
// had succeeded, and a try answers false.

class Mutex {
public:
    explicit Mutex(bool recursive);
    Mutex(const Mutex&) = delete;
    Mutex& operator=(const Mutex&) = delete;
    ~Mutex();

    void lock() const;
    bool trylock() const;
    void unlock() const;

private:
    mutable pthread_mutex_t mutex;
};

class RWMutex {
public:
    RWMutex();
    RWMutex(const RWMutex&) = delete;
    RWMutex& operator=(const RWMutex&) = delete;
    ~RWMutex();

    void readLock() const;
    void writeLock();
    bool tryReadLock() const;
    bool tryWriteLock();
    void unlock() const;

private:
    mutable pthread_rwlock_t rwlock;
};

// Holds a mutex until the end of its scope. Constructed without one, it may be given one later, once.
class QKScopedMutexLock {
public:
    QKScopedMutexLock() = default;
    explicit QKScopedMutexLock(Mutex& mutex) { lock(mutex); }
    QKScopedMutexLock(const QKScopedMutexLock&) = delete;
    QKScopedMutexLock& operator=(const QKScopedMutexLock&) = delete;
    ~QKScopedMutexLock() {
        if (mutex) mutex->unlock();
    }

    void lock(Mutex& toHold) {
        mutex = &toHold;
        mutex->lock();
    }

private:
    Mutex* mutex = nullptr;
};
