#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/Node.h"
#include "skeleton/Loader.h"
#include "skeleton/Pose.h"
#include "skeleton/Tracks.h"

namespace skeleton {

// Shows a figure and plays its animations; its origin is the figure's root. It plays by itself while it is in the
// running scene, hidden or not. Unknown names are harmless.
class SkeletonNode : public engine::Node {
public:
    // Holds its share of the data until it is destroyed. Null gives an empty figure that accepts every call.
    static SkeletonNode* createWithSkeletonDataPtr(std::shared_ptr<const RigData> data);
    explicit SkeletonNode(std::shared_ptr<const RigData> data = nullptr);
    bool init() override;

    bool setSkin(const std::string& name);  // shows at once
    void setToSetupPose();

    // The entry that plays, or null. It lives until it is replaced, cleared or followed by the next one.
    TrackEntry* setAnimation(int track, const std::string& name, bool loop);  // from its start, at once
    // After the entry before; the delay counts from that one's start, 0 is its duration.
    TrackEntry* addAnimation(int track, const std::string& name, bool loop, float delay = 0);
    void clearTrack(int track) { tracks.clear(track); }  // the pose stays
    void clearTracks() { tracks.clear(); }
    TrackEntry* getCurrent(int track) const { return tracks.getCurrent(track); }

    const Animation* findAnimation(const std::string& name) const;
    const Bone* findBone(const std::string& name) const;  // where it was after the last update

    // Lets the time pass and poses the figure; 0 applies times that were just written. Works without scene and GL.
    void update(float dt) override;
    // Hears the events that an update passes. It may do anything, also remove this node.
    void setEventListener(std::function<void(TrackEntry*, const std::string& event)> function);

    void draw(engine::Renderer* renderer, const engine::Mat4& transform, uint32_t flags) override;

private:
    const std::shared_ptr<const RigData> data;  // never null; above those that refer to it
    Pose pose;
    Tracks tracks;
    bool started = false;  // an animation that no update has shown yet
    std::function<void(TrackEntry*, const std::string& event)> listener;

    std::vector<engine::Vertex> vertices;           // of the last drawing
    std::deque<engine::TrianglesCommand> commands;  // one for each change of the page; never move
};

}  // namespace skeleton
