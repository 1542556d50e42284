/*
 * Brings the content files up to date with the server's configuration, then hands out the parsed
 * sections. run() takes the saved remote cache or requests a new configuration;
 * createLoadWaitingQueue() compares it with the package and earlier downloads, and
 * processRestrictions() spreads what is lacking over the red, yellow and gray queues.
 * checkCompletion() drives the rest: it starts downloads, and a stored or requeued file leads back
 * to it. Once the red queue is done, tasks parse the sections, and activeTasks counts that parse
 * like a download. loadingStarted and foregroundMode hold the current phase.
 */
#include "Network/AdminDataLoader/AdminDataLoader.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "Common/Numbers.h"
#include "GameLogic/Catalogue/ContentRestrictionsHolder.h"
#include "Network/AdminDataLoader/ADLLogger.h"
#include "Network/AdminDataLoader/AdminDataCaches.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/AdminDataLoader/GameLoadingProtocol.h"
#include "Network/ClientApiRequest/ClientApiController.h"
#include "Network/UrlLoader/UrlLoader.h"
#include "QK/Debug/QKLog.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "QK/Observer/Observer.h"
#include "QK/QKBuild.h"
#include "QK/QKFile/LocalFolders.h"
#include "QK/QKFile/QKFile.h"
#include "QK/QKFormat/QKFmt.h"
#include "QK/QKMD5.h"
#include "QK/QKSettings.h"
#include "QK/QKString.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "QK/UniqData/QKUniqData.h"
#include "Utils/GameUtils/GameUtils.h"
#include "Utils/TimeUtils.h"
#include "engine/Director.h"

namespace {

// The settings that say for which data the remote cache was last brought to its end.
const char* const timestampStamp = "content_build_ts";
const char* const buildStamp = "lastBuildNumber";
const char* const languageStamp = "lastLanguage";

// A larger file is left out of the mismatch report, which then has only its size and md5.
constexpr size_t maxReportedData = 2047;  // bytes

engine::FileUtils& files() { return *engine::FileUtils::getInstance(); }
engine::TextureCache& textures() { return *engine::Director::getInstance()->getTextureCache(); }
const AuthParams& authParams() { return DataHolder::instance()->authParams; }
std::string language() { return QKUniqData::instance()->getLanguage(); }
std::string phrase(const char* key) { return QKStringsFromAmf::instance()->getString(key); }
std::string writablePath(const std::string& name) { return files().getWritablePath() + name; }

void callIfSet(const AdminDataLoader::Callback& callback) {
    if (callback) callback();
}

ContentRestrictionsHolder::FileQueue queueOf(const FileParams& file) {
    // Group 2 goes before group 1 here. The holder is asked anew on each call and nothing is
    // remembered, so a file may change its queue between two calls.
    return ContentRestrictionsHolder::instance()->resolveCurrentFileQueue(file.restrictionGroupId2,
                                                                          file.restrictionGroupId1);
}

// The login may name the client API's host without a scheme, and without the closing slash.
std::string fallbackHost() {
    std::string host = authParams().serverUrl;
    // The scheme goes in first, so back() has a character to read even if the login gave an empty
    // host. A bare "host" gains both the scheme and the slash.
    if (!contains(host, "://")) host.insert(0, "http://");
    if (host.back() != '/') host += '/';
    return host;
}

void startDownload(const std::shared_ptr<UrlLoadObject>& load, std::shared_ptr<FileParams> file) {
    // The load is set up completely before the loader gets it.
    load->setFileParamsSharedPtr(std::move(file));
    if (authParams().enableAmfsGzipping) load->enableServerGzipping();
    UrlLoader::instance()->loadObject(load);
}

// A file is there whole or not at all, whenever the disk fills up or the process ends.
bool writeWhole(const std::string& path, const std::string& bytes) {
    // The bytes go to a partial file that is then renamed over the target, so readers of the path
    // meet the old file or the new one. There is one partial file for all downloads, so two writes
    // must not overlap.
    const std::string partial = writablePath(AdminDataNames::partialDownload);
    std::FILE* file = std::fopen(partial.c_str(), "wb");
    if (!file) return false;
    const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
    // fclose stands first so that the file is closed even after a failed write. It also flushes
    // the buffer, so a full disk may show up only here.
    if (std::fclose(file) == 0 && written && std::rename(partial.c_str(), path.c_str()) == 0) return true;
    std::remove(partial.c_str());
    return false;
}

bool differsFromRecord(const std::string& name, const Amf& record) {
    // A record without an md5 counts as different, since no digest is empty.
    return md5(files().getStringFromFile(writablePath(name))) != record.getString("md5", "");
}

// They are unpacked again from their archives, which may be new.
void removeUnpackedParticles() {
    const std::string folder = writablePath("particles3d/");
    for (const std::string& name : QKFile::getFilesListFromDir(folder, false)) {
        // Only the unpacked files go: "a.ptc" is removed, while "a.ptc.zip" has another ending and
        // stays.
        if (name == ".ptc" || !endswith(name, ".ptc")) continue;
        files().removeFile(folder + name);
        QK_LOG("ADL_DETAIL", "Remove .ptc file (reason: build number changed) " << name);
    }
}

void addToDownloadLog(const FileParams& file) {
    // The milliseconds are cut down to the 32 bits that the record holds.
    const auto now = static_cast<int32_t>(TimeUtils::getTimerMS());
    const auto queue = queueOf(file);
    // A yellow file is logged with its group 1 and a red one with its group 2. Files of the other
    // queues are not logged.
    if (queue == ContentRestrictionsHolder::QUEUE_YELLOW) {
        ADLLogger::instance()->addFileInfo(file.url, now, file.restrictionGroupId1, RestrictionColor::YELLOW);
    } else if (queue == ContentRestrictionsHolder::QUEUE_RED) {
        ADLLogger::instance()->addFileInfo(file.url, now, file.restrictionGroupId2, RestrictionColor::RED);
    }
}

}  // namespace

