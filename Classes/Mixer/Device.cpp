// The mixer's device: opening, closing, and the making of one buffer.

#include <SDL_version.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include "Mixer/Decoders/OggStream.h"
#include "Mixer/MixerState.h"

namespace {

constexpr int channelsAtOpen = 8;

int initialised = 0;  // flags of Mix_Init

// An index outside the list gives null, as it does for every index while the list is empty.
const char* nameAt(const std::vector<const char*>& names, int index) {
    return index >= 0 && index < static_cast<int>(names.size()) ? names[index] : nullptr;
}

// Overwrites the whole slot, its effects included, without calling their done callbacks.
void _Mix_InitChannel(MixChannel& channel) { channel = MixChannel(); }

}  // namespace

bool MixerState::checkOpen() const {
    if (openCount == 0) SDL_SetError("Audio device hasn't been opened");
    return openCount > 0;
}

int Mix_Init(int flags) {
    static constexpr std::pair<int, const char*> notBuilt[] = {
        {0x20, "Mixer not built with FluidSynth support"},  {0x01, "Mixer not built with FLAC support"},
        {0x04, "Mixer not built with MOD modplug support"}, {0x02, "Mixer not built with MOD mikmod support"},
        {0x08, "Mixer not built with MP3 support"},
    };
    // Each missing decoder that was asked for sets the error, and a later one in the table
    // replaces an earlier: 0x01 and 0x08 together leave the MP3 message.
    for (const auto& [flag, error] : notBuilt) {
        if (flags & flag) SDL_SetError("%s", error);
    }
    // Ogg is set up only if it is not already. The result holds just the flags that were asked for
    // and are ready, so a caller compares it with its request.
    if ((flags & ~initialised & MIX_INIT_OGG) && Mix_InitOgg() == 0) initialised |= MIX_INIT_OGG;
    return flags & initialised;
}

void Mix_Quit() {
    if (initialised & MIX_INIT_OGG) Mix_QuitOgg();
    mixer.soundFonts.reset();
    initialised = 0;
}

const SDL_version* Mix_Linked_Version() {
    static constexpr SDL_version version{2, 0, 0};
    return &version;
}

int Mix_OpenAudio(int frequency, uint16_t format, int channels, int bufferFrames) {
    // A second opening in the same format and channel count only adds to the count and keeps the
    // running rate and buffer size. Any other closes the device fully first, whatever the count.
    if (mixer.openCount > 0 && format == mixer.device.format && channels == mixer.device.channels) {
        ++mixer.openCount;
        return 0;
    }
    while (mixer.openCount > 0) Mix_CloseAudio();

    SDL_AudioSpec wanted{};
    wanted.freq = frequency;
    wanted.format = format;
    wanted.channels = static_cast<uint8_t>(channels);
    wanted.samples = static_cast<uint16_t>(bufferFrames);
    wanted.callback = mixer_callback;
    // Without a second record we are granted what we ask for, whatever the hardware takes.
    if (SDL_OpenAudio(&wanted, nullptr) < 0) return -1;

    const DeviceLock lock;
    // Copied after the opening because SDL fills in the silence value, which mixer_callback needs.
    mixer.device = wanted;
    open_music(mixer.device);
    mixer.channels.resize(channelsAtOpen);
    _Mix_InitChannel(mixer.classicSlot);
    mixer.classicSlot.holdsMusic = true;
    _Mix_InitEffects();
    mixer.chunkDecoders = {"WAVE", "AIFF", "VOC", "OGG"};
    mixer.openCount = 1;
    // SDL opens a device paused, so the callback starts only here, when the channels and the music
    // are ready.
    SDL_PauseAudio(0);
    return 0;
}

int Mix_CloseAudio() {
    if (mixer.openCount == 0) return 0;
    // Only the close that matches the first opening takes things down. Effects go first, while
    // their channels still exist for the done callbacks, and the channels are cleared once the
    // device's thread has ended. The count stays at 1 until then.
    if (mixer.openCount == 1) {
        for (int channel = 0; channel < mixer.channelCount(); ++channel) Mix_UnregisterAllEffects(channel);
        Mix_UnregisterAllEffects(MIX_CHANNEL_POST);
        close_music();
        Mix_HaltChannel(MIX_CHANNEL_ALL);
        _Mix_DeinitEffects();
        SDL_CloseAudio();  // waits for the device's thread, so never with the lock held
        mixer.channels.clear();
        mixer.chunkDecoders.clear();
    }
    return --mixer.openCount;
}

// Gives how often the device is open. At 0 the caller's variables are left untouched; null
// pointers are skipped.
int Mix_QuerySpec(int* frequency, uint16_t* format, int* channels) {
    if (mixer.openCount == 0) return 0;
    if (frequency) *frequency = mixer.device.freq;
    if (format) *format = mixer.device.format;
    if (channels) *channels = mixer.device.channels;
    return mixer.openCount;
}

int Mix_AllocateChannels(int count) {
    const DeviceLock lock;
    // A negative count changes nothing and just asks for the present number.
    if (count >= 0) {
        // Channels about to vanish are emptied first, so that their effects get the done call:
        // going from 8 to 4 clears 4 to 7. The calls here take the device lock again, so it has to
        // allow nesting.
        for (int channel = count; channel < mixer.channelCount(); ++channel) {
            Mix_UnregisterAllEffects(channel);
            Mix_HaltChannel(channel);
        }
        mixer.channels.resize(count);
    }
    return mixer.channelCount();
}

int Mix_ReserveChannels(int count) {
    const DeviceLock lock;
    // Held within the channels there are: with 8 channels, 10 becomes 8 and -1 becomes 0.
    return mixer.reservedChannels = std::clamp(count, 0, mixer.channelCount());
}

int Mix_GetNumChunkDecoders() { return static_cast<int>(mixer.chunkDecoders.size()); }
const char* Mix_GetChunkDecoder(int index) { return nameAt(mixer.chunkDecoders, index); }
int Mix_GetNumMusicDecoders() { return static_cast<int>(mixer.musicDecoders.size()); }
const char* Mix_GetMusicDecoder(int index) { return nameAt(mixer.musicDecoders, index); }

void Mix_SetPostMix(MixBufferHook hook, void* userData) {
    const DeviceLock lock;
    mixer.postMix = {hook, userData};
}

// Fills one buffer on the device's thread: music first, then the chunks, then the effects and the
// hook that work on the finished mix.
void mixer_callback(void*, uint8_t* buffer, int length) {
    // The sounds are added to what the buffer holds, so it has to start out silent.
    std::memset(buffer, mixer.device.silence, length);

    if (mixer.classicSlot.playing != 0 && !mixer.classicSlot.paused) {
        if (mixer.classicMixer.function) {
            mixer.classicMixer(buffer, length);
        } else {
            mixer.musicMixer(mixer.classicSlot.music, buffer, length, MIX_CHANNEL_CLASSIC);
        }
    }
    for (int number = 0; number < mixer.channelCount(); ++number) {
        const MixChannel& channel = mixer.channels[number];
        if (channel.playingMusic() && !channel.paused) mixer.musicMixer(channel.music, buffer, length, number);
    }
    // Read once, so that all channels of this buffer share the same time.
    const uint32_t now = mixer.now();
    for (int number = 0; number < mixer.channelCount(); ++number) mixChunkChannel(number, buffer, length, now);

    // For this channel the effects work in the buffer itself, so the returned pointer can be
    // ignored.
    Mix_DoEffects(MIX_CHANNEL_POST, buffer, length);
    mixer.postMix(buffer, length);
}
