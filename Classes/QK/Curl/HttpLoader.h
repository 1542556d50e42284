#pragma once

#include <string>

#include "QK/Curl/QKCurl.h"

// The HTTP request as the game uses it: a Curl, whose operations these are, that may keep its link to the server from
// one transfer to the next. One worker thread at a time.
class HttpLoader {
public:
    explicit HttpLoader(const std::string& url) : curl(url) {}
    virtual ~HttpLoader() = default;

    void setUrl(const std::string& url) { curl.setUrl(url); }
    void setKeepHandle(bool keep) { curl.keepHandle = keep; }  // without it only the first perform() works
    void setMaxRequestTime(int seconds) { curl.setMaxRequestTime(seconds); }
    void setMaxConnectTime(int seconds) { curl.setMaxConnectTime(seconds); }
    void setHeader(const std::string& line) { curl.setHeader(line); }
    void setAcceptEncoding(const std::string& encodings) { curl.setAcceptEncoding(encodings); }
    void setPostRequestData(const void* bytes, unsigned length) { curl.setPostRequestData(bytes, length); }  // no copy
    void setFollowLocation() { curl.setFollowLocation(); }
    void setProgressFunction(Curl::ProgressFunction function, void* data) { curl.setProgressFunction(function, data); }
    void setPrintLog(bool print) { curl.setPrintLogs(print); }

    // Blocks. Appends the body to the answer, also on failure. True for the status 200, and for 400 to 499.
    bool perform(std::string& answer) { return curl.perform(answer); }

    const std::string& getUrl() const { return curl.url; }
    Amf& getRequestDetails() { return curl.requestDetails; }

private:
    Curl curl;
};
