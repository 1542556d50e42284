/*
 * Holds the settings, callbacks and body of one download, and settles between threads whether a
 * callback may still run. The run methods call under the mutex, and breakLoad takes the same mutex
 * to set the flag and drop the callbacks. A result that arrives after the break therefore finds
 * nothing to call.
 */
#include "Network/UrlLoader/UrlLoadObject.h"

#include <cstdlib>
#include <mutex>

#include "Network/UrlLoader/UrlLoaderProtocol.h"
#include "QK/Curl/HttpLoader.h"
#include "QK/ThreadManager/ThreadAsserts.h"

namespace {

// 100 to 12515: no cache on the way has seen the address before.
int drawCacheBuster() {
    static std::mutex generator;  // downloads draw on their own threads
    const std::lock_guard<std::mutex> lock(generator);
    // lrand48 gives 0 to 2^31 - 1, so the product is below 1, though the float can round up to 1.
    // A fraction of 0.5 gives 6307.5, cut to 6307.
    const auto fraction = static_cast<float>(static_cast<double>(lrand48()) * 0x1p-31);
    return static_cast<int>(fraction * 12415 + 100);
}

}  // namespace

std::shared_ptr<UrlLoadObject> UrlLoadObject::create(UrlLoaderProtocol* owner, const std::string& url,
                                                     CompleteCallback onComplete, ErrorCallback onError,
                                                     ProgressCallback onProgress, const std::string& urlParameter) {
    auto load = std::make_shared<UrlLoadObject>();
    load->init(url, std::move(onComplete), std::move(onError), std::move(onProgress), urlParameter);
    // The owner's list holds a reference of its own, so the load lives on even if the caller drops
    // the returned pointer.
    owner->loadObjects.push_back(load);
    return load;
}

UrlLoadObject::UrlLoadObject() = default;

UrlLoadObject::UrlLoadObject(const std::string& url) : url(url) {}

UrlLoadObject::~UrlLoadObject() = default;

bool UrlLoadObject::init(const std::string& newUrl, CompleteCallback onComplete, ErrorCallback onError,
                         ProgressCallback onProgress, const std::string& parameter) {
    url = newUrl;
    completeCallback = std::move(onComplete);
    errorCallback = std::move(onError);
    progressCallback = std::move(onProgress);
    urlParameter = parameter;
    return true;
}

bool UrlLoadObject::needProgress() const {
    QKScopedMutexLock lock(mutex);
    return progressCallback != nullptr;
}

std::string UrlLoadObject::getUrl() const {
    // With "v=" as the parameter, "a.json" becomes for example "a.json?v=6307".
    return urlParameter.empty() ? url : url + "?" + urlParameter + std::to_string(drawCacheBuster());
}

// Each runs a copy: the owner clears the callback from within it.
void UrlLoadObject::runComplete() {
    QK_ASSERT_MAIN_THREAD();
    QKScopedMutexLock lock(mutex);
    if (const auto callback = completeCallback) callback(this, buffer, userData);
}

void UrlLoadObject::runError() {
    QK_ASSERT_MAIN_THREAD();
    QKScopedMutexLock lock(mutex);
    // The callback gets the plain url, without the parameter and random number that were
    // requested.
    if (const auto callback = errorCallback) callback(this, url, userData);
}

void UrlLoadObject::runProgress(float fraction) {
    QK_ASSERT_MAIN_THREAD();
    QKScopedMutexLock lock(mutex);
    if (const auto callback = progressCallback) callback(fraction, userData);
}

void UrlLoadObject::breakLoad() {
    // Waits for a callback running on another thread. A callback may also break its own load, so
    // the mutex must let its holder lock it again, as clearCallbacks does here too.
    QKScopedMutexLock lock(mutex);
    breaked = true;
    clearCallbacks();
}

bool UrlLoadObject::isBreaked() const {
    QKScopedMutexLock lock(mutex);
    return breaked;
}

void UrlLoadObject::clearCallbacks() {
    QKScopedMutexLock lock(mutex);
    completeCallback = nullptr;
    errorCallback = nullptr;
    progressCallback = nullptr;
}
