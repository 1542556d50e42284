/*
 * Converts a keyframe to and from keyed values. One table drives both directions for the float
 * members, so a key can't differ between reading and writing; the two integers are handled by
 * hand.
 */
#include "UIExtensions/NodeAnimation/NodeAnimationFrame.h"

#include "QK/AMF/Amf.h"

namespace {

constexpr std::pair<const char*, float NodeAnimationFrame::*> floatFields[] = {
    {"positionX", &NodeAnimationFrame::positionX},
    {"positionY", &NodeAnimationFrame::positionY},
    {"scaleX", &NodeAnimationFrame::scaleX},
    {"scaleY", &NodeAnimationFrame::scaleY},
    {"rotation", &NodeAnimationFrame::rotation}};

}  // namespace

void NodeAnimationFrame::fromAmf(const Amf& amf) {
    for (const auto& [key, field] : floatFields) this->*field = static_cast<float>(amf.at(key).doubleValue());
    opacity = amf.getInt("opacity", opacity);
    frame = amf.at("frame").intValue();
}

Amf NodeAnimationFrame::toAmf() const {
    Amf amf;
    // Widening to double is exact, so reading back restores the same float.
    for (const auto& [key, field] : floatFields) amf[key] = static_cast<double>(this->*field);
    amf["opacity"] = opacity;
    amf["frame"] = frame;
    return amf;
}
