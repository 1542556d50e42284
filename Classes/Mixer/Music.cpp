// Streams on the mixer's channels and on its classic slot.

#include <algorithm>
#include <utility>

#include "Mixer/Decoders/OggStream.h"
#include "Mixer/Decoders/WavStream.h"
#include "Mixer/Midi/MidiSynth.h"
#include "Mixer/MixerState.h"
#include "Mixer/OutOfMemory.h"

namespace {

_Mix_Music* _ChannelPlayingMusic(int number) {
    const MixChannel* channel = mixer.channel(number);
    return channel ? channel->playingMusic() : nullptr;
}

// The classic slot is asked for its last stream, even when that has ended.
_Mix_Music* musicOn(int channel) {
    return channel == MIX_CHANNEL_CLASSIC ? mixer.classicMusic : _ChannelPlayingMusic(channel);
}

// Null once stopMusic() has taken the slot away, and also when the channel lies outside the array.
MixChannel* slotOf(const _Mix_Music& music) { return music.slot ? mixer.slot(*music.slot) : nullptr; }

// Asks the slots and not the decoder, so a stream that has stopped but whose end is not yet
// reported still counts.
bool _MusicIsPlaying(const _Mix_Music* music) {
    const auto plays = [&](const MixChannel& slot) { return slot.playingMusic() == music; };
    return plays(mixer.classicSlot) || std::any_of(mixer.channels.begin(), mixer.channels.end(), plays);
}

// A channel that has gone over to a sample is left alone, even if its music pointer still names
// this stream.
void _ClearMusic(const _Mix_Music* music) {
    const auto clear = [&](MixChannel& slot) {
        if (!slot.holdsMusic || slot.music != music) return;
        slot.music = nullptr;
        slot.playing = slot.looping = 0;
    };
    clear(mixer.classicSlot);
    std::for_each(mixer.channels.begin(), mixer.channels.end(), clear);
}

// The slot keeps it until the next buffer has reported its end, or until it is cleared.
void stopMusic(_Mix_Music& music) {
    music.decoder->stop();
    music.slot.reset();
    music.fading = MIX_NO_FADING;
}

// What the decoder is to play at, at this step of the fade.
int fadedVolume(const _Mix_Music& music) {
    if (music.fading == MIX_NO_FADING) return music.volume;
    // A fade shorter than one device buffer has no steps. It is silent only until stepFade() ends
    // it at the next buffer.
    if (music.fadeSteps == 0) return 0;
    // Held to the last step, or the unsigned subtraction below could wrap. At a volume of 128,
    // step 3 of 10 gives 38 when fading in and 89 when fading out.
    const unsigned done = std::min(music.fadeStep, music.fadeSteps);
    const uint64_t share = music.fading == MIX_FADING_IN ? done : music.fadeSteps - done;
    return static_cast<int>(music.volume * share / music.fadeSteps);
}

std::optional<int> _StartMusic(int target, bool fadeIn, _Mix_Music* music) {
    MixChannel* slot = mixer.slot(target);
    if (!slot) return {};
    slot->holdsMusic = true;
    slot->chunk = {};
    slot->music = music;
    // A stream has no byte count; 1 and -1 only mark the slot as taken. The passes are counted in
    // musicLoops, which is left as it is, so a stream that loops keeps its count.
    slot->playing = 1;
    slot->looping = -1;
    slot->paused = 0;
    // Must come before the new fade, or a volume lowered halfway by the old one would be kept as
    // the one to restore.
    slot->endFade();
    if (fadeIn) {
        slot->fading = MIX_FADING_IN;
        slot->restoreVolume = std::exchange(slot->volume, 0);
    }
    return target;
}

// A stream that fails is placed all the same, so that the next buffer reports its end.
int _PlayMusicInternal(_Mix_Music& music, int target, double seconds) {
    const MixFading fading = music.fading;  // when it loops, it is itself what is halted here
    target == MIX_CHANNEL_CLASSIC ? Mix_HaltMusic() : Mix_HaltChannel(target);
    music.fading = fading;

    // Set before the start, so that a fade-in does not begin at the volume of the last play.
    music.decoder->setVolume(fadedVolume(music));
    music.decoder->start();
    int result = 0;
    // A decoder that cannot seek is still good for a start at 0; only a later position makes this
    // a failure.
    if (!music.decoder->seek(std::max(seconds, 0.0)) && seconds > 0) {
        result = SDL_SetError("Position not implemented for music type");
        music.decoder->stop();
    }
    // Comes last, since halting the target above may have taken this very stream out of its slot.
    music.slot = _StartMusic(target, fading == MIX_FADING_IN, &music);
    return result;
}

// False when it has faded out.
bool stepFade(_Mix_Music& music) {
    if (music.fading == MIX_NO_FADING) return true;
    // With 3 steps a fade-out plays three buffers at 2/3, 1/3 and 0 of the volume, and the fourth
    // call stops the stream.
    if (music.fadeStep++ >= music.fadeSteps) {
        if (music.fading == MIX_FADING_OUT) {
            stopMusic(music);
            return false;
        }
        music.fading = MIX_NO_FADING;
    }
    music.decoder->setVolume(fadedVolume(music));
    return true;
}

// After begunAnew the stream is playing again from its loop start. After takenAway it must not be
// touched any more.
enum class Pass { goesOn, begunAnew, over, takenAway };

// At the end of its data a stream begins again or stops.
Pass haltOrLoop(_Mix_Music& music, int channel) {
    if (music.decoder->isActive()) return Pass::goesOn;
    MixChannel* slot = slotOf(music);
    // A stream that was stopped has no slot left, and so ends here whatever its loop count was.
    if (!slot || slot->musicLoops == 0) {
        stopMusic(music);
        return Pass::over;
    }
    // -1 is not counted down and so goes on for ever.
    if (slot->musicLoops > 0) --slot->musicLoops;
    _PlayMusicInternal(music, channel, music.loopStartSeconds);
    if (channel != MIX_CHANNEL_CLASSIC && mixer.musicLooping) {
        mixer.musicLooping(&music, channel);
        // Compares pointers only, and looks the channel up again, because the hook may have
        // resized the array or freed the stream.
        if (_ChannelPlayingMusic(channel) != &music) return Pass::takenAway;  // perhaps even freed
    }
    // If the new start or the seek has failed, the decoder is idle, and looping on would achieve
    // nothing.
    return music.decoder->isActive() ? Pass::begunAnew : Pass::over;
}

// Fades move on only while the device mixes the stream; waiting for any other would never end.
void waitForFadeOut(_Mix_Music& music, const DeviceLock& lock) {
    while (music.fading == MIX_FADING_OUT && _MusicIsPlaying(&music)) {
        // Asked again in each round, because the slot may change while the lock is released.
        const MixChannel* slot = slotOf(music);
        const bool mixedByHook =
            mixer.musicMixer.function != music_mixer || (slot == &mixer.classicSlot && mixer.classicMixer.function);
        // In these cases stepFade() is not reached, so the stream is cut off instead of waited
        // for.
        if (!slot || slot->paused || mixedByHook) {
            stopMusic(music);
            _ClearMusic(&music);
        } else {
            lock.letDeviceWork();
        }
    }
}

void _WaitForChannelFade(int number, const DeviceLock& lock) {
    // The stream is waited for first; the loop below is for a fading sample. A paused one is not
    // waited for, as it might never finish.
    if (_Mix_Music* music = musicOn(number)) waitForFadeOut(*music, lock);
    while (Mix_Playing(number) && Mix_FadingChannel(number) == MIX_FADING_OUT && !Mix_Paused(number)) {
        lock.letDeviceWork();
    }
}

void _HaltAllMusic() {
    Mix_HaltMusic();
    // A channel without a stream passes null, which Mix_HaltMusicCh() ignores.
    for (const MixChannel& channel : mixer.channels) Mix_HaltMusicCh(channel.playingMusic());
}

double music_internal_getposition(_Mix_Music* music) { return music ? music->decoder->getPosition() : -1; }

}  // namespace

