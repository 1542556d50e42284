// What the mixer adds to the decoding of 24 streams: "ratio" is its time over the bare decoder's.

#include <benchmark/benchmark.h>

#include <ctime>

#include "Mixer/Decoders/VorbisFile.h"
#include "Mixer/MixerByHand.h"

namespace {

// The mixer decodes the same bytes as the bare decoders do, so a ratio of 1 would mean that mixing
// costs nothing: 300 ticks against 200 give 1.5.
void mix24Streams(benchmark::State& state, const char* name, int volume) {
    constexpr int streams = 24;
    const MixerByHand device;
    Mix_AllocateChannels(streams);
    // Neither side copies it. SDL_RWFromConstMem reads from this string, so it has to outlive
    // whatever the loop opens.
    const std::string file = toneFile(name);
    std::clock_t mixing = 0, decoding = 0;
    for (auto _ : state) {
        std::vector<Music> playing;
        std::vector<std::unique_ptr<SDL_RWops, int (*)(SDL_RWops*)>> sources;
        // Declared after the sources and so destroyed before them: no decoder outlives the source
        // it reads from.
        std::vector<std::unique_ptr<VorbisFile>> bare;
        for (int channel = 0; channel < streams; ++channel) {
            Mix_PlayMusicCh(playing.emplace_back(Mix_LoadMUS_RW(sourceOf(file), true)).get(), 1, channel);
            Mix_VolumeMusicCh(volume, channel);
            bare.push_back(std::make_unique<VorbisFile>(sources.emplace_back(sourceOf(file), SDL_RWclose).get()));
            ov_time_seek(bare.back()->get(), 0);  // as playing does
        }
        uint8_t buffer[4096];
        // Loading and seeking are done by now and stay out of the ratio, though the benchmark's
        // own milliseconds include them.
        const std::clock_t start = std::clock();
        while (Mix_Playing(-1) > 0) mixer_callback(nullptr, buffer, 2048);
        const std::clock_t between = std::clock();
        for (const auto& stream : bare) {
            int section = 0;
            while (ov_read(stream->get(), reinterpret_cast<char*>(buffer), sizeof buffer, &section) > 0) continue;
        }
        // Summed over the rounds and divided once, so the ratio is that of the totals and not a
        // mean of ratios.
        mixing += between - start;
        decoding += std::clock() - between;
    }
    state.counters["ratio"] = static_cast<double>(mixing) / static_cast<double>(decoding);
}
BENCHMARK_CAPTURE(mix24Streams, stereo, "44100-2-16.ogg", 128)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(mix24Streams, stereoFading, "44100-2-16.ogg", 90)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(mix24Streams, mono, "44100-1-16.ogg", 128)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(mix24Streams, monoAtHalfRate, "22050-1-16.ogg", 128)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
