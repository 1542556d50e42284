/*
 * Splits the messages of any thread into lines by channel and passes them to standard output, to
 * an enciphered file or to both. One LogState holds the file, the cipher, the channel switches and
 * the upload guard behind a recursive mutex, while the main switches are atomics outside it.
 * initQKLogFileStream has to open the file before initCrypto can write the session key, and until
 * that key is in, logToFile drops its text. A failed assertion passes through logError and then
 * onAssert, which may read the log file back and leave its upload to the main thread.
 */
#include "QK/Debug/QKLog.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/time.h>
#include <unistd.h>
#include <unwind.h>

#include <algorithm>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <iomanip>
#include <iostream>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "LogPublicKey.h"
#include "QK/AMF/Amf.h"
#include "QK/Debug/QKCrypto.h"
#include "QK/QKBase64.h"
#include "QK/QKBuild.h"
#include "QK/QKFile/LocalFolders.h"
#include "QK/QKFile/QKFile.h"
#include "QK/QKSettings.h"
#include "QK/QKString.h"
#include "QK/ThreadManager/Mutex.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "QK/UniqData/QKUniqData.h"
#include "engine/Files.h"

// While this is off, QK_LOG builds no text and isEnabledLoggingToFile answers false; logError does
// not ask it.
std::atomic<bool> QKLog::enableLogging{false};
std::atomic<bool> QKLog::enableLoggingToConsole{true};
std::atomic<bool> QKLog::enableLoggingToFile{true};
std::atomic<bool> QKLog::allChanelsEnabled{false};
std::atomic<bool> QKLog::enableTimestampLogging{false};
std::atomic<bool> QKLog::enableUserAsserts{true};
std::atomic<bool> QKLog::enableSendLogsOnAssert{false};
const char* QKLog::publicKeyPem = builtInPublicKey;
std::function<void(const QKLog::AssertReport&)> QKLog::assertListener;

namespace {

using engine::FileUtils;
using Lock = QKScopedMutexLock;

// The log file of this launch. A record gets into it whole or not at all.
class LogFile {
public:
    // A second call closes the earlier file first. O_TRUNC empties the file, so size starts at 0,
    // and O_APPEND puts each write at the current end, also after append has cut off a broken
    // record. When opening fails, file is negative and isOpen answers false.
    bool open(const std::string& path) {
        if (file >= 0) close(file);
        file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_APPEND | O_CLOEXEC, 0644);
        size = 0;
        return isOpen();
    }
    bool isOpen() const { return file >= 0; }
    // One write may take only part of the bytes, so the loop goes on from done, and EINTR just
    // tries again. If size is 500 and a record of 100 bytes fails after 60, the file is cut back
    // to 500. If the cut fails too, size becomes 560 and still tells where the next record will
    // land.
    bool append(const std::vector<unsigned char>& bytes) {
        for (size_t done = 0; done < bytes.size();) {
            const ssize_t written = write(file, bytes.data() + done, bytes.size() - done);
            if (written >= 0) {
                done += written;
            } else if (errno != EINTR) {
                if (ftruncate(file, size) != 0) size += done;  // the part stays
                return false;
            }
        }
        size += bytes.size();
        return true;
    }
    off_t getSize() const { return size; }

private:
    int file = -1;
    off_t size = 0;
};

// All that the log owns. It is never destroyed, as other threads report while the process ends. Nothing here may be
// touched without the mutex, and no settings be asked under it: they report under a lock of their own.
struct LogState {
    Mutex mutex{true};  // recursive: an assertion inside a report reports again
    bool started = false;

    LogFile file;
    std::string logfileName;      // only when we chose the name
    std::string fullLogFileName;  // of the open file
    std::shared_ptr<QKCrypto> crypto;
    off_t textStart = 0;  // where the records begin, behind the key; 0 while the file has no key, and takes no records

    std::unordered_map<std::string, bool> channels;      // to the console
    std::unordered_map<std::string, bool> fileChannels;  // to the file
    std::unordered_set<std::string> channelsToNextLaunchRestore;
    std::function<double()> serverTimeFunc;

