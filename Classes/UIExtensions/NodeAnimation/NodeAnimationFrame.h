#pragma once

class Amf;

// A keyframe: how a node stands at one moment of its track.
struct NodeAnimationFrame {
    void fromAmf(const Amf& amf);  // what is missing becomes 0, also the scales; only the opacity stays
    Amf toAmf() const;

    float positionX = 0, positionY = 0;
    float scaleX = 0, scaleY = 0;
    float rotation = 0;  // degrees
    int opacity = 255;   // only the low 8 bits count
    int frame = 0;       // the moment, in frames of the track
};
