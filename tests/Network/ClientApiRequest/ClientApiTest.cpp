/*
 * Posts reports through the ClientApiController to a local HTTP listener and checks what arrives
 * there, what the observer hears and what is logged. The fixture is itself the observer and turns
 * each outcome into a line of text, so that a test can compare whole lists. A test fills answers
 * before it makes requests, then waits for the results, since an ordinary request ends later than
 * its call. Ids are expected to count from 1 in each test.
 */
#include <gtest/gtest.h>

#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/ClientApiRequest/ClientApiController.h"
#include "Network/ClientApiRequest/ClientApiProtocol.h"
#include "QK/Observer/Observer.h"
#include "Utils/GameUtils/GameUtils.h"
#include "java/Answers.h"
#include "support/ConsoleLog.h"
#include "support/HttpListener.h"
#include "support/Threads.h"

namespace {

using Members = std::map<std::string, Amf>;
using Texts = std::vector<std::string>;

class ClientApi : public testing::Test, public ClientApiProtocol {
protected:
    ClientApi() {
        java::installAnswers({"", "DEVICE", {}});
        DataHolder::instance()->authParams.serverUrl = server.url();
        Observer<ClientApiProtocol>::add(this, api);
    }

    void clientApiSuccess(int id, const std::string& action, const Amf& data) override {
        // The line reads as id, action, outcome and data, such as "1 a success x". Without data it
        // still ends in a space.
        results.push_back(std::to_string(id) + " " + action + " success " + data.toStr());
    }
    void clientApiFail(int id, const std::string& action) override {
        results.push_back(std::to_string(id) + " " + action + " fail");
    }

    void waitForResults(size_t count) {
        // Waits for at least this many. A test that expects no more has to compare the whole list.
        stepUntil([&] { return results.size() >= count; });
    }
    // Decodes the body of a request by its order of arrival, counted from 0, while the ids count
    // from 1. at() throws if that request has not come.
    Amf posted(size_t number) const {
        const std::string body = server.requests().at(number).body;
        Amf envelope;
        envelope.decode(body.data(), static_cast<int>(body.size()), false);
        return envelope;
    }

    ConsoleLog log;
    ClientApiController* api = ClientApiController::instance();
    // Declared before the server, whose handler reads it, so that it is destroyed after the
    // server.
    std::vector<HttpListener::Answer> answers;  // in turn; after them it echoes the request, with an error status
    HttpListener server{[this](const HttpListener::Request& request) {
        // The request being answered is already in the list, so the first one has index 0.
        const size_t number = server.requests().size() - 1;
        return number < answers.size() ? answers[number] : HttpListener::Answer{500, request.body};
    }};
    Texts results;
};

TEST_F(ClientApi, PostsEachReportInItsEnvelope) {
    EXPECT_EQ(api->request("Service:a"), 1);
    // Set after the first call, which therefore must carry uid 1, while the later two carry 7.
    GameUtils::currentUserId = [] { return 7; };
    DataHolder::instance()->authParams.serverUrl = server.host();  // without a scheme
    EXPECT_EQ(api->request("Service:b", "PRIVATE", "log", false), 2);
    EXPECT_EQ(api->requestCustomDomain(server.url("/other"), "Service:c", Amf::Null, "", false), 3);
    waitForResults(3);

    const auto envelope = [](const char* action, int uid, Members more) {
        more.insert({{"action", action}, {"device_id", "DEVICE"}, {"uid", uid}, {"format", "amf"}});
        return Amf(more).dump();
    };
    // Data that is left out is posted as an empty text, but Null leaves the key out altogether, as
    // an empty mode does with "mode".
    EXPECT_EQ(posted(0).dump(), envelope("Service:a", 1, {{"data", ""}}));
    EXPECT_EQ(posted(1).dump(), envelope("Service:b", 7, {{"data", "PRIVATE"}, {"mode", "log"}}));
    EXPECT_EQ(posted(2).dump(), envelope("Service:c", 7, {}));
    EXPECT_EQ(server.requests()[1].target, "/proj/pub/client_api.php");
    EXPECT_EQ(server.requests()[2].target, "/other");

    // The second request has its logging switched off: a placeholder stands in the log, and
    // neither its data nor the device id may appear.
    EXPECT_EQ(log.count("{ ... params logging disabled ... }"), 1);
    EXPECT_EQ(log.count("PRIVATE"), 0);
    EXPECT_EQ(log.count("DEVICE"), 0);
}

TEST_F(ClientApi, SucceedsOnlyOnAWholeAnswerWithStatusOneAndNoError) {
    const std::string good = Amf(Members{{"data", "x"}, {"status", 1}}).serializeAmf();
    // The first two succeed, so neither missing data nor a 404 spoils a good body. The others fail
    // in turn for an "error" key, even a Null one, a status of 2, a body one byte short, a 500
    // with a good body, and a body that is no AMF.
    answers = {{200, good},
               {404, Amf(Members{{"status", 1}}).serializeAmf()},
               {200, Amf(Members{{"status", 1}, {"error", Amf::Null}}).serializeAmf()},
               {200, Amf(Members{{"status", 2}}).serializeAmf()},
               {200, good.substr(0, good.size() - 1)},
               {500, good},
               {503, "try later"}};
    for (size_t i = 0; i < answers.size(); ++i) api->request("a");
    waitForResults(answers.size());
    EXPECT_EQ(results,
              (Texts{"1 a success x", "2 a success ", "3 a fail", "4 a fail", "5 a fail", "6 a fail", "7 a fail"}));
    EXPECT_EQ(log.count("client_api fail result: try later"), 1);
}

TEST_F(ClientApi, SendsNothingBeforeTheFirstLogin) {
    DataHolder::instance()->authParams.serverUrl = "";
    api->request("a");
    waitForResults(1);
    // The request still ends in a fail that the observer hears, though the log shows no url for
    // it.
    EXPECT_EQ(results, Texts{"1 a fail"});
    EXPECT_EQ(log.count("Request url"), 0);
}

TEST_F(ClientApi, ABlockingRequestTellsNobody) {
    // The call returns only when the exchange is over, so the post can be read without waiting. It
    // uses up an id all the same: the next request gets 2, and its fail is the only result.
    EXPECT_EQ(api->requestSync("sync", 5), 0);
    EXPECT_EQ(posted(0).getInt("data", 0), 5);
    api->request("a");
    waitForResults(1);
    EXPECT_EQ(results, Texts{"2 a fail"});
}

TEST_F(ClientApi, CarriesTheReportsOfTheLayersBelow) {
    // This has to come first: it joins the call in GameUtils to the controller, and the report
    // then arrives as an ordinary post.
    ClientApiController::serveReports();
    GameUtils::clientApiRequest("Service:uploadOutOfSync", 1, "memory_warning", true);
    waitForResults(1);
    EXPECT_EQ(posted(0).getString("mode", ""), "memory_warning");
}

}  // namespace