    QKLog::Request uploadRequest;
    std::set<std::string> sendedStackTraces;
    bool uploading = false;  // an upload is being prepared or requested; an assertion on that way is not uploaded
};

// The first caller builds the state, whichever thread it is on; C++ lets other threads wait until
// a local static is initialised.
LogState& state() {
    static LogState* forever = new LogState;
    return *forever;
}

// The first vsnprintf only measures and uses up args, so the second needs the copy. "abc" gives
// length 3 and a buffer of 4, because vsnprintf also writes a terminating zero, which pop_back
// drops. A negative length, its sign of failure, gives an empty text.
__attribute__((format(printf, 1, 2))) std::string printfString(const char* format, ...) {
    va_list args, again;
    va_start(args, format);
    va_copy(again, args);
    const int length = vsnprintf(nullptr, 0, format, args);
    std::string text(std::max(length, 0) + 1, '\0');
    if (length >= 0) vsnprintf(&text[0], text.size(), format, again);
    text.pop_back();
    va_end(again);
    va_end(args);
    return text;
}

// A channel found in the map keeps its own setting, even "off" while allChanelsEnabled is on. The
// flag decides only for names that are not in the map.
bool isChannelOn(const std::unordered_map<std::string, bool>& channels, const char* channel) {
    const Lock lock(state().mutex);
    const auto found = channels.find(channel);
    return found == channels.end() ? QKLog::allChanelsEnabled.load() : found->second;
}

void enableChannel(const std::string& channel) {
    QKLog::setLogChannelEnabled(channel, true);
    QKLog::setLogFileChannelEnabled(channel, true);
}

// Overwrites what was set before for these names, so starting the log again resets them.
void registerChannels() {
    for (const char* channel : {"VEXEL2D", "GAME_STAGE", "NET", "BATTLE", "UNKNOWN", "DETAIL_ADMIN_AMF"}) {
        QKLog::setLogChannelEnabled(channel, true);
    }
    for (const char* channel : {"NET_ESOCK", "BTLDTL"}) QKLog::setLogChannelEnabled(channel, false);
    for (const char* channel : {"GAME_STAGE", "NET", "BATTLE", "WINDOW_MANAGER"}) {
        QKLog::setLogFileChannelEnabled(channel, true);
    }
    QKLog::setLogFileChannelEnabled("DETAIL_ADMIN_AMF", false);

    // The application may bring other choices: "BTLDTL = true", any number of them.
    std::istringstream words(
        FileUtils::getInstance()->getStringFromFile(QKUniqData::instance()->getBundlePath() + "/log_channels.txt"));
    // Words are taken in threes, so the sign between name and value needs a space on both sides. A
    // value that is missing or differs from "true" switches the channel off. The entries go to the
    // console map, but allChanelsEnabled, which DEFAULT can turn on here and not off, answers for
    // unknown channels of both maps.
    for (std::string name; words >> name;) {
        std::string separator, value;
        words >> separator >> value;
        QKLog::setLogChannelEnabled(name, value == "true");
        if (name == "DEFAULT" && value == "true") QKLog::allChanelsEnabled = true;
    }
}

void removeOldLogs(const std::string& folder) {
    std::vector<std::pair<time_t, std::string>> logs;
    for (const std::string& name : QKFile::getFilesListFromDir(folder, false)) {
        if (name.find("log_20") == name.npos || name.find(".log") == name.npos) continue;
        const std::string path = folder + "/" + name;
        logs.emplace_back(QKFile::getFileCreationTime(path), path);
    }
    std::sort(logs.begin(), logs.end());
    // The oldest come first, and equal times are ordered by path. Of five logs, 0, 1 and 2 go,
    // while 3 and 4 stay. Adding to i instead of subtracting from the unsigned size keeps the
    // bound from wrapping when there are fewer than two.
    for (size_t i = 0; i + 2 < logs.size(); ++i) QKFile::removeFile(logs[i].second);
}

}  // namespace

