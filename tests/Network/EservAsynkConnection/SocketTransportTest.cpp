/*
 * Tests how the socket transport cuts a byte stream into messages, when it gives up, and what it
 * sends. Scripted sets a second transport beside a connected connection: the test fills the pieces
 * of its socket, read() or send() runs one call on the background thread, and the outcome shows in
 * the result, in heard and in sent. The last test goes through a whole connection and a listening
 * server instead. The pause hook captures nothing, so it counts in a variable of the namespace,
 * which the constructor of Scripted resets.
 */
#include "Network/EservAsynkConnection/EservTransportSocket.h"
#include "Network/EservAsynkConnection/Owner.h"
#include "Network/EservAsynkConnection/ScriptedSocket.h"
#include "support/TcpListener.h"

namespace {

int pauses = 0;

// A socket transport that the test works by hand, beside a connection that is connected and has nothing to read.
class Scripted : public Owner {
public:
    explicit Scripted(bool zip) {
        pauses = 0;
        EservTransport::pauseReading = [] { ++pauses; };
        EservAsynkConnection::transportFactory = [](Kind, EservAsynkConnection::Handle owner) -> EservTransport* {
            return new EservTransportSocket(owner, std::make_unique<ScriptedSocket>());
        };
        params.zipEnabled = zip;
        connection->connectToHost(params);
        waitToHear(1);
        // The "true" of the connection's own transport is removed, so that heard holds just what
        // later reads deliver.
        heard.clear();
        transport = new EservTransportSocket(connection, std::unique_ptr<QKSocket>(socket));
        inBackground([&] { transport->connectToHost(params); });
    }
    ~Scripted() {
        // This runs before the destructor of Owner, so the transport is destroyed while the
        // connection still exists.
        inBackground([&] { transport->destroy(); });
    }

    bool read() {
        bool result = false;
        inBackground([&] { result = transport->readAmf(); });
        // Messages are handed over on the main thread; without this they would not be in heard
        // yet.
        settle();
        return result;
    }
    bool send(const EservTransport::Batch& batch) {
        bool result = false;
        inBackground([&] { result = transport->sendAmfs(batch); });
        return result;
    }

