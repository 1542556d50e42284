// Reads any bytes as a "lib.bin", and plays all that is in it.

#include <iostream>

#include "../SampleFile.h"
#include "UIExtensions/SkeletAnimation/SkeletAnimation.h"
#include "support/Atlases.h"
#include "support/Scene.h"

using namespace engine;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    static const Folder folder;
    static Scene* const scene = [] {
        std::cout.setstate(std::ios::badbit);  // a broken file makes many words
        writeAtlas(folder, "x/lib", {{"a.png"}, {".png"}});
        QKBatch::guiNode = []() -> Node* { return Director::getInstance()->getRunningScene(); };
        return runNewScene();
    }();

    // The input is laid over a sound file, so that zeros keep what is there.
    Data file{{bytes, bytes + size}};
    const std::string sample = sampleFile();
    for (size_t i = 0; i < std::min(size, sample.size()); ++i) file.bytes[i] ^= static_cast<uint8_t>(sample[i]);
    SkeletAnimationData data;
    data.parse(std::move(file));

    const auto player = RefPtr<SkeletAnimation>::adopt(new SkeletAnimation);
    player->setAnimationData(&data);
    player->loadGraphic("x");
    scene->addChild(player);
    for (const auto& [name, layers] : player->getLayersContainer()) {
        for (const bool once : {true, false}) {
            player->playAnimation(name, once, {});
            player->animate();
            player->seekToEndOfAnim();
            Director::getInstance()->mainLoop(0);
            player->setFlipX(once);
        }
    }
    player->removeFromParent();
    return 0;
}