// These hooks stay null until other code sets them, so each call is preceded by a test.
void (*AdminDataLoader::clearAllCaches)() = nullptr;
void (*AdminDataLoader::clearCacheForAtlas)(const std::string&) = nullptr;
void (*AdminDataLoader::resetFonstCache)() = nullptr;
// Both lists are static and outlast a loader, so getFileLocation() can answer without one.
Amf AdminDataLoader::bundleCacheAmf;
Amf AdminDataLoader::localResourcesAmf;

AdminDataLoader::AdminDataLoader(const Callback& onForegroundDownloaded, const Callback& onSectionsDelivered,
                                 const Callback& onAllLoaded, const ErrorCallback& onError)
    : localCachePath(writablePath(AdminDataNames::localCache)),
      remoteCachePath(writablePath(AdminDataNames::remoteCache)),
      onForegroundDownloaded(onForegroundDownloaded),
      onSectionsDelivered(onSectionsDelivered),
      onAllLoaded(onAllLoaded),
      onError(onError) {
    // A missing stamp takes the current language, so that run() doesn't take it for a change of
    // language.
    if (!QKSettings::instance()->isSet(languageStamp)) QKSettings::instance()->setString(language(), languageStamp);

    const std::string folder = writablePath(AdminDataNames::sectionFolder);
    hasFolder = files().createDirectory(folder);
    if (hasFolder) {
        GameUtils::disableBackupToIcloud(folder);
    } else {
        // No shared pointer owns the loader during its constructor, so fail() has nothing to hold
        // on to here. onError is called all the same, and hasFolder makes a later run() return at
        // once.
        fail(phrase("ERROR_NOAMFFOLDER"));
    }
    loadBundleCacheAmf();
    loadLocalCacheAmf();
}

void AdminDataLoader::run() {
    if (!hasFolder) return;
    // A callback may drop the last outside reference to the loader. This one keeps it alive until
    // the method returns, and the other methods that hold a self do it for the same reason.
    const auto self = weak_from_this().lock();
    QKSettings& settings = *QKSettings::instance();

    // Older versions stored the sections in plain.
    if (settings.intForKey("not_crypted_amf_deleted") == 0) {
        // Happens once, as the setting below records it. The sections then count as not existing
        // and are downloaded again.
        files().removeDirectory(writablePath(AdminDataNames::sectionFolder) + "/");
        settings.setInt(1, "not_crypted_amf_deleted");
    }

    grayQueue.clear();
    sectionsDelivered = false;
    foregroundMode = false;
    activeTasks = 0;

    const bool sameBuild = settings.stringForKey(buildStamp) == buildNumber &&
                           settings.stringForKey(timestampStamp) == authParams().buildTimestamp;
    if (!sameBuild) removeUnpackedParticles();

    // The saved remote cache is good only for the same build, server timestamp and language. The
    // load stands last because it fills remoteCacheAmf, which should happen only when the other
    // tests have passed.
    if (sameBuild && settings.stringForKey(languageStamp) == language() &&
        files().isDirectoryExist(AdminDataNames::sectionFolder) && loadRemoteCacheAmf()) {
        allConfigsReady();
    } else {
        requestRemoteConfig();
    }
}

// Whoever calls this does nothing more. Downloads that are still in flight must not bring the phase to a good end.
void AdminDataLoader::fail(const std::string& text) {
    const auto self = weak_from_this().lock();
    // checkCompletion() returns at once while this is false, so downloads that still arrive start
    // nothing new. It must be cleared before onError, which may call back into the loader.
    loadingStarted = false;
    onError(text);
}

AdminDataLoader::FileLocation AdminDataLoader::getFileLocation(const std::string& name, bool waiting) {
    // A downloaded file wins over a wanted one, and a wanted one over the package's. A name in
    // both lists gives UpdatedBundleFile; one in the package alone gives Waiting if it is waited
    // for, otherwise InBundle.
    const bool inBundle = bundleCacheAmf.isSet(name);
    if (localResourcesAmf.isSet(name)) return inBundle ? UpdatedBundleFile : Downloaded;
    if (waiting) return Waiting;
    return inBundle ? InBundle : NotFound;
}

