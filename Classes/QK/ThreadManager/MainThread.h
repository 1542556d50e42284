#pragma once

#include <functional>

// ThreadManager::performInMainThread for threads that are not the game's own. They may call before the game has made
// the manager, and must not make it themselves, which would make them the main thread: the function waits until then.
void handToMainThread(const std::function<void()>& function);

// Has the main thread call whom a static pointer names by then, if anybody. The arguments are copied.
template <class Delegate, class... Parameters, class... Args>
void tellOnMainThread(Delegate* const& delegate, void (Delegate::*operation)(Parameters...), Args... args) {
    handToMainThread([current = &delegate, operation, args...] {
        if (*current) ((*current)->*operation)(args...);
    });
}
