/*
 * Keeps the latest socket error as text, such as "Connection refused (111)", behind a mutex.
 */
#include "QK/Socket/SocketErrorDescription.h"

#include "QK/Debug/QKLog.h"

void SocketErrorDescription::setError(const std::error_code& code) {
    if (!code) return;
    const std::string text = code.message() + " (" + std::to_string(code.value()) + ")";
    // Takes the mutex itself, and the mutex is not recursive, so it must not be held here.
    setDescription(text);
    QKLog::logError(__FILE__, __func__, __LINE__, text);
}

void SocketErrorDescription::setDescription(const std::string& text) {
    const std::lock_guard<std::mutex> lock(mutex);
    description = text;
}

bool SocketErrorDescription::isError() const {
    const std::lock_guard<std::mutex> lock(mutex);
    return !description.empty();
}
