// The room server as a program: roomd [--host ADDRESS] [--port N]
// It listens on this machine alone unless told otherwise, and prints its port; port 0 is any free one.

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string>

#include "relay/TcpServer.h"

namespace {

volatile std::sig_atomic_t stopped = 0;

int usage() {
    std::fprintf(stderr, "usage: roomd [--host ADDRESS] [--port N]\n");
    return 2;
}

}  // namespace

int main(int argc, char** argv) {
    std::string host = "127.0.0.1";
    int port = 7717;
    for (int i = 1; i < argc; i += 2) {
        const std::string option = argv[i];
        if (i + 1 == argc) return usage();
        if (option == "--host") {
            host = argv[i + 1];
        } else if (option == "--port") {
            char* end;
            const long number = std::strtol(argv[i + 1], &end, 10);
            if (*end != '\0' || end == argv[i + 1] || number < 0 || number > 65535) return usage();
            port = int(number);
        } else {
            return usage();
        }
    }

    struct sigaction action {};
    action.sa_handler = [](int) { stopped = 1; };  // also wakes the server from its wait
    sigaction(SIGINT, &action, nullptr);
    sigaction(SIGTERM, &action, nullptr);

    try {
        relay::TcpServer server(host, port);
        std::printf("%d\n", server.port());
        std::fflush(stdout);
        while (!stopped) server.serve(1000);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "roomd: %s\n", error.what());
        return 1;
    }
    return 0;
}
