/*
 * Runs Curl and HttpLoader against servers on this machine and checks which answers count as
 * success, what is sent, how handles are reused and what is reported on failure. HttpListener
 * answers through a callback and records its requests. TcpListener is driven step by step, so
 * tests that need control over single bytes or over the end of a connection put the client on a
 * second thread.
 */
#include <gtest/gtest.h>

#include <thread>

#include "QK/Curl/HttpLoader.h"
#include "support/ConsoleLog.h"
#include "support/HttpListener.h"
#include "support/TcpListener.h"

namespace {

using Request = HttpListener::Request;
using Answer = HttpListener::Answer;

Answer hello(const Request&) { return {200, "hello"}; }

TEST(Curl, TakesOnlyOkAndClientErrorsForAnswers) {
    HttpListener server([](const Request& request) {
        const int status = std::stoi(request.target.substr(1));
        return Answer{status, status == 204 ? "" : "body", {{"Location", "/200"}}};
    });
    // Of the codes tried, only 200 and those from 400 to 499 succeed. The body is appended to what
    // the string already holds, and that happens for failed codes too, so a caller can't tell
    // success by the text.
    for (const auto& [status, success] : std::map<int, bool>{{200, true},
                                                             {201, false},
                                                             {204, false},
                                                             {301, false},
                                                             {400, true},
                                                             {404, true},
                                                             {499, true},
                                                             {500, false}}) {
        Curl curl(server.url("/" + std::to_string(status)));
        std::string answer = "old ";
        EXPECT_EQ(curl.perform(answer), success) << status;
        EXPECT_EQ(curl.getHttpCode(), status);
        EXPECT_EQ(answer, status == 204 ? "old " : "old body");
    }

    // Every answer names /200 as its location. Without following, 301 fails above; here the second
    // request gets status 200 and the transfer succeeds.
    Curl redirected(server.url("/301"));
    redirected.setFollowLocation();
    std::string answer;
    EXPECT_TRUE(redirected.perform(answer));
}

TEST(Curl, PostsBytesAndHeadersAndNotesTheFileName) {
    HttpListener server([](const Request&) {
        // Both headers contain "filename=", but the name may come from Content-Disposition alone.
        return Answer{200, "", {{"Content-Disposition", "attachment; filename=data.zip"}, {"X-Other", "filename=no"}}};
    });
    // The zero byte in the middle shows that the length counts: read as a C string, the body would
    // end after "a".
    const std::string body("a\0b", 3);
    Curl curl(server.url("/post"));
    curl.setPostRequestData(body.data(), 3);
    curl.setHeader("X-One: 1");
    curl.setHeader("X-Two: 2");
    std::string answer;
    ASSERT_TRUE(curl.perform(answer));

    Request request = server.requests().at(0);
    EXPECT_EQ(request.method, "POST");
    EXPECT_EQ(request.body, body);
    EXPECT_EQ(request.headers["X-One"] + request.headers["X-Two"], "12");
    EXPECT_EQ(curl.getFileName(), "data.zip");
}

TEST(Curl, ServesOneTransferUnlessTheHandleIsKept) {
    ConsoleLog log;
    HttpListener server(hello);
    std::string answer;
    HttpLoader once(server.url());
    EXPECT_TRUE(once.perform(answer));
    // A handle that isn't kept is gone after its first transfer, so the second one fails before
    // any request goes out. That is why the server counts three requests below and not four.
    EXPECT_FALSE(once.perform(answer));
    EXPECT_EQ(log.count("Curl easy init failed!"), 1);

    HttpLoader kept(server.url());
    kept.setKeepHandle(true);
    EXPECT_TRUE(kept.perform(answer));
    kept.setUrl(server.url("/next"));
    EXPECT_TRUE(kept.perform(answer));
    const auto requests = server.requests();
    ASSERT_EQ(requests.size(), 3u);
    EXPECT_EQ(requests[2].target, "/next");
    // The same client port means that both transfers of the kept handle went over one connection.
    // Request 0 belongs to the other loader.
    EXPECT_EQ(requests[2].clientPort, requests[1].clientPort);
}

TEST(Curl, ClosesAKeptLinkWhenItGoes) {
    TcpListener server;
    // The loader lives inside the thread, so it is destroyed before join returns. Only its
    // destructor can close the kept connection that the last receive waits on.
    std::thread client([&server] {
        HttpLoader loader("http://127.0.0.1:" + server.port);
        loader.setKeepHandle(true);
        std::string answer;
        EXPECT_TRUE(loader.perform(answer));
    });
    server.accept();
    EXPECT_EQ(server.receive(3), "GET");
    server.send("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
    client.join();
    EXPECT_LT(server.receive(4096).size(), 4096u);  // returns only at the end of the stream
}

TEST(Curl, TakesNoAnswerThatIsCutOffAnywhere) {
    const std::string whole = "HTTP/1.1 100 Continue\r\n\r\nHTTP/1.1 200 OK\r\nX: y\r\nContent-Length: 2\r\n\r\nok";
    TcpListener server;
    // Tries every cut from no byte at all up to the whole text. A cut right after the 100 Continue
    // block looks like a complete header, yet it must fail as well, because the final answer
    // hasn't come.
    for (size_t length = 0; length <= whole.size(); ++length) {
        std::thread client([&] {
            std::string answer;
            EXPECT_EQ(Curl("http://127.0.0.1:" + server.port).perform(answer), length == whole.size()) << length;
        });
        server.accept();
        // Reads byte by byte up to the blank line that ends the request, so the answer never goes
        // out before the request is complete.
        for (std::string request; request.find("\r\n\r\n") == request.npos;) request += server.receive(1);
        server.send(whole.substr(0, length));
        server.hangUp();
        client.join();
    }
}

TEST(Curl, TellsWhyATransferFailedButNotItsQuery) {
    ConsoleLog log;
    HttpListener server([](const Request&) { return Answer{500}; });
    std::string answer;
    HttpLoader loader(server.url("/channel?secret"));
    EXPECT_FALSE(loader.perform(answer));
    const Amf& details = loader.getRequestDetails();
    EXPECT_EQ(details.getString("CURLINFO_RESPONSE_CODE", ""), "500");
    EXPECT_EQ(details.getString("CURLINFO_PRIMARY_IP", ""), "127.0.0.1");
    // The details keep the full address with its query, while the log line below must show it only
    // up to the question mark.
    EXPECT_EQ(details.getString("CURLINFO_EFFECTIVE_URL", ""), server.url("/channel?secret"));
    EXPECT_EQ(log.count("Error http code 500 error description '' url: " + server.url("/channel") + " curl version: "),
              1);
    EXPECT_EQ(log.count("secret"), 0);

    const std::string logged = log.text();
    // Nothing accepts on this port, so the transfer fails without an HTTP answer. The reason must
    // then be in errbuf, and with printing off the log must stay as it was.
    TcpListener nobody(TcpListener::Refusing);
    HttpLoader quiet("http://127.0.0.1:" + nobody.port);
    quiet.setPrintLog(false);
    EXPECT_FALSE(quiet.perform(answer));
    EXPECT_NE(quiet.getRequestDetails().getString("errbuf", ""), "");
    EXPECT_EQ(log.text(), logged);
}

TEST(Curl, OpensNoLocalFile) {
    WritableFolder folder;
    folder.write("private", "private");
    std::string answer;
    EXPECT_FALSE(Curl("file://" + folder.path + "private").perform(answer));
    EXPECT_EQ(answer, "");
}

TEST(Curl, GivesUpOnAnAnswerWithoutEnd) {
    HttpListener server(hello);
    // Leaves room for four bytes, and "hello" has five. The transfer must fail rather than let the
    // string grow past the limit.
    std::string answer(Curl::maxAnswerSize - 4, 'x');
    EXPECT_FALSE(Curl(server.url()).perform(answer));
    EXPECT_LE(answer.size(), Curl::maxAnswerSize);
}

TEST(Curl, WatchdogAllowsForBothTimeouts) {
    Curl curl("http://127.0.0.1/");
    EXPECT_EQ(curl.getWatchdogSeconds(), 55);
    curl.setMaxConnectTime(5);
    curl.setMaxRequestTime(300);
    // The two limits make 5 + 300 = 305, and the watchdog waits 5 seconds longer. Following
    // redirects then adds another 55.
    EXPECT_EQ(curl.getWatchdogSeconds(), 310);
    curl.setFollowLocation();
    EXPECT_EQ(curl.getWatchdogSeconds(), 365);
}

TEST(Curl, ReportsAFrozenTransferAndOutwaitsIt) {
    ConsoleLog log;
    // Holds the answer back until the watchdog has logged its report, so the order is certain:
    // first the report, then the data. If the report never came, this loop would not end.
    HttpListener server([&log](const Request& request) {
        while (!log.count("Error http code 0 error description ''")) std::this_thread::yield();
        return hello(request);
    });
    HttpLoader loader(server.url());
    loader.setKeepHandle(true);
    loader.setMaxConnectTime(-30);  // libcurl refuses it, and the watchdog is left without any patience
    std::string answer;
    EXPECT_FALSE(loader.perform(answer));
    // The transfer is reported as failed although its data came in afterwards: perform returns
    // only once the transfer is really over, so nothing writes to the string later.
    EXPECT_EQ(answer, "hello");
    EXPECT_EQ(loader.getRequestDetails().getString("DETAILS", ""), "Curl perform seems freezed!");
    EXPECT_FALSE(loader.getRequestDetails().isSet("errbuf"));

    // With a valid timeout the same kept handle works again, so the report has not spoiled it.
    loader.setMaxConnectTime(25);
    EXPECT_TRUE(loader.perform(answer));
}

}  // namespace
