#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "Network/AdminDataLoader/AdminDataNames.h"
#include "Network/AdminDataLoader/DownloadMetrics.h"
#include "Network/AdminDataLoader/FileParams.h"
#include "Network/AdminDataLoader/SectionFiles.h"
#include "Network/UrlLoader/UrlLoaderProtocol.h"
#include "QK/AMF/Amf.h"
#include "QK/QKProfiler.h"

// Brings the game's data onto the device at each start, from the server that the last login named (see DataHolder):
//   1. the remote configuration, unless the cached one still holds, says which files are missing or stale;
//   2. the foreground (RED) files are downloaded, six at a time;
//   3. the sections are parsed on all processors, and delivered to the UpdateStaticAmfProtocol observers;
//   4. the background (YELLOW) files are downloaded, one at a time. GRAY ones are held back from this user.
//
// The launcher owns it through a shared_ptr and may let go at any time, also from within a callback. A loader whose
// parse had already ended by then still delivers, and goes on to call back. Main thread only.
class AdminDataLoader : public UrlLoaderProtocol, public std::enable_shared_from_this<AdminDataLoader> {
public:
    using Callback = std::function<void()>;
    using ErrorCallback = std::function<void(const std::string& text)>;
    using QueueColor = DownloadMetrics::QueueColor;
    using DownloadingStatus = DownloadMetrics::DownloadingStatus;

    enum FileLocation : int { NotFound = 0, InBundle = 1, UpdatedBundleFile = 2, Downloaded = 3, Waiting = 4 };

    // The caches of sprites and fonts lie above the network. The application sets these; unset, nobody is there.
    static void (*clearAllCaches)();
    static void (*clearCacheForAtlas)(const std::string& atlas);
    static void (*resetFonstCache)();

    // Only onError must be set. It may be called from here already; run() then does nothing.
    AdminDataLoader(const Callback& onForegroundDownloaded, const Callback& onSectionsDelivered,
                    const Callback& onAllLoaded, const ErrorCallback& onError);

    void run();

    // For a user whose restriction groups have changed: sort the waiting files anew, then start a phase.
    void updateQueuesAfterRestrictionChanged() { processRestrictions(false); }
    void startForegroundLoad();
    void startForegroundLoad(Callback onFinished);
    void startBackgroundLoad();

    // As things stood when a loader last built its queues.
    static FileLocation getFileLocation(const std::string& name, bool waiting);
    static std::string getFileLocationStr(const std::string& name, bool waiting);
    FileLocation getFileCurrentLocation(const std::string& name) const;
    std::string getFileCurrentLocationStr(const std::string& name) const;

private:
    using File = std::shared_ptr<FileParams>;
    using Sections = std::unordered_map<std::string, std::shared_ptr<const Amf>>;

    struct AsynkParams {
        SectionFiles::Batch files;
        std::weak_ptr<AdminDataLoader> loader;
    };
    struct Parser;

    static constexpr int maxForegroundDownloads = 6;  // at a time
    static constexpr int maxFailedDownloads = 10;
    static constexpr int maxMd5Mismatches = 3;     // of one file
    static constexpr int localCacheSaveStep = 10;  // files

    // The lists of files
    void loadBundleCacheAmf();
    void loadLocalCacheAmf();
    void checkLocalAmfFormat();
    bool loadRemoteCacheAmf();  // false: the file is missing or damaged
    void saveLocalCacheAmf() const;
    void addToAdminAmfsList(const std::string& name);
    void removeFromAdminAmfsList(const std::string& name);

    // The remote configuration
    void requestRemoteConfig();
    void loadRemoteConfigSuccess(UrlLoadObject* load, const std::string& answer);
    void processRemoteConfig(const Amf& templates);
    void allConfigsReady();

    // Queues and phases
    void createLoadWaitingQueue();
    std::vector<std::string> findForgottenDownloads() const;
    void removeLocalFilesNotExistedInRemote(const std::vector<std::string>& staleNames);
    void processRestrictions(bool force);
    void placedDownloadTaskInTheAppropriateQueue(const File& file, const char* reason, bool force);
    void notifyForegroundFileSizes();
    void checkCompletion();  // the one place that starts downloads and ends phases
    void downloadNext(FileQueue& queue, const char* queueName);
    void finishForeground();
    void finishBackground();
    void resetFontsIfChanged();

    // One file
    void downloadFile(const File& file);
    void downloadProgress(const FileParams& file, float fraction);
    void downloadSucceeded(const File& file, UrlLoadObject* load, const std::string& bytes);
    void downloadFailed(const File& file, UrlLoadObject* load);
    bool store(const FileParams& file, const std::string& bytes);  // false: onError has been called
    void reportMismatch(const FileParams& file, const std::string& bytes, const std::string& actualMd5);
    void checkAtlas(const std::string& url, const std::string& name) const;

    // The sections
    void downloadingFinished();
    void parsingOfQueueFinished(const Sections& parsed);
    void notifyAboutAllAdminAmf();
    void removeDamagedSections(const std::set<std::string>& sections);

    void fail(const std::string& text);

    static Amf bundleCacheAmf;     // the files of the package
    static Amf localResourcesAmf;  // those, and the downloads that were good when the queues were built

    const AdminDataNames names = AdminDataNames::current();
    const std::string localCachePath;
    const std::string remoteCachePath;
    Amf localCacheAmf{Amf::Array};   // the downloaded files
    Amf remoteCacheAmf{Amf::Array};  // the files that the server wants here

    FileQueue redQueue;
    FileQueue yellowQueue;
    FileQueue grayQueue;           // also where all files wait until they are sorted
    int activeTasks = 0;           // downloads in flight, and 1 from the start of the parse to the end of the delivery
    int failedDownloads = 0;       // in the foreground, all together
    int backgroundFailures = 0;    // in a row
    int foregroundBytesTotal = 0;  // of the RED queue at its start
    std::unordered_map<std::string, int> md5MismatchCounts;  // by server path
    Amf outOfSyncReport;                                     // which configuration it was, and the last mismatch
    DownloadMetrics metrics;

    const Callback onForegroundDownloaded;
    const Callback onSectionsDelivered;
    const Callback onAllLoaded;
    const ErrorCallback onError;
    Callback foregroundFinishedCallback;  // called once

    bool hasFolder = false;       // for the sections
    bool loadingStarted = false;  // a phase is running
    bool foregroundMode = false;
    bool sectionsDelivered = false;
    bool fontsChanged = false;  // since their cache was last reset

    std::set<std::string> adminAmfs;  // the sections to deliver
    std::vector<SectionFiles::Batch> fileDataBatches;
    std::vector<Sections> parsedBatches;  // those that have come back
    QKProfiler parseProfiler;
};
