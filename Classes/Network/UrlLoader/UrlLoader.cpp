/*
 * Carries each download from the main thread to a worker and back. loadObject picks a loader and
 * starts the task; threadLoadElement transfers into the load's buffer and queues one of three
 * endings for the main thread: complete, error or broken off. Each ending first returns the loader
 * to the idle list. That list has no lock, so it is touched only on the main thread.
 */
#include "Network/UrlLoader/UrlLoader.h"

#include <algorithm>
#include <string_view>

#include "Network/ClientApiRequest/ClientApiController.h"
#include "QK/Curl/HttpLoader.h"
#include "QK/QKBuild.h"
#include "QK/ThreadManager/ThreadAsserts.h"
#include "QK/UniqData/QKUniqData.h"

namespace {

constexpr int maxDownloadSeconds = 300;

// With its port, if it names one.
std::string hostOf(const std::string& url) {
    constexpr std::string_view scheme = "http://";
    if (url.find(scheme) == std::string::npos) {
        QK_ASSERT(false, "wrong url! " << url);
        return "";
    }
    const std::string rest = url.substr(scheme.size());
    return rest.substr(0, rest.find('/'));
}

void uploadErrorDownloadDetailsToServer(const UrlLoader::Load& load) {
    QKUniqData* device = QKUniqData::instance();
    const std::string deviceId = device->getUniqueIdentifier();
    Amf report;
    report["device_id"] = deviceId;
    report["build_number"] = buildNumber;
    report["lang"] = device->getLanguage();
    report["country"] = device->getCountry();
    report["platform"] = device->getPlatformName();
    // The worker stored these details before it queued the error ending, so they are complete
    // here.
    report["data"] = load->requestDetails;
    report["data"]["device_id"] = deviceId;
    ClientApiController::instance()->request("Service:uploadOutOfSync", report, "curlerror", false);
}

}  // namespace

UrlLoader::UrlLoader() = default;

UrlLoader::~UrlLoader() = default;

void UrlLoader::loadObject(Load load) {
    QK_ASSERT_MAIN_THREAD();
    // Chosen before the task exists, because the worker uses load->loader at once and must not
    // search the idle list itself.
    load->loader = getSuitableLoader(load);
    ThreadManager::instance()->addOneTimeTask(TaskCreate::create(this, &UrlLoader::threadLoadElement, nullptr, load));
}

std::unique_ptr<HttpLoader> UrlLoader::getSuitableLoader(const Load& load) {
    const auto idle = std::find_if(freeLoaders.begin(), freeLoaders.end(), [&](const auto& loader) {
        const std::string host = hostOf(load->getUrl());
        return host == hostOf(loader->getUrl());
    });
    if (idle != freeLoaders.end()) {
        std::unique_ptr<HttpLoader> loader = std::move(*idle);
        freeLoaders.erase(idle);
        return loader;
    }

    auto loader = std::make_unique<HttpLoader>(load->getUrl());
    // Keeps the handle after a transfer, so that the next load from this host can use its open
    // connection.
    loader->setKeepHandle(true);
    if (load->serverGzipping) {
        loader->setHeader("Accept-Encoding: gzip");
        loader->setAcceptEncoding("gzip");
    }
    return loader;
}

void UrlLoader::threadLoadElement(Task* task, Load load) {
    HttpLoader& loader = *load->loader;
    loader.setMaxRequestTime(maxDownloadSeconds);
    // A reused loader still has the address of its last load. Even for a new one this call draws
    // another random number if the load has a parameter.
    loader.setUrl(load->getUrl());
    // The loader gets the address of this function's own parameter, which is valid only until the
    // function returns; hence the function is removed right after the transfer.
    if (load->needProgress()) loader.setProgressFunction(onLoadProgress, &load);
    if (load->needFollowLocation()) loader.setFollowLocation();

    load->buffer.clear();
    const bool loaded = loader.perform(load->buffer);
    loader.setProgressFunction(nullptr, nullptr);
    load->requestDetails = loader.getRequestDetails();

    // Tested before the result, because a broken-off transfer also ends as a failure and must not
    // be reported as one. If the break comes after this test, the callbacks are already cleared
    // and the run methods do nothing.
    if (load->isBreaked()) {
        task->addCompleteCallback([this, load] { takeLoaderBack(load); });
    } else if (loaded) {
        task->addCompleteCallback([this, load] { loadElementComplete(load); });
    } else {
        task->addCompleteCallback([this, load] { loadElementError(load); });
    }
}

int UrlLoader::onLoadProgress(void* data, double downloadTotal, double downloaded, double, double) {
    const Load& load = *static_cast<const Load*>(data);
    // The total is 0 while the size is unknown, and dividing by it would give no usable fraction.
    // 50 of 200 bytes gives 0.25.
    if (downloadTotal > 0) {
        const auto fraction = static_cast<float>(downloaded / downloadTotal);
        ThreadManager::instance()->performInMainThread(
            [load, fraction] { instance()->loadElementProgress(load, fraction); });
    }
    // A nonzero result tells curl to abort, so a broken-off load stops at its next progress call.
    // Loads without a progress callback do not come through here and run to their end.
    return load->isBreaked();
}

void UrlLoader::loadElementProgress(const Load& load, float fraction) { load->runProgress(fraction); }

void UrlLoader::loadElementComplete(const Load& load) {
    // The loader goes back first, so a callback that starts another download from the same host
    // can already reuse it.
    takeLoaderBack(load);
    load->runComplete();
}

void UrlLoader::loadElementError(const Load& load) {
    takeLoaderBack(load);
    uploadErrorDownloadDetailsToServer(load);
    load->runError();
}

// Appending keeps the oldest in front; the load's own pointer is empty afterwards.
void UrlLoader::takeLoaderBack(const Load& load) { freeLoaders.push_back(std::move(load->loader)); }
