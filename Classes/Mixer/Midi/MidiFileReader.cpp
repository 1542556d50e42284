/*
 * Turns a MIDI file into one list of synth events in playing order, which a SongBuilder then makes
 * into a song. The header gives the ticks per quarter note and the number of tracks; each track is
 * read event by event, with delta times summed into absolute ticks. Notes and controllers become
 * events, while mode switches, effect types and drum settings go into a SynthSetup. That setup
 * replaces the caller's only when the whole file has been read.
 */
#include "Mixer/Midi/MidiFileReader.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <initializer_list>
#include <map>

#include "Mixer/Decoders/BoundedReader.h"
#include "Mixer/Midi/SongBuilder.h"
#include "Mixer/Midi/SynthMessages.h"

namespace {

constexpr const char* songName = "SDLrwops source";

using Events = std::vector<SynthEvent>;
using Bytes = std::vector<uint8_t>;

// The size is compared first, so a message that is too short simply does not match.
bool matches(const Bytes& message, size_t at, std::initializer_list<uint8_t> wanted) {
    return message.size() >= at + wanted.size() && std::equal(wanted.begin(), wanted.end(), message.begin() + at);
}

// The events of a file in the order in which they play, timed in ticks.
class MidiFileReader {
public:
    explicit MidiFileReader(SDL_RWops* source) : reader(source) {}

    bool read();  // like all below: false with a message

    Events events;
    int division = 0;  // ticks a quarter note
    SynthSetup setup;

private:
    // What data entry is to change: a registered parameter or a maker's own.
    struct Parameter {
        bool registered = true;
        int high = 0, low = 0;
    };

    bool readHeader(int& format, int& trackCount);
    bool readTrack();
    bool readMetaEvent(bool& trackEnded);
    bool readSystemExclusive();
    void readChannelMessage(int first);
    void takeController(int channel, int controller, int value);
    void takeDataEntry(int channel, int value);
    void takeXgMessage(const Bytes& message);
    void takeGsMessage(const Bytes& message);
    uint32_t readVariableLength();
    // Masked to 0 to 127, so that a stray high bit cannot lead outside the tables indexed by
    // notes.
    int readDataByte() { return reader.byte() & 0x7F; }
    void add(SynthEvent::Type type, int channel, int a, int b = 0);

