// The whole way from the game to the device, with all three threads. The device writes to a file.

#include "AudioBackend/AudioBackend.h"

#include <gtest/gtest.h>

#include <atomic>

#include "Mixer/MixerByHand.h"
#include "Sound/SoundManager.h"
#include "support/Asserts.h"
#include "support/Folder.h"
#include "support/Scene.h"
#include "support/Threads.h"

using engine::AudioEngine;

namespace {

// Plays through SDL's disk driver. After holdDevice a test decides how many buffers are mixed, and
// the mix is recorded, so levels can be checked at exact samples.
class AudioBackendTest : public testing::Test {
protected:
    AudioBackendTest() {
        // SDL reads these variables when audio is opened, so they are set before the first sound
        // is loaded. The delay is in milliseconds, far less than a buffer lasts, so the device
        // runs faster than real time.
        SDL_setenv("SDL_AUDIODRIVER", "disk", 1);
        SDL_setenv("SDL_DISKAUDIOFILE", (folder.path + "device.raw").c_str(), 1);
        SDL_setenv("SDL_DISKAUDIODELAY", "1", 1);
        engine::hooks().createAudioBackend = AudioBackend::create;
        AudioEngine::preload(tone, nullptr);
        const BackgroundAtRest opened;
    }
    ~AudioBackendTest() override {
        AudioEngine::stopAll();
        const BackgroundAtRest rest;
        // Must happen in the body: the callback of the mixer uses members, which are destroyed
        // right after it.
        Mix_CloseAudio();
    }

    // From here on the device mixes only when it is told to.
    void holdDevice() {
        // Paused first, so that no buffer is mixed unrecorded once the callback is set.
        SDL_PauseAudio(1);
        Mix_SetPostMix(
            [](void* self, uint8_t* buffer, int length) {
                auto& test = *static_cast<AudioBackendTest*>(self);
                const auto* samples = reinterpret_cast<int16_t*>(buffer);
                test.mixed.samples.insert(test.mixed.samples.end(), samples, samples + length / 2);
                // Pauses before it counts down: at 0 the waiting test goes on and may start the
                // device again, and a pause that came after that would stop it for good.
                if (test.buffersWanted == 1) SDL_PauseAudio(1);
                --test.buffersWanted;
            },
            this);
    }
    void runDevice(int buffers) {  // after all that has been asked for
        const BackgroundAtRest rest;
        // Set before the device starts, as the callback reads it in the first buffer.
        buffersWanted = buffers;
        SDL_PauseAudio(0);
        while (buffersWanted > 0) SDL_Delay(1);
    }
    // The game's side of a frame runs before its buffers are mixed. A buffer has 512 samples for
    // each side, so a frame lasts 1024 / 44100 s, about 23 ms. Returns only what these frames
    // added.
    Recording runFrames(int frames) {  // of two buffers each
        for (int i = 0; i < frames; ++i) {
            ThreadManager::instance()->mainThreadRunloop(0);
            QKSingleton<QKCallManager>::instance()->tick(0);
            engine::Director::getInstance()->mainLoop(1024.f / 44100);
            runDevice(2);
        }
        return mixed.part(mixed.frames() - 1024 * frames, 1024 * frames);
    }

    // Declared before the tone, whose initializer writes into it.
    Folder folder;
    const std::string tone = folder.write("audio/SFX/tone.ogg", toneFile("44100-2-16.ogg"));
    Recording mixed;
    // Counted down on the audio thread while the test waits for it.
    std::atomic<int> buffersWanted{0};
};

// A paused device still writes silence to the file, which the callback never sees. So silent
// buffers are dropped from both sides before they are compared. 2048 bytes are 512 samples of 16
// bits for two sides.
std::string withoutSilentBuffers(const std::string& bytes) {
    std::string rest;
    for (size_t at = 0; at < bytes.size(); at += 2048) {
        const std::string buffer = bytes.substr(at, 2048);
        if (buffer != std::string(buffer.size(), '\0')) rest += buffer;
    }
    return rest;
}

}  // namespace