void open_music(const SDL_AudioSpec& device) {
    const PcmFormat format{device.format, device.channels, device.freq};
    if (WAVStream_Init(format) == 0) mixer.musicDecoders.push_back("WAVE");
    mixer.midiAvailable = MidiSynth_Init(device.freq, device.format, device.channels, device.samples) == 0;
    if (mixer.midiAvailable) mixer.musicDecoders.push_back("MIDISYNTH");
    if (OGG_init(format) == 0) mixer.musicDecoders.push_back("OGG");
    // 1,024 frames at 44,100 Hz make 23 ms. It is at least 1 because the fades divide by it.
    mixer.musicFadeStepMs = std::max(static_cast<int>(device.samples * 1000.0 / device.freq), 1);
}

void close_music() {
    const DeviceLock lock;
    // The streams stop first, while the synthesiser that some of them may use is still open.
    _HaltAllMusic();
    MidiSynth_Close();
    mixer.midiAvailable = false;
    mixer.musicDecoders.clear();
    mixer.musicFadeStepMs = 0;
}

void music_mixer(void*, _Mix_Music* music, uint8_t* buffer, int length, int channel) {
    static std::vector<uint8_t>& work = *new std::vector<uint8_t>;  // only the holder of the device lock comes here

    for (bool justBegun = false;; justBegun = true) {
        // A stream that has just faded out keeps its slot for now; the next buffer finds it
        // stopped and reports its end below.
        if (!stepFade(*music)) return;
        const Pass pass = haltOrLoop(*music, channel);
        if (pass == Pass::takenAway) return;
        if (pass == Pass::over) {
            // The slot is emptied before the hook runs, so the hook can place another stream there
            // without losing it again. The stream is not touched afterwards, as the hook may free
            // it.
            _ClearMusic(music);
            if (channel != MIX_CHANNEL_CLASSIC) return mixer.musicFinished(music, channel);
            if (mixer.classicFinished) mixer.classicFinished();
            return;
        }

        // Whatever the decoder leaves unfilled must be silence, because the whole length is mixed.
        work.assign(length, mixer.device.silence);
        const int unfilled = music->decoder->fill(work.data(), length);
        // The volume counts here a second time, after the decoder has applied it: 64 of 128 halves
        // the sound twice, to a quarter.
        mixThroughEffects(channel, buffer, work.data(), length, music->volume);

        // The next pass follows without a gap, unless a whole pass gave nothing: that would go round for ever.
        const bool emptyPass = unfilled == length && (justBegun || pass == Pass::begunAnew);
        // The order matters: haltOrLoop() may start the next pass, so it is asked only if there is
        // room left to fill. If the stream is over, the next buffer reports it.
        if (unfilled == 0 || emptyPass || haltOrLoop(*music, channel) != Pass::begunAnew) return;
        // If 1,000 of 4,096 bytes are unfilled, the new pass is mixed from byte 3,096 on.
        buffer += length - unfilled;
        length = unfilled;
    }
}

