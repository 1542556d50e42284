#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>

#include "QK/Observer/AppStateProtocol.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "QK/QKSingleton.h"
#include "engine/Actions.h"
#include "engine/Event.h"
#include "engine/Node.h"

enum class SOUND_ENVIROMENT : int { NONE = 0, LOBBY = 1, BATTLE = 2 };

// Everything that the game plays goes through here: effects by name, and one looped track for each environment. It is
// an invisible node, because its fades are actions: they stand still until the launcher has put it into the scene.
// Main thread only.
class SoundManager : public QKSingleton<SoundManager>,
                     public QKCallableProtocol,
                     public engine::Node,
                     public engine::TweenDelegate,
                     public AppStateProtocol,
                     public UpdateStaticAmfProtocol {
public:
    static constexpr int noSound = -1;  // in place of an audio id

    SoundManager();
    ~SoundManager() override;

    // The player's switches. They are read from the settings and never written there.
    static bool isSwitchedOn(const char* key);  // "musicOn" or "soundOn"; on until the player says otherwise
    void updateSettings();
    void setMusicOn(bool on);
    void setSoundOn(bool on);  // effects that play already play on
    void turnOn() { updateSettings(); }
    void turnOff();

    // A name plays once between two drawn frames, unless forced. Gives the audio id, or noSound.
    int playEffect(const std::string& name, bool loop, bool force);
    void stopEffect(int id);
    void pauseEffect(int id);
    void resumeEffect(int id);
    void setEffectVolume(int id, float volume);  // 0 to 1
    void stopAll();

    // These sound once the frame is drawn; of the two window sounds only the one asked for first.
    void playButtonSound();
    void playOpenWindowSound();
    void playCloseWindowSound();
    void afterDraw(engine::Event*);

    // Music. The old track fades out while the new one fades in.
    void setSoundEnviroment(SOUND_ENVIROMENT enviroment);
    void setSoundEnviromentNextFrame(SOUND_ENVIROMENT enviroment);
    void setCurrentSoundEnviroment(SOUND_ENVIROMENT enviroment, const std::string& track);
    void stopSoundEnviroment();
    static std::string getEnviromentTrackName(SOUND_ENVIROMENT enviroment);  // empty: no music
    void stopFadeInAction() { stopFade(fadeInAction); }
    void stopFadeOutAction() { stopFade(fadeOutAction); }
    void stopAllAction();

    static void addFilesSet(const std::string& directory, std::set<std::string>& names);

    void updateTweenAction(float value, const std::string& key) override;
    void applicationDidEnterBackground() override;
    void applicationWillEnterForeground() override;
    void updateAdminAmf(const std::string&, const std::shared_ptr<const Amf>&) override {}

private:
    void requestWindowSound(bool& requested, const char* name);

    void settingsChanged();
    void fadeOutPlayingMusic();
    void fadeInCurrentEnviromentMusic();
    void runFade(engine::RefPtr<engine::Tween>& action, const char* key, float from, float to);
    void stopFade(engine::RefPtr<engine::Tween>& action);
    void stepFadeOut(float volume);
    void stepFadeIn(float volume);
    void stepReversedFadeIn(float volume);

    // Tracks don't loop by themselves: one that has ended is started again in the next frame.
    void loopedMusicFinishCallback(int id, const std::string& filePath);
    void restartTrack(int finishedId, const std::string& filePath, float volume);
    void startLoopPlaying(const std::string& filePath, float volume, int* slot);
    int* slotOf(int id);  // null when none of the three holds it

    SOUND_ENVIROMENT currentSoundEnviroment = SOUND_ENVIROMENT::NONE;
    // The three slots of the music.
    int playingMusicId = noSound;  // at full volume
    int fadingInMusicId = noSound;
    int fadingOutMusicId = noSound;
    bool musicOn = true;
    bool soundOn = true;
    engine::RefPtr<engine::Tween> fadeOutAction;
    engine::RefPtr<engine::Tween> fadeInAction;
    bool fadeInReversed = false;  // music was switched off: the track that was fading in is on its way back
    std::map<std::string, bool> effectsPlayedInFrame;    // every name ever asked for
    engine::EventListener* afterDrawListener = nullptr;  // the dispatcher's
    bool buttonSoundRequested = false;
    bool openWindowSoundRequested = false;
    bool closeWindowSoundRequested = false;
    std::string currentTrackName;  // what a fade-in plays
};
