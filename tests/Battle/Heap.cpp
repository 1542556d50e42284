#include "Battle/Heap.h"

#include <malloc.h>

#include <cstdlib>
#include <new>

// Only in a program that the address sanitizer watches, which also counts
extern "C" size_t __sanitizer_get_current_allocated_bytes() __attribute__((weak));

bool isSanitized() { return __sanitizer_get_current_allocated_bytes != nullptr; }

#ifdef __SANITIZE_ADDRESS__

size_t allocatedBytes() { return __sanitizer_get_current_allocated_bytes(); }

#else

static size_t allocated = 0;  // the tests have one thread at a time

size_t allocatedBytes() { return allocated; }

void* operator new(size_t size) {
    void* block = std::malloc(size);
    if (!block) throw std::bad_alloc();
    allocated += malloc_usable_size(block);
    return block;
}

void operator delete(void* block) noexcept {
    allocated -= malloc_usable_size(block);
    std::free(block);
}

void operator delete(void* block, size_t) noexcept { operator delete(block); }

#endif
