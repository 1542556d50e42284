/*
 * Passes the library's failed assertions on to the game's own handler.
 */
#include "Battle/Model/Physics/Box2d/Box2dScalar.h"

#include "QK/Debug/QKLog.h"

void b2AssertFailed(const char* condition, const char* file, const char* func, int line) {
    qkAssertFailed(file, func, line, condition);
}
