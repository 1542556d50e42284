#pragma once

#include <filesystem>
#include <utility>

#include "Sound/SoundManager.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "engine/Audio.h"
#include "engine/Hooks.h"
#include "engine/Label.h"
#include "java/Machine.h"
#include "support/ScreenTest.h"

// A ScreenTest that also hears the sounds, and sees the messages and the calls of Java.
class LobbyTest : public ScreenTest {
protected:
    explicit LobbyTest(engine::Size screen = {702, 1248}) : ScreenTest(screen) {
        engine::hooks().createAudioBackend = []() -> engine::AudioBackendInterface* { return new Ear; };
        for (const std::string name : {"SFX/zombie_UI_tap1", "SFX/zombie_UI_tap2", "Music/zombie_music_lobby_loop"}) {
            folder.write("audio/" + name + ".ogg", "");
        }
        scene->addChild(SoundManager::instance());
    }

    static Texts takeSounds() { return std::exchange(heard, {}); }  // that have begun, by their files' names

    std::string shownHint() const {  // its layout; empty: none
        for (const engine::Node* overlay : manager->getOverlays()) {
            if (dynamic_cast<const TutorialOverlay*>(overlay)) return overlay->getChildren().at(0)->getName();
        }
        return "";
    }

    static bool showsText(const engine::Node* node, const std::string& text) {  // anywhere below
        const auto* label = dynamic_cast<const engine::Label*>(node);
        if (label && label->getString() == text) return true;
        for (const engine::Node* child : node->getChildren()) {
            if (showsText(child, text)) return true;
        }
        return false;
    }

    static int countJavaCalls(const std::string& method) {
        int count = 0;
        for (const std::string& call : java::Machine::get().calls) count += call.find("." + method) != call.npos;
        return count;
    }

    ExpectedAsserts asserts;

private:
    class Ear : public engine::AudioBackendInterface {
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

        int lastId = 0;
    };

    inline static Texts heard;
};
