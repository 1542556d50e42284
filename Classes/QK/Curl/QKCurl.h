#pragma once

#include <atomic>
#include <cstddef>
#include <string>

#include "QK/AMF/Amf.h"
#include "QK/Noncopyable.h"

struct curl_slist;

// One HTTP request over libcurl. It belongs to one worker thread at a time, which sets it up and then blocks in
// perform(). Unless the handle is kept it serves one transfer; without a handle the setters do nothing.
class Curl : public Noncopyable {
public:
    // Called on the transfer's thread, with bytes. Anything but 0 aborts the transfer.
    using ProgressFunction = int (*)(void* data, double downloadTotal, double downloaded, double uploadTotal,
                                     double uploaded);

    static constexpr size_t maxAnswerSize = 256 << 20;  // a transfer that brings more fails

    Curl() = default;
    explicit Curl(const std::string& url) { init(url); }
    virtual ~Curl();

    static void globalInit();               // once for the process; init() sees to it
    void init(const std::string& url);      // with a new handle
    void initWith(const std::string& url);  // the URL and the defaults: 25 seconds to connect, 25 in all

    void setUrl(const std::string& url);
    void setMaxConnectTime(int seconds);
    void setMaxRequestTime(int seconds);
    void setHeader(const std::string& line);  // one more
    void setAcceptEncoding(const std::string& encodings);
    void setPostRequestData(const void* bytes, unsigned length);      // not copied: they must outlast perform()
    void setFollowLocation();                                         // and allows 60 seconds to connect
    void setProgressFunction(ProgressFunction function, void* data);  // null: none

    // Appends the body to the answer, also on failure. True for the status 200, and for 400 to 499.
    bool perform(std::string& answer);
    void cleanupHandle();

    long getHttpCode() const { return httpCode; }
    const std::string& getFileName() const { return fileName; }
    int getWatchdogSeconds() const { return maxConnectTime + maxRequestTime + 5; }  // a longer transfer is frozen
    virtual bool getPrintLogs() const { return printLogs; }
    virtual void setPrintLogs(bool print) { printLogs = print; }
    virtual bool getIsInited() const { return isInited; }

private:
    friend class HttpLoader;

    static size_t write_data(char* bytes, size_t size, size_t count, void* answer);
    static size_t header_callback(char* bytes, size_t size, size_t count, void* self);

    void readTransferDetails();
    void logFailure(const char* description) const;

    bool printLogs = true;
    bool isInited = false;   // a handle was asked for, perhaps in vain
    void* handle = nullptr;  // libcurl's easy handle, ours
    long httpCode = 0;       // of the last transfer that did not freeze
    std::string url;
    Amf requestDetails;             // texts about the transfers; a key stays until it is written again
    std::string fileName;           // from the answer's Content-Disposition, as it stood there
    bool headComplete = false;      // the blank line behind the answer's headers has come
    curl_slist* headers = nullptr;  // ours
    int maxConnectTime = -1;        // seconds
    int maxRequestTime = -1;
    std::atomic<bool> keepHandle{false};  // and with it the link to the server, for the next perform()
    char errorBuffer[256] = {};           // the handle points to it
};

// A URL without its query, which may be all that names a session.
std::string urlForLog(const std::string& url);
