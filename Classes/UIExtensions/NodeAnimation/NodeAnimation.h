#pragma once

#include <cstddef>
#include <vector>

#include "UIExtensions/NodeAnimation/NodeAnimationFrame.h"
#include "engine/Geometry.h"

class NodeAnimationsManager;

// A track of a timeline: the keyframes that one node's position, scale, rotation and opacity follow. It knows the node
// only by its id, and asks the manager for it each time. Times are seconds.
class NodeAnimation {
public:
    // How the node moves between frames. With a value that is neither, it does not.
    enum Interpolation : int {
        Linear = 0,
        Bezier = 1,  // through the frames of even index; those between them are control points
    };

    NodeAnimation(const Amf& amf, const NodeAnimationsManager* manager);
    void fromAmf(const Amf& amf);  // the frames must be in order already
    Amf toAmf() const;

    // Editing. Frames are named by their numbers; a number that no frame has is ignored.
    void setNode(int id) { nodeId = id; }
    void addFrame(const NodeAnimationFrame& frame);  // in place of one with its number
    void removeFrame(int number);
    void moveFrame(int from, int to);  // beside one that has the new number
    void sortFrames();

    int getCurrentFrameIndex(float time) const;  // of the last frame that was reached; 0 before the first
    void interpolate(float time);                // puts the node as it stands then

    // Quadratic through three points; otherwise a straight line between the first two, which must be there.
    static engine::Vec2 getBezierCurve(const std::vector<engine::Vec2>& points, float t);

    int fps = 30;                          // above 0; it is not stored
    const NodeAnimationsManager* manager;  // owns the track's timeline
    int nodeId = -1;
    std::vector<NodeAnimationFrame> frames;
    int currentFrameIndex = 0;  // of the last interpolate()
    // What is left alone between frames; the last frame sets everything. They are not stored.
    bool ignorePosition = false, ignoreScale = false, ignoreRotation = false;
    int interpolation = Linear;
    bool looped = false;  // then it moves in whole frames

private:
    std::vector<NodeAnimationFrame>::iterator findFrame(int number);
    float seconds(float frameCount) const { return frameCount / static_cast<float>(fps); }
    float timeInLoop(float time) const;
    float progress(const NodeAnimationFrame& from, const NodeAnimationFrame& to, float time) const;
    engine::Vec2 bezierPosition(size_t index, float time) const;
};