// ---- Start

void QKLog::initQKLogFileStream(const std::string& fileName) {
    LogState& log = state();
    bool reopened;
    {
        const Lock lock(log.mutex);
        // Set before the steps below, as logToConsole drops everything until then.
        log.started = true;
        reopened = log.file.isOpen();
    }
    registerChannels();
    if (reopened) QK_LOG("UNKNOWN", "log file already opened. reopen it.");

    std::string folder = GameUtils::getLogStoragePath();
    // Only a name with both a dot and a slash brings its own folder. Old logs are removed from
    // whichever folder is chosen, before the new file exists, so it is not counted among them.
    if (fileName.find('.') != fileName.npos && fileName.find('/') != fileName.npos) {
        folder = QKFile::getFilePathWithoutFileName(fileName);
    }
    if (!FileUtils::getInstance()->isDirectoryExist(folder)) FileUtils::getInstance()->createDirectory(folder);
    removeOldLogs(folder);

    std::string path = fileName;
    const bool ourName = fileName.empty() || fileName.back() == '/';
    if (ourName) {
        const time_t now = time(nullptr);
        tm utc;
        char stamp[256];
        strftime(stamp, sizeof stamp, "%Y-%m-%d_%H-%M-%S", gmtime_r(&now, &utc));
        path = printfString("%s/log_%s.log", folder.c_str(), stamp);
    }
    bool opened;
    {
        const Lock lock(log.mutex);
        opened = log.file.open(path);
        // The new file has no key yet. Until initCrypto writes one, records from other threads are
        // dropped instead of landing in front of it.
        log.textStart = 0;
        log.logfileName = ourName ? path : "";
        log.fullLogFileName = opened ? path : "";
    }
    if (!opened) {
        qkAssertFailed(__FILE__, __func__, 445, "fail to open file " + path);
        return;
    }

    QKSettings& settings = *QKSettings::instance();
    enableTimestampLogging = settings.boolForKey("timestampLogEnabled");
    // "/a/Logs/x.log" is stored as the writable path followed by "/Logs/x.log"; a path without
    // that folder is stored unchanged.
    const size_t logs = path.find("/Logs/");
    settings.setString(logs == path.npos ? path : FileUtils::getInstance()->getWritablePath() + path.substr(logs),
                       "lastLogFileName");
    // Serves the case that logging was switched on before the file was open. Otherwise the key
    // comes through setEnableLogging in the next step, which therefore has to follow the opening.
    if (isEnabledLoggingToFile()) initCrypto();
    restoreLastLaunchPrefs();
}

// A failed creation leaves crypto empty, so the next call tries again. initCrypto calls this with
// the mutex held, which works because the mutex is recursive.
std::shared_ptr<QKCrypto> QKLog::getCrypto() {
    LogState& log = state();
    const Lock lock(log.mutex);
    if (!log.crypto) log.crypto.reset(QKCrypto::create(publicKeyPem));
    return log.crypto;
}

// Gives the file the key that its records need.
void QKLog::initCrypto() {
    LogState& log = state();
    const Lock lock(log.mutex);
    const std::shared_ptr<QKCrypto> crypto = getCrypto();
    // A textStart other than 0 means that the key is already in the file, so switching logging off
    // and on does not write a second one.
    if (!crypto || !log.file.isOpen() || log.textStart != 0) return;
    std::vector<unsigned char> block = crypto->getEncryptedSessionKey();
    const size_t size = block.size();
    // The key is preceded by its length in two bytes, the low one first. A key of 256 bytes gives
    // 0 and 1, and the records then begin at 258. If nothing could be written, the size is still
    // 0, and so is textStart, which keeps the file closed to records.
    block.insert(block.begin(), {static_cast<unsigned char>(size), static_cast<unsigned char>(size >> 8)});
    logToFileImpl(block);
    log.textStart = log.file.getSize();
}

// ---- Switches