    BoundedReader reader;
    Events track;  // the one being read
    int32_t tick = 0;
    int status = 0;  // the last one: it serves messages that come without
    std::array<Parameter, midiChannels> parameters;
};

bool MidiFileReader::read() {
    int format = 0, trackCount = 0;
    if (!readHeader(format, trackCount)) return false;
    const bool oneAfterAnother = format == 2;

    // Format 0 has a single track, whatever count the header gives.
    for (int i = 0; i < (format == 0 ? 1 : trackCount); ++i) {
        // In format 2 the tracks are played in sequence: if the last event so far lies at tick
        // 960, the next track counts on from 960. In the others every track starts at 0.
        tick = oneAfterAnother && !events.empty() ? events.back().time : 0;
        if (!readTrack()) return false;
        if (oneAfterAnother) {
            events.insert(events.end(), track.begin(), track.end());
        } else {
            // Stored backwards because the whole list is turned round once at the end. Tracks A1
            // A2 and B1 B2 lie as A2 A1 B2 B1 and become B1 B2 A1 A2; the stable sort then keeps B
            // ahead of A at equal ticks.
            events.insert(events.end(), track.rbegin(), track.rend());
        }
    }
    if (!oneAfterAnother) {
        // Now the tracks lie last to first, each running forwards: at one tick the later track's events come first.
        std::reverse(events.begin(), events.end());
        std::stable_sort(events.begin(), events.end(), [](const auto& a, const auto& b) { return a.time < b.time; });
    }
    return true;
}

bool MidiFileReader::readHeader(int& format, int& trackCount) {
    std::string tag = reader.text(4);
    uint32_t length = reader.bigEndian(4);
    while (tag == "RIFF") {
        // A RIFF wrapper puts its form type and the head of its data chunk, 12 bytes, before the
        // real header.
        reader.skip(12);
        tag = reader.text(4);
        length = reader.bigEndian(4);
    }
    format = static_cast<int>(reader.bigEndian(2));
    trackCount = static_cast<int>(reader.bigEndian(2));
    const int divisionHigh = reader.byte(), divisionLow = reader.byte();
    const bool isTimeCode = divisionHigh & 0x80;  // the frames a second, negated, and the ticks a frame
    // Bytes 0xE7 and 40 mean 25 frames of 40 ticks, so 1000; bytes 0x01 and 0xE0 are simply 480.
    division = isTimeCode ? (256 - divisionHigh) * divisionLow : divisionHigh << 8 | divisionLow;
    if (tag != "MThd" || length < 6 || division == 0 || !reader.good()) {
        synthMessage("%s: Not a MIDI file!", songName);
        return false;
    }
    if (length > 6) {
        synthMessage("%s: MIDI file header size %ld bytes", songName, static_cast<long>(length));
        // A longer header is allowed, but its extra bytes must be passed to reach the first track.
        reader.skip(length - 6);
    }
    if (format > 2) {
        synthMessage("%s: Unknown MIDI file format %d", songName, format);
        return false;
    }
    synthMessage("Format: %d  Tracks: %d  Divisions: %d", format, trackCount, division);
    return true;
}

bool MidiFileReader::readTrack() {
    const std::string tag = reader.text(4);
    const int64_t length = reader.bigEndian(4);
    // A length that claims more than the source holds is cut to what is left.
    const int64_t end = reader.position() + std::min(length, reader.left());
    if (!reader.good() || tag != "MTrk") {
        synthMessage(reader.good() ? "%s: Corrupt MIDI file." : "%s: Can't read track header.", songName);
        return false;
    }

    track.clear();
    for (bool ended = false; !ended;) {
        // Added in 64 bits and capped, since a delta may be larger than an int32_t. An overflow
        // would send later events back in time and upset the sorting.
        tick = static_cast<int32_t>(std::min<int64_t>(int64_t{tick} + readVariableLength(), INT32_MAX));
        const int first = reader.byte();
        if (first == 0xFF) {
            if (!readMetaEvent(ended)) return false;
        } else if (first == 0xF0 || first == 0xF7) {
            if (!readSystemExclusive()) return false;
        } else {
            readChannelMessage(first);
        }
        // Checked once after each event instead of after each byte. A cut-off event may already be
        // in the list, but the whole file is then given up.
        if (!reader.good()) {
            synthMessage("%s: read_midi_event: %s", songName, "Unexpected end of file");
            return false;
        }
        // Counts the finished tracks together with this one, so the limit holds for the file as a
        // whole.
        if (!isSafeAllocation(static_cast<int64_t>(events.size() + track.size() + 2) * sizeof(SynthEvent)))
            return false;
    }
    // Goes to the track's stated end even if its end event came sooner. If the events ran past it,
    // reading goes on from where they stopped.
    return reader.seek(std::max(end, reader.position()));
}

bool MidiFileReader::readMetaEvent(bool& trackEnded) {
    static constexpr const char* labels[] = {
        "Text: ", "Copyright: ", "Track name: ", "Instrument: ", "Lyric: ", "Marker: ", "Cue point: "};
    const int type = reader.byte();
    const uint32_t length = readVariableLength();

    if (type >= 1 && type <= 15) {
        if (!isSafeAllocation(length)) return false;
        std::string text = reader.text(length);
        // Control characters become dots, so that a text cannot break up the message. The letter
        // is taken as unsigned, otherwise those above 127 would be negative and replaced too.
        std::replace_if(
            text.begin(), text.end(), [](uint8_t letter) { return letter < 32; }, '.');
        // Types 1 to 7 have their own label, so 3 gives "Track name: "; the rest up to 15 share
        // one.
        synthMessage("%s%s", type <= 7 ? labels[type - 1] : "Text event: ", text.c_str());
    } else if (type == 0x21 && length == 1) {
        const int port = reader.byte();
        if (!reader.good()) {
            synthMessage("Warning: \"%s\": Short midi file.", songName);
            return false;
        }
        synthMessage("(MIDI port number %d)", port);
    } else if (type == 0x2F) {
        // Its length is not skipped here, as readTrack() moves to the track's end anyway.
        trackEnded = true;
    } else if (type == 0x51 && length >= 3) {
        const int high = reader.byte(), middle = reader.byte(), low = reader.byte();
        // The three bytes of the tempo are spread over the event's small fields, the low one in
        // place of the channel. 500000 microseconds, 0x07A120, are stored as channel 0x20, a 0x07
        // and b 0xA1. They are whole bytes, so readDataByte() would spoil them.
        add(SynthEvent::tempo, low, high, middle);
        reader.skip(length - 3);
    } else {
        reader.skip(length);
    }
    return true;
}

bool MidiFileReader::readSystemExclusive() {
    Bytes message;
    if (!safe_malloc(message, readVariableLength())) return false;
    // A short read is left for readTrack() to report. Messages of up to four bytes are ignored, so
    // the tests below may use message[4].
    if (!reader.read(message.data(), message.size()) || message.size() <= 4) return true;
    for (uint8_t& byte : message) byte &= 0x7F;

    if (matches(message, 0, {0x7E, 0x7F, 0x09, 0x01})) {
        synthMessage("GM System On");
        setup.gmMode = true;
    } else if (message.size() == 7 && matches(message, 0, {0x7F, 0x7F, 0x04, 0x01})) {
        synthMessage("Master Volume %d", message[4] + message[5] * 128);
        // The volume has 14 bits, low half first: 127 and 127 stand for 127 + 127 * 128 = 16383.
        add(SynthEvent::masterVolume, message[4] % midiChannels, message[4], message[5]);
    } else if (message.size() >= 8 && message[0] == 0x43 && message[2] == 0x4C) {
        takeXgMessage(message);
    } else if (message.size() >= 9 && message[0] == 0x41 && matches(message, 2, {0x42, 0x12, 0x40})) {
        takeGsMessage(message);
    }
    return true;
}

// Maker, device, model, an address of three bytes, the value.
void MidiFileReader::takeXgMessage(const Bytes& message) {
    static const std::map<int, SynthEvent::Type> partEvents = {
        {0x01, SynthEvent::toneKit},       {0x02, SynthEvent::toneBank},   {0x03, SynthEvent::program},
        {0x0B, SynthEvent::volume},        {0x0E, SynthEvent::pan},        {0x12, SynthEvent::chorusDepth},
        {0x13, SynthEvent::reverberation}, {0x18, SynthEvent::brightness}, {0x19, SynthEvent::harmonicContent},
    };
    const int parameter = message[5], value = message[6];

    if (message[1] >> 4 == 1 && matches(message, 3, {0x00, 0x00, 0x7E, 0x00})) {
        synthMessage("XG System On");
        setup.xgMode = true;
    } else if (matches(message, 3, {0x02, 0x01})) {
        // The parameter's number picks the effect, and the value is its type.
        if (parameter == 0x00) setup.reverbType = value;
        if (parameter == 0x20) setup.chorusType = value;
        if (parameter == 0x40) setup.variationType = value;
    } else if (const int channel = message[1] % 4 * 16 + message[4]; message[3] == 0x08 && channel < midiChannels) {
        // The device byte chooses a group of 16 channels: 0x11 with part 3 gives 1 * 16 + 3 = 19.
        // Channels beyond midiChannels do not get here, and parameters outside the table make no
        // event.
        if (const auto event = partEvents.find(parameter); event != partEvents.end())
            add(event->second, channel, value);
        if (parameter == 0x08) {
            // 64 is the middle, so 66 raises the channel by 2. It belongs to the setup and holds
            // for the whole song, whenever the message comes.
            setup.channels[channel].transpose = value - 64;
            synthMessage("transpose channel %d by %d", channel, value - 64);
        }
    }
}

// Maker, device, model, command, an address of three bytes, the value, a checksum.
void MidiFileReader::takeGsMessage(const Bytes& message) {
    const int block = message[5], parameter = message[6], value = message[7];

    if (matches(message, 5, {0x00, 0x7F, 0x00, 0x41})) {
        synthMessage("GS System On");
        setup.gsMode = true;
    } else if (block >> 4 == 1 && parameter == 0x15) {
        const int part = block & 0x0F;  // the drums come first
        // Part 0 is channel 9, parts 1 to 9 are channels 0 to 8, and parts from 10 on keep their
        // number.
        setup.channels[part == 0 ? 9 : part <= 9 ? part - 1 : part].kit = value;
    } else if (block == 0x01 && value <= 7) {
        // Only types 0 to 7 are taken; a larger value leaves the setting as it was.
        if (parameter == 0x30) setup.reverbType = value;
        if (parameter == 0x38) setup.chorusType = value;
    }
}

// A message may leave out its status byte and then repeats the last one. After 0x90 60 100, the
// bytes 64 100 that follow the next delta are another note on.
void MidiFileReader::readChannelMessage(int first) {
    const bool hasStatus = first & 0x80;
    // Other system bytes, and data before there has been a status, are dropped with a message.
    // Only that one byte is used up and the last status stays.
    if (first > 0xF0 || (!hasStatus && status == 0)) {
        synthMessage("*** Can't happen: status 0x%02X, channel 0x%02X", first & 0xF0, first & 0x0F);
        return;
    }
    if (hasStatus) status = first;
    const int channel = status & 0x0F;
    // Without a status byte, the byte already read is the first data byte; reading another would
    // put the rest out of step.
    const int a = hasStatus ? readDataByte() : first;
    switch (status & 0xF0) {
        case 0x80:
            return add(SynthEvent::noteOff, channel, a, readDataByte());
        case 0x90:
            return add(SynthEvent::noteOn, channel, a, readDataByte());
        case 0xA0:
            return add(SynthEvent::keyPressure, channel, a, readDataByte());
        case 0xB0:
            return takeController(channel, a, readDataByte());
        case 0xC0:
            // Program change and channel pressure carry one data byte, already read as a. The
            // others read their second here, even where the event is of no use, so that the next
            // delta starts in the right place.
            return add(SynthEvent::program, channel, a);
        case 0xE0:
            return add(SynthEvent::pitchWheel, channel, a, readDataByte());
        default:  // channel pressure
            return;
    }
}

void MidiFileReader::takeController(int channel, int controller, int value) {
    static const std::map<int, SynthEvent::Type> plainEvents = {
        {7, SynthEvent::volume},           {10, SynthEvent::pan},
        {11, SynthEvent::expression},      {64, SynthEvent::sustain},
        {71, SynthEvent::harmonicContent}, {72, SynthEvent::releaseTime},
        {73, SynthEvent::attackTime},      {74, SynthEvent::brightness},
        {91, SynthEvent::reverberation},   {93, SynthEvent::chorusDepth},
        {120, SynthEvent::allSoundsOff},   {121, SynthEvent::resetControllers},
        {123, SynthEvent::allNotesOff},
    };
    if (const auto event = plainEvents.find(controller); event != plainEvents.end()) {
        add(event->second, channel, value);
    } else if (controller == 0) {
        // Under XG, controller 0 chooses the kind of kit and 32 the bank; otherwise 0 is the bank
        // and 32 is ignored. What counts is the mode at this point of the reading, not at this
        // tick.
        add(setup.xgMode ? SynthEvent::toneKit : SynthEvent::toneBank, channel, value);
    } else if (controller == 32 && setup.xgMode) {
        add(SynthEvent::toneBank, channel, value);
    } else if (controller >= 98 && controller <= 101) {
        // 98 and 99 are the low and high half of a maker's parameter, 100 and 101 those of a
        // registered one. Even numbers are the low halves.
        Parameter& parameter = parameters[channel];
        parameter.registered = controller >= 100;
        (controller % 2 == 0 ? parameter.low : parameter.high) = value;
    } else if (controller == 6) {
        // Only the high half of a data entry is used; the low one, controller 38, has no effect.
        takeDataEntry(channel, value);
    }
}

void MidiFileReader::takeDataEntry(int channel, int value) {
    const auto [registered, high, low] = parameters[channel];
    if (registered) {
        // Registered parameter 0 is the range of the pitch wheel. The pair 127 and 127 brings back
        // the default range, whatever the value.
        if (high == 0 && low == 0) add(SynthEvent::pitchSensitivity, channel, value);
        if (high == 127 && low == 127) add(SynthEvent::pitchSensitivity, channel, SynthChannel().pitchSensitivity);
        return;
    }
    if (high == 1 && low == 0x20) add(SynthEvent::brightness, channel, value);
    if (high == 1 && low == 0x21) add(SynthEvent::harmonicContent, channel, value);

    const auto setting = static_cast<int8_t>(value);
    // From here on the high half names the setting of a drum and the low half is the drum's note.
    // These go into the setup, so they hold for the whole song and not from this tick.
    if (high == 26) setup.drumvolume[channel][low] = setting;
    if (high == 28) {
        const bool anywhere = value == 0;
        // A value of 0 asks for a random place, drawn once while reading. The product needs 64
        // bits: a draw of 1073741824 times 127, divided by INT32_MAX, gives 63.
        setup.drumpanpot[channel][low] = anywhere ? static_cast<int8_t>(int64_t{lrand48()} * 127 / INT32_MAX) : setting;
    }
    if (high == 29) setup.drumreverberation[channel][low] = setting;
    if (high == 30) setup.drumchorusdepth[channel][low] = setting;
}

uint32_t MidiFileReader::readVariableLength() {
    uint32_t value = 0;
    while (true) {
        const uint8_t byte = reader.byte();
        // Seven bits a byte, the highest first, and a set top bit means that more follow: 0x81
        // 0x48 is 1 * 128 + 72 = 200.
        value = value << 7 | (byte & 0x7F);
        if (!(byte & 0x80)) return value;
    }
}

void MidiFileReader::add(SynthEvent::Type type, int channel, int a, int b) {
    // Everything but the time is cut to a byte, so callers pass values that fit. The event gets
    // the current tick of the track.
    track.push_back({tick, static_cast<uint8_t>(channel), type, static_cast<uint8_t>(a), static_cast<uint8_t>(b)});
}

}  // namespace

std::optional<SynthSong> read_midi_file(SDL_RWops* source, int outputRate, SynthSetup& setup, InstrumentBanks& banks) {
    MidiFileReader reader(source);
    if (!reader.read()) return {};
    // Done only after a full read, so a broken file leaves the caller's setup alone, and before
    // the builder, which works from it.
    setup.replaceBy(reader.setup);
    return SongBuilder(outputRate, reader.division, setup, banks).build(reader.events);
}
