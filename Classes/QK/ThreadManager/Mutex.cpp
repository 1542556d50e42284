/*
 * Wraps the pthread locks so that each system result goes through one of two helpers. Pthread
 * calls return their error code instead of setting errno, so the helpers take the return value
 * directly. check() logs whatever is not 0, while checkTry() turns the code into a yes or no and
 * treats a busy lock as an ordinary answer.
 */
#include "QK/ThreadManager/Mutex.h"

#include <cerrno>
#include <cstring>
#include <string>

#include "QK/Debug/QKLog.h"

namespace {

// Reports an error code of the system, unless it is 0, from where it came up.
void check(int error, const char* text, const char* func = __builtin_FUNCTION(), int line = __builtin_LINE()) {
    // The default arguments are evaluated where check() is called, so the log names the lock
    // method and not this helper.
    if (error == 0) return;
    char buffer[256];
    // The returned pointer is what counts, not the buffer: the GNU variant may return a fixed
    // string and leave the buffer untouched.
    const char* description = strerror_r(error, buffer, sizeof buffer);
    QKLog::logError(__FILE__, func, line, text + std::string(description ? description : ""));
}

// EBUSY gives a silent false, 0 gives true, and another code is logged and gives false. func and
// line are passed on because check() would otherwise report this helper as the place.
bool checkTry(int error, const char* text, const char* func = __builtin_FUNCTION(), int line = __builtin_LINE()) {
    if (error != EBUSY) check(error, text, func, line);
    return error == 0;
}

}  // namespace

// A recursive mutex may be locked again by its holder and needs as many unlocks as locks. With the
// normal kind a second lock by the same thread waits forever.
Mutex::Mutex(bool recursive) {
    int error;
    do {
        pthread_mutexattr_t attributes;
        pthread_mutexattr_init(&attributes);
        if (pthread_mutexattr_settype(&attributes, recursive ? PTHREAD_MUTEX_RECURSIVE : PTHREAD_MUTEX_NORMAL) != 0) {
            QKLog::logError(__FILE__, __func__, __LINE__, "ERROR: pthread error during create recursive mutex\n");
        }
        // EAGAIN means that the system is short of resources for the moment, so the whole round is
        // repeated, with fresh attributes since the old ones are destroyed below. Other errors end
        // the loop and are logged.
        error = pthread_mutex_init(&mutex, &attributes);
        pthread_mutexattr_destroy(&attributes);
    } while (error == EAGAIN);
    check(error, "ERROR: pthread_mutex_init() failed: ");
}

// No thread may hold or wait for the mutex by now.
Mutex::~Mutex() { check(pthread_mutex_destroy(&mutex), "ERROR: pthread_mutex_destroy() failed: "); }

void Mutex::lock() const { check(pthread_mutex_lock(&mutex), "pthread_mutex_lock() failed: "); }

bool Mutex::trylock() const { return checkTry(pthread_mutex_trylock(&mutex), "pthread_mutex_trylock() failed: "); }

void Mutex::unlock() const { check(pthread_mutex_unlock(&mutex), "pthread_mutex_unlock() failed: "); }

RWMutex::RWMutex() {
    int error;
    do {
        error = pthread_rwlock_init(&rwlock, nullptr);
    } while (error == EAGAIN);
    check(error, "pthread_rwlock_init() failed: ");
}

RWMutex::~RWMutex() { check(pthread_rwlock_destroy(&rwlock), "pthread_rwlock_destroy() failed: "); }

void RWMutex::readLock() const { check(pthread_rwlock_rdlock(&rwlock), "pthread_rwlock_rdlock() failed: "); }

void RWMutex::writeLock() { check(pthread_rwlock_wrlock(&rwlock), "pthread_rwlock_wrlock() failed: "); }

bool RWMutex::tryReadLock() const {
    return checkTry(pthread_rwlock_tryrdlock(&rwlock), "pthread_rwlock_tryrdlock() failed: ");
}

// Fails as long as anyone holds the lock, readers included.
bool RWMutex::tryWriteLock() {
    return checkTry(pthread_rwlock_trywrlock(&rwlock), "pthread_rwlock_trywrlock() failed: ");
}

// Serves both kinds of lock; each successful read or write lock needs one call from the thread
// that took it.
void RWMutex::unlock() const { check(pthread_rwlock_unlock(&rwlock), "pthread_rwlock_unlock() failed: "); }
