// The real thing: roomd and clients in processes of their own, over TCP on this machine.

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "Ear.h"
#include "support/KeptPort.h"

namespace {

// Runs roomd as a child process and owns it: whatever way a test ends its scope, the destructor
// kills the child and waits for it.
class Roomd {
public:
    explicit Roomd(const std::string& port = "0") {
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        process = fork();
        // The child's output goes into the pipe. Should execl fail, _exit ends the child at once,
        // before it can go on as a second copy of the tests.
        if (process == 0) {
            dup2(ends[1], STDOUT_FILENO);
            execl(ROOMD, ROOMD, "--port", port.c_str(), nullptr);
            _exit(127);
        }
        ::close(ends[1]);
        FILE* out = fdopen(ends[0], "r");
        char line[16] = "";
        // Waits until roomd has printed its port, which with "0" is known only then. The parent
        // has closed its own writing end, so a child that dies early gives an end of file here
        // instead of a wait without end.
        EXPECT_TRUE(fgets(line, sizeof line, out));
        fclose(out);
        this->port = std::to_string(std::stoi(line));
    }
    ~Roomd() { end(SIGKILL); }

    // Returns after the process is gone. The pid is then forgotten, so the destructor sends no
    // second signal to a number that may belong to another process. The check for a positive pid
    // also matters after a failed fork, as kill with -1 reaches every process it may signal.
    int end(int signal) {  // the process's wait status
        int status = 0;
        if (process > 0) {
            kill(process, signal);
            waitpid(process, &status, 0);
        }
        process = -1;
        return status;
    }

