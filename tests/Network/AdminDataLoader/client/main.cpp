// doomed_client FOLDER PORT MOMENT: logs in and loads the admin data, and is killed at that one of its changes to the
// disk, counted from 1: halfway through a write, or right after a file was renamed or removed.
// If it lives to the end, it prints the sections that it got.

#include <csignal>
#include <cstdio>

#include "Network/AdminDataLoader/client/Start.h"

namespace {

int changesLeft = 0;  // only the main thread writes files

int afterChange(int result) {
    if (--changesLeft == 0) std::raise(SIGKILL);
    return result;
}

}  // namespace

extern "C" {
size_t __real_fwrite(const void* bytes, size_t size, size_t count, FILE* file);
int __real_rename(const char* from, const char* to);
int __real_remove(const char* path);

size_t __wrap_fwrite(const void* bytes, size_t size, size_t count, FILE* file) {
    if (changesLeft == 1) {
        __real_fwrite(bytes, size, count / 2, file);
        std::fflush(file);
    }
    return afterChange(__real_fwrite(bytes, size, changesLeft == 1 ? 0 : count, file));
}
int __wrap_rename(const char* from, const char* to) { return afterChange(__real_rename(from, to)); }
int __wrap_remove(const char* path) { return afterChange(__real_remove(path)); }
}

int main(int, char** argv) {
    Start start(argv[1], std::atoi(argv[2]));
    std::string error = start.logIn(AuthAction::LOGIN);
    changesLeft = std::atoi(argv[3]);
    if (error.empty()) error = start.load();
    changesLeft = 0;

    for (const auto& [name, section] : start.sections) std::printf("%s=%s ", name.c_str(), section.toStr().c_str());
    std::printf("%s\n", error.c_str());
    std::fflush(stdout);
    std::_Exit(0);
}
