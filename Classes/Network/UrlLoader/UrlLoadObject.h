#pragma once

#include <functional>
#include <memory>
#include <string>

#include "QK/AMF/Amf.h"
#include "QK/ThreadManager/Mutex.h"

class HttpLoader;
class UrlLoaderProtocol;
struct FileParams;

// One download. Its owner creates it, sets it up and hands it to the UrlLoader; then either the complete or the error
// callback runs once, on the main thread, unless the load is broken off. Shared between the owner and the transfer.
class UrlLoadObject {
public:
    using CompleteCallback = std::function<void(UrlLoadObject* load, std::string& body, void* userData)>;
    using ErrorCallback = std::function<void(UrlLoadObject* load, std::string& url, void* userData)>;
    using ProgressCallback = std::function<void(float fraction, void* userData)>;

    // Also lists it with the owner. With a urlParameter, each request ends in "?", that text and a random number.
    static std::shared_ptr<UrlLoadObject> create(UrlLoaderProtocol* owner, const std::string& url,
                                                 CompleteCallback onComplete, ErrorCallback onError,
                                                 ProgressCallback onProgress, const std::string& urlParameter);

    UrlLoadObject();
    explicit UrlLoadObject(const std::string& url);
    virtual ~UrlLoadObject();
    bool init(const std::string& url, CompleteCallback onComplete, ErrorCallback onError, ProgressCallback onProgress,
              const std::string& urlParameter);

    // Before it is handed over
    void setFollowLocation() { followLocation = true; }
    void setUserData(void* data) { userData = data; }
    void setFileParamsSharedPtr(std::shared_ptr<FileParams> params) { fileParams = std::move(params); }
    void enableServerGzipping() { serverGzipping = true; }

    bool needFollowLocation() const { return followLocation; }
    bool needProgress() const;
    std::string getUrl() const;  // with a new random number at every call
    std::string& getBuffer() { return buffer; }

    // Main thread
    void runComplete();
    void runError();
    void runProgress(float fraction);

    // Any thread. Once breakLoad has returned, no callback runs any more.
    void breakLoad();
    bool isBreaked() const;

    Amf requestDetails;                      // of its transfer, once that has ended: why it failed
    std::shared_ptr<FileParams> fileParams;  // only kept, for the owner's callbacks

private:
    friend class UrlLoader;
    friend class UrlLoaderProtocol;

    void clearCallbacks();

    mutable Mutex mutex{true};  // guards the callbacks and breaked; held while a callback runs
    CompleteCallback completeCallback;
    ErrorCallback errorCallback;
    ProgressCallback progressCallback;
    bool breaked = false;

    std::string url;
    std::string urlParameter;
    bool followLocation = false;
    bool serverGzipping = false;  // asks for a gzip-encoded answer
    void* userData = nullptr;
    std::string buffer;                  // the answer's body
    std::unique_ptr<HttpLoader> loader;  // lent by the UrlLoader for the transfer
};
