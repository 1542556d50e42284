/*
 * Checks the audio engine against a fake back end that plays nothing and notes calls such as play
 * and pause in one string. The engine asks a hook for the back end and then keeps it for the whole
 * process, so tests share the same one and useBackend puts it back to a known start. Tests call
 * the engine, then compare the string with the calls they expect to have been passed on.
 */
#include "engine/Audio.h"

#include <fstream>

#include "EngineTest.h"
#include "engine/Files.h"

using namespace engine;

namespace {

std::string calls;

struct Backend : AudioBackendInterface {
    bool init() override {
        calls += " init";
        return true;
    }
    int play2d(const std::string&, bool loop, float) override {
        calls += loop ? " loop" : " play";
        // The back end sets the state in the engine's entry; ids count up from last + 1.
        AudioEngine::info(++last).state = AudioInfo::playing;
        return last;
    }
    void setVolume(int id, float) override { calls += " volume" + std::to_string(id); }
    void setLoop(int, bool) override {}
    void pause(int id) override { calls += " pause" + std::to_string(id); }
    void resume(int id) override { calls += " resume" + std::to_string(id); }
    void stop(int id) override { calls += " stop" + std::to_string(id); }
    void stopAll() override { calls += " stopAll"; }
    float getDuration(int) override { return 7; }
    float getCurrentTime(int) override { return 2; }
    bool setCurrentTime(int, float) override { return true; }
    void setFinishCallback(int, const std::function<void(int, const std::string&)>& f) override { finish = f; }
    void resetFinishCallback(int) override { finish = nullptr; }
    void preload(const std::string&, std::function<void(bool)> callback) override { callback(true); }
    int last = 0;
    std::function<void(int, const std::string&)> finish;
};

class AudioTest : public testing::Test {
protected:
    AudioTest() {
        const std::string folder = FileUtils::getInstance()->getWritablePath();
        // The file must exist, since play2d refuses a path it can't find before it reaches the
        // back end.
        std::ofstream(folder + "a.ogg") << "sound";
        FileUtils::getInstance()->setSearchPaths({folder});
    }
    static void useBackend() {
        hooks().createAudioBackend = [] { return backend = new Backend; };
        // Preloading makes the engine create the back end if there is none, so backend is set
        // before it is used below. The log is cleared last because these calls write to it.
        AudioEngine::preload("a.ogg", [](bool) {});
        AudioEngine::stopAll();
        backend->last = 0;
        calls.clear();
    }
    std::string take() { return std::exchange(calls, ""); }

    static Backend* backend;  // made once in a process
};
Backend* AudioTest::backend = nullptr;

}  // namespace

TEST_F(AudioTest, NothingPlaysUntilThereIsABackEnd) {
    if (backend) GTEST_SKIP() << "it is there for good";
    bool answered = false;
    EXPECT_EQ(AudioEngine::play2d("a.ogg"), -1);
    AudioEngine::stop(1);
    AudioEngine::pauseAll();
    AudioEngine::stopAll();
    EXPECT_EQ(AudioEngine::getDuration(1), -1);
    AudioEngine::preload("a.ogg", [&](bool loaded) { answered = !loaded; });
    EXPECT_TRUE(answered);

    hooks().createAudioBackend = [] { return backend = new Backend; };
    EXPECT_EQ(AudioEngine::play2d("missing.ogg"), -1);
    // The failed play didn't even start the back end; init comes with the first file that is
    // found.
    EXPECT_EQ(take(), "");
    EXPECT_EQ(AudioEngine::play2d("a.ogg"), 1);
    EXPECT_EQ(take(), " init play");
}

TEST_F(AudioTest, KeepsAnEntryForEachSound) {
    useBackend();
    EXPECT_EQ(AudioEngine::play2d("a.ogg", false, 0.25f), 1);
    EXPECT_EQ(AudioEngine::getVolume(1), 0.25f);
    AudioEngine::setVolume(1, 0.5f);
    EXPECT_EQ(AudioEngine::getVolume(1), 0.5f);
    EXPECT_EQ(take(), " play volume1");

    AudioEngine::resume(1);  // it plays already
    AudioEngine::pause(1);
    AudioEngine::pause(1);
    EXPECT_EQ(AudioEngine::play2d("a.ogg", true), 2);
    // Sound 1 is paused already, so only 2 is passed on, while resumeAll reaches both.
    AudioEngine::pauseAll();
    AudioEngine::resumeAll();
    AudioEngine::stop(2);
    AudioEngine::resume(2);
    AudioEngine::setVolume(77, 1);
    EXPECT_EQ(take(), " pause1 loop pause2 resume1 resume2 stop2");
    EXPECT_EQ(AudioEngine::getVolume(2), 0);

    for (int i = 0; i < 1000; ++i) AudioEngine::play2d("a.ogg");
    EXPECT_EQ(AudioEngine::info(1002).state, AudioInfo::playing);
    AudioEngine::stopAll();
    EXPECT_EQ(AudioEngine::getVolume(1002), 0);
}

TEST_F(AudioTest, AFinishedSoundCanBePlayedAgainByItsPath) {
    useBackend();
    const int id = AudioEngine::play2d("a.ogg", false, 0.5f);
    int again = 0;
    AudioEngine::setFinishCallback(id, [&](int finished, const std::string& path) {
        again = AudioEngine::play2d(path, false, AudioEngine::getVolume(finished));
    });
    // The test acts for the back end: it reports the end while the entry is still there, so the
    // callback can read its volume, and removes it afterwards.
    backend->finish(id, AudioEngine::info(id).path);
    AudioEngine::remove(id);
    EXPECT_EQ(again, id + 1);
    EXPECT_EQ(AudioEngine::getVolume(again), 0.5f);
    EXPECT_EQ(AudioEngine::getVolume(id), 0);
}
