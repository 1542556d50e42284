#pragma once

#include <climits>
#include <cstdarg>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <new>

#include "Battle/Model/Utils/Fix16.h"

// What Box2D is compiled with in place of its own scalar: every length, angle and fraction that it computes is a Fix16.

using int8 = int8_t;
using int16 = int16_t;
using int32 = int32_t;
using uint8 = uint8_t;
using uint16 = uint16_t;
using uint32 = uint32_t;
using float32 = Fix16;

inline Fix16 sinf(Fix16 angle) { return sin(angle); }
inline Fix16 cosf(Fix16 angle) { return cos(angle); }
inline Fix16 floorf(Fix16 number) { return Fix16::fromRaw(number.raw() & ~0xFFFF); }

// Its templates take two arguments of one type; beside a Fix16 often stands a constant.
inline Fix16 b2Min(Fix16 a, Fix16 b) { return a < b ? a : b; }
inline Fix16 b2Max(Fix16 a, Fix16 b) { return a > b ? a : b; }
inline Fix16 b2Clamp(Fix16 a, Fix16 low, Fix16 high) { return b2Max(low, b2Min(a, high)); }

// Reports a broken assumption of the library and goes on.
void b2AssertFailed(const char* condition, const char* file, const char* func, int line);