TEST_F(AudioBackendTest, AnEffectPlaysOverMusicThatFadesLoopsPausesAndStops) {
    // Music and effect are both 440 Hz on the left; only the effect has 660 Hz, on the right.
    folder.write("audio/Music/zombie_music_lobby_loop.ogg", toneFile("22050-1-16.ogg"));
    holdDevice();
    SoundManager* sound = SoundManager::instance();
    runNewScene()->addChild(sound);

    sound->setSoundEnviroment(SOUND_ENVIROMENT::LOBBY);
    // A fade takes half a second, 22050 samples or about 21.5 frames, so this ends just before
    // full volume.
    const Recording rising = runFrames(21);
    EXPECT_EQ(rising.part(0, 1024).length(), 0);
    // The full level is 16384, 128 times 128, so a volume that is applied twice gives its own
    // square. Frame 11 begins at 11264 of 22050 samples: 0.51 of 128 is 65, and 65 * 65 is 4225.
    EXPECT_NEAR(rising.part(11 * 1024, 1024).level(440), 4224, 150);  // volume 65, twice
    // A 440 Hz tone of level 16384 changes by at most 2 * pi * 440 / 44100 * 16384 = 1027 from one
    // sample to the next. Anything well above that is a click.
    EXPECT_LT(rising.largestStep(), 1027 + 1450);                     // the tone's own, and one step of the fade

    runFrames(5);  // it ends and begins again
    const Recording full = runFrames(4);
    EXPECT_NEAR(full.level(440), 16384, 400);
    EXPECT_LT(full.largestStep(), 1150);

    sound->applicationDidEnterBackground();
    EXPECT_EQ(runFrames(2).length(), 0);
    sound->applicationWillEnterForeground();
    Recording joined = full;
    joined.append(runFrames(1));
    EXPECT_LT(joined.largestStep(), 1150);  // it goes on at the very sample

    sound->playEffect("tone", false, false);
    const Recording both = runFrames(2);
    // Measured on the right, where 440 Hz is the music alone and 660 Hz the effect alone. On the
    // left they would add up.
    EXPECT_NEAR(both.level(660, 1), 16384, 400);
    EXPECT_NEAR(both.level(440, 1), 16384, 400);
    EXPECT_LT(both.part(100, 1900).largestStep(), 2300);

    sound->setMusicOn(false);
    const Recording falling = runFrames(26);
    // Frame 5 begins at 5120 of 22050 samples, so 0.77 of 128 is left: 98, and its square is 9604.
    EXPECT_NEAR(falling.part(5 * 1024, 1024).level(440, 1), 9604, 300);  // volume 98
    // The effect lasts 22050 samples, of which 2048 were played before the music was turned off.
    // It keeps its full level to its own end, untouched by the fade.
    EXPECT_NEAR(falling.part(22050 - 2048 - 1024, 1024).level(660, 1), 16384, 400);
    EXPECT_LT(falling.part(22050 - 2048, 1024).level(660, 1), 100);
    // Frame 21 begins at 21504, before 22050, and frame 22 at 22528, after it: 22 frames are
    // heard.
    EXPECT_NEAR(falling.length(), 22 * 1024, 5);  // the frames that begin within half a second

    {
        const BackgroundAtRest rest;
        // Closes the file before it is read.
        Mix_CloseAudio();
    }
    std::ifstream file(folder.path + "device.raw", std::ios::binary);
    const std::string expected(reinterpret_cast<char*>(mixed.samples.data()), mixed.samples.size() * 2);
    EXPECT_TRUE(withoutSilentBuffers({std::istreambuf_iterator<char>(file), {}}) == withoutSilentBuffers(expected));
}

TEST_F(AudioBackendTest, TheEndOfAStoppedSoundDoesNotEndTheNextOnItsChannel) {
    holdDevice();
    std::vector<int> finished;
    const auto play = [&] {
        const int id = AudioEngine::play2d(tone, false, 0.5f);
        AudioEngine::setFinishCallback(id, [&](int which, const std::string& path) {
            finished.push_back(which);
            EXPECT_EQ(path, tone);
            EXPECT_EQ(AudioEngine::getVolume(which), 0.5f);
        });
        return id;
    };
    const int first = play();
    // 46 buffers are 23552 samples, more than the tone's 22050: it has run out on the device, but
    // no frame of the game has run since.
    runDevice(46);
    AudioEngine::stop(first);
    const int second = play();
    // Half volume is 64 of 128, and its square is 4096.
    EXPECT_NEAR(runFrames(4).part(3072, 1024).level(440), 4096, 150);
    EXPECT_TRUE(finished.empty());

    // With the four frames before, the second sound has had 24576 samples, so it is over too.
    runDevice(40);
    stepUntil([&] { return !finished.empty(); });
    EXPECT_EQ(finished, std::vector<int>{second});
    // While the callback ran, the sound still had its volume; afterwards its id is unknown and
    // gives 0.
    EXPECT_EQ(AudioEngine::getVolume(second), 0);
}