int Mix_FadeInMusicPosCh(_Mix_Music* music, int loops, int fadeMs, int channel, double seconds) {
    if (!mixer.checkOpen()) return -1;
    if (!music) return SDL_SetError("music parameter was NULL");

    const DeviceLock lock;
    // Each play begins at full volume, so another one has to be set after this call.
    music->volume = MIX_MAX_VOLUME;
    music->fading = fadeMs != 0 ? MIX_FADING_IN : MIX_NO_FADING;
    music->fadeStep = 0;
    music->fadeSteps = std::max(fadeMs, 0) / mixer.musicFadeStepMs;
    if (music->decoder->isActive()) stopMusic(*music);
    // Done before a free channel is looked for, so that a stream never sits in two slots.
    _ClearMusic(music);

    const int target = channel == MIX_CHANNEL_ANY ? get_available_channel() : channel;
    if (target == -1) return -1;
    _WaitForChannelFade(target, lock);
    if (target == MIX_CHANNEL_CLASSIC) {
        // The former stream is halted while its slot still names it; from the next line on
        // musicOn() answers with the new one.
        Mix_HaltMusicCh(mixer.classicSlot.playingMusic());
        mixer.classicMusic = music;
    }

    // Any loop start from an earlier play is forgotten; a new one has to be set after this call.
    music->loopStartSeconds = 0;
    const int result = _PlayMusicInternal(*music, target, seconds);
    // Plays become further passes: 0 and 1 give 0, 3 gives 2, a negative number -1. After a
    // failure none are left, so that the next buffer ends the stream instead of looping it.
    if (MixChannel* slot = slotOf(*music)) slot->musicLoops = result != 0 ? 0 : loops < 0 ? -1 : std::max(loops - 1, 0);
    return channel == MIX_CHANNEL_ANY && result == 0 ? target : result;
}