std::string AdminDataLoader::getFileLocationStr(const std::string& name, bool waiting) {
    static const char* const texts[] = {"File not founded.", "File is in bundle.",
                                        "Downloaded, was update bundle file.", "Downloaded, file not exist in bundle.",
                                        "File is in Waiting queue."};
    // The location serves as the index, so the texts must stay in the order of the enumeration's
    // values.
    return texts[getFileLocation(name, waiting)];
}

AdminDataLoader::FileLocation AdminDataLoader::getFileCurrentLocation(const std::string& name) const {
    return getFileLocation(name, remoteCacheAmf.isSet(name));
}

std::string AdminDataLoader::getFileCurrentLocationStr(const std::string& name) const {
    return getFileLocationStr(name, remoteCacheAmf.isSet(name));
}

// The lists of files

void AdminDataLoader::loadBundleCacheAmf() {
    // The list is static and may still hold what an earlier loader read.
    bundleCacheAmf = Amf(Amf::Array);
    const std::string json = files().getStringFromFile(AdminDataNames::manifest);
    if (json.empty()) return;
    if (const std::optional<Amf> manifest = AdminDataCaches::readManifest(json)) {
        bundleCacheAmf = *manifest;
    } else {
        qkAssertFailed(__FILE__, __func__, 152, "description.js decoding failed! Json data: " + json);
    }
    for (const AmfEntry& file : bundleCacheAmf) addToAdminAmfsList(file.first);
    QK_LOG("ADL_DETAIL", "  LOAD bundleCacheAmf, bundle contain " << bundleCacheAmf.size() << " files ");
}

// Without a good cache, everything is downloaded again.
void AdminDataLoader::loadLocalCacheAmf() {
    const std::optional<Amf> saved = AdminDataCaches::decodeMap(files().getStringFromFile(localCachePath));
    // A missing or damaged cache becomes an empty one, which makes its files count as not
    // downloaded.
    localCacheAmf = AdminDataCaches::withSafeNames(saved.value_or(Amf(Amf::Array)));
    checkLocalAmfFormat();
    for (const AmfEntry& file : localCacheAmf) addToAdminAmfsList(file.first);
    QK_LOG("ADL_DETAIL", "  LOAD localCacheAmf, local contain " << localCacheAmf.size() << " files ");
}

void AdminDataLoader::checkLocalAmfFormat() {
    if (!AdminDataCaches::hasOldFormat(localCacheAmf)) return;
    QK_LOG("ADL_DETAIL", "  CONVERT localCacheAmf to format with file name as key ");
    // The names are converted in memory and saved at once, so that the next start finds the new
    // format and skips this.
    localCacheAmf = AdminDataCaches::converted(localCacheAmf, names);
    saveLocalCacheAmf();
    QK_LOG("ADL_DETAIL", "  CONVERT COMPLETED...");
}

bool AdminDataLoader::loadRemoteCacheAmf() {
    const std::optional<Amf> saved = AdminDataCaches::decodeMap(files().getStringFromFile(remoteCachePath));
    // On failure remoteCacheAmf stays as it was, and run() requests the configuration instead.
    if (!saved) return false;
    remoteCacheAmf = AdminDataCaches::withSafeNames(*saved);
    QK_LOG("ADL_DETAIL",
           "  LOAD remoteCacheAmf (from local file), remote contain " << remoteCacheAmf.size() << " files ");
    return true;
}

void AdminDataLoader::saveLocalCacheAmf() const {
    localCacheAmf.save(localCachePath);
    GameUtils::disableBackupToIcloud(localCachePath);
}

void AdminDataLoader::addToAdminAmfsList(const std::string& name) {
    // Names that are no section are passed over. The set holds a section once, however many of the
    // lists name it.
    if (const auto section = names.sectionOf(name)) adminAmfs.insert(*section);
}

void AdminDataLoader::removeFromAdminAmfsList(const std::string& name) {
    if (const auto section = names.sectionOf(name)) adminAmfs.erase(*section);
}

// The remote configuration

void AdminDataLoader::requestRemoteConfig() {
    const std::string& url = authParams().configUrl;
    // The report is filled over time: the configuration's url and md5 go in here and on the
    // answer, the file's details in reportMismatch().
    outOfSyncReport["configUrl"] = url;
    const auto onAnswer = [this](UrlLoadObject* load, std::string& answer, void*) {
        loadRemoteConfigSuccess(load, answer);
    };
    const auto onFailure = [this](UrlLoadObject* load, std::string&, void*) {
        // The load is finished first, because fail() runs the owner's callback.
        urlLoaderObjectFinished(load);
        fail(phrase("ERROR_NOCONFIG"));
    };
    QK_LOG("ADL", "  request " << url);
    startDownload(UrlLoadObject::create(this, url, onAnswer, onFailure, nullptr, authParams().buildTimestamp),
                  std::make_shared<FileParams>("new_config", "", 0));
}

