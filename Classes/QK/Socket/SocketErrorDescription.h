#pragma once

#include <mutex>
#include <string>
#include <system_error>

#include "QK/QKSingleton.h"

// The last error of any socket, as text. Any thread may use it, once the main thread has made the instance.
class SocketErrorDescription : public QKSingleton<SocketErrorDescription> {
public:
    void setError(const std::error_code& code);  // and writes an error line; a code of 0 changes nothing
    void setDescription(const std::string& text);
    bool isError() const;
    void clearError() { setDescription(""); }

private:
    mutable std::mutex mutex;
    std::string description;
};
