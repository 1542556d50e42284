/*
 * Drives the shared SoundManager with a backend that only records, so a test can read what plays
 * and how loud. The fixture writes empty audio files, hooks the backend in and puts the manager
 * into a new scene. Time moves only through frames(), in sixtieths of a second. Results are read
 * as the ids that playEffect returns or as the text from playing().
 */
#include "Sound/SoundManager.h"

#include <gtest/gtest.h>

#include <cmath>

#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKSettings.h"
#include "engine/Audio.h"
#include "support/Folder.h"
#include "support/Scene.h"

namespace {

// Keeps what plays; sounds end when the test says so.
struct ScriptedBackend : engine::AudioBackendInterface {
    struct Playing {
        std::string path;
        float volume;
        std::function<void(int, const std::string&)> finished;
    };

    bool init() override { return true; }
    int play2d(const std::string& path, bool, float volume) override {
        // Ids start at 1 and are not used twice, so the map's order is also the order in which
        // sounds started.
        playing[++lastId] = {path, volume, nullptr};
        return lastId;
    }
    void setVolume(int id, float volume) override { playing.at(id).volume = volume; }
    void stop(int id) override { playing.erase(id); }
    void stopAll() override { playing.clear(); }
    void setFinishCallback(int id, const decltype(Playing::finished)& call) override { playing.at(id).finished = call; }
    void setLoop(int, bool) override {}
    void pause(int) override {}
    void resume(int) override {}
    float getDuration(int) override { return 0; }
    float getCurrentTime(int) override { return 0; }
    bool setCurrentTime(int, float) override { return false; }
    void resetFinishCallback(int) override {}
    void preload(const std::string&, std::function<void(bool)>) override {}

    std::map<int, Playing> playing;
    int lastId = 0;
};

class SoundManagerTest : public testing::Test {
protected:
    SoundManagerTest() {
        for (const char* name : {"SFX/a", "SFX/UI/window_open", "SFX/UI/window_close", "SFX/UI/button",
                                 "Music/zombie_music_lobby_loop", "Music/zombie_music_battle_loop"}) {
            folder.write("audio/" + std::string(name) + ".ogg", "");
        }
        engine::hooks().createAudioBackend = [this] { return backend.get(); };
        runNewScene()->addChild(sound);
    }

    void frames(int count) {
        for (int i = 0; i < count; ++i) {
            // The call manager and the director are both advanced by the same step, since neither
            // ticks the other here.
            QKSingleton<QKCallManager>::instance()->tick(1 / 60.f);
            engine::Director::getInstance()->mainLoop(1 / 60.f);
        }
    }
    void endLastSound() {
        const int id = backend->lastId;
        // The entry leaves the map before its callback runs, so a sound started by the callback is
        // not mixed up with the ended one. The latest sound must still be playing and have a
        // finish callback, as calling an empty std::function throws.
        const auto ended = backend->playing.extract(id).mapped();
        ended.finished(id, ended.path);
        engine::AudioEngine::remove(id);
    }
    std::string playing() const {  // names, and volumes in percent
        std::string text;
        for (const auto& [id, one] : backend->playing) {
            std::string name = std::filesystem::path(one.path).stem();
            // Cuts the 13 characters of the prefix and the 5 of "_loop": zombie_music_lobby_loop
            // has 23, which leaves 5, "lobby".
            if (name.rfind("zombie_music_", 0) == 0) name = name.substr(13, name.size() - 18);
            text += (text.empty() ? "" : ", ") + name + " " + std::to_string(std::lround(one.volume * 100));
        }
        return text;
    }

    Folder folder;
    engine::RefPtr<ScriptedBackend> backend = engine::RefPtr<ScriptedBackend>::adopt(new ScriptedBackend);
    SoundManager* sound = SoundManager::instance();
};

}  // namespace

