/*
 * Renders a song into output samples. After start, each call of play works in pieces of at most
 * AUDIO_BUFFER_SIZE frames: renderBuffer handles the events that are due, mixes the voices up to
 * the next event, and the output's converter writes the result. Events change the channels in the
 * shared setup; a note takes an instrument from the banks and a voice from the pool, whose pitch
 * and level are then derived from its channel. The output must be opened before start, as its
 * buffer size and rate are used throughout.
 */
#include "Mixer/Midi/SynthPlayer.h"

#include <algorithm>

#include "Mixer/Midi/SynthMessages.h"

namespace {

// The first variation bank spreads its notes out.
int variedPanning(int panning, int program, int note, int velocity) {
    // Loud notes go further right: velocity 96 or more adds 64 to half the panning, at most 64 +
    // 63 = 127.
    if (program < 21) return std::clamp(velocity - 32, 0, 64) + panning / 2;
    // Note 60 at velocity 100 shifts by 4 + 3 = 7, so a panning of 64 becomes 57 and one of 0
    // becomes 7.
    const int shift = note % 8 + velocity / 32;
    return std::clamp(panning >= 64 ? panning - shift : panning + shift, 0, 127);
}

}  // namespace

template <class Act>
void SynthPlayer::forVoicesOf(int channel, Act act) {
    // Dying and released voices are visited too, so each act must check the state where it
    // matters.
    for (SynthVoice& voice : voices) {
        if (voice.state != SynthVoice::free && voice.channel == channel) act(voice);
    }
}

void SynthPlayer::start(const SynthSong& toPlay) {
    // Must come before setAmplification, which would otherwise update levels for voices of the
    // previous song.
    for (SynthVoice& voice : voices) voice.state = SynthVoice::free;
    for (SynthChannel& channel : setup.channels) channel.reset(banks.getDefaultProgram());
    // Sets masterVolume anew, as the previous song may have changed it by an event.
    setAmplification(amplification);
    // Long enough for any span, since play never asks renderBuffer for more frames than this.
    resample_buffer.resize(output.AUDIO_BUFFER_SIZE);
    song = &toPlay;
    nextEvent = 0;
    currentFrame = 0;
    cutNotes = lostNotes = 0;
}

void SynthPlayer::setAmplification(int percent) {
    amplification = std::clamp(percent, 0, 800);
    // 100 percent gives 0.5, and the initial 30 gives 0.15. This replaces the factor of an earlier
    // masterVolume event.
    masterVolume = amplification / 100.0 * 0.5;
    for (SynthVoice& voice : voices) {
        if (voice.state != SynthVoice::free) updateLevel(voice);
    }
}

void SynthPlayer::play(uint8_t* buffer, int frames) {
    while (song && frames > 0) {
        const int count = std::min(frames, output.AUDIO_BUFFER_SIZE);
        if (!renderBuffer(count)) {
            synthMessage("Playing time: ~%d seconds", static_cast<int>(currentFrame / output.rate + 2));
            synthMessage("Notes cut: %d", cutNotes);
            synthMessage("Notes lost totally: %d", lostNotes);
            return stop();
        }
        output.s32tobuf(buffer, common_buffer.data(), count * output.num_ochannels);
        buffer += count * output.num_ochannels * output.bytesPerSample;
        frames -= count;
    }
}

bool SynthPlayer::renderBuffer(int frames) {
    // All voices are mixed into this one buffer, so it has to start silent.
    common_buffer.assign(frames * output.num_ochannels, 0);
    for (int done = 0; done < frames;) {
        // There is no check against the end of the events: the song must close with endOfSong,
        // which returns before nextEvent can pass it.
        for (; song->events[nextEvent].time <= currentFrame; ++nextEvent) {
            if (song->events[nextEvent].type == SynthEvent::endOfSong) return false;
            handle(song->events[nextEvent]);
        }
        // The next event now lies in the future, so the span is at least 1 and the loop advances.
        // With 512 frames to fill and an event 100 frames away, the spans are 100 and then up to
        // 412, which starts a note on its exact frame.
        const int span =
            static_cast<int>(std::min<int64_t>(song->events[nextEvent].time - currentFrame, frames - done));
        for (SynthVoice& voice : voices) {
            if (voice.state == SynthVoice::free) continue;
            voice.mixInto(&common_buffer[done * output.num_ochannels], span, resample_buffer.data());
        }
        done += span;
        currentFrame += span;
    }
    return true;
}

