/*
 * Tests the log from its first line to its upload: when it writes to the console and to the
 * enciphered file, how channels are switched, what is kept in the settings, and how failed
 * assertions send the file. QKLogTest replaces the public key with one whose private half it owns
 * and captures std::cout, so both outputs can be compared as plain text. QKLogUploadTest adds a
 * handler that collects uploads. A file gets its name from initQKLogFileStream but no bytes until
 * logging is switched on, so most tests call these two in that order.
 */
#include "QK/Debug/QKLog.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <algorithm>
#include <csignal>
#include <iostream>
#include <thread>

#include "QK/AMF/Amf.h"
#include "QK/Debug/LogKeys.h"
#include "QK/Debug/QKCrypto.h"
#include "QK/QKBase64.h"
#include "QK/QKSettings.h"
#include "QK/ThreadManager/ThreadManager.h"
#include "support/Asserts.h"
#include "support/WritableFolder.h"

namespace {

// 104 characters each
const std::string errorBanner =
    "#############################################     ERROR    #############################################\n";
const std::string closingBanner =
    "########################################################################################################\n";

// Makes stamps and file names comparable without knowing the time: only their shape is left. Other
// digits in the text change as well, such as line numbers.
std::string withNines(std::string text) {  // for every digit
    for (char& c : text) {
        if (c >= '0' && c <= '9') c = '9';
    }
    return text;
}

// A device whose logs the test can read.
class QKLogTest : public testing::Test {
protected:
    // The members are complete when this body runs, so the key text and the buffer already exist.
    // The destructor gives std::cout its own buffer back before consoleText is destroyed.
    QKLogTest() {
        QKLog::publicKeyPem = keys.publicPem().c_str();
        realConsole = std::cout.rdbuf(consoleText.rdbuf());
    }
    ~QKLogTest() override { std::cout.rdbuf(realConsole); }

    static void say(const char* channel, const std::string& text) {
        std::stringstream stream(text);
        QKLog::logToChannel(channel, stream);
    }
    std::string console() {  // what came since the last call
        const std::string text = consoleText.str();
        consoleText.str("");
        return text;
    }
    // The log notes the path of its current file in the settings, and the tests find the file
    // through that entry.
    static std::string logPath() { return QKSettings::instance()->stringForKey("lastLogFileName"); }
    static std::string file() { return WritableFolder::readFile(logPath()); }
    std::string plainFile() const { return keys.read(file()); }

    const LogKeys keys;
    const WritableFolder folder;

private:
    std::stringstream consoleText;
    std::streambuf* realConsole;
};

}  // namespace

TEST_F(QKLogTest, IsSilentUntilSwitchedOnAndThenReadableWithThePrivateKey) {
    // Setting the flag alone must not be enough: without a file that the log has opened, nothing
    // may be recorded.
    QKLog::enableLogging = true;
    say("NET", "too early");
    QKLog::logError("F", "f", 7, "too early");
    EXPECT_EQ(QKLog::logFileContents(), "");
    QKLog::enableLogging = false;

    QKLog::initQKLogFileStream("");
    EXPECT_EQ(withNines(logPath().substr(folder.path.size())), "/Logs/log_9999-99-99_99-99-99.log");
    EXPECT_FALSE(QKLog::enableLogging);
    QKLog::logError("F", "f", 7, "nobody asked");
    EXPECT_TRUE(QKLog::getCrypto());  // others may ask for the cipher before the file has its key
    say("NET", "nobody asked");
    EXPECT_EQ(file(), "");
    EXPECT_EQ(console(), "");

    QKLog::setEnableLogging(true);
    // The second call must not write another key block. The file still has 2 bytes for the length
    // and 256 for the enciphered key, together 258.
    QKLog::setEnableLogging(true);
    EXPECT_EQ(file().size(), 258u);
    EXPECT_EQ(file().substr(0, 2), std::string("\0\1", 2));

    QKLog::logError("F", "f", 7, "M");
    say("NET", "first\nsecond");
    const std::string error = errorBanner + "M\nFile: F:7\n\n" + closingBanner + "\n";
    EXPECT_EQ(file().size(), 505u);
    EXPECT_EQ(plainFile(), error + "NET: first\nNET: second\n");
    EXPECT_EQ(console(), error + "NET: first\nNET: second\n");

    // A reader may start at any whole multiple of the session key.
    const std::string whole = file();
    // The text has 247 bytes. Without the first 245 the key starts over at the right place, and
    // the last two, "d\n", can be read.
    EXPECT_EQ(keys.read(whole.substr(0, 258) + whole.substr(258 + 245)), "d\n");
    EXPECT_EQ(QKLog::logFileContents().size(), whole.size());

    // Errors still reach the file when channels are off.
    QKLog::setEnableLogging(false);
    say("NET", "third");
    QKLog::logError("F", "f", 8, "N");
    EXPECT_EQ(plainFile(),
              error + "NET: first\nNET: second\n" + errorBanner + "N\nFile: F:8\n\n" + closingBanner + "\n");
}

