#pragma once

#include <cstdint>

// The audio mixer. It owns the device and mixes, on one array of channels, samples that lie whole in memory ("chunks")
// and streams that are decoded while they play ("music"). Beside the array there is one more place for a stream, the
// classic slot.
//
// Nothing is thrown: a failure leaves its text for SDL_GetError() on the calling thread. Volumes run from 0 to 128, and
// a negative one only asks. One thread calls; hooks and effects run on the device's thread with the device locked, and
// may call the mixer but must not wait for a thread that does.

struct SDL_RWops;
struct SDL_version;

constexpr int MIX_MAX_VOLUME = 128;
constexpr int MIX_INIT_OGG = 0x10;

// In place of a channel number.
constexpr int MIX_CHANNEL_ANY = -1;  // to play: a free one
constexpr int MIX_CHANNEL_ALL = -1;
constexpr int MIX_CHANNEL_POST = -2;  // for effects on the finished mix
constexpr int MIX_CHANNEL_CLASSIC = -666;

enum MixFading { MIX_NO_FADING = 0, MIX_FADING_OUT = 1, MIX_FADING_IN = 2 };
enum MixMusicType { MUS_NONE = 0, MUS_WAV = 2, MUS_MODULE = 3, MUS_MIDI = 4, MUS_OGG = 5, MUS_MP3 = 6, MUS_FLAC = 8 };

struct MixSample {
    bool ownsData = false;
    uint8_t* data = nullptr;  // in the device's format
    int length = 0;           // bytes
    int volume = MIX_MAX_VOLUME;
};

struct _Mix_Music;

// --- the device

int Mix_Init(int flags);  // gives those that are ready
void Mix_Quit();
const SDL_version* Mix_Linked_Version();
int Mix_OpenAudio(int frequency, uint16_t format, int channels, int bufferFrames);  // 0 or -1; opens are counted
int Mix_CloseAudio();                                                               // gives the opens left
int Mix_QuerySpec(int* frequency, uint16_t* format, int* channels);                 // gives the opens
int Mix_AllocateChannels(int count);
int Mix_ReserveChannels(int count);  // the first ones: MIX_CHANNEL_ANY never takes them
int Mix_GetNumChunkDecoders();
const char* Mix_GetChunkDecoder(int index);
int Mix_GetNumMusicDecoders();
const char* Mix_GetMusicDecoder(int index);

using MixBufferHook = void (*)(void* userData, uint8_t* buffer, int length);
void Mix_SetPostMix(MixBufferHook hook, void* userData);
void mixer_callback(void*, uint8_t* buffer, int length);  // what the device calls for each buffer

// --- samples

MixSample* Mix_LoadWAV_RW(SDL_RWops* source, bool freeSource);  // also AIFF, 8SVX, OGG and VOC
// These two neither copy nor convert. The image must be a well-formed WAV file.
MixSample* Mix_QuickLoad_WAV(uint8_t* image);
MixSample* Mix_QuickLoad_RAW(uint8_t* memory, int length);
void Mix_FreeChunk(MixSample* sample);
int Mix_VolumeChunk(MixSample* sample, int volume);
int Mix_GetPlayLength(const MixSample* sample);  // milliseconds
int _Mix_ValidateChunk(MixSample* sample);

// They give the channel, or -1. Loops are further passes, -1 for ever; with ticks above 0 the sample is cut off after
// so many milliseconds.
int Mix_PlayChannelTimed(int channel, MixSample* sample, int loops, int ticks, int startMs);
int Mix_FadeInChannelTimed(int channel, MixSample* sample, int loops, int fadeMs, int ticks, int startMs);

// --- channels. What sets a value gives the old one.

int Mix_ExpireChannel(int channel, int ticks);
int Mix_HaltChannel(int channel);
int Mix_FadeOutChannel(int channel, int ms);  // gives how many began to fade
MixFading Mix_FadingChannel(int channel);
void Mix_Pause(int channel);
void Mix_Resume(int channel);
int Mix_Paused(int channel);
int Mix_Playing(int channel);
int Mix_Volume(int channel, int volume);  // of samples only
MixSample* Mix_GetChunk(int channel);
int Mix_SetLoops(int channel, int loops);
int Mix_SetLoopStart(int channel, int ms);
int Mix_SetPlayPosition(int channel, int ms);
void Mix_ChannelFinished(void* userData, void (*hook)(void* userData, int channel));

// --- groups: the channels that have one tag. In a question -1 means all.

