#pragma once

#include <sys/types.h>

#include <string>
#include <vector>

// A program that this one has started, and the lines that it prints. It doesn't outlive this object, nor this process.
class Program {
public:
    explicit Program(const std::vector<std::string>& command);  // path and arguments
    ~Program();
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    int getOutput() const { return output; }  // for poll()
    // Waits for output and gives the lines that came. None: there will be no more.
    std::vector<std::string> read();

    void kill(int signal) const;
    int wait();  // for its end: the exit code, or 128 and the signal that ended it

private:
    pid_t process;  // -1 once it is gone
    int output;
    int exitCode = -1;
    std::string begun;  // of a line
};