void QKLog::setEnableLogging(bool on) {
    // Switching off also silences error reports on the console, since logToConsole asks this flag
    // and not enableLogging.
    enableLoggingToConsole = on;
    enableLogging = on;
    // Has to come after enableLogging is set, because isEnabledLoggingToFile tests it.
    if (isEnabledLoggingToFile()) initCrypto();
    QKSettings& settings = *QKSettings::instance();
    if (settings.boolForKey("enableLogging") != on) settings.setBool(on, "enableLogging");
}

bool QKLog::isEnabledLoggingToFile() {
    // The atomics are read first, so with logging off nobody waits for the mutex.
    if (!enableLogging || !enableLoggingToFile) return false;
    const Lock lock(state().mutex);
    return state().file.isOpen();
}

bool QKLog::isLogChannelEnabled(const char* channel) { return isChannelOn(state().channels, channel); }

bool QKLog::isChannelEnabledForLoggingToFile(const char* channel) { return isChannelOn(state().fileChannels, channel); }

void QKLog::setLogChannelEnabled(const std::string& channel, bool on) {
    const Lock lock(state().mutex);
    state().channels[channel] = on;
}

void QKLog::setLogFileChannelEnabled(const std::string& channel, bool on) {
    const Lock lock(state().mutex);
    state().fileChannels[channel] = on;
}

void QKLog::enableLogChannels(const Amf& names) {
    if (!names.isArray()) return;
    const auto enable = [](const std::string& channel) {
        enableChannel(channel);
        const Lock lock(state().mutex);
        // Only names that come through here are collected. Channels that restoreLastLaunchPrefs
        // switches on bypass the set.
        state().channelsToNextLaunchRestore.insert(channel);
    };
    // Equal sizes mean that the entries are all keyed, so they are walked as pairs; otherwise they
    // are read by index.
    if (names.size() == names.assocSize()) {
        for (const auto& entry : names) enable(entry.second.stringValue());
    } else {
        for (int i = 0; i < names.size(); ++i) enable(names[i].stringValue());
    }
}

void QKLog::saveChannelsToNextLaunchRestore() {
    Amf names(Amf::Array);
    {
        // The names are copied under the mutex, and the settings are called after its release.
        const Lock lock(state().mutex);
        for (const std::string& channel : state().channelsToNextLaunchRestore) names.add(channel);
    }
    QKSettings::instance()->setArray(names, "enabledLogChannels");
}

// Both setters compare with the very keys read here, so restoring does not write them back.
void QKLog::restoreLastLaunchPrefs() {
    const QKSettings& settings = *QKSettings::instance();
    setEnableUserAsserts(settings.boolForKey("enableAssers"));
    setEnableLogging(settings.boolForKey("enableLogging"));
    const Amf names = settings.arrayForKey("enabledLogChannels");
    for (int i = 0; i < names.size(); ++i) enableChannel(names[i].stringValue());
}

void QKLog::setEnableUserAsserts(bool on) {
    enableUserAsserts = on;
    QKSettings& settings = *QKSettings::instance();
    if (settings.boolForKey("enableAssers") != on) settings.setBool(on, "enableAssers");
}

// ---- Lines

void QKLog::logToChannel(const char* channel, std::stringstream& text) {
    // The switches are read once for the whole message, so a change by another thread can't split
    // it. "a\nb" on NET becomes "NET: a" and "NET: b"; an empty text gives no record.
    const Lock lock(state().mutex);  // keeps the lines of one message together
    const bool console = isLogChannelEnabled(channel);
    const bool file = isEnabledLoggingToFile() && isChannelEnabledForLoggingToFile(channel);
    if (!console && !file) return;
    for (std::string line; std::getline(text, line);) {
        // The brackets matter: channel and ": " are both plain character pointers and can't be
        // added, so one side must first become a string.
        line = channel + (": " + line);
        if (console) logToConsole(line);
        if (file) logToFile(enableTimestampLogging ? getTimeStampStr() + line : line);
    }
}