void AdminDataLoader::loadRemoteConfigSuccess(UrlLoadObject* load, const std::string& answer) {
    const auto self = weak_from_this().lock();
    // Noted before the answer is decoded, so the report can name the configuration that a later
    // mismatch came from.
    outOfSyncReport["configMd5"] = md5(answer);

    // Anything less than a whole map would read as "no files", and all that we have would be deleted.
    const std::optional<Amf> config = AdminDataCaches::decodeMap(answer);
    if (!config || !config->at("templates").isArray()) {
        fail(phrase("Check your Internet!") + "Raw data: " + answer);
        return;
    }
    urlLoaderObjectFinished(load);
    processRemoteConfig(config->at("templates"));
    allConfigsReady();
}

void AdminDataLoader::processRemoteConfig(const Amf& templates) {
    remoteCacheAmf = AdminDataCaches::remoteCacheOf(templates, names);
    for (const AmfEntry& file : remoteCacheAmf) addToAdminAmfsList(file.first);

    // The stamps must never vouch for another cache than theirs: not the old ones for this one, should the load be
    // cut short, nor the next ones for the old one, should the disk be full.
    if (QKSettings::instance()->isSet(buildStamp)) QKSettings::instance()->removeObject(buildStamp);
    if (!remoteCacheAmf.save(remoteCachePath)) files().removeFile(remoteCachePath);
    GameUtils::disableBackupToIcloud(remoteCachePath);
    QK_LOG("ADL_DETAIL", "  LOAD remoteCacheAmf (from server), remote contain " << remoteCacheAmf.size() << " files ");
}

void AdminDataLoader::allConfigsReady() {
    // The order matters: this puts all that is lacking into the gray queue, processRestrictions()
    // sorts it into the three queues, and only then may the load start.
    createLoadWaitingQueue();
    processRestrictions(ContentRestrictionsHolder::instance()->yellowQueueLoadWithRedQueue());
    startForegroundLoad();
}

// Queues and phases

void AdminDataLoader::createLoadWaitingQueue() {
    const auto exists = [](const std::string& name) { return files().isFileExist(name); };
    auto [present, stale] = AdminDataCaches::takeInventory(bundleCacheAmf, localCacheAmf, remoteCacheAmf, exists);
    // getFileLocation() reads this list, so it shows the state before the downloads of this run.
    localResourcesAmf = present;
    for (const std::string& name : findForgottenDownloads()) stale.push_back(name);
    // The stale files go before filesToDownload() asks what exists, or a file that is about to be
    // deleted would pass for present.
    removeLocalFilesNotExistedInRemote(stale);
    grayQueue = AdminDataCaches::filesToDownload(localResourcesAmf, remoteCacheAmf, exists);
}

// A download whose record was lost, to a kill or with a damaged cache, would hide the package's file for good.
std::vector<std::string> AdminDataLoader::findForgottenDownloads() const {
    std::vector<std::string> forgotten;
    for (const auto& [name, record] : remoteCacheAmf) {
        // Asks for the full writable path, as the bare name could also find the package's own
        // file. Hashing the file is the costly test and comes last.
        if (bundleCacheAmf.isSet(name) && !localCacheAmf.isSet(name) && files().isFileExist(writablePath(name)) &&
            differsFromRecord(name, record)) {
            forgotten.push_back(name);
        }
    }
    return forgotten;
}

void AdminDataLoader::removeLocalFilesNotExistedInRemote(const std::vector<std::string>& staleNames) {
    for (const std::string& name : staleNames) {
        // A section that the package holds too stays on the list, since its packaged copy can
        // still be read.
        if (!bundleCacheAmf.isSet(name)) removeFromAdminAmfsList(name);
        const bool removed = files().removeFile(writablePath(name));
        QK_LOG("ADL", "Delete local file: " << name << "... " << (removed ? "ok." : "fail... not found."));
        localCacheAmf.unset(name);
    }
    // Saved once for the whole list, and also when the list is empty.
    saveLocalCacheAmf();
}

void AdminDataLoader::processRestrictions(bool force) {
    // Holds checkCompletion() back while the queues are being sorted; a start method sets it
    // again.
    loadingStarted = false;
    // Each queue is emptied before its files are placed, because a file may go straight back into
    // the same queue, and adding to a container while walking it would break the loop.
    for (const File& file : std::exchange(yellowQueue, {}))
        placedDownloadTaskInTheAppropriateQueue(file, "YELLOW", force);
    for (const File& file : std::exchange(grayQueue, {})) placedDownloadTaskInTheAppropriateQueue(file, "GRAY", force);
    QK_LOG("ADL_DETAIL",
           "RED: " << redQueue.size() << " YELLOW: " << yellowQueue.size() << " WAITING: " << grayQueue.size());
}

void AdminDataLoader::placedDownloadTaskInTheAppropriateQueue(const File& file, const char* reason, bool force) {
    // Force moves yellow files only: they go to red instead of yellow. Gray files stay held back
    // either way.
    switch (queueOf(*file)) {
        case ContentRestrictionsHolder::QUEUE_UNRESTRICTED:
        case ContentRestrictionsHolder::QUEUE_RED:
            redQueue.push_back(file);
            QK_LOG("ADL_DETAIL", reason << "->RED " << file->name);
            break;
        case ContentRestrictionsHolder::QUEUE_YELLOW:
            (force ? redQueue : yellowQueue).push_back(file);
            QK_LOG("ADL_DETAIL", reason << (force ? "->RED (FORCE FROM YELLOW)" : "->YELLOW ") << file->name);
            break;
        case ContentRestrictionsHolder::QUEUE_GRAY:
            grayQueue.push_back(file);
            break;
    }
}

