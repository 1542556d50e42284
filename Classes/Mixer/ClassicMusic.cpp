// The operations on streams, for callers who play one at a time.

#include "Mixer/MixerState.h"

int Mix_FadeInMusicPos(_Mix_Music* music, int loops, int fadeMs, double seconds) {
    // The classic stream has a slot of its own beside the numbered channels. Mix_PlayMusic and
    // Mix_FadeInMusic end up here too, with 0 for what they leave out.
    return Mix_FadeInMusicPosCh(music, loops, fadeMs, MIX_CHANNEL_CLASSIC, seconds);
}

int Mix_FadeInMusic(_Mix_Music* music, int loops, int fadeMs) { return Mix_FadeInMusicPos(music, loops, fadeMs, 0); }
int Mix_PlayMusic(_Mix_Music* music, int loops) { return Mix_FadeInMusic(music, loops, 0); }
int Mix_FadeOutMusic(int ms) { return Mix_FadeOutMusicCh(ms, MIX_CHANNEL_CLASSIC); }
MixFading Mix_FadingMusic() { return Mix_FadingMusicCh(MIX_CHANNEL_CLASSIC); }
int Mix_VolumeMusic(int volume) { return Mix_VolumeMusicCh(volume, MIX_CHANNEL_CLASSIC); }
int Mix_SetMusicPosition(double seconds) { return Mix_SetMusicPositionCh(seconds, MIX_CHANNEL_CLASSIC); }
int Mix_RewindMusic() { return Mix_RewindMusicCh(MIX_CHANNEL_CLASSIC); }
int Mix_PlayingMusic() { return Mix_PlayingMusicCh(MIX_CHANNEL_CLASSIC); }
// Pausing, resuming and asking for the pause share the samples' functions, which accept the
// classic slot as well.
void Mix_PauseMusic() { Mix_Pause(MIX_CHANNEL_CLASSIC); }
void Mix_ResumeMusic() { Mix_Resume(MIX_CHANNEL_CLASSIC); }
int Mix_PausedMusic() { return Mix_Paused(MIX_CHANNEL_CLASSIC); }
int Mix_SetMusicCMD(const char* command) { return Mix_SetMusicCMDCh(command, MIX_CHANNEL_CLASSIC); }

int Mix_HaltMusic() {
    // Halts by stream and not by slot, so the lock must cover the reading of classicMusic, too:
    // otherwise another thread could replace the stream before it is halted.
    const DeviceLock lock;
    return Mix_HaltMusicCh(mixer.classicMusic);
}

void Mix_HookMusic(MixBufferHook hook, void* userData) {
    const DeviceLock lock;
    // Removing the hook drops its user data as well, so Mix_GetMusicHookData gives null
    // afterwards.
    mixer.classicMixer = {hook, hook ? userData : nullptr};
}

void* Mix_GetMusicHookData() { return mixer.classicMixer.userData; }

void Mix_HookMusicFinished(void (*hook)()) {
    const DeviceLock lock;
    mixer.classicFinished = hook;
}