TEST_F(QKLogTest, EveryFileHasItsOwnKeyBlock) {
    QKLog::initQKLogFileStream(folder.path + "sub/one.log");
    QKLog::setEnableLogging(true);
    say("NET", "one");
    EXPECT_EQ(plainFile(), "NET: one\n");
    // Logging stays on during the change, so the new file must get its key block without another
    // switch. Its text must also begin at the first key byte, or it can't be read.
    QKLog::initQKLogFileStream(folder.path + "sub/two.log");
    say("NET", "two");
    EXPECT_EQ(plainFile(), "NET: two\n");
    EXPECT_EQ(keys.read(folder.read("sub/one.log")), "NET: one\n");
    EXPECT_EQ(QKLog::logFileContents(), "");  // only of a file that the log named itself
}

TEST_F(QKLogTest, WithoutAUsableKeyOnlyTheConsoleIsServed) {
    QKLog::publicKeyPem = "no key";
    QKLog::initQKLogFileStream("");
    QKLog::setEnableLogging(true);
    say("NET", "one");
    // Without a cipher the file stays empty: text must not go there in the clear, although the
    // console still shows it.
    EXPECT_EQ(file(), "");
    const std::string text = console();
    EXPECT_NE(text.find("Public key reading failed, error: error:"), text.npos);
    EXPECT_NE(text.find("NET: one\n"), text.npos);

    QKLog::publicKeyPem = keys.publicPem().c_str();  // the next one who needs it tries again
    QKLog::setEnableLogging(true);
    say("NET", "two");
    EXPECT_EQ(plainFile(), "NET: two\n");
}

TEST_F(QKLogTest, AFileThatCantBeOpenedIsReported) {
    // A folder of the same name makes opening fail. Logging then has to stay off although the
    // setting asks for it, and no path may be noted.
    std::filesystem::create_directories(folder.path + "a.log");
    QKSettings::instance()->setBool(true, "enableLogging");
    ExpectedAsserts asserts;
    QKLog::initQKLogFileStream(folder.path + "a.log");
    EXPECT_EQ(asserts.take(), std::vector<std::string>{"fail to open file " + folder.path + "a.log"});
    // This is the line of the assertion in QKLog.cpp. It has to be adapted whenever code above
    // that place grows or shrinks.
    EXPECT_NE(console().find("QKLog.cpp:445\n"), std::string::npos);
    EXPECT_FALSE(QKLog::enableLogging);
    EXPECT_EQ(logPath(), "");
}

