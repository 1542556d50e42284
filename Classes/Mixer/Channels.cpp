// The mixer's channels, and samples on them.

#include <algorithm>
#include <utility>

#include "Mixer/MixerState.h"

namespace {

// Single precision on purpose: 500 ms of 44,100 Hz stereo are 88,200 bytes with it, 88,196 in a wider product.
float bytesPerMs() {
    // The factor 0.125 turns bits into bytes: 16-bit stereo at 44,100 Hz gives 16 * 0.125 * 88,200
    // / 1000 = 176.4.
    const SDL_AudioSpec& device = mixer.device;
    return SDL_AUDIO_BITSIZE(device.format) * 0.125f * static_cast<float>(device.channels * device.freq) / 1000.f;
}

int offsetOf(int ms) {
    const int frameSize = SDL_AUDIO_BITSIZE(mixer.device.format) / 8 * mixer.device.channels;
    // A negative time becomes 0. The upper bound is the largest float below 2^31, so the cast to
    // int can't overflow.
    const int bytes = static_cast<int>(std::clamp(bytesPerMs() * static_cast<float>(ms), 0.f, 2147483520.f));
    // Rounds down to a whole frame; from the middle of one, the bytes would be read as the wrong
    // samples or channels.
    return bytes - bytes % frameSize;
}

// Rounds down too, so a time may not survive the way there and back: at 176.4 bytes per ms, 1 ms
// becomes offset 176, which reads as 0 ms.
int msOf(int offset) { return static_cast<int>(static_cast<float>(offset) / bytesPerMs()); }

// 0 stands for no time limit, which is what zero or negative ticks ask for.
uint32_t expiryAfter(int ticks) { return ticks > 0 ? mixer.now() + ticks : 0; }

// Acts on one channel, or on all for MIX_CHANNEL_ALL, and adds up the results.
template <class Act>
int sumOver(int channel, Act act) {
    // Some callers, such as Mix_Volume, hold the lock already, so it must be possible to take it
    // twice in one thread.
    const DeviceLock lock;
    if (channel != MIX_CHANNEL_ALL) return mixer.channel(channel) ? act(mixer.channels[channel], channel) : 0;
    int sum = 0;
    for (int number = 0; number < mixer.channelCount(); ++number) sum += act(mixer.channels[number], number);
    return sum;
}

// The same where the classic slot may be meant, too.
template <class Act>
int sumOverSlots(int channel, Act act) {
    const DeviceLock lock;
    // The classic slot lies outside mixer.channels, so MIX_CHANNEL_ALL doesn't reach it.
    if (channel == MIX_CHANNEL_CLASSIC) return act(mixer.classicSlot);
    return sumOver(channel, [&](MixChannel& slot, int) { return act(slot); });
}

// Null with the error set.
MixChannel* busyChannel(int number, bool needsSample) {
    MixChannel* channel = mixer.channel(number);
    if (!channel) {
        SDL_SetError("Invalid channel specified");
    } else if ((channel->playing == 0 && channel->looping == 0) || (needsSample && channel->holdsMusic)) {
        SDL_SetError("Channel not playing");
        return nullptr;
    }
    // Also the way out for an invalid number, where the pointer is null.
    return channel;
}

// None for a negative time, which only asks.
std::optional<int> offsetInside(const MixSample& sample, int ms) {
    if (ms < 0) return {};
    const int offset = offsetOf(ms);
    // An offset equal to the length is already outside, as nothing would be left to play.
    if (offset < sample.length) return offset;
    SDL_SetError("Position out of range!");
    return {};
}

void moveTo(MixChannel& channel, int offset) {
    // Position and playing, both in bytes, add up to the sample's length. The mixing keeps this by
    // moving both by the same size.
    channel.chunk.position = offset;
    channel.playing = channel.chunk.sample->length - offset;
}

// Expects a sample that _Mix_ValidateChunk has accepted. Returns the channel used, or -1 when
// MIX_CHANNEL_ANY finds none free.
int _Mix_SetupChunk(int number, MixSample* sample, int loops, int ticks, int fadeMs, int startMs) {
    const DeviceLock lock;
    if (number == MIX_CHANNEL_ANY) number = get_available_channel();
    if (mixer.channel(number) && mixer.channel(number)->isPlaying()) reportChannelFinished(number);
    // Looked up only after the finish hook has run, in case the hook changes the channels.
    MixChannel* channel = mixer.channel(number);
    if (!channel) return number;

    Mix_HaltMusicCh(channel->playingMusic());
    channel->endFade();
    channel->holdsMusic = false;
    channel->music = nullptr;
    channel->chunk.sample = sample;
    channel->chunk.startTime = mixer.now();
    const int offset = offsetOf(startMs);
    // A start beyond the end falls back to 0. Later loops return to this offset as well, not to
    // the sample's beginning.
    channel->loopStart = offset < sample->length ? offset : 0;
    moveTo(*channel, channel->loopStart);
    channel->looping = loops;
    channel->expire = expiryAfter(ticks);
    channel->paused = 0;
    if (fadeMs != 0) {
        channel->fading = MIX_FADING_IN;
        // The channel goes silent, and its volume so far becomes both the goal of the fade and the
        // value to restore.
        channel->chunk.fadeVolume = channel->restoreVolume = std::exchange(channel->volume, 0);
        channel->chunk.fadeStartTime = mixer.now();
        channel->chunk.fadeLengthMs = fadeMs;
    }
    return number;
}

// The state is cleared before the hook is told, so the hook can start a new sample on this very
// channel without having it wiped afterwards.
void cutOff(MixChannel& channel, int number) {
    channel.endFade();
    channel.playing = channel.looping = 0;
    channel.expire = 0;
    reportChannelFinished(number);
}

void stepFade(MixChannel& channel, int number, uint32_t now) {
    const MixChunkPlayState& chunk = channel.chunk;
    const uint32_t elapsed = now - chunk.fadeStartTime;
    const bool out = channel.fading == MIX_FADING_OUT;
    // With a volume of 128 and a fade of 1000 ms, 250 ms in, a fade-in stands at 32 and a fade-out
    // at 96. A length of 0 never gets to the division.
    if (elapsed < chunk.fadeLengthMs) {
        // 64 bits, so that volume times milliseconds doesn't overflow in a long fade.
        const uint64_t share = out ? chunk.fadeLengthMs - elapsed : elapsed;
        channel.volume = static_cast<int>(chunk.fadeVolume * share / chunk.fadeLengthMs);
    } else if (out) {
        cutOff(channel, number);
    } else {
        channel.endFade();
    }
}

MixChannel* runningChunkChannel(int number) {
    MixChannel* channel = mixer.channel(number);
    return channel && !channel->holdsMusic && !channel->paused ? channel : nullptr;
}

}  // namespace

