/*
 * Opens a file by its name or, if there is none and the name isn't absolute, in the first listed
 * directory that has it. Only regular files are opened; for others errno is set by hand, so
 * callers can report them like a failed stat.
 */
#include "Mixer/Midi/PathList.h"

#include <sys/stat.h>

#include <cerrno>
#include <cstring>

#include "Mixer/Midi/SynthMessages.h"

namespace {

// Patches are read with the device locked, and a pipe or a device could keep it so for ever.
PathList::File openRegularFile(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0) return nullptr;
    if (S_ISREG(status.st_mode)) return PathList::File(std::fopen(path.c_str(), "rb"));
    errno = S_ISDIR(status.st_mode) ? EISDIR : EINVAL;
    return nullptr;
}

}  // namespace

PathList::File PathList::open_file(const std::string& name, bool verbose) {
    if (name.empty()) {
        synthMessage("Attempted to open nameless file.");
        return nullptr;
    }
    // The defaults step in only while no directory has been added; later additions go in front of
    // them.
    if (directories.empty()) {
        directories = {"/usr/local/lib/midisynth", "/usr/local/share/midisynth", "/usr/share/midisynth",
                       "/etc/midisynth"};
    }
    if (File file = openRegularFile(name)) return file;
    // Only a missing file lets the search go on. A directory of that name, for example, ends it
    // with a message.
    if (errno != ENOENT) {
        synthMessage("%s: %s", name.c_str(), std::strerror(errno));
        return nullptr;
    }
    if (name.front() != '/') {
        for (const std::string& directory : directories) {
            if (File file = openRegularFile(directory + (directory.back() == '/' ? "" : "/") + name)) return file;
        }
    }
    if (verbose) synthMessage("%s: %s", name.c_str(), std::strerror(errno));
    return nullptr;
}