TEST_F(AudioBackendTest, ReportsWhatItCannotPlay) {
    ExpectedAsserts asserts;
    const int broken = AudioEngine::play2d(folder.write("broken.ogg", "no sound at all"));
    // 24 of them fill the channels, so only the last is reported.
    for (int i = 0; i < 25; ++i) AudioEngine::play2d(tone, true);
    AudioEngine::pause(broken);
    AudioEngine::resume(broken);
    const BackgroundAtRest rest;
    EXPECT_EQ(asserts.take(), (std::vector<std::string>{
                                  "Mix_LoadMUS failed: Not an Ogg Vorbis audio stream",
                                  "Mix_PlayMusicCh failed audioId: 1, channelId: 0, error: music parameter was NULL",
                                  "No free audio channels", "Invalid audioId: 1"}));
}

TEST_F(AudioBackendTest, ASoundWithoutAFreeChannelHasFinishedUnlessItIsStopped) {
    holdDevice();
    ExpectedAsserts asserts;
    // Loops that never end take all the channels, so the two sounds below get none.
    for (int i = 0; i < 24; ++i) AudioEngine::play2d(tone, true);
    std::vector<int> ids, finished;
    for (int i = 0; i < 2; ++i) {
        ids.push_back(AudioEngine::play2d(tone, false, 0.5f));
        AudioEngine::setFinishCallback(ids.back(), [&](int id, const std::string& path) {
            finished.push_back(id);
            EXPECT_EQ(path, tone);
            EXPECT_EQ(AudioEngine::getVolume(id), 0.5f);
        });
    }
    AudioEngine::stop(ids[0]);
    runFrames(10);
    // The stopped one is never reported as finished. The other is, though its callback was set
    // only after play2d had returned.
    EXPECT_EQ(finished, std::vector<int>{ids[1]});
    EXPECT_EQ(AudioEngine::getVolume(ids[1]), 0);

    AudioEngine::pauseAll();
    AudioEngine::resumeAll();
    const BackgroundAtRest rest;
    // One report for each of the two sounds; pausing and resuming all adds none.
    EXPECT_EQ(asserts.take(), std::vector<std::string>(2, "No free audio channels"));
}

TEST_F(AudioBackendTest, MusicPlaysAsSoonAsAChannelIsFree) {
    folder.write("audio/Music/zombie_music_lobby_loop.ogg", toneFile("22050-1-16.ogg"));
    holdDevice();
    SoundManager* sound = SoundManager::instance();
    runNewScene()->addChild(sound);
    ExpectedAsserts asserts;
    std::vector<int> effects;
    // At volume 0 they take the channels unheard, so any sound below would be the music.
    for (int i = 0; i < 24; ++i) effects.push_back(AudioEngine::play2d(tone, true, 0));

    sound->setSoundEnviroment(SOUND_ENVIROMENT::LOBBY);
    EXPECT_EQ(runFrames(30).length(), 0);  // longer than a fade
    for (const int id : effects) AudioEngine::stop(id);
    // 8 frames are far shorter than a fade of 22. The full level after them shows that the fade
    // went on while the music waited and does not start again.
    runFrames(8);
    EXPECT_NEAR(runFrames(4).level(440), 16384, 400);
    // How often the music tries in vain is left open.
    for (const std::string& report : asserts.take()) EXPECT_EQ(report, "No free audio channels");
}

// The device is not held here: it mixes on its own thread while sounds are started and stopped.
TEST_F(AudioBackendTest, EverySoundFinishesWhileOthersComeAndGo) {
    // Cut to 2000 bytes, so that it ends after a moment.
    const std::string blip = folder.write("blip.wav", toneFile("22050-1-16.wav").substr(0, 2000));
    for (int round = 0; round < 20; ++round) {
        std::vector<int> ids;
        for (int i = 0; i < 12; ++i) {
            ids.push_back(AudioEngine::play2d(blip, false, 0.5f));
            const int other = AudioEngine::play2d(i % 2 ? blip : tone, i % 3 == 0);
            // Paused, changed and stopped right after the start, so these calls may overtake the
            // start on the other threads.
            AudioEngine::pause(other);
            AudioEngine::setVolume(other, 0.3f);
            AudioEngine::stop(other);
        }
        stepUntil([&] {
            return std::all_of(ids.begin(), ids.end(), [](int id) { return AudioEngine::getVolume(id) == 0; });
        });
    }
    const BackgroundAtRest rest;
    // -1 asks for all channels: no stopped sound may have kept one.
    EXPECT_EQ(Mix_Playing(-1), 0);
}
