/*
 * Turns a GF1 patch file into an instrument whose samples are signed 16-bit data with fixed-point
 * positions and with speeds counted in output frames. The header fixes the layers and how many
 * samples each has; then each sample's record and data are read in file order. A sample passes
 * through its options, timing, data, volume and positions in that order, since the later steps
 * rely on flags and units the earlier ones leave. Any failure gives up the whole instrument.
 */
#include "Mixer/Midi/PatchLoader.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "Mixer/Decoders/BoundedReader.h"
#include "Mixer/Midi/SynthMessages.h"
#include "Mixer/Midi/SynthTables.h"

namespace {

using namespace std::string_literals;

constexpr size_t headerSize = 239;
constexpr int maxLayers = 19;
constexpr uint32_t maxDataBytes = 2'097'153;
constexpr int sweepTuning = 38;  // the unit of a patch's speeds
constexpr int anyLoop = PatchSample::looping | PatchSample::bidirectional | PatchSample::reversed;

// A sample's record, as the file has it.
struct SampleRecord {
    struct Wobble {
        int sweep, rate, depth;
        bool isOn() const { return rate != 0 && depth != 0; }
    };

    int fractions = 0;  // of the loop's start in the low half, of its end in the high one
    uint32_t dataBytes = 0, loopStartByte = 0, loopEndByte = 0;
    int balance = 0;
    std::array<uint8_t, envelopeStages> envelopeRates{}, envelopeOffsets{};
    Wobble tremolo{}, vibrato{};
    int volume = 0, delayMs = 0;  // with the extension
};

// Works on the flags before the data is read, so stripping the loop also keeps readData from
// turning a reversed sample round. An option of 1 strips; the guesses at the end are made only
// when the configuration says nothing about the envelope.
void applyStripOptions(PatchSample& sample, const SampleRecord& record, const PatchOptions& options) {
    int& modes = sample.modes;
    if (modes & PatchSample::looping) modes |= PatchSample::sustain;
    if (options.stripLoop == 1) modes &= ~(anyLoop | PatchSample::sustain);
    if (options.stripEnvelope == 1) modes &= ~PatchSample::envelope;
    if (options.stripEnvelope != -1) return;

    if (!(modes & anyLoop)) modes &= ~PatchSample::sustain;
    // An envelope is dropped when all six rates are 63, the code of '?', or the last offset is 100
    // or more. One without sustain goes too.
    const bool isWeird = std::count(record.envelopeRates.begin(), record.envelopeRates.end(), '?') == envelopeStages ||
                         record.envelopeOffsets.back() >= 100;
    if (isWeird || !(modes & PatchSample::sustain)) modes &= ~PatchSample::envelope;
}

// Speeds become steps of the output.
void setTiming(PatchSample& sample, const SampleRecord& record, const SynthOutput& output) {
    const int64_t rate = output.rate;
    const auto modulation = [&](const SampleRecord::Wobble& wobble, int64_t framesPerStep) {
        // The increments add up to sweepEnd after sweep / 38 seconds. At 44100 Hz with 2618 frames
        // a step, a sweep of 50 gives 2956 a step, so the full depth is there after about 22 steps
        // or 1.3 seconds. A sweep of 0 would divide by zero and means full depth at once.
        const int64_t sweep =
            wobble.sweep == 0 ? 0 : framesPerStep * sweepTuning * Modulation::sweepEnd / (rate * wobble.sweep);
        return Modulation{wobble.depth, static_cast<int>(sweep)};
    };
    if (record.tremolo.isOn()) {
        sample.tremolo = modulation(record.tremolo, output.control_ratio);
        sample.tremoloPhaseIncrement =
            static_cast<int>(int64_t{record.tremolo.rate} * output.control_ratio * 32'768 / (rate * sweepTuning));
    }
    if (record.vibrato.isOn()) {
        // At 44100 Hz a rate of 10 gives 44100 * 38 / 640 = 2618 frames between steps. The isOn
        // test above keeps a rate of 0 out of this division.
        sample.vibratoControlRatio = static_cast<int>(rate * sweepTuning / (record.vibrato.rate * 64));
        sample.vibrato = modulation(record.vibrato, sample.vibratoControlRatio);
    }
    for (int stage = 0; stage < envelopeStages; ++stage) {
        const int byte = record.envelopeRates[stage];
        // The low six bits are the speed, the top two say how far to shift it: by 9, 6, 3 or 0
        // bits. A byte of 69 is 5 with a selector of 1, so 5 << 6 = 320.
        const int64_t speed = byte % 64 << 3 * (3 - byte / 64);
        // The stages from the release on get one bit less of shift and so run at half the speed
        // the same byte gives earlier.
        sample.envelopeRates[stage] = speed * 44'100 / rate * output.control_ratio << (stage < releaseStage ? 10 : 9);
        sample.envelopeOffsets[stage] = int64_t{record.envelopeOffsets[stage]} << 22;
    }
    sample.startDelay = static_cast<int>(std::min(record.delayMs, 5) * rate / 1000);
}

// Brings the peaks of all samples to about the same level.
double compensatedVolume(const int16_t* begin, const int16_t* end) {
    int peak = 0;
    std::for_each(begin, end, [&](int value) { peak = std::max(peak, std::abs(value)); });
    int64_t sum = 0, count = 0;
    std::for_each(begin, end, [&](int value) {
        if (std::abs(value) <= peak * 3 / 4) return;
        sum += std::abs(value);
        ++count;
    });
    return 28'672.0 / static_cast<double>(count > 0 ? sum / count : 10'000);
}

// Takes the length and the loop in whole samples, and leaves them as positions.
void setPositions(PatchSample& sample, int fractions) {
    while (sample.length > 1 && sample.data[sample.length - 1] == 0) --sample.length;
    sample.loopEnd = std::min(sample.loopEnd, sample.length);
    // A loop without length loses its flag. For the others the end is at least one whole sample
    // past the start, so the start's fraction of at most 15/16 can't reach it.
    if (sample.loopEnd <= sample.loopStart) sample.modes &= ~PatchSample::looping;

    sample.length *= oneSample;
    // Each half of the byte counts sixteenths of a sample, 256 units each. A byte of 0x84 moves
    // the start by 1024, a quarter, and the end by 2048, a half.
    sample.loopStart = sample.loopStart * oneSample + ((fractions & 0x0F) << 8);
    sample.loopEnd = std::min(sample.loopEnd * oneSample + (fractions >> 4 << 8), sample.length);
}

// Puts a cubic through four neighbours; it meets the middle two exactly. Neighbours beyond either
// end repeat the outermost value, and the result is clamped because the curve can overshoot 16
// bits.
int16_t cubicValueAt(const PatchSample& sample, int64_t position) {
    const auto at = [&](int64_t offset) -> double {
        const int64_t last = static_cast<int64_t>(sample.data.size()) - 1;
        return sample.data[std::clamp<int64_t>((position >> fractionBits) + offset, 0, last)];
    };
    const double before = at(-1), here = at(0), next = at(1), afterNext = at(2);
    const double x = static_cast<double>(position % oneSample) / oneSample;
    const double a = afterNext - before + 3 * (here - next);
    const double b = 3 * (before - 2 * here + next);
    const double c = 6 * next - 2 * before - 3 * here - afterNext;
    return static_cast<int16_t>(std::clamp(here + x / 6 * ((x * a + b) * x + c), -32'768.0, 32'767.0));
}

// A sample that only ever plays one note is brought to its pitch once, and with more care than a voice could take.
bool pre_resample(PatchSample& sample, int outputRate) {
    // Input samples per output sample. A recording at 22050 Hz whose root is the fixed note has
    // 0.5 at an output of 44100 Hz, so 1000 samples become 2000. A sample rate of 0 gives 0 and
    // leaves the sample as it is.
    const double ratio = static_cast<double>(sample.sampleRate) * freq_table[sample.fixedNote] /
                         (static_cast<double>(sample.rootFrequency) * outputRate);
    if (ratio <= 0) return true;
    const auto scaled = [&](int64_t position) {
        // The cap keeps a tiny ratio from giving a number that no longer fits the integer.
        return static_cast<int64_t>(std::min(static_cast<double>(position) / ratio, 1e15));
    };
    const int64_t count = std::max<int64_t>(scaled(sample.length) / oneSample, 1);
    std::vector<int16_t> data;
    if (!safe_malloc(data, count + 1)) return false;

    for (int64_t i = 0; i < count; ++i) {
        const auto position = std::min(static_cast<int64_t>(static_cast<double>(i) * ratio * oneSample), sample.length);
        data[i] = i + 1 < count ? cubicValueAt(sample, position) : static_cast<int16_t>(sample.valueAt(position));
    }
    data[count] = data[count - 1];
    sample.data = std::move(data);
    sample.length = count * oneSample;
    sample.loopStart = std::min(scaled(sample.loopStart), sample.length);
    // Only samples without a loop come here, but the loop's end must still be scaled: stripping
    // the tail cuts there.
    sample.loopEnd = std::min(scaled(sample.loopEnd), sample.length);
    sample.sampleRate = 0;
    return true;
}

class PatchLoader {
public:
    PatchLoader(SDL_RWops* source, const std::string& name, const PatchOptions& options, const SynthOutput& output)
        : reader(source), name(name), options(options), output(output) {}

