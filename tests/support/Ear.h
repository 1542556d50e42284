#pragma once

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "engine/Audio.h"
#include "engine/Hooks.h"

// An audio back end that only notes what it is asked to play. A sound without a file never gets here.
//
//     Ear::listen();
//     tap(button);
//     EXPECT_EQ(Ear::take(), Texts{"zombie_UI_tap1"});
class Ear : public engine::AudioBackendInterface {
public:
    static void listen() {  // before the first sound
        engine::hooks().createAudioBackend = [] { return engine::createAutoreleased<Ear>([](Ear*) { return true; }); };
    }
    static std::vector<std::string> take() { return std::exchange(heard, {}); }  // since the last call, by file names

private:
    bool init() override { return true; }
    int play2d(const std::string& path, bool, float) override {
        heard.push_back(std::filesystem::path(path).stem());
        return ++lastId;
    }
    void setVolume(int, float) override {}
    void setLoop(int, bool) override {}
    void pause(int) override {}
    void resume(int) override {}
    void stop(int) override {}
    void stopAll() override {}
    float getDuration(int) override { return -1; }
    float getCurrentTime(int) override { return 0; }
    bool setCurrentTime(int, float) override { return false; }
    void setFinishCallback(int, const std::function<void(int, const std::string&)>&) override {}
    void resetFinishCallback(int) override {}
    void preload(const std::string&, std::function<void(bool)>) override {}

    inline static std::vector<std::string> heard;
    int lastId = 0;
};