void SynthPlayer::handle(const SynthEvent& event) {
    SynthChannel& channel = setup.channels[event.channel];
    const auto forEachVoice = [&](auto act) { forVoicesOf(event.channel, act); };
    // Only voices whose key is still down; sustained and released ones of the same note are left
    // alone.
    const auto forPressedKey = [&](int note, auto act) {
        forEachVoice([&](SynthVoice& voice) {
            if (voice.state == SynthVoice::on && voice.note == note) act(voice);
        });
    };

    switch (event.type) {
        case SynthEvent::noteOn:
            // A velocity of 0 means a release, as MIDI has it. Both ways add the transposition, so
            // that the release finds the voice under the note it was started with.
            if (event.b != 0) return noteOn(event.channel, event.a + channel.transpose, event.b);
            [[fallthrough]];
        case SynthEvent::noteOff:
            return forPressedKey(event.a + channel.transpose, [&](SynthVoice& voice) { release(voice); });
        case SynthEvent::keyPressure:
            return forPressedKey(event.a, [&](SynthVoice& voice) {
                voice.velocity = event.b;
                updateLevel(voice);
            });
        case SynthEvent::volume:
        case SynthEvent::expression:
            (event.type == SynthEvent::volume ? channel.volume : channel.expression) = event.a;
            return forEachVoice([&](SynthVoice& voice) {
                if (voice.isHeld()) updateLevel(voice);
            });
        case SynthEvent::sustain:
            // Must be stored first, because release reads it: a change from 127 to 64 leaves the
            // sustained voices as they are, and only 0 finishes them.
            channel.sustain = event.a;
            return forEachVoice([&](SynthVoice& voice) {
                if (voice.state == SynthVoice::sustained) release(voice);
            });
        case SynthEvent::pitchWheel:
            // Two seven-bit halves, the low one first: 0 and 64 make 8192.
            channel.pitchBend = event.a + 128 * event.b;
            return forEachVoice([&](SynthVoice& voice) { updatePitch(voice); });
        case SynthEvent::allSoundsOff:
            // Ignores the pedal, unlike allNotesOff, which goes through release and so may leave
            // voices sustained.
            return forEachVoice([](SynthVoice& voice) { voice.state = SynthVoice::dying; });
        case SynthEvent::allNotesOff:
            return forEachVoice([&](SynthVoice& voice) {
                if (voice.state == SynthVoice::on) release(voice);
            });
        case SynthEvent::resetControllers:
            return channel.resetControllers();
        case SynthEvent::pan:
            // Read when a note starts, so voices that already sound keep their place.
            channel.panning = event.a;
            break;
        case SynthEvent::program:
            // Only a drum set may lie beyond 127, and the channel may have been set up anew by a file read since.
            if (channel.kit != melodicKit) {
                // On a drum channel the program chooses the drum set, which findInstrument looks
                // up by bank.
                channel.bank = event.a;
            } else if (event.a < midiValues) {
                channel.program = event.a;
            }
            break;
        case SynthEvent::pitchSensitivity:
            channel.pitchSensitivity = event.a;
            break;
        case SynthEvent::toneBank:
            channel.bank = event.a;
            break;
        case SynthEvent::toneKit:
            // The effects bank is played as a melodic kit with effectsBank set; any other kit
            // clears that again.
            channel.kit = event.a == effectsBankKit ? melodicKit : event.a;
            channel.effectsBank = event.a == effectsBankKit ? effectsBank : 0;
            break;
        case SynthEvent::masterVolume:
            // The divisor is 16384 * 100, for a 14-bit value and a percentage: 16383 at 30 percent
            // gives just under 0.15. Sounding voices take it up at their next updateLevel.
            masterVolume = (event.a + 128 * event.b) * amplification / 1'638'400.0 * 0.5;
            break;
        case SynthEvent::harmonicContent:
            channel.harmonicContent = event.a;
            break;
        case SynthEvent::releaseTime:
            channel.releaseTime = event.a;
            break;
        case SynthEvent::attackTime:
            channel.attackTime = event.a;
            break;
        case SynthEvent::brightness:
            channel.brightness = event.a;
            break;
        case SynthEvent::reverberation:
            channel.reverberation = event.a;
            break;
        case SynthEvent::chorusDepth:
            channel.chorusDepth = event.a;
            break;
        case SynthEvent::empty:
        case SynthEvent::tempo:
        // The events are already timed in frames, so a tempo has nothing left to do, and
        // renderBuffer stops at endOfSong before calling this.
        case SynthEvent::endOfSong:
            break;
    }
}

void SynthPlayer::noteOn(int channel, int note, int velocity) {
    // The note serves as an index into freq_table and the banks from here on.
    if (note < 0 || note >= midiValues) return;  // transposed off the keyboard
    // A repeated note replaces the old one in whatever state it is. The old voice isn't free yet,
    // so the new note needs another.
    forVoicesOf(channel, [&](SynthVoice& voice) {
        if (voice.note == note) voice.state = SynthVoice::dying;
    });
    const auto unused = std::find_if(voices.begin(), voices.end(),
                                     [](const SynthVoice& voice) { return voice.state == SynthVoice::free; });
    if (SynthVoice* voice = unused != voices.end() ? &*unused : stealVoice())
        startVoice(*voice, channel, note, velocity);
}

