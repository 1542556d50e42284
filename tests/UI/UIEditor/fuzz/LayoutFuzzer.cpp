// Layouts and prefabs are downloaded: whatever they hold, they are built, played and visited, and the program goes on.

#include <fuzzer/FuzzedDataProvider.h>

#include <climits>
#include <cmath>
#include <iterator>
#include <sstream>

#include "QK/AMF/Amf.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/Screen/EnginePlug.h"
#include "UI/UIEditor/NodesFactory.h"
#include "UIExtensions/NodeAnimation/NodeAnimationsManager.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "UIExtensions/Windows/Window/Window.h"
#include "support/BitmapFont.h"
#include "support/Scene.h"

namespace {

// Chance alone would hardly ever spell these.
using Words = std::vector<std::string>;
Words words(const std::string& text) {
    std::istringstream stream(text);
    return {std::istream_iterator<std::string>(stream), {}};
}
const Words types = words(
    "Node Sprite Scale9Sprite HtmlLabel Label Scale9Button Scale9SpriteButton GroupSprite9x GroupSprite3x "
    "GroupSprite1x LabeledCheckbox ProgressScale9x ScrollView ButtonsController ScissorBox Prefab");
const Words baseKeys = words("posX posY angle scaleX scaleY anchorX anchorY sizeX sizeY zorder visible opacity nodeId");
const Words ownKeys = words(
    "buttonBatch buttonSprite oneByOneBatch text textFont labelContentWidth transKies labelType fontName fontSize "
    "color hasOutline outlineSize outlineColor longTouch groupFilename filename filename1 foregroundSprite "
    "backgroundSprite progress viewSize tableView srcFilename children base");
const Words trackKeys = words("nodeId interpolation looped frames");
// frame is listed three times, so three picks in seven hit it.
const Words frameKeys = words("frame frame frame opacity positionX scaleX rotation");
// Ordinary values stand beside the limits of int, numbers too large or too small for a float, and
// values of the wrong kind.
const std::vector<Amf> values = {0,      1,    2,     -1,        40,  INT_MAX, INT_MIN,           1e38,
                                 -1e300, NAN,  1e-40, "a",       "p", "AV A",  "ScrollableLabel", "../a",
                                 "",     true, Amf(), Amf::Array};

const std::string& pick(FuzzedDataProvider& input, const Words& from) {
    // The list must not be empty, or size() - 1 wraps round to a huge index.
    return from[input.ConsumeIntegralInRange<size_t>(0, from.size() - 1)];
}

// Overwrites up to five keys, and a key picked twice keeps the later value. The index one past the
// end of values stands for a random string.
void scribble(FuzzedDataProvider& input, Amf& record, const Words& keys) {
    for (int left = input.ConsumeIntegralInRange(0, 5); left > 0; --left) {
        Amf& value = record[pick(input, keys)];
        const size_t choice = input.ConsumeIntegralInRange<size_t>(0, values.size());
        value = choice < values.size() ? values[choice] : Amf(input.ConsumeRandomLengthString(16));
    }
}

// A record that would work, until some of its keys are spoilt.
Amf makeRecord(FuzzedDataProvider& input, int& nodesLeft) {
    Amf record(std::map<std::string, Amf>{{"buttonBatch", "a"},
                                          {"buttonSprite", "p"},
                                          {"foregroundBatch", "a"},
                                          {"foregroundSprite", "p"},
                                          {"filename", "p"},
                                          {"text", "AV"},
                                          {"textFont", "m.fnt"},
                                          {"fontName", "t.ttf"},
                                          {"srcFilename", "self"}});
    record["base"]["type"] = pick(input, types);
    scribble(input, record["base"], baseKeys);
    scribble(input, record["viewSize"], {"width", "height"});
    // nodesLeft is shared by the whole recursion. From 6 it lets in five more records and stops on
    // reaching 0, so a layout has at most six, counting the root.
    for (int left = input.ConsumeIntegralInRange(0, 3); left > 0 && --nodesLeft > 0; --left) {
        record["children"].add(makeRecord(input, nodesLeft));
    }
    // This comes last because ownKeys includes base, viewSize and children: a number or a string
    // may replace them here, after the code above has filled them.
    scribble(input, record, ownKeys);
    return record;
}

// One choice in sixteen gives raw bytes instead of a layout, and one in eight of the rest spoils a
// single byte after serializing. Once the input runs out the provider returns lower bounds, so the
// loops above stop adding children and spoilt keys.
std::string makeFile(FuzzedDataProvider& input) {
    if (input.ConsumeIntegralInRange(0, 15) == 15) return input.ConsumeRemainingBytesAsString();
    const bool broken = input.ConsumeIntegralInRange(0, 7) == 7;
    const auto place = input.ConsumeIntegral<uint16_t>();
    const auto byte = input.ConsumeIntegral<char>();

    Amf layout;
    int nodesLeft = 6;
    layout["nodes"].add(makeRecord(input, nodesLeft));
    Amf& track = layout["animations"]["timelines"].add()["nodeAnimations"].add();
    // A node keeps the id -1 when its record names none, so the track starts out with an id that
    // nodes of the layout can have.
    track["nodeId"] = -1;
    for (int left = input.ConsumeIntegralInRange(0, 4); left > 0; --left)
        scribble(input, track["frames"].add(), frameKeys);
    // After the frames, since frames itself is among these keys and may be replaced.
    scribble(input, track, trackKeys);

    std::string bytes = layout.serializeAmf();
    // The layout holds at least one node, so bytes is not empty and the remainder is defined.
    if (broken) bytes[place % bytes.size()] = byte;
    return bytes;
}

}  // namespace

// The fuzzer calls this many times in one process. The folder, fonts and atlases are made on the
// first call and kept, with folder declared first because the scene's initializer writes into it.
// The layout file is replaced on each call, and the scene is emptied at the end so that the next
// input does not meet these nodes.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const Folder folder;
    static engine::Scene* const scene = [] {
        plugIntoEngine();
        engine::Director::getInstance()->setGLView(engine::GLView::create("fuzz"));
        writeBitmapFont(folder);
        writeTrueTypeFont(folder, "t.ttf");
        writeAtlas(folder, "a", {{"p"}});
        writeAtlas(folder, "gui/MainInterface/MainInterface", {{"blank.png"}, {"p"}});
        folder.write("GroupSprites/p.png", picture(8, 8));
        folder.write(SpriteFactory::noImageFile, picture(6, 6));
        return runNewScene();
    }();

    FuzzedDataProvider input(data, size);
    const auto window = engine::RefPtr<Window>::adopt(input.ConsumeBool() ? new Window : nullptr);
    if (window) window->init();
    folder.write("UIWindows/self", makeFile(input));  // it is its own prefab

    const auto layout = NodesFactory::instance()->createNodeFromFile("UIWindows/self", scene, window, 0, true);
    engine::Director::getInstance()->mainLoop(0);
    if (TimelineAnimation* timeline = layout.animations ? layout.animations->getTimeline("") : nullptr) {
        // The times run from the start to one far beyond an ordinary ending, and the frame that
        // follows visits the nodes in the state this leaves.
        for (const float time : {0.f, 0.05f, 1.f, 1e9f}) timeline->setCurrentTime(time);
    }
    engine::Director::getInstance()->mainLoop(0);
    scene->removeAllChildren();
    QKSingleton<QKCallManager>::instance()->tick(1);  // drops the calls of what has gone
    return 0;
}
