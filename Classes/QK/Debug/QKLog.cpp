#include "QK/Debug/QKLog.h"

bool QKLog::enableLogging = false;
std::function<void(const QKLog::AssertReport&)> QKLog::assertListener;

void QKLog::logToChannel(const char*, std::stringstream&) {}

void QKLog::logError(const char*, const char*, int, const std::string&) {}

void QKLog::onAssert(AssertReport report) {
    if (assertListener) assertListener(report);
}

void qkAssertFailed(const char* file, const char* func, int line, const std::string& message) {
    QKLog::logError(file, func, line, "ASSERT: " + message);
    QKLog::onAssert({{"file", file}, {"line", std::to_string(line)}, {"func", func}, {"message", message}});
}
