// The music of the sound manager: environments, fades and loops.

#include <cmath>

#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "Sound/SoundManager.h"
#include "Utils/Screen/ScreenUtils.h"
#include "engine/Audio.h"

using engine::AudioEngine;

namespace {

// The key travels with a tween and comes back in updateTweenAction, where it picks the step to
// run. Both fade-in keys share fadeInAction, so a fade-in and its reversal can't run together.
constexpr const char* fadeOutKey = "fadeoutMusic";
constexpr const char* fadeInKey = "fadeinMusic";
constexpr const char* reversedFadeInKey = "fadeinMusicRev";

constexpr float fullFadeSeconds = 0.5f;
// A fade ends at these marks and doesn't wait for exactly 0 or 1. At full slope the last sixtieth
// of the volume takes 0.5 / 60, about 8 ms.
constexpr float almostSilent = 1.f / 60;
constexpr float almostFull = 59.f / 60;

// Takes the slot by reference and leaves it at noSound, which is how the rest of the code knows a
// slot is empty. An empty slot may be passed.
void stopTrack(int& slot) {
    if (slot != SoundManager::noSound) AudioEngine::stop(slot);
    slot = SoundManager::noSound;
}

}  // namespace

std::string SoundManager::getEnviromentTrackName(SOUND_ENVIROMENT enviroment) {
    switch (enviroment) {
        case SOUND_ENVIROMENT::LOBBY:
            return "zombie_music_lobby_loop";
        case SOUND_ENVIROMENT::BATTLE:
            return "zombie_music_battle_loop";
        default:
            return "";
    }
}

void SoundManager::setSoundEnviroment(SOUND_ENVIROMENT enviroment) {
    // Asking again for the environment that is already set leaves its track playing instead of
    // starting it over.
    if (enviroment == currentSoundEnviroment) return;
    const std::string track = getEnviromentTrackName(enviroment);
    QK_LOG("SFX", "Set sound enviroment : " << (track.empty() ? "NONE" : track));
    setCurrentSoundEnviroment(enviroment, track);
}

// The comparison with the current environment is made when the call runs, not when it is asked
// for.
void SoundManager::setSoundEnviromentNextFrame(SOUND_ENVIROMENT enviroment) {
    QKSingleton<QKCallManager>::instance()->performInNextFrame(
        QKFuncCreate(this, &SoundManager::setSoundEnviroment, enviroment));
}

// The order matters. The fade-out empties the playing slot, without which the fade-in would be
// skipped, and the fade-in reads the track name set just before it. An environment without a track
// gives an empty name: the old music still fades out, and nothing follows it.
void SoundManager::setCurrentSoundEnviroment(SOUND_ENVIROMENT enviroment, const std::string& track) {
    fadeOutPlayingMusic();
    currentSoundEnviroment = enviroment;
    currentTrackName = track;
    fadeInCurrentEnviromentMusic();
}

void SoundManager::stopSoundEnviroment() {
    fadeOutPlayingMusic();
    // With NONE set here, a later request for the same environment counts as a change and starts
    // its music again.
    currentSoundEnviroment = SOUND_ENVIROMENT::NONE;
}

// Follows a change of musicOn from whatever state the fades are in. A track caught while fading in
// turns round at its present volume, so there is no jump: switched off at 0.4, it goes from 0.4 to
// 0 in 0.2 s, and switched on again at 0.1, it climbs from there.
void SoundManager::settingsChanged() {
    const bool fadingIn = fadingInMusicId != noSound;
    if (!musicOn) {
        fadeOutPlayingMusic();
        if (!fadingIn) return;
        fadeInReversed = true;
        runFade(fadeInAction, reversedFadeInKey, AudioEngine::getVolume(fadingInMusicId), 0);
    } else if (fadingIn && fadeInReversed) {
        fadeInReversed = false;
        runFade(fadeInAction, fadeInKey, AudioEngine::getVolume(fadingInMusicId), 1);
    } else if (!fadingIn && playingMusicId == noSound) {
        // Nothing is playing or coming in, so the track remembered in currentTrackName starts from
        // silence.
        fadeInCurrentEnviromentMusic();
    }
}

void SoundManager::fadeOutPlayingMusic() {
    if (playingMusicId == noSound) {
        QK_LOG("SFX", "Requested fade out, but none playing, skip...");
        return;
    }
    // There is one slot for outgoing music, so a track still fading out is cut at once to make
    // room. That also leaves noSound in the slot, which the swap then moves to playingMusicId.
    stopTrack(fadingOutMusicId);
    std::swap(fadingOutMusicId, playingMusicId);
    // The fade can start from 1 because a track enters the playing slot at full volume, and a
    // restart there also uses 1.
    runFade(fadeOutAction, fadeOutKey, 1, 0);
}

void SoundManager::fadeInCurrentEnviromentMusic() {
    if (playingMusicId != noSound) {
        QK_LOG("SFX", "Requested fade in, but music already playing, skip...");
        return;
    }
    if (fadingInMusicId != noSound) {
        QK_LOG("SFX", "Requested fade in, but some music already fading in, abort current fade in and start new...");
        stopTrack(fadingInMusicId);
    }
    // This comes before the test of musicOn, so that even when no new track starts, no tween is
    // left running for the one just stopped.
    stopFadeInAction();
    QK_LOG("SFX", "Fade in, track: " << currentTrackName);
    if (!musicOn || currentTrackName.empty()) return;

    startLoopPlaying("audio/Music/" + currentTrackName + GameUtils::getCompressedMusicFileExt(), 0, &fadingInMusicId);
    // The slot stays empty when the engine can't play the file, and then there is nothing to fade.
    if (fadingInMusicId != noSound) runFade(fadeInAction, fadeInKey, 0, 1);
}