    // The caller has to close the descriptor.
    int connect() const {  // a bare socket
        const int fd = socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_port = htons(uint16_t(std::stoi(port)));
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        EXPECT_EQ(::connect(fd, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
        return fd;
    }

    std::string address() const { return "127.0.0.1:" + port; }
    std::string port;

private:
    pid_t process;
};

// Serves until the line has been heard last; gives up only when something hangs.
testing::AssertionResult hears(Ear& ear, const std::string& line) {
    for (int i = 0; i < 30000; ++i) {
        ear.client->service(true);
        // Looks only at the last line after each service, so the awaited line must be the last one
        // that a service brings.
        if (!ear.heard.empty() && ear.heard.back() == line) return testing::AssertionSuccess();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    auto failure = testing::AssertionFailure() << "heard instead:";
    for (const std::string& other : ear.heard) failure << "\n" << other;
    return failure;
}

}  // namespace

TEST(Tcp, ConnectsPlayersUntilTheServerIsKilled) {
    const KeptPort port;
    Roomd server(std::to_string(port.number()));
    Ear seven("7"), nine("9");
    seven.connect(server.address());
    ASSERT_TRUE(hears(seven, "connect return 0"));
    seven.join("hall");
    ASSERT_TRUE(hears(seven, "entered 1 of 1"));
    nine.connect("localhost:" + server.port);  // a name to look up
    ASSERT_TRUE(hears(nine, "connect return 0"));
    nine.join("hall");
    ASSERT_TRUE(hears(nine, "entered 2 of 1 2"));

    Ear::Hashtable large;  // more than the socket takes at once
    // 50 texts of 256 characters make 12800 for one event and 512000 for the forty. The last has
    // code 2, so hearing it means that the 39 before it have been dealt with.
    for (uint8_t key = 0; key < 50; ++key) large.put(key, Ear::JString(std::string(256, 'x')));
    for (int i = 0; i < 39; ++i) ASSERT_TRUE(seven.raise(1, large));
    ASSERT_TRUE(seven.raise(2, large));
    ASSERT_TRUE(hears(seven, "event 1 2"));  // he first: the rest leaves only while he is served
    ASSERT_TRUE(hears(nine, "event 1 2"));
    EXPECT_EQ(std::count(nine.heard.begin(), nine.heard.end(), "event 1 1"), 39);
    EXPECT_EQ(nine.content.size(), 50u);

    // SIGKILL leaves the server no time for a farewell; the clients have to learn it from the
    // connection. Then nobody listens on the port, and connecting fails until a new server takes
    // the same one.
    server.end(SIGKILL);
    EXPECT_TRUE(hears(seven, "disconnect return"));
    EXPECT_TRUE(hears(nine, "disconnect return"));
    seven.connect(server.address());
    EXPECT_TRUE(hears(seven, "connection error 1"));

    Roomd restarted(server.port);
    seven.connect(server.address());
    EXPECT_TRUE(hears(seven, "connect return 0"));
}

TEST(Tcp, NoticesAKilledPlayer) {
    Roomd server;
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t player = fork();
    if (player == 0) {
        Ear ear("9");
        ear.connect(server.address());
        if (hears(ear, "connect return 0")) ear.join("hall");
        // The byte tells the parent that this player is in the room. Waiting for a line that never
        // comes keeps him served until he is killed.
        if (hears(ear, "entered 1 of 1") && write(ready[1], "", 1) == 1) hears(ear, "never");
        // _exit runs no destructors. The child has a copy of server, whose destructor would kill
        // the parent's roomd.
        _exit(1);
    }
    char byte;
    // Blocks until the child has entered, which makes him number 1 and the player below number 2.
    ASSERT_EQ(read(ready[0], &byte, 1), 1);

    Ear ear("7");
    ear.connect(server.address());
    ASSERT_TRUE(hears(ear, "connect return 0"));
    ear.join("hall");
    ASSERT_TRUE(hears(ear, "entered 2 of 1 2"));
    kill(player, SIGKILL);
    waitpid(player, nullptr, 0);
    EXPECT_TRUE(hears(ear, "left 1"));
}

TEST(Tcp, BearsNonsenseAndEndsCleanly) {
    Roomd server;
    Ear ear("7");
    ear.connect(server.address());
    ASSERT_TRUE(hears(ear, "connect return 0"));
    for (const std::string& text :
         {std::string("GET / HTTP/1.1\r\n\r\n") + std::string(70000, 'x'), std::string(), std::string("\0\0\0\0", 4)}) {
        const int fd = server.connect();
        // The server may close while much is still unsent. Without MSG_NOSIGNAL the broken
        // connection would raise SIGPIPE and end the test program.
        send(fd, text.data(), text.size(), MSG_NOSIGNAL);
        shutdown(fd, SHUT_WR);
        char byte;
        // An orderly end gives 0, a reset gives -1; a byte received would be an answer.
        EXPECT_LE(recv(fd, &byte, 1, 0), 0);  // closed without an answer
        close(fd);
    }
    ear.join("hall");
    EXPECT_TRUE(hears(ear, "entered 1 of 1"));

    const int status = server.end(SIGTERM);
    // A server that simply died of SIGTERM would not pass: it has to catch the signal and return
    // 0.
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0) << status;
    EXPECT_TRUE(hears(ear, "disconnect return"));
}

TEST(Tcp, IdleConnectionsLockNobodyOut) {
    Roomd server;
    Ear early("7"), late("9");
    early.connect(server.address());
    ASSERT_TRUE(hears(early, "connect return 0"));
    early.join("hall");
    ASSERT_TRUE(hears(early, "entered 1 of 1"));
    std::vector<int> idle(520);
    for (int& fd : idle) fd = server.connect();

    late.connect(server.address());
    ASSERT_TRUE(hears(late, "connect return 0"));
    late.join("hall");
    EXPECT_TRUE(hears(late, "entered 2 of 1 2"));
    char byte;
    // With MSG_DONTWAIT, -1 means that the connection is open and silent; 0 would mean that the
    // server had closed it.
    EXPECT_EQ(recv(idle.back(), &byte, 1, MSG_DONTWAIT), -1) << "the silent ones did not have to time out first";
    for (int fd : idle) close(fd);
}