int get_available_channel() {
    // Reserved channels are passed over, so they are used only when asked for by number. A paused
    // channel still has bytes to play and counts as taken.
    for (int number = mixer.reservedChannels; number < mixer.channelCount(); ++number) {
        if (mixer.channels[number].playing <= 0) return number;
    }
    return SDL_SetError("No free channels available");
}

void reportChannelFinished(int channel) {
    // Call this with the lock held, since Mix_ChannelFinished may replace the hook from another
    // thread. The effects go after the hook, so each sound has to register its own.
    mixer.channelFinished(channel);
    _Mix_UnregisterAllEffects_locked(channel);
}

void mixChunkChannel(int number, uint8_t* buffer, int length, uint32_t now) {
    MixChannel* channel = runningChunkChannel(number);
    if (!channel) return;
    // Checked once per buffer, so a sound may outlast its limit by up to a buffer. Expiry goes
    // before a fade.
    if (channel->expire != 0 && channel->expire < now) {
        cutOff(*channel, number);
    } else if (channel->fading != MIX_NO_FADING) {
        stepFade(*channel, number, now);
    }

    // The hook of a sample that ends may start the next one, which then fills the rest of the buffer.
    while (length > 0 && (channel = runningChunkChannel(number)) && channel->playing > 0) {
        const MixSample& sample = *channel->chunk.sample;
        uint8_t* piece = sample.data + channel->chunk.position;
        // With 1000 bytes left and a buffer of 4096, this round mixes 1000, and the next ones fill
        // the other 3096 from the loop or from a sample the hook has started.
        const int size = std::min(channel->playing, length);
        channel->chunk.position += size;
        channel->playing -= size;
        if (channel->playing == 0 && channel->looping != 0) {
            // A negative count is never reduced and loops for good; a count of 2 plays the sample
            // three times in all.
            if (channel->looping > 0) --channel->looping;
            moveTo(*channel, channel->loopStart);
        }
        // Read after a loop has refilled playing, so it is true only when no loops are left.
        const bool ended = channel->playing == 0;

        // The two volumes multiply: 64 for the sample and 64 for the channel, out of 128, give 32.
        mixThroughEffects(number, buffer, piece, size, sample.volume * channel->volume / MIX_MAX_VOLUME);
        buffer += size;
        length -= size;
        // Has to follow the mixing: it removes the effects that the last piece still goes through,
        // and the hook may free the sample that the piece points into.
        if (ended) reportChannelFinished(number);
    }
}

