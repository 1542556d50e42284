/*
 * Runs a child process and cuts what it writes to a pipe into lines. read() blocks until at least
 * one line is whole or the pipe has ended; wait() collects the exit code and keeps it for later
 * calls. The destructor kills before it waits, so a child that is still running can't hold it up.
 */
#include "coop/Program.h"

#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <system_error>

Program::Program(const std::vector<std::string>& command) {
    std::vector<char*> arguments;
    for (const std::string& argument : command) arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);

    int ends[2];
    if (pipe(ends) != 0) throw std::system_error(errno, std::generic_category(), "pipe");
    process = fork();
    if (process < 0) throw std::system_error(errno, std::generic_category(), "fork");
    if (process == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        dup2(ends[1], STDOUT_FILENO);
        close(ends[0]);
        close(ends[1]);
        execv(arguments[0], arguments.data());
        std::perror(arguments[0]);
        _exit(127);
    }
    // The parent's own copy of the writing end would keep the pipe open, and read() would never
    // see its end.
    close(ends[1]);
    output = ends[0];
}

Program::~Program() {
    kill(SIGKILL);
    wait();
    close(output);
}

std::vector<std::string> Program::read() {
    std::vector<std::string> lines;
    while (lines.empty()) {
        char bytes[4096];
        const ssize_t size = ::read(output, bytes, sizeof bytes);
        if (size < 0 && errno == EINTR) continue;
        if (size <= 0) break;
        begun.append(bytes, size);
        // From "ab\ncd" this takes "ab"; "cd" stays in begun until its newline comes.
        for (size_t end; (end = begun.find('\n')) != std::string::npos; begun.erase(0, end + 1)) {
            lines.push_back(begun.substr(0, end));
        }
    }
    return lines;
}

void Program::kill(int signal) const {
    if (process > 0) ::kill(process, signal);
}

int Program::wait() {
    int status = 0;
    if (process > 0 && waitpid(process, &status, 0) == process) {
        exitCode = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
        // Makes later calls of kill() and wait() do nothing, as the system may give the old number
        // to another process.
        process = -1;
    }
    return exitCode;
}