int Mix_FadeInMusicCh(_Mix_Music* music, int loops, int fadeMs, int channel) {
    return Mix_FadeInMusicPosCh(music, loops, fadeMs, channel, 0);
}

int Mix_PlayMusicCh(_Mix_Music* music, int loops, int channel) { return Mix_FadeInMusicCh(music, loops, 0, channel); }

int Mix_HaltMusicCh(_Mix_Music* music) {
    const DeviceLock lock;
    // The slot is cleared at once, so the next buffer finds nothing whose end it could report.
    if (music && _MusicIsPlaying(music)) {
        stopMusic(*music);
        _ClearMusic(music);
    }
    return 0;
}

int Mix_FadeOutMusicCh(int ms, int channel) {
    const DeviceLock lock;
    _Mix_Music* music = musicOn(channel);
    if (!music) {
        channel == MIX_CHANNEL_CLASSIC ? SDL_SetError("No music playing")
                                       : SDL_SetError("No music playing on channel %d", channel);
        return 0;
    }
    // While the device is closed musicFadeStepMs is 0, and the steps below divide by it.
    if (!mixer.checkOpen()) return 0;
    if (ms <= 0) {
        Mix_HaltMusicCh(music);
        return 1;
    }

    // A fade that is under way is carried on from the level it has reached.
    const unsigned steps = (ms - 1) / mixer.musicFadeStepMs + 1;
    // The steps are rounded up: 100 ms in buffers of 23 ms make 5, and even 1 ms makes one.
    if (music->fading == MIX_NO_FADING || music->fadeSteps == 0) {
        music->fadeStep = 0;
    } else {
        const uint64_t done =
            music->fading == MIX_FADING_OUT ? music->fadeStep : music->fadeSteps - music->fadeStep + 1;
        // A fade-out at step 4 of 10 that is now to take 20 goes on from step 8, with 60 percent
        // of the volume left either way.
        music->fadeStep = static_cast<unsigned>(steps * done / music->fadeSteps);
    }
    music->fading = MIX_FADING_OUT;
    // Set last, since the lines above still scale by the old number of steps.
    music->fadeSteps = steps;
    return 1;
}

void Mix_FreeMusic(_Mix_Music* music) {
    if (!music) return;
    // Declared before the lock and so destroyed after it: the decoder is taken down without
    // holding up the device.
    const std::unique_ptr<_Mix_Music> deletedAfterTheLock(music);
    const DeviceLock lock;
    waitForFadeOut(*music, lock);
    Mix_HaltMusicCh(music);
    // Also catches a slot that names the stream but no longer counts as playing it, which the halt
    // above passes over.
    _ClearMusic(music);
    if (mixer.classicMusic == music) mixer.classicMusic = nullptr;
}

