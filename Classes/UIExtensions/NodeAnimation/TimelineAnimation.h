#pragma once

#include <string>
#include <vector>

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "UIExtensions/NodeAnimation/NodeAnimation.h"

// Tracks that play together, under one name. The call manager ticks it for as long as it lives; it has no end, and
// keeps setting its nodes until it is paused. A NodeAnimationsManager owns it. Times are seconds.
class TimelineAnimation : public QKCallableProtocol {
public:
    explicit TimelineAnimation(std::string name);
    void fromAmf(const Amf& amf, const NodeAnimationsManager* manager);
    Amf toAmf() const;

    const std::string& getName() const { return name; }
    const std::vector<NodeAnimation>& getTracks() const { return nodeAnimations; }

    // Playing. It begins paused.
    void setPaused(bool value) { paused = value; }
    void stop();                      // pauses at time 0, and shows that
    void setCurrentTime(float time);  // shows it, paused or not
    float getCurrentTime() const { return currentTime; }
    void update(float);

    // Editing.
    bool addAnimation(const NodeAnimation& track);  // false when its node has a track already
    void removeAnimation(int nodeId);
    int getNodeIdByIndex(int index) const;  // -1 when there is no such track
    void addKeyFrame(int nodeId, const NodeAnimationFrame& frame);
    void removeKeyFrame(int nodeId, int number);
    void moveKeyFrame(int nodeId, int from, int to);
    void setFPS(int value);  // of the tracks that it has now; below 1 it is ignored

private:
    std::vector<NodeAnimation>::iterator findTrack(int nodeId);

    int fps = 30;  // it is not stored
    std::string name;
    std::vector<NodeAnimation> nodeAnimations;  // only a file can give a node more than one
    float currentTime = 0;
    bool paused = true;
};
