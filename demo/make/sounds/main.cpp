// make_sounds SCORES FOLDER: writes every sound of the scores as an Ogg Vorbis file.

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <iostream>

#include "Synthesis.h"

namespace {

void encode(const std::vector<int16_t>& samples, const std::filesystem::path& file) {
    std::filesystem::create_directories(file.parent_path());
    setenv("SOUND_FILE", file.c_str(), 1);  // spares quoting it for the shell
    // With a fixed serial number the same score gives the same bytes.
    const std::string command = "oggenc --quiet --quality 4 --serial 1 --raw --raw-chan 1 --raw-rate " +
                                std::to_string(sampleRate) + " --output \"$SOUND_FILE\" -";
    FILE* encoder = popen(command.c_str(), "w");
    const bool written = encoder && fwrite(samples.data(), sizeof(int16_t), samples.size(), encoder) == samples.size();
    if (!encoder || pclose(encoder) != 0 || !written) throw std::runtime_error("oggenc failed for " + file.string());
}

}  // namespace

int main(int count, char** words) {
    if (count != 3) {
        std::cerr << "make_sounds SCORES FOLDER\n";
        return 2;
    }
    try {
        for (const Sound& sound : readScores(words[1])) {
            encode(synthesise(sound), std::filesystem::path(words[2]) / (sound.name + ".ogg"));
        }
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