MixFading Mix_FadingMusicCh(int channel) {
    const DeviceLock lock;
    const _Mix_Music* music = musicOn(channel);
    return music ? music->fading : MIX_NO_FADING;
}

int Mix_VolumeMusicCh(int volume, int channel) {
    const DeviceLock lock;
    _Mix_Music* music = musicOn(channel);
    if (!music) return -1;
    const int old = music->volume;
    if (volume >= 0) {
        music->volume = std::min(volume, MIX_MAX_VOLUME);
        // During a fade this holds only until the next buffer, where stepFade() sets the faded
        // share again before anything is decoded.
        music->decoder->setVolume(music->volume);
    }
    return old;
}

int Mix_SetMusicPositionCh(double seconds, int channel) {
    const DeviceLock lock;
    _Mix_Music* music = musicOn(channel);
    if (!music) {
        return channel == MIX_CHANNEL_CLASSIC ? SDL_SetError("No music playing on channel %d", channel)
                                              : SDL_SetError("No music playing");
    }
    return music->decoder->seek(seconds) ? 0 : SDL_SetError("Position not implemented for music type");
}

int Mix_RewindMusicCh(int channel) { return Mix_SetMusicPositionCh(0, channel); }

double Mix_GetMusicPositionCh(int channel) {
    const DeviceLock lock;
    return music_internal_getposition(musicOn(channel));
}

int Mix_PlayingMusicCh(int channel) {
    const DeviceLock lock;
    const _Mix_Music* music = musicOn(channel);
    if (!music) return 0;
    const MixChannel* slot = slotOf(*music);
    // Between two passes the decoder is idle until the next buffer restarts it; passes still to
    // come therefore count as playing.
    return (slot && slot->musicLoops != 0) || music->decoder->isActive();
}

int Mix_SetMusicLoops(_Mix_Music* music, int64_t restarts) {
    const DeviceLock lock;
    if (MixChannel* slot = music ? slotOf(*music) : nullptr) {
        // These are restarts, not plays as in Mix_PlayMusicCh(): 1 means two passes in all. A
        // stream without a slot is passed over without an error.
        slot->musicLoops = std::max(static_cast<int32_t>(restarts), -1);
    }
    return 0;
}

int Mix_SetMusicLoopStart(_Mix_Music* music, double seconds) {
    if (!music) return 0;
    const DeviceLock lock;
    // With an unknown duration there is no upper limit.
    if (music->durationMs >= 0) seconds = std::min(seconds, music->durationMs / 1000.0);
    music->loopStartSeconds = std::max(seconds, 0.0);
    return 0;
}

int Mix_SetMusicCMDCh(const char* command, int channel) {
    const DeviceLock lock;
    Mix_HaltMusicCh(musicOn(channel));
    // There is one command for all channels. If there is no memory for the new one, none is left
    // set.
    mixer.musicCommand.reset();
    return !command || hasMemoryFor([&] { mixer.musicCommand = command; }) ? 0 : -1;
}

void Mix_HookMusicCh(MixMusicHook hook, void* userData) {
    const DeviceLock lock;
    // Without a hook the mixer's own function comes back; waitForFadeOut() compares with it to
    // tell who is mixing.
    mixer.musicMixer = {hook ? hook : music_mixer, hook ? userData : nullptr};
}

void* Mix_GetMusicHookDataCh() { return mixer.musicMixer.userData; }

void Mix_HookMusicFinishedCh(void* userData, void (*hook)(void*, _Mix_Music*, int)) {
    const DeviceLock lock;
    // Serves the numbered channels only; the classic slot reports to classicFinished.
    mixer.musicFinished = {hook, userData};
}

void Mix_HookMusicLoopingCh(void (*hook)(_Mix_Music*, int)) {
    const DeviceLock lock;
    // Called in the middle of mixing a buffer, with the stream already started again.
    mixer.musicLooping = hook;
}