    std::unique_ptr<PatchInstrument> load();

private:
    // All give false with a message.
    bool readHeader();
    bool readSample(PatchSample& sample, int index);
    SampleRecord readRecord(PatchSample& sample);
    bool readData(PatchSample& sample, const SampleRecord& record);

    BoundedReader reader;
    const std::string& name;
    const PatchOptions& options;
    const SynthOutput& output;
    PatchInstrument instrument;
};

// Can be called once, as the finished instrument is moved out.
std::unique_ptr<PatchInstrument> PatchLoader::load() {
    if (!readHeader()) return nullptr;
    instrument.fixedNote = std::max(options.note, 0);
    for (VelocityLayer& layer : instrument.layers) {
        // The right samples are read although they aren't played, because their records lie in the
        // file ahead of the next layer's.
        for (std::vector<PatchSample>* samples : {&layer.left, &layer.right}) {
            int index = 0;
            for (PatchSample& sample : *samples) {
                if (!readSample(sample, index++)) return nullptr;
                instrument.size += static_cast<int64_t>(sizeof sample + sample.data.size() * sizeof(int16_t));
            }
        }
    }
    return std::make_unique<PatchInstrument>(std::move(instrument));
}

bool PatchLoader::readHeader() {
    const std::string header = reader.text(headerSize);
    const auto byte = [&](int at) { return static_cast<int>(static_cast<uint8_t>(header[at])); };
    const std::string id = header.substr(0, 22);
    // The identifiers contain zero bytes, so they must be std::string literals; a plain C string
    // would end at the first one.
    if (id != "GF1PATCH110\0ID#000002\0"s && id != "GF1PATCH100\0ID#000002\0"s) {
        synthMessage("%s: not an instrument", name.c_str());
        return false;
    }
    if (byte(82) > 1) {
        synthMessage("Can't handle patches with %d instruments", byte(82));
        return false;
    }
    instrument.extended = header.compare(93, 6, "SF2EXT") == 0 && byte(152) != 0;
    if (byte(151) > 1 || (instrument.extended && byte(152) > maxLayers)) {
        synthMessage("Can't handle instruments with %d layers", byte(151) > 1 ? byte(151) : byte(152));
        return false;
    }

    using Samples = std::vector<PatchSample>;
    if (!instrument.extended) {
        instrument.layers.push_back({0, 127, Samples(byte(198)), {}});
        return true;
    }
    for (int i = 0; i < byte(152); ++i) {
        // Each entry has four bytes: lowest and highest velocity, then the counts of left and
        // right samples. Nine entries fill 153 to 188 and the rest start at 199, so the nineteenth
        // ends at 238, the last byte of the header.
        const int at = (i < 9 ? 153 : 163) + 4 * i;  // around what a plain patch has there
        instrument.layers.push_back({byte(at), byte(at + 1), Samples(byte(at + 2)), Samples(byte(at + 3))});
    }
    return true;
}

bool PatchLoader::readSample(PatchSample& sample, int index) {
    const SampleRecord record = readRecord(sample);
    // The size is held against what is left of the file before memory is taken for it. The root
    // frequency is a divisor in pre_resample and must be above 0.
    if (!reader.good() || record.dataBytes > std::min<int64_t>(maxDataBytes, reader.left()) ||
        sample.rootFrequency <= 0) {
        synthMessage("Error reading sample %d", index);
        return false;
    }
    // The low four bits become the middle of one of sixteen steps: 0 gives 4, 7 gives 60 and 15
    // gives 124.
    sample.panning = options.pan != -1 ? options.pan : record.balance % 16 * 8 + 4;
    sample.fixedNote = instrument.fixedNote;
    applyStripOptions(sample, record, options);
    setTiming(sample, record, output);
    if (!readData(sample, record)) return false;

    if (options.amp != -1) {
        sample.volume = options.amp / 100.0;
    } else if (instrument.extended) {
        sample.volume = record.volume / 255.0;
    } else {
        // This needs the length in whole samples, so it comes before setPositions.
        sample.volume = compensatedVolume(sample.data.data(), sample.data.data() + sample.length);
    }
    setPositions(sample, record.fractions);
    // A looping sample keeps its own rate. The flag is tested after setPositions, which may have
    // dropped an empty loop.
    if (sample.fixedNote != 0 && !(sample.modes & PatchSample::looping) && !pre_resample(sample, output.rate)) {
        return false;
    }
    if (options.stripTail == 1) sample.length = sample.loopEnd;
    return true;
}

SampleRecord PatchLoader::readRecord(PatchSample& sample) {
    const auto number = [&](int bytes) { return static_cast<int>(reader.littleEndian(bytes)); };
    SampleRecord record;
    reader.skip(7);  // its name
    record.fractions = reader.byte();
    record.dataBytes = reader.littleEndian(4);
    record.loopStartByte = reader.littleEndian(4);
    record.loopEndByte = reader.littleEndian(4);
    sample.sampleRate = number(2);
    sample.lowFrequency = number(4);
    sample.highFrequency = number(4);
    sample.rootFrequency = number(4);
    reader.skip(2);  // its tuning
    record.balance = reader.byte();
    reader.read(record.envelopeRates.data(), envelopeStages);
    reader.read(record.envelopeOffsets.data(), envelopeStages);
    // Braces evaluate their elements from left to right, so the bytes arrive as sweep, rate and
    // depth; the arguments of a function call would have no such order.
    record.tremolo = {reader.byte(), reader.byte(), reader.byte()};
    record.vibrato = {reader.byte(), reader.byte(), reader.byte()};
    sample.modes = reader.byte();
    sample.scaleFrequency = number(2);
    sample.scaleFactor = number(2);
    if (instrument.extended) {
        record.volume = number(2);
        record.delayMs = reader.byte();
        sample.exclusiveClass = reader.byte();
    }
    // The extension's fields take four of these 36 bytes, so a record has 96 bytes either way.
    reader.skip(instrument.extended ? 32 : 36);
    return record;
}

// Leaves signed 16-bit data that runs forwards, with the length and the loop in whole samples.
bool PatchLoader::readData(PatchSample& sample, const SampleRecord& record) {
    const int width = sample.modes & PatchSample::sixteenBit ? 2 : 1;
    const int64_t count = record.dataBytes / width;
    // An empty sample still counts as one, so that the element copied to the end below exists.
    sample.length = std::max<int64_t>(count, 1);
    sample.loopStart = std::min<int64_t>(record.loopStartByte / width, count);
    sample.loopEnd = std::min<int64_t>(record.loopEndByte / width, count);
    if (!safe_malloc(sample.data, sample.length + 1)) return false;

    // All bytes are read, even an odd last one that makes no 16-bit value, so that the next record
    // starts in the right place.
    std::vector<uint8_t> bytes(record.dataBytes);
    reader.read(bytes.data(), bytes.size());
    const int sign = sample.modes & PatchSample::isUnsigned ? 0x8000 : 0;
    for (int64_t i = 0; i < count; ++i) {
        // Eight-bit data goes into the high byte. Flipping the top bit makes unsigned data signed:
        // 0x80, its middle, becomes 0x8000 and then 0.
        const int value = width == 2 ? bytes[2 * i] | bytes[2 * i + 1] << 8 : bytes[i] << 8;
        sample.data[i] = static_cast<int16_t>(value ^ sign);
    }
    if (sample.modes & PatchSample::reversed) {
        synthMessage("Reverse loop in %s", name.c_str());
        std::reverse(sample.data.begin(), sample.data.begin() + count);
        // In 100 samples a loop from 10 to 30 becomes one from 70 to 90: the ends change places
        // and are counted from the other side. It then plays as an ordinary forward loop.
        std::swap(sample.loopStart, sample.loopEnd);
        sample.loopStart = count - sample.loopStart;
        sample.loopEnd = count - sample.loopEnd;
        sample.modes = (sample.modes & ~PatchSample::reversed) | PatchSample::looping;
    }
    sample.data[sample.length] = sample.data[sample.length - 1];
    return true;
}

}  // namespace

std::unique_ptr<PatchInstrument> load_patch(const std::string& name, const PatchOptions& options, PathList& paths,
                                            const SynthOutput& output) {
    PathList::File file = paths.open_file(name, false);
    if (!file) file = paths.open_file(name + ".pat", false);
    // SDL is told not to close the file, which stays with the pointer above. That was declared
    // first and so outlives the source.
    const HeldSource source(file ? SDL_RWFromFP(file.get(), SDL_FALSE) : nullptr, {true});
    if (!source) {
        synthMessage("Instrument `%s' can't be found.", name.c_str());
        return nullptr;
    }
    return PatchLoader(source.get(), name, options, output).load();
}
