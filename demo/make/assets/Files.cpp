/*
 * Reads and writes whole files in binary mode, so that line endings stay as they are, and turns
 * failures into exceptions that name the file.
 */
#include "Files.h"

#include <fstream>
#include <sstream>
#include <stdexcept>

namespace demo {

std::string readFile(const Path& file) {
    std::ifstream stream(file, std::ios::binary);
    if (!stream) throw std::runtime_error(file.string() + " can't be opened");
    std::ostringstream bytes;
    bytes << stream.rdbuf();
    return bytes.str();
}

void writeFile(const Path& file, const std::string& bytes) {
    std::filesystem::create_directories(file.parent_path());
    std::ofstream stream(file, std::ios::binary);
    // Flushing inside the test brings out errors that would otherwise pass unseen when the stream
    // closes. A file that didn't open fails here too.
    if (!(stream << bytes << std::flush)) throw std::runtime_error(file.string() + " can't be written");
}

}  // namespace demo
