/*
 * Loads a binary animation library and answers lookups by sprite id and animation name. create
 * checks the extension and reads the file, then parse takes over its bytes, cuts them into header,
 * graphics and animations, and gives each section a reader of its own, which is walked strictly in
 * the order of the fields. Names and frame records stay pointers into those bytes, so the buffer
 * must outlive everything read from it.
 */
#include "UIExtensions/SkeletAnimation/SkeletAnimationData.h"

#include <algorithm>
#include <utility>

#include "QK/Debug/QKLog.h"
#include "QK/QKString.h"
#include "UIExtensions/SkeletAnimation/RawDataReeder.h"

namespace {

constexpr int headerSize = 8;  // the sizes of the two sections

// The layer keeps a pointer to its first record and a count, so the records must lie back to back.
// If the file announces 5 frames and readBlock yields 3, frameCount ends at 3.
FlashLayer readLayer(RawDataReeder& reader) {
    FlashLayer layer;
    for (int left = reader.readCount(); left > 0; --left) {
        const uint8_t* record = reader.readBlock(FlashFrame::recordSize);
        if (!record) continue;  // only frames that are really there count
        if (layer.frameCount++ == 0) layer.frames = record;
    }
    return layer;
}

}  // namespace

SkeletAnimationData::SkeletAnimationData(const SkeletAnimationData&) {
    QK_ASSERT(false, "Copy constructor don't supported");
}

SkeletAnimationData::~SkeletAnimationData() { QK_LOG("UNKNOWN", "FUNC: " << __FILE__ << "::" << __func__); }

void SkeletAnimationData::create(const std::string& path) {
    QK_LOG("UNKNOWN", "Anim debug: " << path);
    if (!endswith(path, ".bin")) {
        return QKLog::logError(__FILE__, __func__, __LINE__, "Wrong animation binary extension!");
    }
    engine::Data file = engine::FileUtils::getInstance()->getDataFromFile(path);
    if (file.bytes.empty()) {
        return QKLog::logError(__FILE__, __func__, __LINE__, "Can't found dump file for path: " + path);
    }
    parse(std::move(file));
}

void SkeletAnimationData::parse(engine::Data file) {
    // The old entries point into the old bytes, so they go before data is replaced.
    graphics.clear();
    animations.clear();
    data = std::move(file);

    // No section reaches beyond the file, whatever the header says.
    const uint8_t* next = data.bytes.data();
    size_t left = data.bytes.size();
    const auto takeSection = [&](int wanted) {
        // A negative size becomes 0 before the cast, which would turn it into a huge number. In a
        // file of 100 bytes the header leaves 92, so a graphics size of 500 is cut to 92 and the
        // animations get 0.
        const size_t size = std::min(static_cast<size_t>(std::max(wanted, 0)), left);
        left -= size;
        return RawDataReeder(std::exchange(next, next + size), static_cast<int>(size));
    };
    RawDataReeder header = takeSection(headerSize);
    RawDataReeder graphicsSection = takeSection(header.readInt32());
    RawDataReeder animationsSection = takeSection(header.readInt32());
    initGraphics(graphicsSection);
    initAnimations(animationsSection);
}

void SkeletAnimationData::initGraphics(RawDataReeder& reader) {
    // One length holds for all graphic names, while each animation name below brings its own.
    const int nameLength = reader.readCount();
    graphics.resize(static_cast<size_t>(reader.readCount()));
    for (FlashGraphic& graphic : graphics) {
        graphic.name = reader.readName(nameLength);
        // Anchors are stored in hundredths: 50 is read as 0.5.
        graphic.anchor.x = static_cast<float>(reader.readInt16()) / 100;
        graphic.anchor.y = static_cast<float>(reader.readInt16()) / 100;
    }
}

void SkeletAnimationData::initAnimations(RawDataReeder& reader) {
    for (int left = reader.readCount(); left > 0; --left) {
        auto animation = std::make_unique<FlashAnimation>();
        animation->name = reader.readName(reader.readCount());
        QK_LOG("UNKNOWN", "anim id " << animation->name);
        // The order of this list is the order of the four floats in the file.
        for (float* value : {&animation->x, &animation->y, &animation->width, &animation->height}) {
            *value = reader.readFloat();
        }
        animation->layers.resize(static_cast<size_t>(reader.readCount()));
        for (FlashLayer& layer : animation->layers) layer = readLayer(reader);
        addAnimation(std::move(animation));
    }
}

const char* SkeletAnimationData::getSpriteNameForId(int id) const {
    // This id is a legal "no graphic", so it is answered without the error line that an id out of
    // range gets.
    if (id == FlashGraphic::none) return "";
    if (id >= 0 && id < getGraphicsCount()) return graphics[static_cast<size_t>(id)].name;
    QK_LOG("UNKNOWN", "ERROR: sprite for id " << id << " not found!");
    return "";
}

const FlashAnimation* SkeletAnimationData::getAnimationByName(const std::string& name) const {
    for (const auto& animation : animations) {
        if (animation->name == name) return animation.get();
    }
    return nullptr;
}
