/*
 * Runs one clock for a group of tracks. The constructor registers update(), which adds the
 * duration of the last frame unless paused, and setCurrentTime() then hands the same time to every
 * track. Edits change only the data; the nodes show them at the next setCurrentTime().
 */
#include "UIExtensions/NodeAnimation/TimelineAnimation.h"

#include <algorithm>

#include "QK/AMF/Amf.h"
#include "QK/QKCallManager/QKCallManager.h"

TimelineAnimation::TimelineAnimation(std::string name) : name(std::move(name)) {
    constexpr float everyFrame = 0.001f;
    QKSingleton<QKCallManager>::instance()->schedule(QKFuncCreate(this, &TimelineAnimation::update), everyFrame, 0);
}

void TimelineAnimation::fromAmf(const Amf& amf, const NodeAnimationsManager* manager) {
    // The manager files a timeline under this name, so loading has to come before storing. Without
    // "nodeAnimations" the name still changes and the old tracks stay.
    name = amf.at("name").stringValue();
    if (!amf.isSet("nodeAnimations")) return;
    nodeAnimations.clear();
    const Amf& tracks = amf.at("nodeAnimations");
    // Fresh tracks start at their own default of 30 fps, so setFPS() reaches them only when called
    // after loading.
    for (int i = 0; i < tracks.indexedSize(); ++i) nodeAnimations.emplace_back(tracks[i], manager);
}

Amf TimelineAnimation::toAmf() const {
    Amf amf;
    amf["name"] = name;
    Amf& tracks = amf["nodeAnimations"];
    for (const NodeAnimation& track : nodeAnimations) tracks.add(track.toAmf());
    return amf;
}

// Playing.

void TimelineAnimation::stop() {
    paused = true;
    setCurrentTime(0);
}

void TimelineAnimation::setCurrentTime(float time) {
    currentTime = time;
    // The clock is never wrapped here. Each looped track wraps it by its own last frame, so tracks
    // of different lengths repeat independently.
    for (NodeAnimation& track : nodeAnimations) track.interpolate(currentTime);
}

// By the time of the frame, not by the argument, which the caller's time scale has multiplied.
void TimelineAnimation::update(float) {
    if (!paused) setCurrentTime(currentTime + QKSingleton<QKCallManager>::instance()->lastDt);
}

// Editing.

std::vector<NodeAnimation>::iterator TimelineAnimation::findTrack(int nodeId) {
    return std::find_if(nodeAnimations.begin(), nodeAnimations.end(),
                        [nodeId](const NodeAnimation& track) { return track.nodeId == nodeId; });
}

bool TimelineAnimation::addAnimation(const NodeAnimation& track) {
    if (findTrack(track.nodeId) != nodeAnimations.end()) return false;
    nodeAnimations.push_back(track);
    return true;
}

void TimelineAnimation::removeAnimation(int nodeId) {
    // Removes the first track of the node; another one from a file would remain.
    if (const auto track = findTrack(nodeId); track != nodeAnimations.end()) nodeAnimations.erase(track);
}

int TimelineAnimation::getNodeIdByIndex(int index) const {
    const auto place = static_cast<size_t>(index);
    return index >= 0 && place < nodeAnimations.size() ? nodeAnimations[place].nodeId : -1;
}

void TimelineAnimation::addKeyFrame(int nodeId, const NodeAnimationFrame& frame) {
    // Visits all tracks instead of using findTrack(), since a node may have more than one.
    for (NodeAnimation& track : nodeAnimations) {
        if (track.nodeId == nodeId) track.addFrame(frame);
    }
}

void TimelineAnimation::removeKeyFrame(int nodeId, int number) {
    for (NodeAnimation& track : nodeAnimations) {
        if (track.nodeId == nodeId) track.removeFrame(number);
    }
}

void TimelineAnimation::moveKeyFrame(int nodeId, int from, int to) {
    for (NodeAnimation& track : nodeAnimations) {
        if (track.nodeId == nodeId) track.moveFrame(from, to);
    }
}

void TimelineAnimation::setFPS(int value) {
    // Tracks divide by this value. Keyframe numbers stay, so the speed changes: frame 60 comes at
    // 2 s with 30 fps and at 1 s with 60.
    if (value < 1) return;
    fps = value;
    for (NodeAnimation& track : nodeAnimations) track.fps = value;
}
