/*
 * Runs AsioSocket against a TcpListener on the local machine: reading without waiting, losing the
 * peer, connecting again, and failing to connect. Data and hang-ups arrive in their own time, so
 * the tests loop until the effect shows instead of expecting it at once. Failures are read from
 * getError, SocketErrorDescription and the console log.
 */
#include "QK/Socket/AsioSocket.h"

#include <gtest/gtest.h>

#include <thread>

#include "QK/Socket/SocketErrorDescription.h"
#include "support/ConsoleLog.h"
#include "support/TcpListener.h"

namespace {

void expectUnusable(AsioSocket& socket) {
    char byte = 0;
    EXPECT_FALSE(socket.isConnected());
    EXPECT_EQ(socket.getAvailableBytes(), 0);
    EXPECT_EQ(socket.readMessage(1, &byte, 1), 0);
    EXPECT_FALSE(socket.sendMessage(&byte, 1));
}

TEST(AsioSocket, ReadsWhatHasComeAndNeverWaits) {
    TcpListener server;
    AsioSocket socket;
    expectUnusable(socket);
    ASSERT_TRUE(socket.connectToHost("127.0.0.1", server.port, false));
    server.accept();

    char bytes[5] = "....";
    EXPECT_EQ(socket.readMessage(4, bytes, 4), 0);
    server.send("abc");
    while (socket.getAvailableBytes() < 3) std::this_thread::yield();
    // Asking for 4 bytes with room for 3 reads nothing, even though just 3 have come. They stay
    // queued, and the next call gets them.
    EXPECT_EQ(socket.readMessage(4, bytes, 3), 0) << "the buffer is too small";
    EXPECT_EQ(socket.readMessage(4, bytes, 4), 3);
    EXPECT_STREQ(bytes, "abc.");

    EXPECT_TRUE(socket.sendMessage("xyz", 3));
    socket.disconnect();
    // Asks for one byte more than was sent, to show that nothing follows xyz.
    EXPECT_EQ(server.receive(4), "xyz");
    expectUnusable(socket);
}

TEST(AsioSocket, NoticesAClosedPeerOnlyBySendingAndConnectsAnew) {
    TcpListener server;
    AsioSocket socket;
    ASSERT_TRUE(socket.connectToHost("127.0.0.1", server.port, false));
    server.accept();
    server.hangUp();
    char byte = 0;
    EXPECT_EQ(socket.readMessage(1, &byte, 1), 0);
    EXPECT_TRUE(socket.isConnected());

    while (socket.sendMessage(&byte, 1)) std::this_thread::yield();
    // TCP can accept several sends before it learns that the peer is gone, so the loop above goes
    // on until one fails. That failure sets the error and ends the connection.
    EXPECT_TRUE(socket.getError());
    EXPECT_FALSE(socket.isConnected());

    EXPECT_TRUE(socket.connectToHost("127.0.0.1", server.port, false));
    EXPECT_TRUE(socket.isConnected());
}

TEST(AsioSocket, ReportsAFailedConnect) {
    ConsoleLog log;
    TcpListener nobody(TcpListener::Refusing);
    AsioSocket socket;
    // With true as the last argument a failure stays quiet: no error is kept, and the counts below
    // find only the line of the second attempt.
    EXPECT_FALSE(socket.connectToHost("127.0.0.1", nobody.port, true));
    EXPECT_FALSE(SocketErrorDescription::instance()->isError());

    EXPECT_FALSE(socket.connectToHost("127.0.0.1", nobody.port, false));
    EXPECT_TRUE(socket.getError());
    EXPECT_FALSE(socket.isConnected());
    EXPECT_EQ(log.count("NET_SOCK: Connection failed"), 1);
    EXPECT_EQ(log.count(" (" + std::to_string(ECONNREFUSED) + ")"), 1);

    // This port is no number a resolver accepts, so the attempt ends before any connecting, with a
    // message of its own.
    EXPECT_FALSE(socket.connectToHost("127.0.0.1", "9000.000000", false));
    EXPECT_EQ(log.count("Error during resolvong socket"), 1);
}

}  // namespace
