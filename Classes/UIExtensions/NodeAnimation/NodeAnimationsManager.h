#pragma once

#include <map>
#include <memory>
#include <string>

#include "QK/Noncopyable.h"
#include "UIExtensions/NodeAnimation/TimelineAnimation.h"

namespace engine {
class Node;
}

// The timelines of one layout, and the nodes that their tracks move. The results of a load share it. It does not hold
// the nodes: pause the timelines, or let go of the manager, before they die. Main thread only.
//
// A name that no timeline has is ignored everywhere.
class NodeAnimationsManager : public Noncopyable {
public:
    // Replaces everything, unless the root is null or there are no "timelines". Of two timelines of one name, and of
    // two nodes of one id, the first counts.
    void fromAmf(const Amf& amf, const engine::Node* root);
    Amf toAmf() const;
    void clear();

    void play(const std::string& name);
    void pause(const std::string& name);
    void stop(const std::string& name);

    TimelineAnimation* getTimeline(const std::string& name) const;  // or null
    engine::Node* getNodeById(int id) const;                        // or null

    // Editing.
    void createEmptyTimelineAnimation(const std::string& name);  // one of that name stays as it is
    void removeAnimationWithName(const std::string& name) { timelines.erase(name); }
    void addNodeToAnimation(const std::string& name, engine::Node* node);  // an empty track; and an id, if it has none
    void removeNodeFromAnimation(const std::string& name, int nodeId);

private:
    void store(std::unique_ptr<TimelineAnimation> timeline);
    void bind(int id, engine::Node* node);

    std::map<std::string, std::unique_ptr<TimelineAnimation>> timelines;
    std::map<int, engine::Node*> nodes;  // not ours
    int lastNodeId = -1;                 // the greatest that was ever bound
};