TEST_F(QKLogTest, ARecordThatFindsNoRoomSpoilsNoOther) {
    QKLog::initQKLogFileStream("");
    QKLog::setEnableLogging(true);
    say("NET", "before");
    // By default this signal ends the process when a write goes past the size limit. Ignored, it
    // lets the write fail with an error that the log can handle.
    signal(SIGXFSZ, SIG_IGN);
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // The record "NET: does not fit\n" needs 18 bytes and finds room for 10. The hard limit stays
    // as it was, so the soft one can be raised again afterwards.
    const rlimit full = {file().size() + 10, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    say("NET", "does not fit");
    setrlimit(RLIMIT_FSIZE, &limit);
    say("NET", "after");
    // This is readable only if no part of the failed record is left and the cipher stands where
    // the file ends. Otherwise "after" would be XORed with the wrong key bytes.
    EXPECT_EQ(plainFile(), "NET: before\nNET: after\n");
}

TEST_F(QKLogTest, KeepsTheTwoNewestOlderFiles) {
    // The numbers are modification times in seconds, and they deliberately don't follow the dates
    // in the names. 400 and 300 are the newest, so June 3 and June 1 stay. The last two files are
    // the oldest of all but don't have the name of a log, so they must be left alone.
    const std::pair<const char*, int> files[] = {{"log_2018-06-01_12-51-37.log", 300},
                                                 {"log_2018-06-02_12-51-37.log", 100},
                                                 {"log_2018-06-03_12-51-37.log", 400},
                                                 {"log_2018-06-04_12-51-37.log", 200},
                                                 {"log_2018.txt", 1},
                                                 {"other.log", 1}};
    for (const auto& file : files) {
        folder.write(std::string("Logs/") + file.first);
        // utimensat takes the access time first and the modification time second; both get the
        // same value.
        const timespec times[2] = {{file.second, 0}, {file.second, 0}};
        utimensat(AT_FDCWD, (folder.path + "Logs/" + file.first).c_str(), times, 0);
    }
    QKLog::initQKLogFileStream("");
    std::set<std::string> left;
    for (const auto& entry : std::filesystem::directory_iterator(folder.path + "Logs")) {
        left.insert(entry.path().filename().string());
    }
    const std::string own = std::filesystem::path(logPath()).filename().string();
    EXPECT_EQ(left, (std::set<std::string>{"log_2018-06-01_12-51-37.log", "log_2018-06-03_12-51-37.log", "log_2018.txt",
                                           "other.log", own}));
}

TEST_F(QKLogTest, ChannelsAreSwitchedOneByOne) {
    struct Case {
        const char* channel;
        bool console, file;
    };
    const auto check = [](const std::vector<Case>& cases) {
        for (const Case& c : cases) {
            EXPECT_EQ(QKLog::isLogChannelEnabled(c.channel), c.console) << c.channel;
            EXPECT_EQ(QKLog::isChannelEnabledForLoggingToFile(c.channel), c.file) << c.channel;
        }
    };
    std::filesystem::current_path(folder.path);  // where packaged files lie
    QKLog::initQKLogFileStream("");
    // Console and file are switched separately, so all four combinations occur. A channel that the
    // log doesn't know goes to the console only.
    check({{"VEXEL2D", true, false},
           {"GAME_STAGE", true, true},
           {"NET_ESOCK", false, false},
           {"NET", true, true},
           {"BATTLE", true, true},
           {"BTLDTL", false, false},
           {"UNKNOWN", true, false},
           {"DETAIL_ADMIN_AMF", true, false},
           {"WINDOW_MANAGER", false, true},
           {"SFX", false, false}});

    // Entries may share a line, and a name without a value counts as off. BATTLE and NET lose the
    // console but keep the file. SFX isn't listed and is switched on for both by DEFAULT.
    folder.write("assets/log_channels.txt", "BATTLE = false\nBTLDTL = true DEFAULT = true\nNET =");
    QKLog::initQKLogFileStream("");
    check({{"BATTLE", false, true}, {"BTLDTL", true, true}, {"NET", false, true}, {"SFX", true, true}});
}

TEST_F(QKLogTest, TheServersChoiceOutlivesTheLaunch) {
    QKSettings& settings = *QKSettings::instance();
    // These entries stand for what an earlier launch has left. They must be there before the log
    // is initialised, since that is when they are read.
    settings.setBool(true, "enableLogging");
    settings.setBool(true, "enableAssers");
    settings.setArray(std::vector<Amf>{"BTLDTL"}, "enabledLogChannels");
    QKLog::initQKLogFileStream("");
    EXPECT_TRUE(QKLog::enableLogging);
    EXPECT_FALSE(QKLog::isIgnoreAsserts());
    say("BTLDTL", "restored");
    EXPECT_EQ(plainFile(), "BTLDTL: restored\n");

    // What was only restored is not kept for yet another launch.
    QKLog::saveChannelsToNextLaunchRestore();
    EXPECT_EQ(settings.arrayForKey("enabledLogChannels").size(), 0);

    QKLog::enableLogChannels(std::vector<Amf>{"SFX", "PHOTON"});
    // A map works like a list: its values name the channels and its keys don't matter.
    QKLog::enableLogChannels(std::map<std::string, Amf>{{"0", "COOP"}});
    QKLog::enableLogChannels("MONEY");  // no list
    QKLog::saveChannelsToNextLaunchRestore();
    std::set<std::string> saved;
    for (const Amf& name : settings.arrayForKey("enabledLogChannels").vecValue()) saved.insert(name.stringValue());
    // Only channels enabled during this launch are saved. BTLDTL was merely restored, and MONEY
    // came as a bare string, which enables nothing.
    EXPECT_EQ(saved, (std::set<std::string>{"COOP", "PHOTON", "SFX"}));
    for (const std::string& name : saved) {
        EXPECT_TRUE(QKLog::isLogChannelEnabled(name.c_str())) << name;
        EXPECT_TRUE(QKLog::isChannelEnabledForLoggingToFile(name.c_str())) << name;
    }
    EXPECT_FALSE(QKLog::isLogChannelEnabled("MONEY"));

    // Both switches write through to the settings at once, without a separate call to save.
    QKLog::setEnableUserAsserts(false);
    QKLog::setEnableLogging(false);
    EXPECT_FALSE(settings.boolForKey("enableAssers"));
    EXPECT_FALSE(settings.boolForKey("enableLogging"));
}

TEST_F(QKLogTest, StampsTheFileWithLocalAndServerTime) {
    QKSettings::instance()->setBool(true, "timestampLogEnabled");
    QKLog::initQKLogFileStream("");
    QKLog::setEnableLogging(true);
    say("NET", "one");
    // Six decimals are written, so .1234567 is rounded to .123457, which the last check looks for.
    QKLog::setServerTimeFunc([] { return 1527868297.1234567; });
    say("NET", "two");
    QKLog::logError("F", "f", 1, "M");
    // An empty function removes the server's time again, so that later records don't carry the
    // stamp.
    QKLog::setServerTimeFunc({});
    // The two lines have 9 characters each. They come without stamps, which belong to the file
    // only.
    EXPECT_EQ(console().substr(0, 18), "NET: one\nNET: two\n");

    const std::string local = "[9999-99-99 99:99:99.999999] ";
    const std::string server = "[9999999999.999999] ";
    EXPECT_EQ(withNines(plainFile()), local + "NET: one\n" + local + server + "NET: two\n" + errorBanner +
                                          "M\nFile: F:9\nTime: " + local + server + "\n\n" + closingBanner + "\n");
    EXPECT_NE(plainFile().find(" [1527868297.123457] NET: two\n"), std::string::npos);
}

namespace {

// One upload as the handler saw it. log holds the bytes after Base64 decoding, which are still
// enciphered and need keys.read.
struct Upload {
    std::string action, mode, log;
    std::map<std::string, std::string> meta;
};

// Fails for every value from 0 up. It is never inlined, so all failures come from a single place
// in the code and differ only in the calls that led there.
__attribute__((noinline)) void failAt(int value) { QK_ASSERT(value < 0, "value " << value); }
__attribute__((noinline)) void otherWay(int value) {
    failAt(value);
    asm("");  // so that this frame stays
}

// Collects what the log wants to send. The base class is constructed first, so the test's key and
// folder are in place before the file is opened here. Logging is still off, and tests that need
// text in the file switch it on themselves.
class QKLogUploadTest : public QKLogTest {
protected:
    QKLogUploadTest() {
        ThreadManager::instance();  // this is the main thread
        QKLog::initQKLogFileStream("");
        QKLog::enableSendLogsOnAssert = true;
        QKLog::setUploadRequest([this](const std::string& action, const Amf& params, const std::string& mode, bool) {
            EXPECT_TRUE(ThreadManager::instance()->checkIsMainThread());
            const std::string text = params.at("log").stringValue();
            unsigned size;
            // The decoder returns a buffer that the caller has to free; the bytes are copied into
            // the string first, with their size because they may contain zeros.
            unsigned char* bytes = QKBase64::decode(text.data(), text.size(), &size);
            Upload upload{action, mode, std::string(reinterpret_cast<char*>(bytes), size), {}};
            free(bytes);
            for (const auto& entry : params.at("meta")) upload.meta[entry.first] = entry.second.stringValue();
            uploads.push_back(upload);
            // Without a guard in the log, this failure inside the handler would start another
            // upload, and that one the next.
            failAt(100);  // an assertion on the way is not uploaded
        });
    }
    std::vector<Upload> uploads;
    ExpectedAsserts asserts;
};

}  // namespace

TEST_F(QKLogUploadTest, SendsTheLogOncePerWayToTheAssertion) {
    QKLog::setEnableLogging(true);
    say("NET", "one");
    const volatile int times = 2;  // a loop that the compiler doesn't unroll into two places
    // Both rounds fail with the same chain of calls, so only the first is uploaded.
    for (int i = 0; i < times; ++i) failAt(i);
    ASSERT_EQ(uploads.size(), 1u);
    // The assertion is the same, but it is reached through one more function. That makes it a new
    // way and brings a second upload.
    otherWay(2);
    EXPECT_EQ(uploads.size(), 2u);

    EXPECT_EQ(uploads[0].action, "Service:uploadLog");
    EXPECT_EQ(uploads[0].mode, "log");
    EXPECT_EQ(uploads[0].meta["file"], "LogTest.cpp");
    EXPECT_EQ(uploads[0].meta["func"], "failAt");
    EXPECT_EQ(uploads[0].meta["message"], "value 0");
    EXPECT_EQ(uploads[0].meta["build"], "151");
    EXPECT_EQ(uploads[0].meta.count("line"), 1u);
    const std::string log = keys.read(uploads[0].log);
    // "NET: one\n" has 9 characters. The error record follows directly, so the assertion is
    // written to the file before the file is read for sending.
    EXPECT_EQ(log.substr(0, 9 + errorBanner.size()), "NET: one\n" + errorBanner);
    EXPECT_NE(log.find("\nASSERT: value 0\n"), log.npos);
    EXPECT_NE(log.find("\n  # 0: 0x"), log.npos);

    QKLog::enableSendLogsOnAssert = false;
    otherWay(3);
    EXPECT_EQ(uploads.size(), 2u);
    // "value 100" comes from the handler and so marks each upload: it follows 0 and 2, but neither
    // the repeated 1 nor the 3 that failed with sending switched off.
    EXPECT_EQ(asserts.take(),
              (std::vector<std::string>{"value 0", "value 100", "value 1", "value 2", "value 100", "value 3"}));
}

TEST_F(QKLogUploadTest, OfAWorkerGoesThroughTheMainThread) {
    std::thread([] { failAt(1); }).join();
    std::thread([] { otherWay(2); }).join();  // while the first one waits
    // Both threads have ended, yet nothing was sent: their uploads wait until the main thread runs
    // its loop. The handler checks that it is called there.
    EXPECT_TRUE(uploads.empty());
    ThreadManager::instance()->mainThreadRunloop(0);
    EXPECT_EQ(uploads.size(), 2u);
    asserts.take();
}

TEST_F(QKLogUploadTest, LeavesOutLogsOfMoreThan30MiB) {
    const std::string path = logPath();
    // 30 * 1024 * 1024 is 31457280, which is still allowed; one byte more is not. The larger size
    // has to come first: after an upload the same way to the assertion would send nothing anyway,
    // and the limit would go untested.
    for (const int size : {31457281, 31457280}) {
        // Sets the file to the exact size, filled up with zeros. Logging was never switched on, so
        // the assertion adds no record that would change it.
        ASSERT_EQ(truncate(path.c_str(), size), 0);
        failAt(size);
        EXPECT_EQ(uploads.size(), size == 31457280 ? 1u : 0u);
    }
    EXPECT_EQ(uploads[0].log.size(), 31457280u);
    asserts.take();
}

namespace {

// Takes the stack trace below the given number of extra calls. The asm uses the result after the
// inner call, so the compiler can't turn the recursion into a jump and every call keeps its frame.
__attribute__((noinline)) std::string traceBelow(int frames) {
    std::string trace = frames > 0 ? traceBelow(frames - 1) : QKLog::printStacktrace();
    asm("" : : "r"(&trace));
    return trace;
}

}  // namespace

TEST(QKLogStacktrace, ListsAtMost128Callers) {
    const std::string shallow = traceBelow(1);
    EXPECT_EQ(shallow.substr(0, 9), "  # 0: 0x");
    // This is the end of the mangled name of this test's own body. Renaming the test changes it.
    EXPECT_NE(shallow.find("ListsAtMost128Callers_Test8TestBodyEv\n"), shallow.npos) << shallow;
    const std::string deep = traceBelow(200);
    // 200 nested calls exceed the limit, so the trace is cut after 128 lines, numbered from 0 to
    // 127.
    EXPECT_EQ(std::count(deep.begin(), deep.end(), '\n'), 128);
    EXPECT_NE(deep.find("\n  #127: 0x"), deep.npos);
}

TEST_F(QKLogUploadTest, ThreadsLogSwitchAndAssertTogether) {
    QKLog::setEnableLogging(true);
    constexpr int rounds = 50;
    // Each round writes one message of two lines to NET and one line to a channel that no other
    // thread or round uses, while settings shared by all threads keep changing.
    const auto work = [](int thread) {
        const std::string name = "T" + std::to_string(thread);
        for (int i = 0; i < rounds; ++i) {
            const std::string number = std::to_string(i);
            QKLog::setLogFileChannelEnabled(name + "_" + number, true);
            // The console gets these channels in odd rounds only. The file has them always, so
            // every line can be counted there.
            QKLog::setLogChannelEnabled(name + "_" + number, i % 2);
            QKLog::setServerTimeFunc([i] { return double(i); });
            say("NET", name + " " + number + " begins\n" + name + " " + number + " ends");
            say((name + "_" + number).c_str(), "x");
            QKLog::setServerTimeFunc({});
            QKLog::enableTimestampLogging = i % 2;
            QKLog::getCrypto();
            // Fails in rounds 0, 10, 20, 30 and 40, so error records of many lines come between
            // the messages.
            if (i % 10 == 0) failAt(thread);
        }
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) threads.emplace_back(work, i);
    // Meanwhile the main thread sends waiting uploads, enables channels, switches logging on again
    // and reads the file, each of which touches what the workers are using.
    for (int i = 0; i < rounds; ++i) {
        ThreadManager::instance()->mainThreadRunloop(0);
        QKLog::enableLogChannels(std::vector<Amf>{"M" + std::to_string(i)});
        QKLog::setEnableLogging(true);
        QKLog::logFileContents();
    }
    for (std::thread& thread : threads) thread.join();
    // Takes care of uploads that the workers queued after the last round of the loop above.
    ThreadManager::instance()->mainThreadRunloop(0);
    EXPECT_FALSE(uploads.empty());
    asserts.take();

    // Nothing is lost or torn, and the lines of one message stand together.
    std::istringstream log(plainFile());
    const auto nextLine = [&log](std::string& line) {  // without its stamps
        if (!std::getline(log, line)) return false;
        // A line may carry a local and a server stamp, or none if stamping was off at that moment.
        // Searching from the end removes both at once.
        const size_t stamps = line.rfind("] ");
        if (stamps != line.npos) line.erase(0, stamps + 2);
        return true;
    };
    int messages = 0, lines = 0;
    for (std::string line, next; nextLine(line);) {
        if (line[0] == 'T' && line.find(": x") != line.npos) ++lines;
        const size_t end = line.find(" begins");
        // Skips error records, stack traces and the lines of other channels; only the first line
        // of a message goes on.
        if (line.compare(0, 6, "NET: T") != 0 || end == line.npos) continue;
        nextLine(next);
        // After "NET: T1 5 begins" the very next line must be "NET: T1 5 ends". A record of
        // another thread in between would show up here.
        EXPECT_EQ(next, line.substr(0, end) + " ends");
        ++messages;
    }
    // Four threads with 50 rounds each make 200 messages, and as many lines in the threads' own
    // channels.
    EXPECT_EQ(messages, 4 * rounds);
    EXPECT_EQ(lines, 4 * rounds);
}
