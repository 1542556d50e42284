/*
 * Runs downloads through UrlLoader against listeners that the tests start themselves, and checks
 * what callbacks, owner, console log and server get to see. create() builds a load whose callbacks
 * write to heard and progress, loadObject() starts it, and stepUntil() waits for the expected
 * state. HttpListener answers by path through serve(), while TcpListener is fed by hand, so that a
 * load can be caught halfway.
 */
#include "Network/UrlLoader/UrlLoader.h"

#include <gtest/gtest.h>

#include <set>

#include "Network/AdminDataLoader/DataHolder.h"
#include "java/Answers.h"
#include "support/Asserts.h"
#include "support/ConsoleLog.h"
#include "support/HttpListener.h"
#include "support/TcpListener.h"
#include "support/Threads.h"

namespace {

using Texts = std::vector<std::string>;
using Answer = HttpListener::Answer;

// Answers with the path, but for a few that say what they do.
Answer serve(const HttpListener::Request& request) {
    // Without a '?' find gives npos and substr takes the whole target. With one, "/3?r=512" is
    // answered as "/3", so a random number in the query does not change the answer.
    const std::string path = request.target.substr(0, request.target.find('?'));
    if (path == "/broken") return {500};
    if (path == "/moved") return {302, "", {{"Location", "/here"}}};
    return {path == "/missing" ? 404 : 200, path};
}

class Downloads : public testing::Test {
protected:
    Downloads() {
        java::installAnswers({"", "DEVICE", {}});
        DataHolder::instance()->authParams.serverUrl = server.url();
    }

    UrlLoader::Load create(const std::string& url, const std::string& parameter = "") {
        // Makes a callback that tells the owner the load is finished and then notes its kind and
        // text, for example "complete /file". It uses owner, so it must not run once owner is
        // reset.
        const auto note = [this](const std::string& what) {
            return [this, what](UrlLoadObject* load, std::string& text, void*) {
                owner->urlLoaderObjectFinished(load);
                heard.push_back(what + text);  // the callback outlives being cut off
            };
        };
        return UrlLoadObject::create(
            owner.get(), url, note("complete "), note("error "), [this](float fraction, void*) { progress = fraction; },
            parameter);
    }
    // Clears heard first, so that the entry returned belongs to this load. Either outcome ends the
    // wait; progress alone does not.
    std::string download(const UrlLoader::Load& load) {
        heard.clear();
        UrlLoader::instance()->loadObject(load);
        stepUntil([&] { return !heard.empty(); });
        return heard[0];
    }
    // Starts the load and, as its server, sends half of the file.
    void downloadHalf(const UrlLoader::Load& load, TcpListener& slow) {
        UrlLoader::instance()->loadObject(load);
        slow.accept();
        // Two of the four announced bytes arrive, which makes the progress 2 / 4 = 0.5. The
        // connection stays open, so the load can neither complete nor fail yet.
        slow.send("HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\nab");
        stepUntil([&] { return progress == 0.5f; });
    }