void QKLog::logToConsole(const std::string& text) {
    const Lock lock(state().mutex);
    if (state().started && enableLoggingToConsole) std::cout << text << std::endl;
}

void QKLog::logToFile(const std::string& text) {
    LogState& log = state();
    const Lock lock(log.mutex);
    // Past this test crypto is set, because initCrypto moves textStart only after it has got a
    // cipher.
    if (log.textStart == 0) return;
    // Readers find the key by a byte's place in the file, also behind a record that could not be written.
    log.crypto->seek(log.file.getSize() - log.textStart);
    logToFileImpl(log.crypto->encrypt(text + "\n"));
}

// Both callers, initCrypto and logToFile, hold the mutex, which guards the file here.
void QKLog::logToFileImpl(const std::vector<unsigned char>& bytes) {
    if (bytes.empty()) {
        qkAssertFailed(__FILE__, __func__, 244, "Data to logging is empty!");
        return;
    }
    if (state().file.isOpen()) state().file.append(bytes);
}

std::string QKLog::logFileContents() {
    const Lock lock(state().mutex);
    // The name is kept even when opening failed, hence the second test.
    if (state().logfileName.empty() || !state().file.isOpen()) return "";
    std::string text = FileUtils::getInstance()->getStringFromFile(state().fullLogFileName);
    replaceAllUnprintableCharacters(text, '?');
    return text;
}

std::string QKLog::getTimeStampStr() {
    timeval now;
    tm local;
    gettimeofday(&now, nullptr);
    if (!localtime_r(&now.tv_sec, &local)) return "";
    // tm_year counts from 1900 and tm_mon from 0, so 124 and 0 print as 2024 and 01.
    std::string stamp = printfString("[%d-%02d-%02d %02d:%02d:%02d.%06d] ", local.tm_year + 1900, local.tm_mon + 1,
                                     local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec, int(now.tv_usec));
    const Lock lock(state().mutex);
    // The function runs with the mutex held, so it must not wait for a thread that is itself
    // logging. 12.5 prints as "[12.500000] ".
    if (state().serverTimeFunc) stamp += printfString("[%02f] ", state().serverTimeFunc());
    return stamp;
}

void QKLog::setServerTimeFunc(std::function<double()> func) {
    const Lock lock(state().mutex);
    state().serverTimeFunc = std::move(func);
}

// ---- Errors and assertions

void QKLog::logError(const char* file, const char*, int line, const std::string& message) {
    const std::string half(45, '#');
    std::string text = half + "     ERROR    " + half + "\n" + message + "\nFile: " + file + ":" + std::to_string(line);
    if (enableTimestampLogging) text += "\nTime: " + getTimeStampStr();
    text += "\n\n" + std::string(104, '#') + "\n";
    logToFile(text);
    logToConsole(text);
}

// The message is logged first, so a log uploaded by onAssert can already contain it.
void qkAssertFailed(const char* file, const char* func, int line, const std::string& message) {
    QKLog::logError(file, func, line, "ASSERT: " + message);
    QKLog::onAssert({{"file", file}, {"line", std::to_string(line)}, {"func", func}, {"message", message}});
}

void QKLog::setUploadRequest(Request request) {
    const Lock lock(state().mutex);
    state().uploadRequest = std::move(request);
}

namespace {

// 31457280 bytes, measured before Base64 makes the text about a third longer.
constexpr size_t maxUploadSize = 30 << 20;

// The first 30 lines tell one way through the program from another.
std::string firstLines(const std::string& trace) {
    size_t end = trace.find('\n');
    for (int line = 1; line < 30 && end != trace.npos; ++line) end = trace.find('\n', end + 1);
    return end == trace.npos ? trace : trace.substr(0, end) + "\n...";
}

std::shared_ptr<Amf> uploadParams(const QKLog::AssertReport& report, const std::vector<uint8_t>& log) {
    const auto params = std::make_shared<Amf>(Amf::Array);
    unsigned size = 0;
    char* text = QKBase64::encode(log.data(), log.size(), &size);
    (*params)["log"] = text ? std::string(text, size) : "";
    free(text);
    Amf& meta = (*params)["meta"];
    // The report is copied first, so "build" and the shortened "file" replace entries of the same
    // name.
    for (const auto& entry : report) meta[entry.first] = entry.second;
    meta["build"] = buildNumber;
    meta["file"] = QKFile::getFileNameFromPath(meta["file"].stringValue());
    return params;
}

}  // namespace