// All fades have the same slope, so one that begins half way is shorter.
void SoundManager::runFade(engine::RefPtr<engine::Tween>& action, const char* key, float from, float to) {
    // The old tween goes first, or two of them would set the volume of the same track by turns.
    stopFade(action);
    // A full fade from 0 to 1 takes 0.5 s, and one from 0.4 to 0 takes 0.4 * 0.5 = 0.2 s.
    action = engine::Tween::create(std::abs(to - from) * fullFadeSeconds, key, from, to);
    runAction(action);
}

void SoundManager::stopFade(engine::RefPtr<engine::Tween>& action) {
    if (action) stopAction(action);
    action = nullptr;
}

void SoundManager::stopAllAction() {
    stopFadeInAction();
    stopFadeOutAction();
}

void SoundManager::updateTweenAction(float value, const std::string& key) {
    if (key == fadeOutKey) {
        stepFadeOut(value);
    } else if (key == fadeInKey) {
        stepFadeIn(value);
    } else if (key == reversedFadeInKey) {
        stepReversedFadeIn(value);
    }
}

void SoundManager::stepFadeOut(float volume) {
    if (fadingOutMusicId == noSound) {
        QK_LOG("SFX", "Update tween action : receive fade out update, but none fading out, skip...");
        // The track can vanish under its fade, for instance when its restart fails, so the tween
        // is ended here.
        stopFadeOutAction();
    } else if (volume >= almostSilent) {
        AudioEngine::setVolume(fadingOutMusicId, volume);
    } else {
        stopTrack(fadingOutMusicId);
        stopFadeOutAction();
        QK_LOG("SFX", "Fading out music finished.");
    }
}

void SoundManager::stepFadeIn(float volume) {
    if (fadingInMusicId == noSound) {
        QK_LOG("SFX", "Update tween action : receive fade in update, but none fading in, skip...");
        stopFadeInAction();
    } else if (volume < almostFull) {
        AudioEngine::setVolume(fadingInMusicId, volume);
    } else {
        if (playingMusicId != noSound) {
            QK_LOG(
                "SFX",
                "Fade in finished : music already playing!!! abort currently playing music, leave only fading in...");
            stopTrack(playingMusicId);
        }
        // The playing slot is empty by now, so the swap both promotes the track and clears the
        // fade-in slot.
        std::swap(playingMusicId, fadingInMusicId);
        // The last step may have come anywhere from 59/60 up, so the volume is set to exactly 1,
        // where a later fade-out begins.
        AudioEngine::setVolume(playingMusicId, 1);
        stopFadeInAction();
        QK_LOG("SFX", "Fading in music finished.");
    }
}

void SoundManager::stepReversedFadeIn(float volume) {
    if (fadingInMusicId == noSound) {
        QK_LOG("SFX", "Update tween action : receive fade in update, but none fading in, skip...");
    } else if (volume >= almostSilent) {
        AudioEngine::setVolume(fadingInMusicId, volume);
        // Only a fade that is still under way leaves here. The other two branches go on to end the
        // tween and clear the flag.
        return;
    } else {
        stopTrack(fadingInMusicId);
        QK_LOG("SFX", "Fading in (reversed) music finished.");
    }
    stopFadeInAction();
    fadeInReversed = false;
}

void SoundManager::loopedMusicFinishCallback(int id, const std::string& filePath) {
    // Tracks are played without the engine's own looping, and this callback starts them again. An
    // id that is in no slot belongs to music that has been let go, so it isn't repeated.
    if (!slotOf(id)) return;
    // The engine forgets the id, and with it the volume, right after this call.
    QKSingleton<QKCallManager>::instance()->performInNextFrame(
        QKFuncCreate(this, &SoundManager::restartTrack, id, filePath, AudioEngine::getVolume(id)));
}

// A frame has passed: the track may be in another slot by now, or stopped.
void SoundManager::restartTrack(int finishedId, const std::string& filePath, float volume) {
    int* slot = slotOf(finishedId);
    // If the fade-in ended during that frame, its final setVolume went to the finished id, and the
    // volume saved before it, say 0.95, is out of date. A track in the playing slot therefore
    // restarts at 1. With no slot left, nothing starts.
    startLoopPlaying(filePath, slot == &playingMusicId ? 1 : volume, slot);
}

// The new id is written into the slot of the old one, so a running fade carries on with the
// restarted track at its next step. On failure the slot is left at noSound.
void SoundManager::startLoopPlaying(const std::string& filePath, float volume, int* slot) {
    if (!slot) return;
    *slot = AudioEngine::play2d(filePath, false, volume);
    if (*slot == noSound) return;
    // Each play has a new id and needs its own callback, or the loop would end after the second
    // round.
    AudioEngine::setFinishCallback(*slot,
                                   [this](int id, const std::string& path) { loopedMusicFinishCallback(id, path); });
}

// Gives the slot itself, so that a caller can replace the id in it. The id must be a real one, as
// noSound would match an empty slot.
int* SoundManager::slotOf(int id) {
    for (int* slot : {&fadingOutMusicId, &fadingInMusicId, &playingMusicId}) {
        if (*slot == id) return slot;
    }
    return nullptr;
}
