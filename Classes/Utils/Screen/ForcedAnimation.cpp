/*
 * Keeps chosen actions and the picture moving while the main loop doesn't run. After
 * startForceAnimate, each call of forceAnimate steps the registered actions by the wall-clock time
 * since the last one and draws a frame itself; finishForceAnimation ends this. All of it shares
 * one state object.
 */
#include <algorithm>
#include <optional>

#include "QK/Debug/QKLog.h"
#include "Utils/Screen/ScreenUtils.h"
#include "Utils/TimeUtils.h"
#include "engine/Director.h"

using namespace engine;

namespace {

struct ForcedAnimation {
    // A node is only a key here, and may be dead: then its action has no target.
    RefMap<Node*, IntervalAction> forceAnimatedActions;
    std::optional<double> lastUpdate;  // seconds of the wall clock
    bool active = false;
};

ForcedAnimation& state() {
    static auto& forever = *new ForcedAnimation();  // nodes may die at exit
    return forever;
}

void stepActions(float dt) {
    RefMap<Node*, IntervalAction>& actions = state().forceAnimatedActions;
    // The keys are copied first, because a step may change the map and would upset a loop over it.
    std::vector<Node*> nodes;
    for (const auto& [node, action] : actions) nodes.push_back(node);

    for (Node* node : nodes) {
        const RefPtr<IntervalAction> action = actions.at(node);  // anew: a step may register and finish
        if (!action) continue;
        // Holds the node through the step, even if the action lets go of it.
        const RefPtr<Node> target = action->getTarget();
        if (target) action->step(dt);
        // A step may have put a new action under the same node; only the one just stepped may be
        // removed.
        if ((!target || action->isDone()) && actions.at(node) == action) actions.erase(node);
    }
}

void drawWithoutMainLoop() {
    Director* director = Director::getInstance();
    Scene* scene = director->getRunningScene();
    if (!scene) return;
    director->getRenderer()->clear();
    director->pushMatrix();
    scene->render(director->getRenderer());
    director->popMatrix();
    // The main loop isn't there to show the frame, so the buffers are swapped here.
    if (director->getGLView()) director->getGLView()->swapBuffers();
}

}  // namespace

void GameUtils::startForceAnimate() {
    // Counted from here, so the time before the start doesn't land in the first step.
    state().lastUpdate = TimeUtils::getTime();
    state().active = true;
}

void GameUtils::addActionToForceAnimation(Node* node, IntervalAction* action) {
    // Running it gives the action its target; without one, the next step would drop it from the
    // map.
    if (action && !action->getTarget()) node->runAction(action);
    state().forceAnimatedActions.insert(node, action);
}

void GameUtils::forceAnimate() {
    if (!state().active) return;
    if (!state().lastUpdate) {
        return qkAssertFailed(__FILE__, __func__, 1129,
                              "_lastUpdate is not created! Call GameUtils::startForceAnimate first!");
    }
    const double now = TimeUtils::getTime();
    const auto dt = static_cast<float>(now - *state().lastUpdate);
    state().lastUpdate = now;
    // The wall clock can be set back; a negative step becomes 0.
    stepActions(std::max(0.f, dt));
    drawWithoutMainLoop();
}

void GameUtils::finishForceAnimation() {
    state().forceAnimatedActions.clear();
    state().active = false;
}