void AdminDataLoader::startForegroundLoad() {
    const auto self = weak_from_this().lock();
    foregroundMode = true;
    // Without this, checkCompletion() below would return at once.
    loadingStarted = true;
    // notifyForegroundFileSizes() adds up the total anew from the red queue.
    foregroundBytesTotal = 0;
    notifyForegroundFileSizes();
    GameUtils::setScreenOn(true);
    // The counts are taken while the queue is still full, as checkCompletion() starts to empty it.
    metrics.saveForegroundDownloadingCounts(redQueue);
    metrics.addForegroundDownloadingStartMetrics();
    checkCompletion();
}

void AdminDataLoader::startForegroundLoad(Callback onFinished) {
    // Stored before the start, because with an empty red queue and no active task the load
    // finishes within the call.
    foregroundFinishedCallback = std::move(onFinished);
    startForegroundLoad();
}

void AdminDataLoader::startBackgroundLoad() {
    foregroundMode = false;
    loadingStarted = true;
    // Counted before checkCompletion() takes the first file out.
    metrics.saveBackgroundDownloadingCounts(yellowQueue);
    metrics.addBackgroundDownloadingStartMetrics();
    checkCompletion();
}

void AdminDataLoader::notifyForegroundFileSizes() {
    std::unordered_map<std::string, int> sizes;
    for (const File& file : redQueue) {
        sizes[file->url] = file->size;
        // The sum may pass the range of an int, so it is added with wrapping; store() reads it
        // back as unsigned.
        foregroundBytesTotal = wrappingSum(foregroundBytesTotal, file->size);
    }
    Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::configDownloaded, std::move(sizes));
}

void AdminDataLoader::checkCompletion() {
    // Called after each step that may end a phase. A failed load, or one that hasn't been started,
    // stops here.
    if (!loadingStarted) return;
    const auto self = weak_from_this().lock();

    if (foregroundMode) {
        if (!redQueue.empty()) {
            while (activeTasks < maxForegroundDownloads && !redQueue.empty()) downloadNext(redQueue, "RED");
            return;
        }
        // A file still in flight may fail and come back into the red queue, so an empty queue
        // alone doesn't end the foreground.
        if (activeTasks != 0) {
            QK_LOG("ADL_DETAIL", "Red queue empty, wait finish " << activeTasks << " active task(s).");
            return;
        }
        finishForeground();  // the parse that it starts is the task that we wait for below
    }

    // Taken out of the member before the call, so it runs once and may itself set the next one.
    // finishForeground() has already called it when the foreground ends just now.
    callIfSet(std::exchange(foregroundFinishedCallback, nullptr));
    // In this case yellow files travel with the red ones and there is no background phase. Any
    // that are still in the yellow queue are not fetched, and onAllLoaded isn't called.
    if (ContentRestrictionsHolder::instance()->yellowQueueLoadWithRedQueue()) {
        if (activeTasks != 0) {
            QK_LOG("ADL_DETAIL",
                   "UserRole is B, yellow queue was skippped, wait finish " << activeTasks << " active task(s).");
            return;
        }
        if (!yellowQueue.empty()) {
            QK_LOG("ADL",
                   "           ADMIN DATA LOADER YELLOW QUEUE WITH " << yellowQueue.size() << " FILES  SKIPPED.");
            return;
        }
    } else {
        if (!yellowQueue.empty()) {
            // The background loads one file at a time. The parse counts as a task too, so the
            // first yellow file waits until the sections have been delivered.
            if (activeTasks <= 0) downloadNext(yellowQueue, "YELLOW");
            return;
        }
        if (activeTasks != 0) {
            QK_LOG("ADL_DETAIL", "Yellow queue empty, wait finish " << activeTasks << " active task(s).");
            return;
        }
        finishBackground();
    }

    // The game starts without the files that are held back: nothing would ever release them.
    if (grayQueue.empty()) QK_LOG("ADL", "           ADMIN DATA LOADER ALL FILES LOADED. AdminDataLoaded die...");
    // Reached only with no active task and an empty yellow queue.
    callIfSet(onAllLoaded);
}

void AdminDataLoader::downloadNext(FileQueue& queue, const char* queueName) {
    // Our copy of the pointer keeps the file alive once it has left the queue.
    const File file = queue.front();
    queue.pop_front();
    QK_LOG("ADL_DETAIL", "..." << file->restrictionGroupId2 << "..." << file->restrictionGroupId1
                               << "\t\tStart load file from " << queueName << " QUEUE: " << file->name);
    downloadFile(file);
}

