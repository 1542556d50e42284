#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

class Amf;
class QKCrypto;

// The process-wide log: lines on named channels, each switched on or off for the console and for the log file, and
// reports of errors and broken assumptions. Any thread may call any of it at any time. A report never stops the program
// and never throws; before the log is started it is dropped.
//
// Each launch writes a file of its own, enciphered (see QKCrypto). It stays empty until logging is switched on, which
// the server decides; the choice is kept in the settings for the next launch.
class QKLog {
public:
    // "file", "line", "func", "message"
    using AssertReport = std::map<std::string, std::string>;

    static void logToChannel(const char* channel, std::stringstream& text);  // each line of the text is one record
    static void logError(const char* file, const char* func, int line, const std::string& message);
    // With enableSendLogsOnAssert, uploads the log file: once for each way in which the program came here.
    static void onAssert(AssertReport report);

    // Starts the log, once, before anything else of the game. Without a name the file lies in the log folder and is
    // called after the time; there the two newest older ones are kept.
    static void initQKLogFileStream(const std::string& fileName);

    // What all channels depend on. Callers test the first before they build a message.
    static std::atomic<bool> enableLogging;
    static std::atomic<bool> enableLoggingToConsole;
    static std::atomic<bool> enableLoggingToFile;
    static void setEnableLogging(bool on);  // the first two, also for later launches
    static bool isEnabledLoggingToFile();

    static std::atomic<bool> allChanelsEnabled;  // for channels that nobody switched
    static bool isLogChannelEnabled(const char* channel);
    static bool isChannelEnabledForLoggingToFile(const char* channel);
    static void setLogChannelEnabled(const std::string& channel, bool on);
    static void setLogFileChannelEnabled(const std::string& channel, bool on);
    static void enableLogChannels(const Amf& names);  // what the server wants to see
    static void saveChannelsToNextLaunchRestore();    // those that enableLogChannels named in this run
    static void restoreLastLaunchPrefs();

    static std::atomic<bool> enableTimestampLogging;  // in the file only
    static std::string getTimeStampStr();
    static void setServerTimeFunc(std::function<double()> func);  // a second stamp, in seconds; empty: none

    static std::atomic<bool> enableUserAsserts;  // whether developer aids show
    static void setEnableUserAsserts(bool on);   // also for later launches
    static bool isIgnoreAsserts() { return !enableUserAsserts; }

    // Sends a request of the client API; called on the main thread. The client API sets it; until then there is nobody
    // to upload to.
    using Request =
        std::function<void(const std::string& action, const Amf& params, const std::string& mode, bool flag)>;
    static void setUploadRequest(Request request);
    static std::atomic<bool> enableSendLogsOnAssert;

    static void logToConsole(const std::string& text);
    static void logToFile(const std::string& text);
    static std::string logFileContents();  // as it lies on disk, with "?" for what can't be printed

    // The cipher of this process, made when first asked for; empty when the public key is no good.
    static std::shared_ptr<QKCrypto> getCrypto();
    static const char* publicKeyPem;  // whose private key reads the logs. Tests put in their own before the log starts

    static std::string printStacktrace();  // of the caller, innermost first; at most 128 lines
    static const char* winLog(const char* text) { return text; }
    static bool amIBeingDebugged() { return false; }

    // Hears every assertion before it is handled. Tests set it, before other threads run.
    static std::function<void(const AssertReport&)> assertListener;

    QKLog() = delete;

private:
    static void initCrypto();
    static void logToFileImpl(const std::vector<unsigned char>& bytes);
};

unsigned captureBacktrace(void** buffer, unsigned max);  // the program counters of the callers, innermost first
void dumpBacktrace(std::ostream& out, void** buffer, unsigned count);

// What QK_ASSERT does when its condition fails; called directly where a report names a fixed source line.
void qkAssertFailed(const char* file, const char* func, int line, const std::string& message);

// QK_ASSERT(index < size, "bad index " << index): reports when the condition does not hold. The program goes on, so the
// safe path stands right below.
#define QK_ASSERT(condition, message)                                         \
    do {                                                                      \
        if (!(condition)) {                                                   \
            std::stringstream qkAssertText;                                   \
            qkAssertText << message;                                          \
            qkAssertFailed(__FILE__, __func__, __LINE__, qkAssertText.str()); \
        }                                                                     \
    } while (false)

// QK_LOG("NET", "sent " << size): a line on a channel, built only when logging is on.
#define QK_LOG(channel, message)                     \
    do {                                             \
        if (QKLog::enableLogging) {                  \
            std::stringstream qkLogText;             \
            qkLogText << message;                    \
            QKLog::logToChannel(channel, qkLogText); \
        }                                            \
    } while (false)
