#pragma once

#include <cstdio>
#include <deque>
#include <memory>
#include <string>

// Where the synthesiser looks for configurations and patches.
class PathList {
public:
    struct close_file {
        void operator()(FILE* file) const { std::fclose(file); }
    };
    using File = std::unique_ptr<FILE, close_file>;

    void add_to_pathlist(const std::string& directory) { directories.push_front(directory); }
    // The name as it is, then in each directory. A file that is nowhere leaves a message only when verbose.
    File open_file(const std::string& name, bool verbose);

private:
    std::deque<std::string> directories;  // the newest first
};
