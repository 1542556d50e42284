/*
 * Renders a sound by adding sine waves and filtered noise, note by note, into one buffer. The
 * buffer is as long as the longest line; each line is mixed into it, then the echo is added, and
 * only then is the whole scaled to 16-bit samples. Because the loudest sample decides that scale,
 * the gains of the lines matter only relative to each other.
 */
#include "Synthesis.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <random>

namespace {

using Wave = std::vector<float>;

constexpr double turn = 2 * M_PI;
constexpr double vibratoHz = 5;
constexpr double echoSteps = 1.5;

size_t framesOf(double seconds) { return static_cast<size_t>(std::lround(seconds * sampleRate)); }

double ease(double share) { return share >= 1 ? 1 : share * share * (3 - 2 * share); }

Wave play(const Voice& voice, int key, double seconds) {
    Wave wave(framesOf(seconds + voice.release));
    std::minstd_rand random(key);
    double phase = 0, low = 0, band = 0;
    for (size_t i = 0; i < wave.size(); ++i) {
        const double time = static_cast<double>(i) / sampleRate;
        const double semitones =
            key - 69 + voice.glide * time / seconds + voice.vibrato * std::sin(turn * vibratoHz * time);
        // The phase is summed up rather than computed from the time, so glide and vibrato bend the
        // pitch without a jump. Key 81 is 12 semitones above 69 and gives 880 Hz.
        const double advance = turn * 440 * std::exp2(semitones / 12) / sampleRate;
        phase += advance;

        // Each partial dies sooner than the one below it, as in anything that is struck or plucked.
        const double fading = std::exp(-time / voice.decay), duller = std::sqrt(fading);
        double value = 0, strength = 1;
        // Together with the common fading below, the first partial is down to 0.37 after one decay
        // time, and the second to 0.22.
        for (size_t n = 0; n < voice.partials.size(); ++n, strength *= duller) {
            const double ratio = n < voice.ratios.size() ? voice.ratios[n] : static_cast<double>(n + 1);
            value += voice.partials[n] * strength * std::sin(phase * ratio);
        }
        if (voice.noise > 0) {  // through a filter that rings at the note
            const double white = 2.0 * static_cast<double>(random()) / std::minstd_rand::max() - 1;
            // The cap keeps the filter stable on high notes; it is reached at about 6300 Hz.
            const double tuning = std::min(advance, 0.9);
            low += tuning * band;
            band += tuning * (white - low - 0.7 * band);
            value += voice.noise * band / std::sqrt(tuning);
        }
        const double shape = ease(time / voice.attack) * ease((seconds + voice.release - time) / voice.release);
        wave[i] = static_cast<float>(value * fading * shape);
    }
    return wave;
}

// A line that is shorter than the sound is repeated.
void addLine(const Line& line, int steps, double step, Wave& mix) {
    std::map<std::pair<int, int>, Wave> played;  // by key and length
    // A line without steps would never move the offset on. One of 12 steps in a sound of 32 starts
    // at 0, 12 and 24, and what passes the end is dropped.
    for (int offset = 0; line.steps > 0 && offset < steps; offset += line.steps) {
        for (const Note& note : line.notes) {
            Wave& wave = played[{note.key, note.steps}];
            if (wave.empty()) wave = play(line.voice, note.key, note.steps * step);
            const size_t start = framesOf((offset + note.step) * step);
            for (size_t i = 0; i < wave.size() && start + i < mix.size(); ++i) {
                mix[start + i] += static_cast<float>(line.gain) * wave[i];
            }
        }
    }
}

}  // namespace

std::vector<int16_t> synthesise(const Sound& sound) {
    int steps = 0;
    for (const Line& line : sound.lines) steps = std::max(steps, line.steps);
    Wave mix(framesOf(steps * sound.step));
    for (const Line& line : sound.lines) addLine(line, steps, sound.step, mix);

    const size_t delay = framesOf(echoSteps * sound.step);
    // This reads samples that already hold echo, so an echo of 0.5 returns as 0.25, then 0.125.
    for (size_t i = delay; i < mix.size(); ++i) mix[i] += static_cast<float>(sound.echo) * mix[i - delay];

    // Not zero, since a silent mix is divided by it too.
    float peak = 1e-6f;
    for (const float value : mix) peak = std::max(peak, std::abs(value));
    std::vector<int16_t> samples(mix.size());
    for (size_t i = 0; i < mix.size(); ++i) {
        // Notes and echoes may be cut off at the end of the buffer; this brings them down to zero.
        const double lastStep = ease(static_cast<double>(mix.size() - 1 - i) / sampleRate / sound.step);
        samples[i] = static_cast<int16_t>(mix[i] / peak * std::min(sound.peak, 1.0) * lastStep * INT16_MAX);
    }
    return samples;
}
