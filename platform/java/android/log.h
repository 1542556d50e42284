#pragma once

// The device's log. Here its lines go to standard error, and java/DeviceLog.h hands them to tests.

enum { ANDROID_LOG_DEBUG = 3, ANDROID_LOG_INFO = 4, ANDROID_LOG_WARN = 5, ANDROID_LOG_ERROR = 6 };

// Any thread. Never writes through std::cout: the game redirects that one to this log.
extern "C" int __android_log_print(int priority, const char* tag, const char* format, ...)
    __attribute__((format(printf, 3, 4)));
