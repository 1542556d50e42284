/*
 * Formats a log line only when its channel is on.
 */
#include "QK/KORV/android/KORVLog.h"

#include <cstdarg>
#include <cstdio>

#include "QK/Debug/QKLog.h"

void korv::KORVLOG(const char* format, ...) {
    if (!QKLog::isLogChannelEnabled("KORV")) return;
    char line[512] = {};
    va_list arguments;
    va_start(arguments, format);
    const int length = std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    // vsnprintf gives the full length even when it cuts the text: 511 fits, 512 does not. A
    // negative number means that formatting failed.
    if (length >= 0 && length < static_cast<int>(sizeof line)) QK_LOG("KORV", line);
}
