// What the session tells the client API.

#include <zlib.h>

#include "QK/QKSettings.h"
#include "SessionTest.h"
#include "Utils/GameUtils/GameUtils.h"
#include "support/ConsoleLog.h"
#include "support/HttpListener.h"
#include "support/Threads.h"

namespace {

class Reports : public SessionTest {
protected:
    // The members are constructed before this body runs, so api already listens and knows its URL.
    // What the session posts to serverUrl from here on ends up in api.requests().
    Reports() { DataHolder::instance()->authParams.serverUrl = api.url(); }

    // Decodes the bodies from index taken onward and moves taken past them, so a request is
    // returned by one call only. An empty result means nothing was posted since the last call.
    std::vector<Amf> reports() {  // since the last call
        const BackgroundAtRest posted;
        const auto requests = api.requests();
        std::vector<Amf> envelopes;
        for (; taken < requests.size(); ++taken) {
            const std::string& body = requests[taken].body;
            envelopes.emplace_back().decode(body.data(), static_cast<int>(body.size()), false);
        }
        return envelopes;
    }
    // zlib's gzopen works on files, so the bytes go through one in the server's folder. Text
    // beyond 200000 bytes is cut off, and a read error (-1) gives an empty text.
    std::string gunzip(const std::string& bytes) {
        server.folder.write("received.gz", bytes);
        const gzFile file = gzopen((server.folder.path + "received.gz").c_str(), "rb");
        std::string text(200000, '\0');
        text.resize(std::max(0, gzread(file, text.data(), static_cast<unsigned>(text.size()))));
        // gzread hands plain input through unchanged; without this check a log sent unpacked would
        // pass as well.
        EXPECT_FALSE(gzdirect(file));
        gzclose(file);
        return text;
    }

    ConsoleLog log;
    HttpListener api{[](const auto&) { return HttpListener::Answer{200, Amf(Members{{"status", 1}}).serializeAmf()}; }};
    size_t taken = 0;
};

TEST_F(Reports, TheFiguresOfAConnectGoOutWhenTheServerWantsThem) {
    server.logIn();
    session.fullDisconnect();
    EXPECT_TRUE(reports().empty());

    server.params.enableClientProfile = true;
    server.setLine(Line::Hanging);  // so that the connect takes a time that can be measured
    server.connect();
    server.pass(0);
    server.setLine(Line::Accepting);
    const std::vector<Amf> sent = reports();
    ASSERT_EQ(all("action", sent), Texts{"Service:profile"});
    const Amf& profile = sent[0]["data"];
    EXPECT_EQ(profile["prefix"].toStr(), "151.mode0");
    // Comparing the encoded bytes covers the whole set of keys and the type of each value, so an
    // additional counter would fail here too.
    EXPECT_EQ(profile["cnt"].serializeAmf(),
              Amf(Members{{"httpStarted", 0}, {"socketConnectFail", 0}, {"socketConnected", 1}}).serializeAmf());
    EXPECT_EQ(profile["tm"]["socketConnectTime"].type(), Amf::Double);
    EXPECT_GT(profile["tm"]["fullConnectTime"].doubleValue(), 0);

    server.setLine(Line::Hanging);
    server.cut();  // a broken connection has no figures
    EXPECT_TRUE(reports().empty());
}

TEST_F(Reports, AServerErrorSendsTheLogWhenTheSettingIsOne) {
    QKLog::enableLoggingToFile = true;
    QKLog::setEnableLogging(true);
    GameUtils::currentUserId = [] { return 77; };
    // Applies the setting, logs in anew and lets the server refuse with OUT_OF_SYNC. Asserts
    // raised by the refusal are taken and dropped, as only the reports matter here.
    const auto failWith = [&](int setting) {
        deliver("settings", Members{{"uploadOutOfSync", setting}});
        server.logIn();
        ExpectedAsserts asserts;
        server.refuse(Amf(), "OUT_OF_SYNC");
        asserts.take();
        return reports();
    };
    EXPECT_TRUE(failWith(2).empty());

    const std::vector<Amf> sent = failWith(1);
    ASSERT_EQ(all("action", sent), Texts{"Service:uploadOutOfSync"});
    EXPECT_EQ(sent[0]["mode"].toStr(), "outofsync");
    EXPECT_EQ(sent[0]["data"]["uid"].intValue(), 77);
    const std::string uploaded = gunzip(sent[0]["data"]["data"].toStr());
    const std::string file = WritableFolder::readFile(QKSettings::instance()->stringForKey("lastLogFileName"));
    EXPECT_GT(uploaded.size(), 1000u);
    // Only the first uploaded.size() characters are compared, because the log file may grow after
    // it was packed.
    EXPECT_TRUE(file.compare(0, uploaded.size(), uploaded) == 0);
}

TEST_F(Reports, ALogThatCannotBePackedIsNotSent) {
    const char* const failure = "Fail to gzip out of sync report!";
    deliver("settings", Members{{"uploadOutOfSync", 1}});
    ServerConnection::uploadOutOfSyncLog();  // nothing has been logged to the file
    EXPECT_EQ(log.count(failure), 1);

    QKLog::enableLoggingToFile = true;
    QKLog::setEnableLogging(true);
    server.logIn();
    const std::string packed = engine::FileUtils::getInstance()->getWritablePath() + "Logs/outOfSynk.log.gz";
    std::filesystem::remove(packed);
    // Opening /dev/full succeeds but writing to it fails for lack of space. The old file has to go
    // first, since create_symlink throws when the name is taken.
    std::filesystem::create_symlink("/dev/full", packed);
    ServerConnection::uploadOutOfSyncLog();
    EXPECT_EQ(log.count(failure), 2);

    std::filesystem::remove(packed);
    // A directory under this name cannot be opened for writing at all, so here the packing fails
    // one step earlier than with /dev/full.
    std::filesystem::create_directory(packed);
    ServerConnection::uploadOutOfSyncLog();
    EXPECT_EQ(log.count(failure), 3);
    EXPECT_TRUE(reports().empty());
}

}  // namespace