    ConsoleLog log;
    HttpListener server{serve};
    std::unique_ptr<UrlLoaderProtocol> owner = std::make_unique<UrlLoaderProtocol>();
    Texts heard;
    float progress = 0;
};

TEST_F(Downloads, BringTheBodyOfAnyAnswer) {
    EXPECT_EQ(download(create(server.url("/file"))), "complete /file");
    EXPECT_EQ(download(create(server.url("/missing"))), "complete /missing");
    const auto moved = create(server.url("/moved"));
    moved->setFollowLocation();
    EXPECT_EQ(download(moved), "complete /here");
    // A finished load leaves an empty pointer in the owner's list rather than shortening it: three
    // downloads, three empty places.
    EXPECT_EQ(owner->loadObjects, std::vector<UrlLoader::Load>(3));
}

TEST_F(Downloads, ReuseTheLinkToTheirHost) {
    HttpListener other(serve);
    const auto zipped = create(server.url("/1"));
    zipped->enableServerGzipping();
    download(zipped);
    download(create(other.url("/2")));
    // Goes back to the first host after a visit to another. An equal client port in both requests
    // shows that they came over the same connection.
    download(create(server.url("/3")));

    auto requests = server.requests();
    ASSERT_EQ(requests.size(), 2u);
    EXPECT_EQ(requests[1].clientPort, requests[0].clientPort);
    EXPECT_EQ(requests[0].headers["Accept-Encoding"], "gzip");
    EXPECT_EQ(other.requests().at(0).headers.count("Accept-Encoding"), 0u) << "another port is another host";
}

TEST_F(Downloads, RunSideBySide) {
    // The loads may finish in any order, so the answers are compared as a multiset, which ignores
    // order but still notices a missing or doubled one.
    std::multiset<std::string> expected;
    for (int i = 0; i < 8; ++i) {
        expected.insert("complete /" + std::to_string(i));
        UrlLoader::instance()->loadObject(create(server.url("/" + std::to_string(i)), "r="));
    }
    stepUntil([&] { return heard.size() == expected.size(); });
    EXPECT_EQ(std::multiset<std::string>(heard.begin(), heard.end()), expected);
}

TEST_F(Downloads, AreReportedWhenTheyFail) {
    const auto load = create(server.url("/broken"), "r=");
    // The error callback gets the URL without the "r=" parameter and its number.
    EXPECT_EQ(download(load), "error " + server.url("/broken"));
    stepUntil([&] { return log.count("client_api fail result") > 0; });

    // Request 0 is the failed download and request 1 the report about it, as both go to the same
    // listener.
    const std::string body = server.requests().at(1).body;
    Amf report;
    report.decode(body.data(), static_cast<int>(body.size()), false);
    EXPECT_EQ(report["action"].toStr() + " " + report["mode"].toStr(), "Service:uploadOutOfSync curlerror");
    EXPECT_EQ(report["data"]["build_number"].toStr(), "151");
    EXPECT_EQ(report["data"]["data"]["CURLINFO_RESPONSE_CODE"].toStr(), "500");
    EXPECT_EQ(report["data"]["data"]["device_id"].toStr(), "DEVICE");
    // The device id belongs in the report alone: neither the load's own details nor the console
    // log may contain it.
    EXPECT_FALSE(load->requestDetails.isSet("device_id"));
    EXPECT_EQ(log.count("DEVICE"), 0);
}

TEST_F(Downloads, EndInSilenceWhenBrokenOff) {
    TcpListener slow;
    const auto load = create("http://127.0.0.1:" + slow.port);
    downloadHalf(load, slow);
    load->breakLoad();
    slow.send("c");
    stepUntil([&] { return load.use_count() == 2; });  // ours and the owner's
    EXPECT_EQ(heard, Texts{});
    // Breaking a load off is not a failure, so no report is posted.
    EXPECT_EQ(log.count("client_api request"), 0);
}

TEST_F(Downloads, OutliveTheirOwner) {
    TcpListener slow;
    const auto load = create("http://127.0.0.1:" + slow.port);
    downloadHalf(load, slow);
    owner.reset();
    slow.send("cd");
    // A count of 1 means that only this test still holds the load. It ran to its end without an
    // owner, so the buffer is full while heard and progress stand still.
    stepUntil([&] { return load.use_count() == 1; });
    EXPECT_EQ(load->getBuffer(), "abcd");
    EXPECT_EQ(heard, Texts{});
    EXPECT_EQ(progress, 0.5f);
}

TEST_F(Downloads, MayBeBrokenOffFromTheirOwnCallback) {
    int calls = 0;
    const auto breakOff = [&calls](UrlLoadObject* load, std::string&, void*) {
        load->breakLoad();
        ++calls;
    };
    const auto load = UrlLoadObject::create(owner.get(), "url", breakOff, breakOff, nullptr, "");
    ThreadManager::instance();
    // The callback breaks the load off while it is being run. The runError() that follows must
    // stay silent, which leaves calls at 1.
    load->runComplete();
    load->runError();
    EXPECT_EQ(calls, 1);
    EXPECT_TRUE(load->isBreaked());
}

TEST_F(Downloads, GetPastCachesWithARandomNumber) {
    EXPECT_EQ(create("http://h/a?b")->getUrl(), "http://h/a?b");
    const auto load = create("http://h/a", "r=");
    std::set<int> numbers;
    for (int i = 0; i < 1000; ++i) {
        const std::string url = load->getUrl();
        ASSERT_EQ(url.substr(0, 13), "http://h/a?r=");
        numbers.insert(std::stoi(url.substr(13)));
    }
    // The range from 100 to 12515 has 12416 numbers. A thousand even draws give about 960
    // different ones, so 900 leaves room for repeats and still catches a poor spread.
    EXPECT_GT(numbers.size(), 900u);
    EXPECT_GE(*numbers.begin(), 100);
    EXPECT_LE(*numbers.rbegin(), 12515);
}

}  // namespace