void AdminDataLoader::finishForeground() {
    // store() saves the cache only now and then, so the last records are written here.
    saveLocalCacheAmf();
    ADLLogger::instance()->sendRedQueueInfo();
    QK_LOG("ADL", "           ADMIN DATA LOADER RED QUEUE DOWNLOAD FINISHED.");
    // Ends the phase before the callbacks run. A download that fails from now on counts against
    // the background's limit and doesn't end the load.
    foregroundMode = false;
    GameUtils::setScreenOn(false);

    // Any file may have been replaced.
    files().purgeCachedEntries();
    textures().removeAllTextures();
    if (clearAllCaches) clearAllCaches();
    resetFontsIfChanged();

    callIfSet(onForegroundDownloaded);
    callIfSet(std::exchange(foregroundFinishedCallback, nullptr));
    // Sections are parsed once per run: a further foreground load finds the flag set and skips it.
    if (!sectionsDelivered) downloadingFinished();
}

void AdminDataLoader::finishBackground() {
    saveLocalCacheAmf();
    files().purgeCachedEntries();
    // Fonts may come with yellow files too; after the foreground the flag starts out cleared.
    resetFontsIfChanged();
    QK_LOG("ADL", "           ADMIN DATA LOADER YELLOW QUEUE DOWNLOAD FINISHED.");
    ADLLogger::instance()->sendYellowQueueInfo();
}

void AdminDataLoader::resetFontsIfChanged() {
    // The exchange stands first, so the flag is cleared even when no hook is set.
    if (std::exchange(fontsChanged, false) && resetFonstCache) resetFonstCache();
}

// One file

void AdminDataLoader::downloadFile(const File& file) {
    const auto mismatches = md5MismatchCounts.find(file->url);
    // The last permitted try goes to the login's host instead of the content host. Were the limit
    // 3, the tries after no mismatch and after one would use the content host, and the one after
    // two mismatches the fallback.
    const bool lastTry = mismatches != md5MismatchCounts.end() && mismatches->second == maxMd5Mismatches - 1;
    const std::string url = (lastTry ? fallbackHost() : authParams().contentUrl) + file->url;

    const auto onAnswer = [this, file](UrlLoadObject* load, std::string& bytes, void*) {
        // Lowered before the handler runs: it ends in checkCompletion(), which would otherwise
        // wait for this very download.
        --activeTasks;
        downloadSucceeded(file, load, bytes);
    };
    const auto onFailure = [this, file](UrlLoadObject* load, std::string&, void*) {
        --activeTasks;
        downloadFailed(file, load);
    };
    const auto onProgress = [this, file](float fraction, void*) { downloadProgress(*file, fraction); };
    // Counted before the start, so that an answer can't lower the number first.
    ++activeTasks;
    startDownload(UrlLoadObject::create(this, url, onAnswer, onFailure, onProgress, file->md5), file);
}

void AdminDataLoader::downloadProgress(const FileParams& file, float fraction) {
    // Progress goes by the url, the same key under which configDownloaded announced the sizes.
    Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::fileProgress, file.url, fraction);
}

void AdminDataLoader::downloadSucceeded(const File& file, UrlLoadObject* load, const std::string& bytes) {
    const auto self = weak_from_this().lock();

    const std::string actualMd5 = md5(bytes);
    if (actualMd5 != file->md5) {
        QKLog::logError(__FILE__, __func__, __LINE__,
                        "md5 for file " + file->url + " is not equal. in config: " + file->md5 +
                            ", in downloded file: " + actualMd5);
        reportMismatch(*file, bytes, actualMd5);
        // The operator creates a missing entry as 0, so the first mismatch counts as 1. Below the
        // limit the file goes back into a queue; at the limit the whole load fails.
        if (++md5MismatchCounts[file->url] < maxMd5Mismatches) {
            downloadFailed(file, load);
        } else {
            fail("Content is being rebuilt");
        }
        return;
    }

    // store() has already called fail(), so there is nothing left to do here.
    if (!store(*file, bytes)) return;
    // Only background failures in a row count towards the limit.
    backgroundFailures = 0;
    checkAtlas(file->url, file->name);
    Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::fileDownloaded, file->url, file->size);
    addToDownloadLog(*file);
    metrics.addMetricDownloadFinished(*file);
    urlLoaderObjectFinished(load);
    // Comes last, as it may start the next download or end the phase.
    checkCompletion();
}

void AdminDataLoader::downloadFailed(const File& file, UrlLoadObject* load) {
    const auto self = weak_from_this().lock();
    QKLog::logError(__FILE__, __func__, __LINE__, "Failed to download file with url " + file->url);
    // The left side is tested first, so failures in the background don't raise this counter.
    if (foregroundMode && ++failedDownloads >= maxFailedDownloads) {
        fail(phrase("error_bad_connection_internet"));
        return;
    }

    if (queueOf(*file) == ContentRestrictionsHolder::QUEUE_RED) {
        // A red file is announced anew whenever it goes back for another try.
        Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::fileAddedToForegroundDownload, file->url,
                                              file->size);
    }
    // Forced in the foreground, so a yellow file that had been moved to red returns to red.
    // Otherwise the foreground could end without it.
    placedDownloadTaskInTheAppropriateQueue(file, "ACTIVE_TASK_FAIL", foregroundMode);
    // The game can do without the background's files, and the next start asks for them again.
    if (!foregroundMode && ++backgroundFailures >= maxFailedDownloads) yellowQueue.clear();
    urlLoaderObjectFinished(load);
    checkCompletion();
}

