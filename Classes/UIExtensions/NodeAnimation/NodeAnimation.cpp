/*
 * Turns a moment in seconds into the look of one node. interpolate() finds the last keyframe
 * reached, then either copies the final keyframe whole or blends the reached one with its
 * successor, and writes the result to the node that the manager returns for the track's id. The
 * blend needs the frames in ascending order: adding and moving sort them again, while loading
 * takes them as they are written.
 */
#include "UIExtensions/NodeAnimation/NodeAnimation.h"

#include <algorithm>

#include "Common/Numbers.h"
#include "QK/AMF/Amf.h"
#include "UIExtensions/NodeAnimation/NodeAnimationsManager.h"
#include "engine/Node.h"

using namespace engine;

namespace {

Vec2 positionOf(const NodeAnimationFrame& frame) { return {frame.positionX, frame.positionY}; }

// A file may hold any two numbers.
float difference(int to, int from) { return static_cast<float>(int64_t{to} - from); }

void applyWhole(const NodeAnimationFrame& frame, Node* node) {
    node->setPosition(positionOf(frame));
    node->setScaleX(frame.scaleX);
    node->setScaleY(frame.scaleY);
    node->setRotation(frame.rotation);
    node->setOpacity(static_cast<uint8_t>(frame.opacity));
}

}  // namespace

NodeAnimation::NodeAnimation(const Amf& amf, const NodeAnimationsManager* manager) : manager(manager) { fromAmf(amf); }

void NodeAnimation::fromAmf(const Amf& amf) {
    nodeId = amf.at("nodeId").intValue();
    interpolation = amf.at("interpolation").intValue();
    looped = amf.at("looped").intValue() != 0;
    frames.clear();
    const Amf& written = amf.at("frames");
    for (int i = 0; i < written.indexedSize(); ++i) frames.emplace_back().fromAmf(written[i]);
}

Amf NodeAnimation::toAmf() const {
    Amf amf;
    amf["nodeId"] = nodeId;
    amf["interpolation"] = interpolation;
    amf["looped"] = looped;
    Amf& written = amf["frames"];
    for (const NodeAnimationFrame& frame : frames) written.add(frame.toAmf());
    return amf;
}

// Editing.

std::vector<NodeAnimationFrame>::iterator NodeAnimation::findFrame(int number) {
    return std::find_if(frames.begin(), frames.end(), [number](const auto& frame) { return frame.frame == number; });
}

void NodeAnimation::addFrame(const NodeAnimationFrame& frame) {
    // Replacing keeps the numbers unique here. Where moveFrame() has put two frames on one number,
    // just the first that is found is replaced.
    if (const auto old = findFrame(frame.frame); old != frames.end()) {
        *old = frame;
    } else {
        frames.push_back(frame);
    }
    sortFrames();
}

void NodeAnimation::removeFrame(int number) {
    if (const auto frame = findFrame(number); frame != frames.end()) frames.erase(frame);
}

void NodeAnimation::moveFrame(int from, int to) {
    const auto frame = findFrame(from);
    if (frame == frames.end()) return;
    frame->frame = to;
    // The sort is not stable, so two frames that now share a number may end up in either order.
    sortFrames();
}

void NodeAnimation::sortFrames() {
    std::sort(frames.begin(), frames.end(), [](const auto& a, const auto& b) { return a.frame < b.frame; });
}

// Playing.

int NodeAnimation::getCurrentFrameIndex(float time) const {
    // At 30 fps, 0.5 s reaches 15; with frames 0, 10 and 20 the answer is index 1. Among frames of
    // equal number the later one wins. An empty track also gives 0, so callers must check for
    // frames before they use the index.
    const float reached = time * static_cast<float>(fps);
    size_t best = 0;
    for (size_t i = 0; i < frames.size(); ++i) {
        if (frames[i].frame >= frames[best].frame && reached >= static_cast<float>(frames[i].frame)) best = i;
    }
    return static_cast<int>(best);
}

