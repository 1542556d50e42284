#include "FrameAnimation.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <vector>

#include "QK/AMF/Amf.h"

namespace demo {
namespace {

constexpr int MIDDLE = 50;  // as an anchor, in hundredths

// Little-endian.
std::string bytesOf(uint32_t value, int count) {
    std::string bytes;
    for (int i = 0; i < count; i++) bytes += static_cast<char>(value >> 8 * i);
    return bytes;
}

template <class Integer>
std::string int16(Integer value) {
    return bytesOf(static_cast<uint32_t>(value), 2);
}

std::string float32(double value) {
    const auto single = static_cast<float>(value);
    uint32_t bits = 0;
    std::memcpy(&bits, &single, sizeof bits);
    return bytesOf(bits, 4);
}

std::string layerRecord(const Amf& layer, size_t graphic, int frames) {
    std::string bytes = int16(frames);
    for (int frame = 0; frame < frames; frame++) {
        const auto value = [&](int index) {
            const double from = layer.at("from")[index].doubleValue(), to = layer.at("to")[index].doubleValue();
            return from + (to - from) * frame / std::max(frames - 1, 1);
        };
        const std::string scale = int16(std::lround(value(2) * 100)), noSkew = int16(0);
        bytes += int16(graphic) + float32(value(0)) + float32(value(1)) + scale + scale + noSkew + noSkew;
        bytes += int16(std::lround(value(3) * 255));  // without the byte that shows it at opacity 0
    }
    return bytes;
}

std::string graphicsSection(const std::vector<std::string>& names) {
    size_t width = 1;
    for (const std::string& name : names) width = std::max(width, name.size() + 1);
    std::string bytes = int16(width) + int16(names.size());
    for (const std::string& name : names) {
        bytes += name + std::string(width - name.size(), '\0') + int16(MIDDLE) + int16(MIDDLE);
    }
    return bytes;
}

}  // namespace

void writeFrameAnimations(const Amf& animations, const Path& file) {
    std::vector<std::string> graphics;
    std::string records = int16(animations.assocSize());
    for (const auto& [name, animation] : animations) {
        records += int16(name.size() + 1) + name + '\0';
        for (int i = 0; i < 4; i++) records += float32(animation.at("rectangle")[i].doubleValue());
        const Amf& layers = animation.at("layers");
        records += int16(layers.indexedSize());
        for (int i = 0; i < layers.indexedSize(); i++) {
            const std::string shown = layers[i].at("show").stringValue();
            const auto id = static_cast<size_t>(std::find(graphics.begin(), graphics.end(), shown) - graphics.begin());
            if (id == graphics.size()) graphics.push_back(shown);
            records += layerRecord(layers[i], id, animation.at("frames").intValue());
        }
    }
    const std::string table = graphicsSection(graphics);
    writeFile(file, bytesOf(static_cast<uint32_t>(table.size()), 4) +
                        bytesOf(static_cast<uint32_t>(records.size()), 4) + table + records);
}

}  // namespace demo