TEST_F(SoundManagerTest, AnEffectPlaysOnceAFrameUnlessForced) {
    EXPECT_EQ(sound->playEffect("a", false, false), 1);
    EXPECT_EQ(sound->playEffect("a", false, false), -1);
    // Forcing gets past the limit of one per frame. The id is 2, so the refused call before it
    // never reached the backend.
    EXPECT_EQ(sound->playEffect("a", false, true), 2);
    EXPECT_EQ(sound->playEffect("missing", false, false), -1);
    frames(1);

    QKSettings::instance()->setBool(false, "soundOn");
    // A setting written directly needs updateSettings to take effect, while setSoundOn below works
    // by itself. With sound off even a forced effect is refused.
    sound->updateSettings();
    EXPECT_EQ(sound->playEffect("a", false, true), -1);
    sound->setSoundOn(true);
    EXPECT_EQ(sound->playEffect("a", false, false), 3);
}

TEST_F(SoundManagerTest, OneWindowSoundAFrameAndNoneForTheFirstWindow) {
    sound->playOpenWindowSound();
    frames(1);
    sound->playButtonSound();
    sound->playCloseWindowSound();
    sound->playOpenWindowSound();
    // Still empty: the first window had a whole frame to sound and did not, and the three requests
    // just made wait for a later frame.
    EXPECT_EQ(playing(), "");
    frames(2);
    sound->playOpenWindowSound();
    frames(1);
    // The close request came before the open one in the same frame and won. The last open had a
    // frame to itself, so it is heard.
    EXPECT_EQ(playing(), "window_close 100, button 100, window_open 100");
}

TEST_F(SoundManagerTest, EnvironmentsCrossFade) {
    sound->setSoundEnviroment(SOUND_ENVIROMENT::BATTLE);
    frames(4);
    sound->setSoundEnviroment(SOUND_ENVIROMENT::LOBBY);
    EXPECT_EQ(playing(), "lobby 0");
    frames(31);
    sound->setSoundEnviroment(SOUND_ENVIROMENT::LOBBY);
    EXPECT_EQ(playing(), "lobby 100");
    sound->setSoundEnviroment(SOUND_ENVIROMENT::BATTLE);
    // The volumes fit steps of 10 percent after 4 frames and then every 3: frames 4, 7, 10 and 13
    // make 40 percent, and frame 31 completes the fade.
    frames(13);
    EXPECT_EQ(playing(), "lobby 60, battle 40");
    frames(18);
    EXPECT_EQ(playing(), "battle 100");
}

TEST_F(SoundManagerTest, TheSwitchTurnsAFadeRound) {
    sound->setSoundEnviroment(SOUND_ENVIROMENT::LOBBY);
    frames(13);
    // A switch turns round from the volume reached: 40 falls by two steps to 20, rises by three to
    // 50, and five more steps end the track.
    sound->setMusicOn(false);
    frames(7);
    EXPECT_EQ(playing(), "lobby 20");
    sound->setMusicOn(true);
    frames(10);
    EXPECT_EQ(playing(), "lobby 50");
    sound->setMusicOn(false);
    frames(16);
    // Chosen while music is off, the environment is silent but remembered, and the track starts
    // from 0 once music is on.
    sound->setSoundEnviroment(SOUND_ENVIROMENT::BATTLE);
    EXPECT_EQ(playing(), "");
    sound->setMusicOn(true);
    EXPECT_EQ(playing(), "battle 0");
}

TEST_F(SoundManagerTest, ATrackThatEndsGoesOnWhereItBelongsByThen) {
    sound->setSoundEnviroment(SOUND_ENVIROMENT::LOBBY);
    frames(31);
    endLastSound();
    frames(1);
    // The follow-up track starts at full volume, without a new fade.
    EXPECT_EQ(playing(), "lobby 100");
    endLastSound();
    // The music is switched off between the end of one track and the start of the next, so the
    // next one still starts but fades out from 100.
    sound->setMusicOn(false);
    frames(4);
    EXPECT_EQ(playing(), "lobby 90");
    frames(27);
    EXPECT_EQ(playing(), "");
}
