#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "Mixer/OutOfMemory.h"

// The synthesiser keeps only its last message, be it an error or a remark.
extern char midisynth_error[1024];
void synthMessage(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Nothing that a file asks for may take more than 2 MiB. False, with a message, when it would.
bool isSafeAllocation(int64_t bytes);

template <class T>
bool safe_malloc(std::vector<T>& memory, int64_t count) {
    const int64_t bytes = count * static_cast<int64_t>(sizeof(T));
    if (!isSafeAllocation(bytes)) return false;
    if (hasMemoryFor([&] { memory.assign(static_cast<size_t>(count), T()); })) return true;
    synthMessage("Sorry. Couldn't malloc %d bytes.", static_cast<int>(bytes));
    return false;
}
