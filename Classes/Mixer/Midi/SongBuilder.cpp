/*
 * Turns a song's events from ticks into output frames and works out which instruments it will
 * need. It goes through the events once, keeping each channel's kit, bank, program and drum set as
 * the song would have them at that point, and each note asks the banks for the instrument then
 * selected. Events that change nothing or can't be met are dropped, and some are rewritten to a
 * substitute.
 */
#include "Mixer/Midi/SongBuilder.h"

#include <algorithm>
#include <utility>

#include "Mixer/Midi/SynthMessages.h"

namespace {

constexpr int defaultTempo = 500'000;
constexpr int otherEffectsBank = 120;

// Stores the value and tells whether it is new; repeated selections are dropped from the song by
// this.
bool change(int& selected, int value) { return std::exchange(selected, value) != value; }

}  // namespace

SongBuilder::SongBuilder(int outputRate, int division, SynthSetup& setup, InstrumentBanks& banks)
    : outputRate(outputRate), division(division), setup(setup), banks(banks) {
    for (int channel = 0; channel < midiChannels; ++channel) {
        selections[channel] = {setup.channels[channel].kit, banks.getDefaultProgram()};
    }
    setTempo(defaultTempo);
}

SynthSong SongBuilder::build(const std::vector<SynthEvent>& eventsInTicks) {
    SynthSong song;
    song.events.emplace_back();
    int32_t tick = 0;
    bool begun = false;  // the silence before the first note is left out
    for (SynthEvent event : eventsInTicks) {
        // The time before an event passes at the tempo in force until then, so this comes before
        // take. The first note is still at frame 0, as are the events ahead of it.
        if (begun) advance(event.time - tick);
        tick = event.time;
        begun = begun || event.type == SynthEvent::noteOn;
        event.time = static_cast<int32_t>(frame);
        if (take(event)) song.events.push_back(event);
    }
    song.length = static_cast<int32_t>(frame);
    song.durationMs = static_cast<int32_t>(frame * 1000 / outputRate);
    song.events.push_back({song.length, 0, SynthEvent::endOfSong});
    return song;
}

void SongBuilder::setTempo(int64_t microsecondsPerQuarter) {
    // Fixed-point with 16 bits of fraction. At 44100 Hz, 500000 microseconds and a division of
    // 480, a tick has 45.9375 frames, stored as 3010560.
    framesPerTick = (outputRate * microsecondsPerQuarter << 16) / (int64_t{1'000'000} * division);
}

void SongBuilder::advance(int64_t ticks) {
    // The remainder is carried over, so rounding doesn't pile up. With 45.9375 frames a tick, 100
    // ticks give 4500 + 93 frames and keep 0.75 for the next time. The cap lets every event time
    // fit 32 bits.
    frameFraction += (framesPerTick & 0xFFFF) * ticks;
    frame = std::min<int64_t>(frame + (framesPerTick >> 16) * ticks + (frameFraction >> 16), INT32_MAX);
    frameFraction &= 0xFFFF;
}

bool SongBuilder::take(SynthEvent& event) {
    switch (event.type) {
        case SynthEvent::tempo:
            // A tempo event has no channel; that field holds the lowest byte. The bytes 7, 161 and
            // 32 make 500000.
            setTempo(event.a << 16 | event.b << 8 | event.channel);
            return false;
        case SynthEvent::program:
            return selectProgram(event);
        case SynthEvent::toneBank:
            return selectBank(event);
        case SynthEvent::toneKit:
            return selectKit(event);
        case SynthEvent::noteOn:
            requestInstrument(event);
            return true;
        case SynthEvent::harmonicContent:
            setup.channels[event.channel].harmonicContent = event.a;
            return true;
        case SynthEvent::brightness:
            setup.channels[event.channel].brightness = event.a;
            return true;
        default:
            return true;
    }
}

bool SongBuilder::selectProgram(SynthEvent& event) {
    Selection& selection = selections[event.channel];
    if (selection.kit == melodicKit) {
        // A channel that starts on the default instrument stays on it whatever program the song
        // selects.
        return selection.program != InstrumentBanks::defaultInstrumentProgram && change(selection.program, event.a);
    }
    if (selection.kit == effectsDrumKit) {
        event.a = event.a == 0 ? effectsDrumSet : effectsDrumSet + 1;
        if (!banks.drumset[event.a]) {
            synthMessage("XG SFX drum set is undefined");
            return false;
        }
    } else if (!banks.drumset[event.a]) {
        synthMessage("Drum set %d is undefined", event.a);
        // An ordinary drum set that is missing is replaced by set 0, in the event too; a missing
        // effects set leaves the selection alone.
        event.a = 0;
    }
    return change(selection.drumSet, event.a);
}

bool SongBuilder::selectBank(SynthEvent& event) {
    Selection& selection = selections[event.channel];
    if (selection.kit != melodicKit) return false;
    // In XG mode these banks are only noted as the channel's variation, and the channel itself
    // goes to bank 0.
    if (setup.xgMode && event.a >= 1 && event.a <= 47) {
        setup.channels[event.channel].variationBank = event.a;
        synthMessage("XG variation bank %d", event.a);
        event.a = 0;
    } else if (!banks.tonebank[event.a]) {
        synthMessage("Tone bank %d is undefined", event.a);
        event.a = 0;
    }
    return change(selection.bank, event.a);
}

bool SongBuilder::selectKit(const SynthEvent& event) {
    Selection& selection = selections[event.channel];
    const bool effects = event.a == effectsBankKit;
    if (effects && availableEffectsBank() < 0) {
        synthMessage("XG Sfx bank is undefined");
        return false;
    }
    if (event.a == effectsDrumKit) {
        if (!banks.drumset[effectsDrumSet]) {
            synthMessage("XG rhythm kit %d is undefined", event.a);
            return false;
        }
        selection.drumSet = effectsDrumSet;
    } else if (!effects && event.a != melodicKit && event.a != drumKit) {
        synthMessage("XG kit %d is impossible", event.a);
        return false;
    }
    // The effects bank counts as melodic with a flag beside it, so later program changes are
    // handled as for a melodic channel. Both values are stored before the result is formed; a
    // change in either keeps the event.
    const bool kitChanged = change(selection.kit, effects ? melodicKit : event.a);
    return std::exchange(selection.playsEffects, effects) != effects || kitChanged;
}

void SongBuilder::requestInstrument(const SynthEvent& noteOn) {
    const Selection& selection = selections[noteOn.channel];
    if (selection.kit != melodicKit) {
        Drum drum{selection.drumSet, noteOn.a + setup.channels[noteOn.channel].transpose};
        if (setup.xgMode) drum = banks.mapXgDrum(selection.kit, drum);
        // Transposing can move a drum out of the MIDI range, and then nothing is requested.
        if (drum.note >= 0 && drum.note < midiValues) banks.request(true, drum.set, drum.note);
    } else if (selection.program != InstrumentBanks::defaultInstrumentProgram) {
        // The effects bank can be looked up without a test for -1, since selectKit sets the flag
        // only after finding one.
        banks.request(false, selection.playsEffects ? availableEffectsBank() : selection.bank, selection.program);
    }
}

int SongBuilder::availableEffectsBank() const {
    return banks.tonebank[effectsBank] ? effectsBank : banks.tonebank[otherEffectsBank] ? otherEffectsBank : -1;
}
