#pragma once

#include <functional>
#include <map>
#include <sstream>
#include <string>

// The process-wide log. Any thread may report at any time, also before the log is started; a report never stops the
// program and never throws.
class QKLog {
public:
    // "file", "line", "func", "message"
    using AssertReport = std::map<std::string, std::string>;

    static void logToChannel(const char* channel, std::stringstream& text);
    static void logError(const char* file, const char* func, int line, const std::string& message);
    static void onAssert(AssertReport report);

    static bool enableLogging;  // callers test it before they build a message

    // Hears every assertion before it is handled. Tests set it, before other threads run.
    static std::function<void(const AssertReport&)> assertListener;

    QKLog() = delete;
};

// What QK_ASSERT does when its condition fails; called directly where a report names a fixed source line.
void qkAssertFailed(const char* file, const char* func, int line, const std::string& message);

// QK_ASSERT(index < size, "bad index " << index): reports when the condition does not hold. The program goes on, so the
// safe path stands right below.
#define QK_ASSERT(condition, message)                                         \
    do {                                                                      \
        if (!(condition)) {                                                   \
            std::stringstream qkAssertText;                                   \
            qkAssertText << message;                                          \
            qkAssertFailed(__FILE__, __func__, __LINE__, qkAssertText.str()); \
        }                                                                     \
    } while (false)

// QK_LOG("NET", "sent " << size): a line on a channel, built only when logging is on.
#define QK_LOG(channel, message)                     \
    do {                                             \
        if (QKLog::enableLogging) {                  \
            std::stringstream qkLogText;             \
            qkLogText << message;                    \
            QKLog::logToChannel(channel, qkLogText); \
        }                                            \
    } while (false)
