/*
 * Checks the mutexes from two sides: the test's own thread holds or releases them, and a second
 * thread reports whether it could get in. Each successful trial is undone at once by the thread
 * that made it, so asking leaves the mutex as it was.
 */
#include "QK/ThreadManager/Mutex.h"

#include <gtest/gtest.h>

#include <future>

namespace {

// What another thread is told now.
template <class Ask>
bool elsewhere(Ask ask) {
    // A thread of its own is needed because a recursive mutex would let its holder in again. get()
    // waits for the answer, so nothing overlaps.
    return std::async(std::launch::async, ask).get();
}

bool isFree(const Mutex& mutex) {
    return elsewhere([&] {
        const bool taken = mutex.trylock();
        if (taken) mutex.unlock();
        return taken;
    });
}

}  // namespace

TEST(Mutex, IsHeldUntilAsManyUnlocksAsLocks) {
    for (const bool recursive : {false, true}) {
        Mutex mutex(recursive);
        EXPECT_TRUE(mutex.trylock());
        EXPECT_FALSE(isFree(mutex));
        // Only a recursive mutex is taken twice by its holder, and it then stays closed after the
        // first unlock.
        EXPECT_EQ(mutex.trylock(), recursive);
        mutex.unlock();
        EXPECT_EQ(isFree(mutex), !recursive);
        if (recursive) mutex.unlock();
        EXPECT_TRUE(isFree(mutex));
    }
}

TEST(ScopedMutexLock, HoldsAtMostOneMutexForItsScope) {
    Mutex mutex(false);
    {
        // A lock that was never given a mutex has nothing to release at the end of its scope.
        QKScopedMutexLock none;
        QKScopedMutexLock lock(mutex);
        EXPECT_FALSE(isFree(mutex));
    }
    EXPECT_TRUE(isFree(mutex));
    {
        QKScopedMutexLock later;
        EXPECT_TRUE(isFree(mutex));
        later.lock(mutex);
        EXPECT_FALSE(isFree(mutex));
    }
    EXPECT_TRUE(isFree(mutex));
}

TEST(RWMutex, HasManyReadersOrOneWriter) {
    RWMutex mutex;
    const auto mayRead = [&] {
        const bool taken = mutex.tryReadLock();
        if (taken) mutex.unlock();
        return taken;
    };
    const auto mayWrite = [&] {
        const bool taken = mutex.tryWriteLock();
        if (taken) mutex.unlock();
        return taken;
    };
    mutex.readLock();
    EXPECT_TRUE(elsewhere(mayRead));
    EXPECT_FALSE(elsewhere(mayWrite));
    mutex.unlock();
    mutex.writeLock();
    EXPECT_FALSE(elsewhere(mayRead));
    EXPECT_FALSE(elsewhere(mayWrite));
    mutex.unlock();
    EXPECT_TRUE(elsewhere(mayWrite));
}
