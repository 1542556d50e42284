/*
 * Keeps timelines by name and node pointers by id for the tracks to share. Loading builds the
 * timelines first, then looks below the root for the node of each track that is not bound yet.
 * Tracks ask getNodeById() at every interpolation, so one whose id is unbound changes nothing.
 * Playing and pausing only flip a flag; the timeline advances itself.
 */
#include "UIExtensions/NodeAnimation/NodeAnimationsManager.h"

#include <algorithm>

#include "Common/Numbers.h"
#include "QK/AMF/Amf.h"
#include "QK/Debug/QKLog.h"
#include "engine/Node.h"

using namespace engine;

void NodeAnimationsManager::fromAmf(const Amf& amf, const Node* root) {
    if (!root || !amf.isSet("timelines")) return;
    clear();
    const Amf& written = amf.at("timelines");
    for (int i = 0; i < written.indexedSize(); ++i) {
        auto timeline = std::make_unique<TimelineAnimation>("");
        timeline->fromAmf(written[i], this);
        store(std::move(timeline));
    }

    for (const auto& [name, timeline] : timelines) {
        for (const NodeAnimation& track : timeline->getTracks()) {
            // Several tracks may move one node; it is searched for once.
            if (getNodeById(track.nodeId)) continue;
            if (Node* node = root->findByNodeId(track.nodeId)) bind(track.nodeId, node);
        }
    }
}

Amf NodeAnimationsManager::toAmf() const {
    Amf amf;
    Amf& written = amf["timelines"];
    for (const auto& [name, timeline] : timelines) written.add(timeline->toAmf());
    return amf;
}

void NodeAnimationsManager::clear() {
    // lastNodeId survives, so ids given out later continue above those used before.
    timelines.clear();
    nodes.clear();
}

void NodeAnimationsManager::play(const std::string& name) {
    // Continues from the time where the timeline was paused; only stop() goes back to 0.
    if (TimelineAnimation* timeline = getTimeline(name)) timeline->setPaused(false);
}

void NodeAnimationsManager::pause(const std::string& name) {
    if (TimelineAnimation* timeline = getTimeline(name)) timeline->setPaused(true);
}

void NodeAnimationsManager::stop(const std::string& name) {
    if (TimelineAnimation* timeline = getTimeline(name)) timeline->stop();
}

TimelineAnimation* NodeAnimationsManager::getTimeline(const std::string& name) const {
    const auto found = timelines.find(name);
    return found == timelines.end() ? nullptr : found->second.get();
}

Node* NodeAnimationsManager::getNodeById(int id) const {
    const auto found = nodes.find(id);
    return found == nodes.end() ? nullptr : found->second;
}

// Editing.

void NodeAnimationsManager::createEmptyTimelineAnimation(const std::string& name) {
    store(std::make_unique<TimelineAnimation>(name));
}

void NodeAnimationsManager::addNodeToAnimation(const std::string& name, Node* node) {
    constexpr int noId = -1;
    TimelineAnimation* timeline = getTimeline(name);
    if (!timeline || !node) return;

    // With 3 and 7 bound, a node without an id gets 8; the very first gets 0.
    const int id = node->getNodeId() == noId ? wrappingSum(lastNodeId, 1) : node->getNodeId();
    // The same node under its own id passes, so it can have tracks in several timelines.
    if (const Node* bound = getNodeById(id); bound && bound != node) {
        qkAssertFailed(__FILE__, __func__, 43, "Node with this id already exists");
        return;
    }
    node->setNodeId(id);
    bind(id, node);

    NodeAnimation track(Amf(), this);
    // The id must be set before the track is added, because addAnimation() refuses a second track
    // by that id.
    track.setNode(id);
    timeline->addAnimation(track);
}

void NodeAnimationsManager::removeNodeFromAnimation(const std::string& name, int nodeId) {
    // The node stays bound, as other timelines may still move it.
    if (TimelineAnimation* timeline = getTimeline(name)) timeline->removeAnimation(nodeId);
}

void NodeAnimationsManager::store(std::unique_ptr<TimelineAnimation> timeline) {
    // The name is copied before the pointer is moved away. If it is taken already, the new
    // timeline is destroyed on return.
    const std::string name = timeline->getName();
    timelines.try_emplace(name, std::move(timeline));
}

void NodeAnimationsManager::bind(int id, Node* node) {
    nodes.emplace(id, node);
    lastNodeId = std::max(lastNodeId, id);
}
