// Changes a pack file in a few places, loads it, and draws its frames in every way.

#include "QK/Screen/EnginePlug.h"
#include "UIExtensions/QKBatch/QKBatch.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "support/Atlases.h"
#include "support/Scene.h"

using namespace engine;

namespace {

// clang-format off
const char* const VALUES[] = {
    "0", "1", "2", "3", "-2147483648", "1e38", "nan", "<true/>", "<dict/>", "<array/>", "<array><string>g</string></array>",
    "{0,0}", "{-5,1e38}", "{nan,inf}", "{{-9,1e30},{0,-1}}", "0 1 2 ", "0 1 65535", "2147483647 -2147483648 1 1 2 2",
    "a.png", "a.xml", "../a.png", "separate_alpha", "f"};
// clang-format on

std::string changedPack(const uint8_t* data, size_t size) {
    // The texture and the alpha atlas are both named a.png, the one picture the entry point
    // writes, so an unchanged pack points at a file that is there.
    Dictionary metadata = {{"format", "3"},
                           {"realTextureFileName", "a.png"},
                           {"size", "{8,8}"},
                           {"custom_batch_format", "plain"},
                           {"alpha_atlas_name", "a.png"}};
    Dictionary entry = frameEntry(1, 1, 6, 6);
    entry.insert({{"vertices", "0 0 6 0 6 6"}, {"verticesUV", "1 1 7 1 7 7"}, {"triangles", "0 1 2"}});
    entry.insert({{"frame", "{{1,1},{6,6}}"}, {"offset", "{0,0}"}, {"sourceSize", "{6,6}"}, {"anchor", "{0,1}"}});
    // The entry states its rectangle twice, once as frame strings and once as separate numbers, so
    // a change has both spellings to hit.
    for (const char* key : {"x", "y", "width", "height", "offsetX", "offsetY", "originalWidth", "rotated"}) {
        entry[key] = "1";
    }
    for (; size >= 3; data += 3, size -= 3) {  // each three bytes are one change: which key, how, to what
        // The top bit of the first byte picks the dictionary, and the whole byte picks the key.
        // 0x81 is 129, and 129 % 5 is 4, the fifth metadata key while none is erased.
        Dictionary& changed = data[0] & 0x80 ? metadata : entry;
        // Enough erasures can empty a dictionary, and the modulo below would then divide by zero.
        if (changed.empty()) continue;
        const auto key = std::next(changed.begin(), static_cast<std::ptrdiff_t>(data[0] % changed.size()));
        if (data[1] == 0) {
            changed.erase(key);
        } else if (data[1] < 128) {
            key->second = VALUES[data[2] % std::size(VALUES)];
        } else {
            // From 128 to 191 a character is inserted, from 192 on one is overwritten. The
            // position may equal the length, which appends: for the value "1", 129 % 2 is 1, so
            // the new character goes behind it.
            key->second.replace(data[1] % (key->second.size() + 1), data[1] >= 192, 1, static_cast<char>(data[2]));
        }
    }
    return packFile(metadata, {{"f", entry}});
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const Folder folder;
    // Built on the first input only, as the picture never changes. Just a.xml is written anew for
    // each run.
    static Scene* const scene = [] {
        plugIntoEngine();
        folder.write("a.png", picture(8, 8));
        return runNewScene();
    }();
    folder.write("a.xml", changedPack(data, size));

    SpriteFactory* factory = SpriteFactory::instance();
    QKBatch* batch = QKBatch::create(scene, "a", 1);
    // The pack lists only f as a frame. The name g comes in through a change, such as the array in
    // VALUES, so it is often absent and skipped.
    for (const char* name : {"g", "f"}) {
        const SpriteFrame* frame = factory->getSpriteFrame("a", name);
        if (!frame) continue;
        for (const uint16_t index : frame->getPolygon().indices) {  // without GL nobody else follows them
            // An abort counts as a crash for the fuzzer, so an index past the vertices is caught
            // here though nothing draws with it.
            if (index >= frame->getPolygon().verts.size()) std::abort();
        }
        batch->addSprite(name, 0);
        scene->addChild(factory->createSprite("a", name));
        scene->addChild(Scale9Sprite::create("a", name, 50));
        if (Sprite* sprite = factory->createSpriteAlphaShift("a", name, "f", SpriteFactory::NORMAL)) {
            scene->addChild(sprite);
        }
    }
    Director::getInstance()->mainLoop(0);
    scene->removeAllChildren();
    // Without this the next input could be answered from what this one left in the caches, and its
    // own a.xml would go untested.
    factory->clearAllCaches();
    return 0;
}
