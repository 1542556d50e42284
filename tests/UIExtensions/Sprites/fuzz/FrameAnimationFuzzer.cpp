// Changes a "lib.bin" in a few places, reads it and plays all that is in it.

#include <iostream>

#include "../SampleFile.h"
#include "UIExtensions/SkeletAnimation/SkeletAnimation.h"
#include "support/Atlases.h"
#include "support/Scene.h"

using namespace engine;

namespace {

Data changedFile(const uint8_t* changes, size_t size) {
    std::string file = sampleFile();
    for (; size >= 3; changes += 3, size -= 3) {  // each three bytes are one change: where, how, with what
        const size_t at = changes[0] % (file.size() + 1);
        if (changes[1] < 16) {
            file.erase(at, changes[2]);
        } else if (changes[1] < 48) {
            file += file.substr(at, changes[2]);
        } else {
            file.replace(at, 1, 1, static_cast<char>(changes[2]));
        }
    }
    return {{file.begin(), file.end()}};
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    static const Folder folder;
    static Scene* const scene = [] {
        std::cout.setstate(std::ios::badbit);  // a broken file makes many words
        writeAtlas(folder, "x/lib", {{"a.png"}, {".png"}});
        QKBatch::guiNode = []() -> Node* { return Director::getInstance()->getRunningScene(); };
        return runNewScene();
    }();

    SkeletAnimationData data;
    data.parse(changedFile(bytes, size));
    int records = data.getGraphicsCount() + data.getAnimationsCount();
    for (const auto& animation : data.getAnimations()) records += static_cast<int>(animation->layers.size());
    if (records > 1000) return 0;  // all but a few of them are empty, and only take time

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
