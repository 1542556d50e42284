// Good files of every kind, damaged as the input says, must fail their load, end, or play on.
// The first byte chooses the file; then each three bytes are a place and what is written there.

#include <filesystem>

#include "Mixer/Midi/MidiSynth.h"
#include "Mixer/MidiFiles.h"

namespace {

const std::string config =
    "dir .\nbank 0\n0 patch amp=100 pan=-20\n1 patch note=60 strip=tail\ndrumset 0\n40 patch keep=loop keep=env\n";
const std::string song =
    midiFile({{0, 0xF0, 8, 0x43, 0x10, 0x4C, 0, 0, 0x7E, 0, 0xF7, 0, 0xFF, 0x51, 3, 7, 0, 0},
              {0, 0x90, 69, 127, 1, 0x99, 40, 99, 1, 0xE0, 0, 99,   0,  0xC1, 1,  0,    0x91, 99, 99,
               1, 0xB9, 99, 28,  0, 98,   40, 0,  6, 0,    9, 0x80, 69, 0,    30, 0xB0, 120,  0}});
const std::string patch = SinePatch{1 | 4 | 8 | 64, 440'000, {9, 200, 50}, {9, 200, 50}}.file();

void write(const char* name, const std::string& content) { std::ofstream(name, std::ios::binary) << content; }

void play(const std::string& file) {
    const Music music(Mix_LoadMUS_RW(sourceOf(file), true));
    const Sample sample(Mix_LoadWAV_RW(sourceOf(file), true));
    Mix_PlayMusicCh(music.get(), -1, 0);
    Mix_PlayChannelTimed(1, sample.get(), 1, 0, 0);
    MixerByHand::mix(4);
}

void setUp() {
    // A header may ask for gigabytes of a whole sample; here the memory runs out sooner, as on a device.
    static constexpr size_t most = 1 << 20;
    SDL_SetMemoryFunctions(
        [](size_t size) { return size > most ? nullptr : std::malloc(size); },
        [](size_t count, size_t size) { return count * size > most ? nullptr : std::calloc(count, size); },
        [](void* old, size_t size) { return size > most ? nullptr : std::realloc(old, size); }, std::free);
    std::filesystem::create_directories(TONES "../fuzzed");
    std::filesystem::current_path(TONES "../fuzzed");
    write("midisynth.cfg", config);
    static const MixerByHand device;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* input, size_t length) {
    static const std::vector<std::string> originals = {config,
                                                       patch,
                                                       song,
                                                       toneFile("8000-1-8.ogg"),
                                                       toneFile("44100-2-16.wav").substr(0, 300),
                                                       toneFile("11025-2-8.voc").substr(0, 200),
                                                       toneFile("22050-1-16.voc").substr(0, 200),
                                                       toneFile("8000-1-8.aiff"),
                                                       toneFile("8000-1-8.8svx")};
    [[maybe_unused]] static const bool ready = (setUp(), true);
    if (length == 0) return 0;

    const size_t kind = input[0] % originals.size();
    std::string file = originals[kind];
    const size_t reach = kind >= 7 ? 128 : file.size();  // behind their headers these have only samples
    for (size_t i = 1; i + 3 <= length; i += 3)
        file[(input[i] | input[i + 1] << 8) % reach] = static_cast<char>(input[i + 2]);
    if (length % 3 == 0) file.resize(file.size() * input[length - 1] / 256 + 1);

    if (kind <= 2) {
        write("midisynth.cfg", kind == 0 ? file : config);
        write("patch", kind == 1 ? file : patch);
        mixer.midiAvailable = MidiSynth_Init(44100, AUDIO_S16LSB, 2, 512) == 0;
    }
    play(kind < 2 ? song : file);
    return 0;
}
