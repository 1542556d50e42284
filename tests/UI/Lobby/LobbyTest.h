/*
 * Gives the lobby tests a scene with a listening ear and a sound manager, and helpers that turn
 * sounds, hints, texts and Java calls into plain values to compare. Sounds are handed over by
 * taking them, while Java calls are counted without being cleared, so their numbers add up during
 * a test.
 */
#pragma once

#include "Sound/SoundManager.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "engine/Label.h"
#include "java/Machine.h"
#include "support/Ear.h"
#include "support/ScreenTest.h"

// A ScreenTest that also hears the sounds, and sees the messages and the calls of Java.
class LobbyTest : public ScreenTest {
protected:
    explicit LobbyTest(engine::Size screen = {702, 1248}) : ScreenTest(screen) {
        Ear::listen();
        // Empty files are enough, since the tests compare names and not audio.
        for (const std::string name : {"SFX/zombie_UI_tap1", "SFX/zombie_UI_tap2", "Music/zombie_music_lobby_loop"}) {
            folder.write("audio/" + name + ".ogg", "");
        }
        scene->addChild(SoundManager::instance());
    }

    static Texts takeSounds() { return Ear::take(); }  // that have begun, by their files' names

    std::string shownHint() const {  // its layout; empty: none
        for (const engine::Node* overlay : manager->getOverlays()) {
            // The overlay's first child is the root of its layout and bears the layout's path as
            // its name.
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
        // Looks for the name after a dot, so a longer method that begins with it counts too.
        for (const std::string& call : java::Machine::get().calls) count += call.find("." + method) != call.npos;
        return count;
    }

    ExpectedAsserts asserts;
};