int Mix_GroupChannel(int channel, int tag);
int Mix_GroupChannels(int from, int to, int tag);
int Mix_GroupAvailable(int tag);
int Mix_GroupCount(int tag);
int Mix_GroupOldest(int tag);
int Mix_GroupNewer(int tag);
int Mix_HaltGroup(int tag);
int Mix_FadeOutGroup(int tag, int ms);

// --- effects. A channel loses them when its sample ends. 1, or 0 for a failure.

using MixEffectProcess = void (*)(int channel, void* buffer, int length, void* userData);
using MixEffectDone = void (*)(int channel, void* userData);
int Mix_RegisterEffect(int channel, MixEffectProcess process, MixEffectDone done, void* userData);
int Mix_UnregisterEffect(int channel, MixEffectProcess process);
int Mix_UnregisterAllEffects(int channel);

// --- streams

_Mix_Music* Mix_LoadMUS(const char* path);
_Mix_Music* Mix_LoadMUS_RW(SDL_RWops* source, bool freeSource);
_Mix_Music* Mix_LoadMUSType_RW(SDL_RWops* source, MixMusicType type, bool freeSource);
void Mix_FreeMusic(_Mix_Music* music);  // waits for its fade-out
MixMusicType Mix_GetMusicType(const _Mix_Music* music);
int Mix_GetMusicDuration(const _Mix_Music* music);  // milliseconds; -1: unknown

// Loops are plays here: 0 and 1 both mean once, -1 for ever. They wait for a fade-out on the channel, and give 0 or -1;
// for MIX_CHANNEL_ANY the channel.
int Mix_FadeInMusicPosCh(_Mix_Music* music, int loops, int fadeMs, int channel, double seconds);
int Mix_FadeInMusicCh(_Mix_Music* music, int loops, int fadeMs, int channel);
int Mix_PlayMusicCh(_Mix_Music* music, int loops, int channel);
int Mix_HaltMusicCh(_Mix_Music* music);  // no hook hears of it
int Mix_FadeOutMusicCh(int ms, int channel);
MixFading Mix_FadingMusicCh(int channel);
int Mix_VolumeMusicCh(int volume, int channel);  // the gain is (volume / 128)²; -1 without a stream
int Mix_SetMusicPositionCh(double seconds, int channel);
int Mix_RewindMusicCh(int channel);
double Mix_GetMusicPositionCh(int channel);  // seconds, or -1
int Mix_PlayingMusicCh(int channel);
int Mix_SetMusicLoops(_Mix_Music* music, int64_t restarts);
int Mix_SetMusicLoopStart(_Mix_Music* music, double seconds);
int Mix_SetMusicCMDCh(const char* command, int channel);

using MixMusicHook = void (*)(void* userData, _Mix_Music* music, uint8_t* buffer, int length, int channel);
void Mix_HookMusicCh(MixMusicHook hook, void* userData);  // mixes all streams in place of the mixer
void* Mix_GetMusicHookDataCh();
void Mix_HookMusicFinishedCh(void* userData, void (*hook)(void* userData, _Mix_Music* music, int channel));
void Mix_HookMusicLoopingCh(void (*hook)(_Mix_Music* music, int channel));

// --- the same for the classic slot

int Mix_FadeInMusicPos(_Mix_Music* music, int loops, int fadeMs, double seconds);
int Mix_FadeInMusic(_Mix_Music* music, int loops, int fadeMs);
int Mix_PlayMusic(_Mix_Music* music, int loops);
int Mix_HaltMusic();
int Mix_FadeOutMusic(int ms);
MixFading Mix_FadingMusic();
int Mix_VolumeMusic(int volume);
int Mix_SetMusicPosition(double seconds);
int Mix_RewindMusic();
int Mix_PlayingMusic();
void Mix_PauseMusic();
void Mix_ResumeMusic();
int Mix_PausedMusic();
int Mix_SetMusicCMD(const char* command);
void Mix_HookMusic(MixBufferHook hook, void* userData);
void* Mix_GetMusicHookData();
void Mix_HookMusicFinished(void (*hook)());
inline int Mix_SetSynchroValue(int) { return -1; }  // no kind of stream has one
inline int Mix_GetSynchroValue() { return -1; }

// --- sound fonts: paths between ":" or ";". They are only kept; our synthesiser takes patches.

int Mix_SetSoundFonts(const char* paths);
const char* Mix_GetSoundFonts();
int Mix_EachSoundFont(int (*visit)(const char* path, void* userData), void* userData);
