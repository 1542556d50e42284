#pragma once

#include <cstdint>
#include <cstring>

namespace engine {

// Four floats that are computed at once. Only for what happens to thousands of nodes in every frame; whoever uses the
// engine never sees it.
typedef float Four __attribute__((vector_size(16)));

// From four floats in a row that begin at a multiple of 16 bytes: a column of a Mat4, for example.
inline Four load(const void* from) {
    Four four;
    std::memcpy(&four, __builtin_assume_aligned(from, 16), sizeof four);
    return four;
}

inline void store(const Four& four, void* to) { std::memcpy(__builtin_assume_aligned(to, 16), &four, sizeof four); }

}  // namespace engine
