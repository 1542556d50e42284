/*
 * Plays effects by name and gathers the interface sounds of a frame. Direct requests go to
 * playEffect(), which marks the name as played; button and window requests only set flags. After
 * each drawn frame afterDraw() turns the flags into playEffect() calls and then clears flags and
 * marks for the next frame. The two switches are held in memory and can be reloaded from the
 * settings.
 */
#include "Sound/SoundManager.h"

#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "QK/QKFile/QKFile.h"
#include "QK/QKSettings.h"
#include "Utils/GameUtils/GameUtils.h"
#include "Utils/Screen/ScreenUtils.h"
#include "engine/Audio.h"
#include "engine/Director.h"
#include "engine/Files.h"

using engine::AudioEngine;

namespace {

bool firstOpenWindowSoundSkipped = false;  // the first window is the game's own doing, not the player's

}  // namespace

SoundManager::SoundManager() {
    QK_LOG("SFX", "SoundManager started.");
    QK_LOG("SFX", "Read current sound settings.");
    Observer<AppStateProtocol>::add(this);
    Observer<UpdateStaticAmfProtocol>::add(this);
    // The pointer is kept because the destructor needs it to remove the listener, which would
    // otherwise go on calling instance() after this object is gone.
    afterDrawListener = engine::Director::getInstance()->getEventDispatcher()->addCustomListener(
        engine::Director::EVENT_AFTER_DRAW, [](engine::Event* event) { instance()->afterDraw(event); });
    setVisible(false);
    updateSettings();
}

SoundManager::~SoundManager() {
    if (afterDrawListener) engine::Director::getInstance()->getEventDispatcher()->removeListener(afterDrawListener);
}

bool SoundManager::isSwitchedOn(const char* key) {
    const QKSettings* settings = QKSettings::instance();
    return !settings->isSet(key) || settings->boolForKey(key);
}

// Each setter calls settingsChanged(), so it runs twice here, the first time with soundOn still at
// its old value.
void SoundManager::updateSettings() {
    setMusicOn(isSwitchedOn("musicOn"));
    setSoundOn(isSwitchedOn("soundOn"));
}

void SoundManager::setMusicOn(bool on) {
    QK_LOG("SFX", "SetMusicState: " << (on ? "ON" : "OFF"));
    musicOn = on;
    settingsChanged();
}

void SoundManager::setSoundOn(bool on) {
    QK_LOG("SFX", "SetSoundState: " << (on ? "ON" : "OFF"));
    soundOn = on;
    settingsChanged();
}

// Changes only the members, so turnOn() can bring back the player's own choices from the settings.
void SoundManager::turnOff() {
    setMusicOn(false);
    setSoundOn(false);
}

int SoundManager::playEffect(const std::string& name, bool loop, bool force) {
    if (!soundOn) return noSound;

    // try_emplace adds an unknown name as not played and leaves a known one as it is. The
    // reference below points into the map, so setting it marks the name for the rest of the frame.
    const auto [entry, isNew] = effectsPlayedInFrame.try_emplace(name, false);
    bool& played = entry->second;
    if (played && !force) {
        QK_LOG("SFX", "(Not first in frame) Skip sound for effect : " << name);
        return noSound;
    }
    QK_LOG("SFX", (isNew || force ? "(First load)         " : "(First in frame)     ")
                      << "Play sound for effect : " << name);
    // Marked before the file is looked up, so unforced requests for a missing file report it once
    // per frame and not each time.
    played = true;

    const std::string path = "audio/SFX/" + name + GameUtils::getCompressedSFXFileExt();
    if (engine::FileUtils::getInstance()->isFileExist(path)) return AudioEngine::play2d(path, loop, 1);
    GameUtils::missContentFileNotify(path);
    return noSound;
}

// noSound is accepted here and in the three functions below, so callers can pass on what
// playEffect() returned without checking it.
void SoundManager::stopEffect(int id) {
    if (id != noSound) AudioEngine::stop(id);
}

void SoundManager::pauseEffect(int id) {
    if (id != noSound) AudioEngine::pause(id);
}

void SoundManager::resumeEffect(int id) {
    if (id != noSound) AudioEngine::resume(id);
}

void SoundManager::setEffectVolume(int id, float volume) {
    if (id != noSound) AudioEngine::setVolume(id, volume);
}

void SoundManager::stopAll() {
    QK_LOG("SFX", "Stop playing all.");
    AudioEngine::stopAll();
    // The music has been stopped along with the effects, so no environment counts as current any
    // more.
    currentSoundEnviroment = SOUND_ENVIROMENT::NONE;
}

void SoundManager::playButtonSound() {
    QK_LOG("SFX", "UI : BUTTON");
    buttonSoundRequested = true;
}

void SoundManager::playOpenWindowSound() { requestWindowSound(openWindowSoundRequested, "OPEN_WINDOW"); }

void SoundManager::playCloseWindowSound() { requestWindowSound(closeWindowSoundRequested, "CLOSE_WINDOW"); }

// Either flag blocks both sounds. If a window closes and another opens in the same frame, only the
// closing sound is heard; afterDraw() makes room for the next request.
void SoundManager::requestWindowSound(bool& requested, const char* name) {
    if (openWindowSoundRequested || closeWindowSoundRequested) {
        QK_LOG("SFX", "UI : SKIP  " << name);
        return;
    }
    QK_LOG("SFX", "UI : " << name);
    requested = true;
}

// The sounds must be played before the marks are reset: a button sound already played by name in
// this frame is then skipped instead of being heard twice.
void SoundManager::afterDraw(engine::Event*) {
    if (openWindowSoundRequested) {
        // The first request to open a window is used up silently. A closing sound asked for after
        // it in that frame was already dropped, so neither is heard.
        if (firstOpenWindowSoundSkipped) playEffect("/UI/window_open", false, false);
        firstOpenWindowSoundSkipped = true;
    }
    if (closeWindowSoundRequested) playEffect("/UI/window_close", false, false);
    if (buttonSoundRequested) playEffect("/UI/button", false, false);

    // The names stay in the map and only their marks are cleared, so the log can tell a first use
    // from a later one.
    for (auto& effect : effectsPlayedInFrame) effect.second = false;
    buttonSoundRequested = openWindowSoundRequested = closeWindowSoundRequested = false;
}

// Adds to what the set already holds, so several directories can be merged and a name found in
// more than one appears once. A directory that doesn't exist adds nothing.
void SoundManager::addFilesSet(const std::string& directory, std::set<std::string>& names) {
    if (!engine::FileUtils::getInstance()->isDirectoryExist(directory)) return;
    for (std::string& name : QKFile::getFilesListFromDir(directory, false)) names.insert(std::move(name));
}

void SoundManager::applicationDidEnterBackground() {
    QK_LOG("SFX", "Pause playing all.");
    AudioEngine::pauseAll();
}

void SoundManager::applicationWillEnterForeground() {
    QK_LOG("SFX", "Unpause playing all.");
    AudioEngine::resumeAll();
}