bool AdminDataLoader::store(const FileParams& file, const std::string& bytes) {
    const std::string path = writablePath(file.name);
    // Only noted here; resetFontsIfChanged() acts on it once when the phase ends.
    if (contains(path, "fonts/")) fontsChanged = true;

    const std::string folder = QKFile::getFilePathWithoutFileName(path);
    if (!files().createDirectory(folder)) {
        fail("Failed to create directory " + folder);
        return false;
    }
    GameUtils::disableBackupToIcloud(folder);
    if (!writeWhole(path, bytes)) {
        // The cast recovers a total that wrapped into the negative: -1073741824 reads as
        // 3221225472, and the shift by 20 makes it 3072 megabytes.
        fail(QKFmt(phrase("error_nomemory"), std::to_string(static_cast<uint32_t>(foregroundBytesTotal) >> 20)));
        return false;
    }
    GameUtils::disableBackupToIcloud(path);

    // The record is made only once the file is whole. If the process ends before the record is
    // saved, findForgottenDownloads() looks for such a file among those that the package has too.
    localCacheAmf[file.name] = AdminDataCaches::fileRecord(file.md5, file.size);
    // Saves whenever the number of records is a multiple of the step, so a kill costs few records
    // without a write for each file.
    if (localCacheAmf.size() % localCacheSaveStep == 0) saveLocalCacheAmf();
    addToAdminAmfsList(file.name);

    if (endswith(path, ".ptc.zip")) {
        // Takes off the last extension: "a.ptc.zip" gives "a.ptc", the copy unpacked from the old
        // archive, which must not outlive it.
        const std::string unpacked = path.substr(0, path.rfind('.'));
        files().removeFile(unpacked);
        QK_LOG("ADL_DETAIL", "Remove unzipped .ptc file \"" << unpacked);
    }
    return true;
}

void AdminDataLoader::reportMismatch(const FileParams& file, const std::string& bytes, const std::string& actualMd5) {
    QKUniqData& device = *QKUniqData::instance();
    // The report is a member that already holds the configuration's url and md5; the fields below
    // overwrite those of an earlier mismatch.
    Amf& report = outOfSyncReport;
    report["md5Downloaded"] = actualMd5;
    report["md5InConfig"] = file.md5;
    report["file"] = file.name;
    report["url"] = file.url;
    report["size"] = file.size;
    report["lang"] = device.getLanguage();
    report["country"] = device.getCountry();
    report["platform"] = device.getPlatformName();
    report["device_id"] = device.getUniqueIdentifier();
    report["cid"] = authParams().cid;
    report["downloadedSize"] = static_cast<int>(bytes.size());
    report["sizeInConfig"] = file.size;
    report["hosturl"] = authParams().contentUrl;
    if (bytes.size() <= maxReportedData) {
        report["fileData"] = bytes;
    } else {
        // Removes the data of an earlier, smaller file, which would otherwise be sent with this
        // one's name.
        report.unset("fileData");
    }

    Amf params;
    params["data"] = report;
    ClientApiController::instance()->request("Service:uploadOutOfSync", params, "md5mismatch", false);
}

void AdminDataLoader::checkAtlas(const std::string& url, const std::string& name) const {
    const auto graphics = {".xml", ".pvr", ".png", ".pkm"};
    // Both tests look at the server's url, while the caches below go by the local name.
    if (!contains(url, names.graphicsFolder) ||
        std::none_of(graphics.begin(), graphics.end(), [&](const char* type) { return contains(url, type); })) {
        return;
    }
    if (clearCacheForAtlas) {
        // The atlas of "gui/a/b0.xml" is "gui/a/b0", or "gui/a/b" if the digits number its pack.
        const std::string stem = name.substr(0, name.find('.', name.rfind('/') + 1));
        // For "gui/a/b12" this gives "gui/a/b". A name without digits at its end comes out
        // unchanged, and its atlas is then cleared only once.
        const std::string withoutPack = stem.substr(0, stem.find_last_not_of("0123456789") + 1);
        clearCacheForAtlas(stem);
        if (withoutPack != stem) clearCacheForAtlas(withoutPack);
    }
    textures().removeTextureForKey(name);
}

// The sections

// What the parse tasks call in place of the loader, which may be gone before they are.
struct AdminDataLoader::Parser {
    void asynkParseAmfs(Task* task, AsynkParams params) {
        Sections parsed;
        for (const auto& [name, file] : params.files) {
            const std::shared_ptr<const Amf> section = SectionFiles::parse(file);
            QK_ASSERT(section, "Fail to parse amf " << name << "!");
            // A section that failed to parse is stored as null, which deliver() later counts as
            // missing.
            parsed[name] = section;
        }
        // The task takes our reference along, so the loader never ends on this thread.
        if (std::shared_ptr<AdminDataLoader> loader = params.loader.lock()) {
            // If the loader is already gone, no callback is added and the results are dropped with
            // the task.
            task->addCompleteCallback(
                [loader = std::move(loader), parsed = std::move(parsed)] { loader->parsingOfQueueFinished(parsed); });
        }
    }
};