void NodeAnimation::interpolate(float time) {
    // timeInLoop() reads the last frame, so the size check also keeps an empty track away from it.
    if (looped && frames.size() >= 2) time = timeInLoop(time);
    currentFrameIndex = getCurrentFrameIndex(time);
    Node* node = manager->getNodeById(nodeId);
    if (!node || frames.empty()) return;

    const auto index = static_cast<size_t>(currentFrameIndex);
    // The second test catches rounding: a time made by dividing the last frame number by fps can
    // fall just short of it when multiplied back. A track with a single frame shows it at any
    // time, even before its moment. Past this point frames[index + 1] exists.
    if (index + 1 == frames.size() || time >= seconds(static_cast<float>(frames.back().frame))) {
        applyWhole(frames.back(), node);
        return;
    }

    const NodeAnimationFrame &current = frames[index], &next = frames[index + 1];
    // Before the first frame the blend extrapolates: with frames 10 and 20 at time 0 it is -1, so
    // an x going from 100 to 200 is set to 0.
    const float part = progress(current, next, time);  // below 0 before the first frame
    const auto between = [part](auto from, auto to) { return from + (to - from) * part; };
    if (!ignorePosition && interpolation == Linear) node->setPosition(between(positionOf(current), positionOf(next)));
    if (!ignorePosition && interpolation == Bezier) node->setPosition(bezierPosition(index, time));
    if (!ignoreScale) {
        node->setScaleX(between(current.scaleX, next.scaleX));
        node->setScaleY(between(current.scaleY, next.scaleY));
    }
    if (!ignoreRotation) node->setRotation(between(current.rotation, next.rotation));
    // The gain is made whole before it is added: from 200 to 100 at half way it is -50, which
    // gives 150.
    const int opacityGained = toInt(part * difference(next.opacity, current.opacity));
    node->setOpacity(static_cast<uint8_t>(wrappingSum(current.opacity, opacityGained)));
}

// The first round shows its last frame; the later ones show frame 0 in its place.
float NodeAnimation::timeInLoop(float time) const {
    // With 60 as the last frame at 30 fps, 2 s stays at frame 60, 2.5 s is frame 75 and becomes
    // 15, and 4 s becomes 0. A last frame of 0 is caught first, as it can't be a divisor.
    const int64_t last = frames.back().frame, now = toInt(time * static_cast<float>(fps));
    return seconds(static_cast<float>(now == last || last == 0 ? last : now % last));
}

float NodeAnimation::progress(const NodeAnimationFrame& from, const NodeAnimationFrame& to, float time) const {
    // Two frames on one number would divide by zero; 1 picks the later of them.
    if (from.frame == to.frame) return 1;
    return (time - seconds(static_cast<float>(from.frame))) / seconds(difference(to.frame, from.frame));
}

Vec2 NodeAnimation::bezierPosition(size_t index, float time) const {
    // Both halves of a curve must find the same start: index 2 and index 3 each give 2, with 3 as
    // control and 4 as end. The control exists because interpolate() has made sure of a next
    // frame. If the track ends on a control point, that point becomes the end and the move is a
    // straight line.
    const size_t even = index - index % 2;
    const NodeAnimationFrame &start = frames[even], &control = frames[even + 1];
    const NodeAnimationFrame& end = even + 2 < frames.size() ? frames[even + 2] : control;

    std::vector<Vec2> points{positionOf(start)};
    if (control.frame != end.frame) points.push_back(positionOf(control));
    points.push_back(positionOf(end));
    // Progress runs over the whole curve, not from one keyframe to the next: with frames 0, 10 and
    // 30, frame 15 gives 0.5.
    return getBezierCurve(points, progress(start, end, time));
}

Vec2 NodeAnimation::getBezierCurve(const std::vector<Vec2>& points, float t) {
    const float u = 1 - t;
    if (points.size() == 3) return points[0] * (u * u) + points[1] * (2 * u * t) + points[2] * (t * t);
    return points[0] * u + points[1] * t;
}