void SynthPlayer::release(SynthVoice& voice) const {
    if (setup.channels[voice.channel].sustain != 0) {
        voice.state = SynthVoice::sustained;
    } else {
        voice.finish();
    }
}

// Takes the softest voice whose key is up, the later one of equals. Held and dying voices are
// never taken; without a candidate the new note is lost and the result is null.
SynthVoice* SynthPlayer::stealVoice() {
    SynthVoice* softest = nullptr;
    for (SynthVoice& voice : voices) {
        if (voice.state != SynthVoice::sustained && voice.state != SynthVoice::off) continue;
        if (!softest || voice.getLoudness() <= softest->getLoudness()) softest = &voice;
    }
    ++(softest ? cutNotes : lostNotes);
    // Freed here because startVoice may still give up, and because its search for rivals must not
    // meet the old sample.
    if (softest) softest->state = SynthVoice::free;
    return softest;
}

const PatchInstrument* SynthPlayer::findInstrument(const SynthChannel& channel, int note) const {
    if (channel.kit == melodicKit) return banks.find(false, channel.bank, channel.program);
    // XG drums are looked up by their mapped set and note first; where no instrument is loaded
    // there, the ordinary drum set is used.
    if (setup.xgMode) {
        const Drum mapped = banks.mapXgDrum(channel.kit, {channel.bank, note});
        const std::unique_ptr<InstrumentBank>& set = banks.drumset[mapped.set];
        if (set && (*set)[mapped.note].instrument) return (*set)[mapped.note].instrument.get();
    }
    return banks.find(true, channel.bank, note);
}

void SynthPlayer::startVoice(SynthVoice& voice, int channelNumber, int note, int velocity) {
    const SynthChannel& channel = setup.channels[channelNumber];
    const bool drums = channel.kit != melodicKit;
    const PatchInstrument* instrument = findInstrument(channel, note);
    // Giving up here or below leaves the voice free for the next note.
    if (!instrument) return;
    if (const size_t count = instrument->layers[0].left.size(); drums && !instrument->extended && count != 1) {
        synthMessage("Strange: percussion instrument with %d samples!", static_cast<int>(count));
    }
    // An instrument with a fixed note sounds at that pitch whatever key is played.
    const int heardNote = instrument->fixedNote != 0 ? instrument->fixedNote : note;
    const PatchSample* sample = instrument->sampleFor(velocity, freq_table[heardNote]);
    if (!sample) return;

    // Samples of one non-zero exclusive class silence each other within a channel, as a closed
    // hi-hat does an open one. Done before voice.start, while the new voice is still free and so
    // isn't its own rival.
    forVoicesOf(channelNumber, [&](SynthVoice& other) {
        const PatchSample& rival = other.getSample();
        if (sample->exclusiveClass != 0 && rival.exclusiveClass == sample->exclusiveClass && rival.fixedNote != 0) {
            other.state = SynthVoice::dying;
        }
    });
    voice.start(*sample, freq_table[heardNote], output);
    voice.channel = channelNumber;
    voice.note = drums ? heardNote : note;
    voice.velocity = velocity;
    // -1 means that the channel has no panning of its own.
    voice.panning = channel.panning != -1 ? channel.panning : sample->panning;
    if (channel.variationBank == 1) voice.panning = variedPanning(voice.panning, channel.program, voice.note, velocity);
    // Both updates read the voice's channel and sample, and updateLevel also the velocity, so they
    // come after these are set. updateLevel may also replace the panning, for a drum with its own.
    updatePitch(voice);
    updateLevel(voice);
}

void SynthPlayer::updatePitch(SynthVoice& voice) const {
    const SynthChannel& channel = setup.channels[voice.channel];
    // Zero at the centre of the wheel, whatever the sensitivity.
    voice.setPitchBend(channel.pitchSensitivity * (channel.pitchBend - SynthChannel::bendCentre));
}

void SynthPlayer::updateLevel(SynthVoice& voice) const {
    const SynthChannel& channel = setup.channels[voice.channel];
    int volume = channel.volume;
    if (const int drum = voice.getSample().fixedNote; drum != 0 && channel.kit != melodicKit) {
        // A drum's own volume stands in for the channel's; -1 means it has none. Expression still
        // applies to both.
        if (const int own = setup.drumvolume[voice.channel][drum]; own != -1) volume = own;
        if (const int own = setup.drumpanpot[voice.channel][drum]; own != -1) voice.panning = own;
    }
    // With all three factors at 1 this is 127 * 127 = 16129; the cast drops the fraction.
    const int base =
        static_cast<int>(velocityCurve[voice.velocity] * 127 * vol_table[volume] * 127 * vol_table[channel.expression]);
    voice.setLevel(base * voice.getSample().volume * masterVolume);
}
