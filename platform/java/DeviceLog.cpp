/*
 * Formats each log line, writes it to the error stream and keeps it in a bounded queue, which
 * takeLog empties for its caller. One mutex covers the queue and the writing, so lines from
 * several threads stay whole and appear in the order in which they are kept.
 */
#include "java/DeviceLog.h"

#include <cstdarg>
#include <cstdio>
#include <deque>
#include <iterator>
#include <mutex>

#include "java/android/log.h"

namespace java {
namespace {

constexpr size_t KEPT_LINES = 1000;

struct DeviceLog {
    std::mutex mutex;
    std::deque<LogLine> lines;
};

// Never destroyed: static objects and threads write to it until the very end.
DeviceLog& deviceLog() {
    static DeviceLog& log = *new DeviceLog;
    return log;
}

}  // namespace

std::vector<LogLine> takeLog() {
    DeviceLog& log = deviceLog();
    std::lock_guard<std::mutex> lock(log.mutex);
    std::vector<LogLine> taken(std::make_move_iterator(log.lines.begin()), std::make_move_iterator(log.lines.end()));
    log.lines.clear();
    return taken;
}

}  // namespace java

int __android_log_print(int priority, const char* tag, const char* format, ...) {
    // The arguments are read twice, to measure and to write, and a va_list is used up by the first
    // reading.
    va_list arguments, again;
    va_start(arguments, format);
    va_copy(again, arguments);
    const int length = vsnprintf(nullptr, 0, format, arguments);
    va_end(arguments);
    // One more for the zero that vsnprintf writes, dropped again by pop_back: "ab" needs 3 and
    // ends as 2. A failed or empty format leaves an empty text.
    std::string text(length > 0 ? static_cast<size_t>(length) + 1 : 1, '\0');
    if (length > 0) vsnprintf(&text[0], text.size(), format, again);
    va_end(again);
    text.pop_back();

    std::string line = tag + (": " + text);
    if (line.back() != '\n') line += '\n';
    java::DeviceLog& log = java::deviceLog();
    std::lock_guard<std::mutex> lock(log.mutex);
    fwrite(line.data(), 1, line.size(), stderr);
    // The oldest line makes room before the new one goes in, so the queue never exceeds its limit.
    if (log.lines.size() == java::KEPT_LINES) log.lines.pop_front();
    log.lines.push_back({priority, tag, std::move(text)});
    return length;
}
