#pragma once

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <string>
#include <system_error>

// A time that is the same in every process that names this file. It is 0 at first, and stays until the process ends.
inline std::atomic<double>& sharedClock(const std::string& path) {
    const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    void* memory = MAP_FAILED;
    if (file >= 0 && ftruncate(file, sizeof(double)) == 0) {
        memory = mmap(nullptr, sizeof(double), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    }
    if (memory == MAP_FAILED) throw std::system_error(errno, std::generic_category(), path);
    close(file);
    return *static_cast<std::atomic<double>*>(memory);
}