    ScriptedSocket* socket = new ScriptedSocket;  // the transport's
    EservTransport* transport;
};

// The header and the first byte, then so many reads that find nothing, then the rest.
std::deque<std::string> stalled(const std::string& whole, int reads) {
    // With 27 empty reads there are 29 pieces: 5 bytes, 27 times nothing, then the remaining 8 of
    // a 13-byte frame. The whole needs at least 5 bytes, or substr throws.
    std::deque<std::string> pieces(reads, "");
    pieces.push_front(whole.substr(0, 5));
    pieces.push_back(whole.substr(5));
    return pieces;
}

struct ReadCase {
    const char* what;
    bool zip;
    std::deque<std::string> pieces;
    ScriptedSocket::End end;
    bool result;
    Texts delivered;
    Texts asserts;
    // Separate from result: a missing or unexpected marker, or a socket closed beforehand, makes
    // the read fail without disconnecting.
    bool disconnects = false;
    int pauses = 0;
};
void PrintTo(const ReadCase& one, std::ostream* out) { *out << one.what; }

std::vector<ReadCase> readCases() {
    const std::string a = frame("a"), b = frame("b"), half = b.substr(0, 7);
    const auto open = ScriptedSocket::StaysOpen;
    // What arrives depends on the fault. After a wrong length or a broken socket, the whole
    // messages before it are still delivered; with a marker missing or unexpected, even the whole
    // "a" before it is dropped. A cut message in a frame of fitting length raises an assert, but
    // the read succeeds. 27 empty reads are borne with a pause for each; 28 are one too many.
    return {
        {"JoinedFrames", false, {a + bytesOf("00 00 00 01 00") + b + a.substr(0, 3)}, open, true, {"a", "b"}, {}},
        {"JoinedPackedFrames", true, {frame("a", true) + frame("b", true) + "pack123"}, open, true, {"a", "b"}, {}},
        {"OnlyWhatHadArrived", false, {a, b}, open, true, {"a"}, {}},
        {"CompleteAtThe29thRead", false, stalled(b, 27), open, true, {"b"}, {}, false, 27},
        {"CompleteAtThe30thRead",
         false,
         stalled(b, 28),
         open,
         false,
         {},
         {"Too much read iterations (> 80)!!! readed bytes = 4 msg len = 9"},
         true,
         28},
        {"CutMessage",
         false,
         {a + withLength(b.substr(4, 8))},
         open,
         true,
         {"a"},
         {"Failed to decode amf! Gzipped skill: 0. Transport: Socket."}},
        {"ClosedInsideABody", false, {a + half}, ScriptedSocket::Closes, true, {"a"}, {}},
        {"ErrorInsideABody", false, {a + half}, ScriptedSocket::Fails, false, {"a"}, {"Socket reading broken"}, true},
        {"ClosedBefore", false, {}, ScriptedSocket::Closes, false, {}, {}},
        {"WrongLength",
         false,
         {a + bytesOf("03 E3 7B C0")},
         open,
         false,
         {"a"},
         {"Wrong number of bytes readed: 65240000"},
         true},
        {"MarkerMissing",
         true,
         {frame("a", true) + b},
         open,
         false,
         {},
         {"In GZIPPED data not founded Header for gzipped data! Gzipped skill flag 1. Transport: socket."}},
        {"UnexpectedMarker",
         false,
         {a + frame("b", true)},
         open,
         false,
         {},
         {"GZIP Header in NON gzipped data! Gzipped skill flag: 0. Transport: socket."}},
    };
}

using SocketRead = testing::TestWithParam<ReadCase>;
INSTANTIATE_TEST_SUITE_P(Frames, SocketRead, testing::ValuesIn(readCases()));

TEST_P(SocketRead, EndsAsItShould) {
    const ReadCase& expected = GetParam();
    Scripted line(expected.zip);
    line.socket->pieces = expected.pieces;
    line.socket->end = expected.end;
    ExpectedAsserts asserts;
    EXPECT_EQ(line.read(), expected.result);
    EXPECT_EQ(line.heard, expected.delivered);
    EXPECT_EQ(asserts.take(), expected.asserts);
    EXPECT_EQ(!line.socket->open, expected.disconnects);
    EXPECT_EQ(line.log.count("FAILED TO READ!"), expected.disconnects ? 1 : 0);
    EXPECT_EQ(pauses, expected.pauses);
}

TEST(SocketTransport, LeavesForTheNextReadWhatIsTooMuchForOne) {
    Scripted line(false);
    const std::string bomb = withLength(referenceBomb());
    // Each bomb unfolds to 100 MB: the read goes on at 200 and stops at 300, leaving "a" for the
    // next read without an error.
    line.socket->pieces = {bomb + bomb + bomb + frame("a")};
    EXPECT_TRUE(line.read());
    EXPECT_EQ(line.heard, Texts(3, "bomb"));
    EXPECT_TRUE(line.read());
    EXPECT_EQ(line.heard.back(), "a");
}

TEST(SocketTransport, IsBrokenWhenMemoryRunsOut) {
    Scripted line(false);
    EservTransport::pauseReading = [] { throw std::bad_alloc(); };
    // The one empty read is needed to have pauseReading called, which throws.
    line.socket->pieces = stalled(frame("a"), 1);
    EXPECT_FALSE(line.read());
}

TEST(SocketTransport, SendsAFrameEachUntilOneFails) {
    Scripted line(true);
    EXPECT_TRUE(line.send({request("a"), nullptr, request("b")}));
    line.socket->sendsLeft = 1;
    // With sendsLeft at 1, "c" passes and leaves 0, so "d" fails and leaves -1. A send of "e"
    // would pass again and show in sent, so its absence proves that the transport stops at the
    // failure.
    EXPECT_FALSE(line.send({request("c"), request("d"), request("e")}));
    EXPECT_EQ(line.socket->sent, frame("a", true) + frame("b", true) + frame("c", true));
}

TEST(SocketTransport, TalksToARealServerAndKeepsSecretsOutOfTheLog) {
    TcpListener server;
    Owner owner;
    owner.params.port = server.port;
    owner.params.httpUrl = "http://127.0.0.1/es?SECRET";
    const auto login =
        std::make_shared<const Amf>(object({{"sq", "authRequest"}, {"key", "SECRET"}, {"deviceId", "SECRET"}}));

    for (const bool zip : {false, true}) {  // one connection serves again and again
        owner.heard.clear();
        owner.params.zipEnabled = zip;
        owner.connection->connectToHost(owner.params);
        server.accept();
        owner.waitToHear(1);

        owner.connection->sendMessages({login, request("b")});
        EXPECT_EQ(login->getString("sq", ""), "authRequest");  // as the session reads it, while it is being sent
        const std::string expected = EservWire::socketFrame(*login, zip) + frame("b", zip);
        EXPECT_EQ(server.receive(expected.size()), expected);

        ExpectedAsserts asserts;
        // The length of zero is refused and ends the round: Owner disconnects on the error, and
        // the next round connects the same connection again.
        server.send(frame("one", zip) + frame("two", zip) + (zip ? "pack" : "") + bytesOf("00 00 00 00"));
        owner.waitToHear(4);
        owner.settle();
        owner.heard.resize(4);  // the read that was under way may have found the error again
        EXPECT_EQ(owner.heard, (Texts{"true", "one", "two", "transport_error"}));
        EXPECT_EQ(asserts.take(), Texts{"Wrong number of bytes readed: 0"});
        EXPECT_EQ(server.receive(1), "") << "the client has closed";
    }
    EXPECT_EQ(owner.log.count("sending amf "), 4);
    EXPECT_EQ(owner.log.count("SECRET"), 0);
}

}  // namespace
