/*
 * Turns described animations into one binary library and a sprite atlas of the drawings they show.
 * Each layer is sampled frame by frame into records of fixed size, which refer to drawings by
 * number. Numbers are given out while the layers are written, so the animation section has to be
 * built before the table of graphics, although the table comes first in the file. Small helpers
 * encode the fields, and a value that doesn't fit its field stops the writing.
 */
#include "FrameAnimation.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <stdexcept>

#include "Atlas.h"
#include "QK/AMF/Amf.h"

namespace demo {
namespace {

// The fields of the file, little-endian.

std::string bytesOf(uint32_t value, int count) {
    std::string bytes;
    // The lowest byte goes first: 0x1234 in two bytes gives 34 12. The count may be at most 4, the
    // size of the value.
    for (int i = 0; i < count; i++) bytes += static_cast<char>(value >> 8 * i);
    return bytes;
}

std::string int16(long long value) {
    if (value < INT16_MIN || value > INT16_MAX) throw std::runtime_error("too large: " + std::to_string(value));
    // The conversion to unsigned keeps the two's complement bits, so -2 is written as FE FF.
    return bytesOf(static_cast<uint32_t>(value), 2);
}

std::string int16(size_t count) { return int16(static_cast<long long>(count)); }
// 1.25 is stored as 125, so values must lie within about -327.68 and 327.67.
std::string hundredths(double value) { return int16(std::llround(value * 100)); }

std::string float32(double value) {
    const auto narrow = static_cast<float>(value);
    uint32_t bits = 0;
    std::memcpy(&bits, &narrow, sizeof bits);
    return bytesOf(bits, 4);
}

// Between evenly spaced values, at a part from 0 to 1 of the way. A single number holds all the way.
double valueAt(const Amf& values, double part, double atRest) {
    if (!values.isArray()) return values.doubleValue();
    const std::vector<Amf>& list = values.vecValue();
    if (list.empty()) return atRest;
    // For the values 0, 10, 40 and a part of 0.75 the place is 1.5, halfway from 10 to 40: 25. At
    // part 1 there is no next value, so the last one stands in for it.
    const double place = part * static_cast<double>(list.size() - 1);
    const auto before = static_cast<size_t>(place);
    const double from = list[before].doubleValue(), to = list[std::min(before + 1, list.size() - 1)].doubleValue();
    return from + (to - from) * (place - static_cast<double>(before));
}

std::string layerRecord(const Amf& layer, size_t graphicId, int frames) {
    const int first = layer.getInt("from", 0), last = layer.getInt("to", frames - 1);
    std::string bytes = int16(static_cast<long long>(frames));
    for (int frame = 0; frame < frames; frame++) {
        // From frame 2 to frame 6, frame 4 gets 0.5. Frames outside the span are held at its ends,
        // and the lower limit of 1 avoids dividing by zero when the span is a single frame.
        const double part = std::clamp(static_cast<double>(frame - first) / std::max(last - first, 1), 0.0, 1.0);
        const auto value = [&](const char* name, double atRest) {
            return layer.isSet(name) ? valueAt(layer.at(name), part, atRest) : atRest;
        };
        const std::string scale = hundredths(value("scale", 1));
        // The remainder brings the angle into -180 to 180, which fits the field: a turn of 350
        // becomes 10 and is stored as 1000, while -350 would be out of range.
        const std::string skew = hundredths(std::remainder(-value("turn", 0), 360));  // the file turns clockwise
        const bool shown = frame >= first && frame <= last;
        const auto opacity = static_cast<uint32_t>(std::lround(std::clamp(value("alpha", 1), 0.0, 1.0) * 255));
        bytes += int16(graphicId) + float32(value("x", 0)) + float32(value("y", 0)) + scale + scale + skew + skew;
        // A frame outside the span still gets its full 20 bytes, with opacity and flag at 0, so
        // all frames of a layer stay in step.
        bytes += bytesOf(shown ? opacity : 0, 1) + bytesOf(shown, 1);
    }
    return bytes;
}

std::string graphicsSection(const std::vector<std::string>& names, const Drawings& drawings) {
    // Names are padded to one width: "sun" beside "cloud" takes 6 bytes, three of them zeros.
    size_t width = 1;  // of every name, with its terminator
    for (const std::string& name : names) width = std::max(width, name.size() + 1);
    std::string bytes = int16(width) + int16(names.size());
    for (const std::string& name : names) {
        const Drawings::Box& box = drawings.box(name);  // its origin is the anchor
        bytes += name + std::string(width - name.size(), '\0');
        // The anchor is a fraction of the box, measured from the left and from the bottom, while
        // the drawing's y runs down. With left -20, width 80, top -30 and height 40 both are 0.25.
        // The sizes can't be 0, as render() has already refused such a drawing.
        bytes += hundredths(-box.left / box.width) + hundredths(1 + box.top / box.height);
    }
    return bytes;
}

}  // namespace

void writeFrameAnimations(const Amf& animations, const Drawings& drawings, const Path& folder) {
    std::vector<std::string> graphics;  // by id
    std::map<std::string, Picture> pictures;
    const auto idOf = [&](const std::string& name) {
        // A name joins the list just when its picture is new, so its index there is its id and
        // stays the same for later layers.
        if (pictures.emplace(name, drawings.render(name)).second) graphics.push_back(name);
        return static_cast<size_t>(std::find(graphics.begin(), graphics.end(), name) - graphics.begin());
    };

    std::string section = int16(static_cast<long long>(animations.size()));
    for (const auto& entry : animations) {
        const Amf &box = entry.second.at("box"), &layers = entry.second.at("layers");
        if (box.indexedSize() != 4 || layers.indexedSize() == 0) {
            throw std::runtime_error(entry.first + " needs a box of four numbers, and layers");
        }
        // The stored length counts the terminating zero.
        section += int16(entry.first.size() + 1) + entry.first + '\0';
        for (const Amf& number : box.vecValue()) section += float32(number.doubleValue());
        section += int16(layers.vecValue().size());
        for (const Amf& layer : layers.vecValue()) {
            section += layerRecord(layer, idOf(layer.at("show").stringValue()), entry.second.getInt("frames", 1));
        }
    }

    const std::string table = graphicsSection(graphics, drawings);
    const auto sizeOf = [](const std::string& bytes) { return bytesOf(static_cast<uint32_t>(bytes.size()), 4); };
    // Both sizes stand in front, so the start of the second section can be worked out from the
    // first size.
    writeFile(folder / "lib.bin", sizeOf(table) + sizeOf(section) + table + section);
    writeSpriteAtlas(pack(pictures), folder / "lib");
}

}  // namespace demo