void AdminDataLoader::downloadingFinished() {
    // The whole parse counts as one task, however many batches it has. notifyAboutAllAdminAmf()
    // takes it back, and until then checkCompletion() can't call onAllLoaded.
    ++activeTasks;
    parseProfiler.startTimer();

    const AdminDataNames currentNames = AdminDataNames::current();
    std::vector<SectionFiles::File> read;
    for (const std::string& section : adminAmfs) {
        const std::string name = currentNames.sectionFile(section);
        const std::string path = files().fullPathForFilename(name);
        QK_ASSERT(!path.empty(), "Amf not found at path: " << name);
        // A section that can't be found is left out here and turns up as missing when the sections
        // are delivered.
        if (path.empty()) continue;
        engine::Data data = files().getDataFromFile(path);
        QK_ASSERT(!data.bytes.empty(), "Amf at path " << path << " not found!");
        if (!data.bytes.empty()) read.emplace_back(section, std::move(data));
    }

    // Static, because the tasks hold its address and may run after the loader is gone.
    static Parser parser;
    // All batches are set before the first task is added, since parsingOfQueueFinished() compares
    // its count with their number. The files are dealt out by the number of processors online.
    fileDataBatches = SectionFiles::deal(std::move(read), sysconf(_SC_NPROCESSORS_ONLN));
    for (const SectionFiles::Batch& batch : fileDataBatches) {
        ThreadManager::instance()->addOneTimeTask(
            TaskCreate::create(&parser, &Parser::asynkParseAmfs, nullptr, AsynkParams{batch, weak_from_this()}));
    }
}

void AdminDataLoader::parsingOfQueueFinished(const Sections& parsed) {
    // Batches may finish in any order; the last to arrive starts the delivery. The task's callback
    // holds the loader, so no self is needed here.
    parsedBatches.push_back(parsed);
    if (parsedBatches.size() == fileDataBatches.size()) notifyAboutAllAdminAmf();
}

void AdminDataLoader::notifyAboutAllAdminAmf() {
    QK_LOG("ADL_DETAIL", "           ADMIN DATA LOADER NOTIFY ADMIN AMF.");
    QK_LOG("UNKNOWN", "Admin parsed for: " << parseProfiler.stopTimer());
    parseProfiler.startTimer();

    Sections sections;
    // The exchange leaves the list empty, so a later parse starts counting from zero.
    for (Sections& batch : std::exchange(parsedBatches, {})) sections.merge(batch);

    std::set<std::string> missing;
    // The function name is captured because __func__ inside the lambda would name its call
    // operator.
    const auto deliver = [&, function = __func__](const std::string& name) {
        // The lookup adds a null entry for an unknown name, so a section that was never read and
        // one that failed to parse take the same path.
        const std::shared_ptr<const Amf> section = std::move(sections[name]);
        if (!section || section->isUndef()) {
            qkAssertFailed(__FILE__, function, __LINE__, "Amf with name " + name + ".amf not exist!");
            missing.insert(name);
            return false;
        }
        Observer<UpdateStaticAmfProtocol>::notify(this, &UpdateStaticAmfProtocol::updateAdminAmf, name, section);
        return true;
    };
    // The holders of the other sections read these.
    for (const std::string name : {"phrases", "settings", "moneyTypes", "battleSettings"}) {
        if (!deliver(name)) continue;
        QK_LOG("ADL_DETAIL", "Admin Amf " << name << " notified.");
        // Taken off the list so that the loop below doesn't send it twice. One that failed is
        // tried there again, but missing is a set and holds it once.
        adminAmfs.erase(name);
    }
    for (const std::string& name : adminAmfs) deliver(name);
    QK_LOG("UNKNOWN", "Admin notified for: " << parseProfiler.stopTimer());
    removeDamagedSections(missing);

    QKSettings& settings = *QKSettings::instance();
    // Written after the delivery, so a load that was cut short earlier finds no build stamp and
    // requests the configuration again.
    settings.setString(authParams().buildTimestamp, timestampStamp);
    settings.setString(language(), languageStamp);
    settings.setString(buildNumber, buildStamp);

    // Set before the callback and checkCompletion(), either of which may lead to
    // finishForeground(), which would otherwise parse again.
    sectionsDelivered = true;
    callIfSet(onSectionsDelivered);
    --activeTasks;
    checkCompletion();
}

// So that the next start fetches them again. One that is as the server sent it would come back no better.
void AdminDataLoader::removeDamagedSections(const std::set<std::string>& sections) {
    std::vector<std::string> damaged;
    for (const std::string& section : sections) {
        const std::string name = names.sectionFile(section);
        // Looks only at downloaded sections. A file that still matches its record is kept, as is
        // one that came with the package.
        if (localCacheAmf.isSet(name) && differsFromRecord(name, localCacheAmf.at(name))) damaged.push_back(name);
    }
    // Skips the call for an empty list, since it would save the cache for nothing.
    if (!damaged.empty()) removeLocalFilesNotExistedInRemote(damaged);
}