void Mix_FreeChunk(MixSample* sample) {
    if (!sample) return;
    {
        const DeviceLock lock;
        for (MixChannel& channel : mixer.channels) {
            if (channel.holdsMusic || channel.chunk.sample != sample) continue;
            // Stops the channel without calling the finish hook.
            channel.playing = channel.looping = 0;
            channel.chunk.sample = nullptr;
        }
    }
    // No channel refers to the sample any more, so the lock isn't needed here.
    if (sample->ownsData) SDL_free(sample->data);
    delete sample;
}

int Mix_VolumeChunk(MixSample* sample, int volume) {
    const DeviceLock lock;
    // A negative volume only asks. Otherwise the old volume is returned and the new one capped at
    // the maximum.
    return volume < 0 ? sample->volume : std::exchange(sample->volume, std::min(volume, MIX_MAX_VOLUME));
}

int Mix_GetPlayLength(const MixSample* sample) { return msOf(sample->length); }

int _Mix_ValidateChunk(MixSample* sample) {
    if (!sample) {
        SDL_SetError("Tried to play a NULL chunk");
        return 0;
    }
    const DeviceLock lock;
    const int frameSize = (SDL_AUDIO_BITSIZE(mixer.device.format) == 16 ? 2 : 1) * mixer.device.channels;
    // Shortens the sample itself to whole frames: in 16-bit stereo, 10 bytes become 8, while 3
    // become 0 and are refused below.
    if (frameSize > 0) sample->length -= sample->length % frameSize;
    if (sample->length > 0) return 1;
    SDL_SetError("Tried to play a chunk with a bad frame");
    return 0;
}

int Mix_PlayChannelTimed(int channel, MixSample* sample, int loops, int ticks, int startMs) {
    return Mix_FadeInChannelTimed(channel, sample, loops, 0, ticks, startMs);
}

int Mix_FadeInChannelTimed(int channel, MixSample* sample, int loops, int fadeMs, int ticks, int startMs) {
    return _Mix_ValidateChunk(sample) ? _Mix_SetupChunk(channel, sample, loops, ticks, fadeMs, startMs) : -1;
}

int Mix_ExpireChannel(int which, int ticks) {
    // Returns how many channels were set.
    return sumOver(which, [&](MixChannel& channel, int) {
        channel.expire = expiryAfter(ticks);
        return 1;
    });
}

int Mix_HaltChannel(int which) {
    return sumOver(which, [](MixChannel& before, int number) {
        if (before.holdsMusic) {
            Mix_HaltMusicCh(before.playingMusic());
        } else if (before.playing != 0) {
            reportChannelFinished(number);
        }
        // Looked up again, as the hook may have changed the channels. The clearing comes after the
        // hook, so a sample that it starts here is stopped as well.
        if (MixChannel* channel = mixer.channel(number)) {
            channel->playing = channel->looping = 0;
            channel->expire = 0;
            channel->endFade();
        }
        return 0;
    });
}

