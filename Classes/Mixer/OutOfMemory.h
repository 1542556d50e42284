#pragma once

#include <SDL_error.h>

#include <new>

// The mixer's interface throws nothing. Runs work that allocates; false, with the error set, when there is no memory.
template <class Work>
bool hasMemoryFor(Work work, const char* error = "Out of memory") {
    try {
        work();
        return true;
    } catch (const std::bad_alloc&) {
        SDL_SetError("%s", error);
        return false;
    }
}
