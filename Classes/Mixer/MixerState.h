#pragma once

// What the files of the mixer share. The device lock guards all of it.

#include <SDL_audio.h>
#include <SDL_timer.h>

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Mixer/Mixer.h"
#include "Mixer/MusicDecoder.h"

// The thread that holds the lock may take it again, and the device's thread holds it for each buffer.
class DeviceLock {
public:
    DeviceLock() { SDL_LockAudio(); }
    ~DeviceLock() { SDL_UnlockAudio(); }
    DeviceLock(const DeviceLock&) = delete;
    DeviceLock& operator=(const DeviceLock&) = delete;

    void letDeviceWork() const {  // releases it for a while
        SDL_UnlockAudio();
        SDL_Delay(100);
        SDL_LockAudio();
    }
};

struct _Mix_Music {
    MixMusicType type = MUS_NONE;
    std::unique_ptr<MusicDecoder> decoder;
    std::optional<int> slot;  // the channel it was placed on, or the classic slot; none once it is stopped
    MixFading fading = MIX_NO_FADING;
    unsigned fadeStep = 0, fadeSteps = 0;  // device buffers
    int durationMs = -1;
    int volume = MIX_MAX_VOLUME;
    double loopStartSeconds = 0;
};

struct MixEffect {
    MixEffectProcess process;
    MixEffectDone done;  // may be null
    void* userData;
};

struct MixChunkPlayState {
    MixSample* sample = nullptr;  // the caller's
    int position = 0;             // bytes
    uint32_t startTime = 0;
    int fadeVolume = MIX_MAX_VOLUME;  // the loud end of a fade
    uint32_t fadeLengthMs = 0, fadeStartTime = 0;
};

struct MixChannel {
    bool isPlaying() const { return playing > 0 || looping > 0; }
    _Mix_Music* playingMusic() const { return holdsMusic && playing != 0 ? music : nullptr; }
    void endFade() {
        if (fading != MIX_NO_FADING) volume = restoreVolume;
        fading = MIX_NO_FADING;
    }

    bool holdsMusic = false;  // which of the next two counts
    MixChunkPlayState chunk;
    _Mix_Music* music = nullptr;  // the caller's

    int playing = 0;      // bytes left of a sample's pass; 1 while a stream is placed
    uint32_t paused = 0;  // since when; 0: it is not
    int volume = MIX_MAX_VOLUME;
    int restoreVolume = MIX_MAX_VOLUME;  // after a fade
    int looping = 0;                     // further passes of a sample; -1: for ever, and while a stream is placed
    int musicLoops = 0;                  // further passes of a stream; -1: for ever
    int loopStart = 0;                   // bytes into the sample
    int tag = -1;
    uint32_t expire = 0;  // when the sample is cut off; 0: never
    MixFading fading = MIX_NO_FADING;
    std::vector<MixEffect> effects;
};

template <class Function>
struct MixHook {
    template <class... Arguments>
    void operator()(Arguments... arguments) const {
        if (function) function(userData, arguments...);
    }

    Function function = nullptr;
    void* userData = nullptr;
};

void music_mixer(void*, _Mix_Music* music, uint8_t* buffer, int length, int channel);

struct MixerState {
    int channelCount() const { return static_cast<int>(channels.size()); }
    // Null outside the array. A hook may resize it: ask again after calling one.
    MixChannel* channel(int number) { return number >= 0 && number < channelCount() ? &channels[number] : nullptr; }
    MixChannel* slot(int number) { return number == MIX_CHANNEL_CLASSIC ? &classicSlot : channel(number); }
    bool checkOpen() const;  // sets the error when it is not

    int openCount = 0;
    SDL_AudioSpec device{};
    uint32_t (*now)() = SDL_GetTicks;  // milliseconds; tests bring their own
    int musicFadeStepMs = 0;           // 0 while closed
    bool midiAvailable = false;
    std::vector<const char*> chunkDecoders, musicDecoders;

    std::vector<MixChannel> channels;
    int reservedChannels = 0;
    MixChannel classicSlot;
    _Mix_Music* classicMusic = nullptr;  // the one last given to the classic slot
    std::vector<MixEffect> postEffects;

    MixHook<MixBufferHook> postMix, classicMixer;
    MixHook<MixMusicHook> musicMixer{music_mixer};
    MixHook<void (*)(void*, int)> channelFinished;
    MixHook<void (*)(void*, _Mix_Music*, int)> musicFinished;
    void (*classicFinished)() = nullptr;
    void (*musicLooping)(_Mix_Music*, int) = nullptr;

    std::optional<std::string> musicCommand, soundFonts;
};

inline MixerState& mixer = *new MixerState;  // never destroyed: the device may play until the process is gone

// Channels.cpp
int get_available_channel();  // or -1, with the error set
void reportChannelFinished(int channel);
void mixChunkChannel(int channel, uint8_t* buffer, int length, uint32_t now);

// Effects.cpp
extern bool _Mix_effects_max_speed;
void _Mix_InitEffects();
void _Mix_DeinitEffects();
int _Mix_RegisterEffect_locked(int channel, MixEffectProcess process, MixEffectDone done, void* userData);
int _Mix_UnregisterEffect_locked(int channel, MixEffectProcess process);
int _Mix_UnregisterAllEffects_locked(int channel);
// Gives the buffer itself or a changed copy, which the caller frees with SDL_free.
void* Mix_DoEffects(int channel, void* buffer, int length);
void mixThroughEffects(int channel, uint8_t* buffer, uint8_t* sound, int length, int volume);
const uint8_t* _Eff_build_volume_table_u8();  // [volume of 255][sample]
const uint8_t* _Eff_build_volume_table_s8();

// Music.cpp
void open_music(const SDL_AudioSpec& device);
void close_music();

// MusicLoading.cpp
int MIX_string_equals(const char* a, const char* b);
MixMusicType detect_music_format(SDL_RWops* source);