int Mix_FadeOutChannel(int which, int ms) {
    return sumOver(which, [&](MixChannel& channel, int number) {
        // Idle, silent and already fading channels are left alone and not counted in the result.
        if (channel.playing == 0 || channel.volume <= 0 || channel.fading == MIX_FADING_OUT) return 0;
        if (channel.holdsMusic) {
            Mix_FadeOutMusicCh(ms, number);
            return 1;
        }
        // In a fade-in, volume is only partway up and restoreVolume already holds the full one,
        // which must not be overwritten.
        if (channel.fading == MIX_NO_FADING) channel.restoreVolume = channel.volume;
        channel.fading = MIX_FADING_OUT;
        // Fades from the present volume, so breaking off a fade-in makes no jump.
        channel.chunk.fadeVolume = channel.volume;
        channel.chunk.fadeLengthMs = ms;
        channel.chunk.fadeStartTime = mixer.now();
        return 1;
    });
}

MixFading Mix_FadingChannel(int number) {
    const DeviceLock lock;
    const MixChannel* channel = mixer.channel(number);
    return channel ? channel->fading : MIX_NO_FADING;
}

void Mix_Pause(int which) {
    sumOverSlots(which, [](MixChannel& slot) {
        if (slot.playing > 0) slot.paused = std::max(mixer.now(), 1u);  // the clock begins at 0
        return 0;
    });
}

void Mix_Resume(int which) {
    sumOverSlots(which, [](MixChannel& slot) {
        if (slot.playing <= 0 || !slot.paused) return 0;
        // Moves the limit by the length of the pause: paused at 1000 and resumed at 4000, a limit
        // of 5000 becomes 8000.
        if (slot.expire != 0) slot.expire += mixer.now() - slot.paused;
        slot.paused = 0;
        return 0;
    });
}

int Mix_Paused(int which) {
    return sumOverSlots(which, [](const MixChannel& slot) { return slot.paused ? 1 : 0; });
}

int Mix_Playing(int which) {
    return sumOverSlots(which, [](const MixChannel& slot) { return slot.isPlaying() ? 1 : 0; });
}

int Mix_Volume(int which, int volume) {
    // Held over both steps, so that the sum and the channel count belong together.
    const DeviceLock lock;
    const int sum = sumOver(which, [&](MixChannel& channel, int) {
        return volume < 0 ? channel.volume : std::exchange(channel.volume, std::min(volume, MIX_MAX_VOLUME));
    });
    // For all channels the result is their average; max avoids a division by zero when there are
    // none.
    return which == MIX_CHANNEL_ALL ? sum / std::max(mixer.channelCount(), 1) : sum;
}

MixSample* Mix_GetChunk(int number) {
    const DeviceLock lock;
    const MixChannel* channel = mixer.channel(number);
    // A sample that has played to its end is still returned, until it is freed or another takes
    // the channel.
    return channel && !channel->holdsMusic ? channel->chunk.sample : nullptr;
}

int Mix_SetLoops(int number, int loops) {
    const DeviceLock lock;
    MixChannel* channel = busyChannel(number, false);
    return channel ? std::exchange(channel->looping, loops) : -1;
}

int Mix_SetLoopStart(int number, int ms) {
    const DeviceLock lock;
    MixChannel* channel = busyChannel(number, true);
    if (!channel) return -1;
    const int old = channel->loopStart;
    // Takes effect at the next loop, not at once. A negative or too late time keeps the old start,
    // and the old start is returned in either case.
    channel->loopStart = offsetInside(*channel->chunk.sample, ms).value_or(old);
    return msOf(old);
}

int Mix_SetPlayPosition(int number, int ms) {
    const DeviceLock lock;
    MixChannel* channel = busyChannel(number, true);
    if (!channel) return -1;
    const int old = channel->chunk.position;
    // Moving to the old offset changes nothing, because playing comes out as it was.
    moveTo(*channel, offsetInside(*channel->chunk.sample, ms).value_or(old));
    return msOf(old);
}

void Mix_ChannelFinished(void* userData, void (*hook)(void*, int)) {
    const DeviceLock lock;
    // Hook and user data change together under the lock, so the mixing never pairs one with the
    // other's predecessor.
    mixer.channelFinished = {hook, userData};
}