// The listener hears the report even when uploads are off.
void QKLog::onAssert(AssertReport report) {
    if (assertListener) assertListener(report);
    if (!enableSendLogsOnAssert) return;

    LogState& log = state();
    std::string trace, path;
    {
        const Lock lock(log.mutex);
        // The recursive mutex does not stop an assertion raised by this same thread during the
        // steps below; the uploading flag does.
        if (log.uploading || !log.uploadRequest || log.fullLogFileName.empty()) return;
        trace = firstLines(printStacktrace());
        if (log.sendedStackTraces.count(trace)) return;
        log.uploading = true;
        path = log.fullLogFileName;
    }
    // Written before the file is read, so that the uploaded copy can include the trace.
    logToConsole(trace);
    logToFile(trace);
    const engine::Data data = FileUtils::getInstance()->getDataFromFile(path);
    {
        const Lock lock(log.mutex);
        log.uploading = false;
        // A log that is too large leaves the trace unrecorded, so the same way is tried again at
        // its next assertion. A trace that is recorded counts as sent before the request is made.
        if (data.bytes.size() > maxUploadSize) return;
        log.sendedStackTraces.insert(trace);
    }
    // The client API lives on the main thread.
    const std::shared_ptr<Amf> params = uploadParams(report, data.bytes);
    // The task may run after onAssert has returned: params is shared with it, and log refers to
    // the state that is never destroyed. While it waits, uploading is off, so assertions with
    // other traces can queue their own.
    ThreadManager::instance()->performInMainThread([&log, params] {
        Request request;
        {
            const Lock lock(log.mutex);
            // Read again, as it may have been replaced or emptied meanwhile. The copy lets the
            // request run without the mutex.
            request = log.uploadRequest;
            log.uploading = true;
        }
        if (request) request("Service:uploadLog", *params, "log", false);
        const Lock lock(log.mutex);
        log.uploading = false;
    });
}

std::string QKLog::printStacktrace() {
    void* frames[128];
    std::ostringstream text;
    dumpBacktrace(text, frames, captureBacktrace(frames, 128));
    return text.str();
}

namespace {

// The next free slot of the caller's buffer, and the place just behind its last one.
struct Frames {
    void** next;
    void** end;
};

// Called by the unwinder once for each stack frame; an answer other than _URC_NO_REASON ends the
// walk, as happens when the buffer is full. A zero counter takes no slot.
_Unwind_Reason_Code backtraceCallback(_Unwind_Context* context, void* argument) {
    Frames& frames = *static_cast<Frames*>(argument);
    if (frames.next == frames.end) return _URC_END_OF_STACK;
    if (const auto counter = _Unwind_GetIP(context)) *frames.next++ = reinterpret_cast<void*>(counter);
    return _URC_NO_REASON;
}

}  // namespace

unsigned captureBacktrace(void** buffer, unsigned max) {
    Frames frames{buffer, buffer + max};
    _Unwind_Backtrace(backtraceCallback, &frames);
    return frames.next - buffer;
}

void dumpBacktrace(std::ostream& out, void** buffer, unsigned count) {
    for (unsigned i = 0; i < count; ++i) {
        Dl_info info;
        // dladdr can find the library and still no symbol, leaving the name null. The empty text
        // stands in for it, because a null pointer must not be streamed.
        const char* symbol = dladdr(buffer[i], &info) && info.dli_sname ? info.dli_sname : "";
        out << "  #" << std::setw(2) << i << ": " << buffer[i] << "  " << symbol << "\n";
    }
}
