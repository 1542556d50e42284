#pragma once

#include <vector>

#include "UIExtensions/SkeletAnimation/SkeletAnimation.h"

// Steps all players of frame animations, oldest first, once a frame and at most 90 times a second. There is one, in the
// base game node, for the life of the process. Players may come and go in the middle of a tick.
class SkeletAnimationTicker : public engine::Node {
public:
    static SkeletAnimationTicker* instance();

    void start();                       // unless it runs; reported when there is no base game node yet
    void add(SkeletAnimation* player);  // from the next tick on
    void remove(const SkeletAnimation* player, const SkeletAnimation::LayerMap& layers);
    void globalAnimateTicker(float dt);

private:
    struct RunnedAnimData {
        bool alive;
        SkeletAnimation* player;  // not retained; perhaps gone unless alive
    };
    struct AnimDeletingData {
        const SkeletAnimation* player;
        SkeletAnimation::LayerMap layers;  // they last until the next tick
    };

    SkeletAnimationTicker() = default;

    std::vector<RunnedAnimData> running;  // only the start of a tick adds and removes entries
    std::vector<SkeletAnimation*> pending;
    std::vector<AnimDeletingData> deleting;
};
