/*
 * Keeps the running actions of all nodes in one vector and steps them once a frame. The entries of
 * one node are also chained, from the node's firstAction through each entry's next, so that its
 * actions are found without a search of the whole vector. Removal only blanks an entry, and the
 * next update() closes the gaps before it steps anything.
 */
#include "engine/Action.h"

#include <algorithm>

#include "engine/Node.h"

namespace engine {

bool IntervalAction::initWithDuration(float seconds) {
    duration = seconds;
    done = false;
    return true;
}

void IntervalAction::startWithTarget(Node* node) {
    Action::startWithTarget(node);
    elapsed = 0;
    done = false;
}

void IntervalAction::step(float dt) {
    elapsed += dt;
    // A duration of 0 is done at the first step, even one of 0 seconds, so 0 / 0 is never
    // computed. With duration 2 and elapsed 1.5 the progress is 0.75.
    done = !(elapsed < duration);
    update(done ? 1.f : static_cast<float>(elapsed / duration));
}

// With duration 1, elapsed 1.25 and dt 0.5, this gives 0.25.
float IntervalAction::unusedTime(float dt) const {
    return std::max(0.f, std::min(dt, static_cast<float>(elapsed - duration)));
}

void ActionManager::addAction(Action* action, Node* target) {
    ENGINE_ASSERT(action && target, "can't run an action that is null, or without a node");
    if (!action || !target) return;
    ENGINE_ASSERT(!action->place, "can't run an action that is running");
    if (action->place) return;

    action->retain();
    action->fresh = true;
    action->place = static_cast<uint32_t>(entries.size());
    entries.push_back({action, target, nullptr});
    // Taken after push_back(), which may move the entries that this pointer walks through.
    // Appending keeps the chain in order of arrival.
    Action** last = &target->firstAction;
    while (*last) last = &entries[(*last)->place].next;
    *last = action;
    action->startWithTarget(target);
}

void ActionManager::removeAction(Action* action) {
    if (!action || !action->place) return;
    Entry& entry = entries[action->place];
    Action** link = &entry.node->firstAction;
    while (*link != action) link = &entries[(*link)->place].next;
    *link = entry.next;
    // Blanked, not erased, since update() may be walking the vector by index. From stop() on, the
    // reference to the entry may dangle, as new actions can move the vector.
    entry.action = nullptr;
    gaps = true;
    action->place = 0;
    action->stop();
    action->target = nullptr;
    action->release();
}

void ActionManager::removeAllActionsFromTarget(Node* target) {
    // Stopping an action may drop the last other reference to the node, which the loop still
    // reads.
    const RefPtr<Node> kept(target);
    // What its end starts anew stays.
    for (size_t count = entries.size(); target->firstAction && target->firstAction->place < count;) {
        removeAction(target->firstAction);
    }
}

Action* ActionManager::getActionByTag(int tag, const Node* target) const {
    for (Action* action = target->firstAction; action; action = entries[action->place].next) {
        if (action->tag == tag) return action;
    }
    return nullptr;
}

void ActionManager::update(float dt) {
    if (gaps) {
        gaps = false;
        uint32_t end = 1;
        // Slot 0 has no action and stays in place. From none, A, gap, B, the action B moves from 3
        // to 2 and the size becomes 3. The chains survive, as they hold actions and not indices.
        for (const Entry& entry : entries) {
            if (!entry.action) continue;
            entry.action->place = end;
            entries[end++] = entry;
        }
        entries.resize(end);
    }
    // A step may stop, start and free anything. What it starts comes behind, and waits for the next frame.
    const size_t count = entries.size();
    for (size_t i = 1; i < count; ++i) {
        if (i + 12 < count) {  // memory is what thousands of actions wait for
            __builtin_prefetch(entries[i + 12].action);
            __builtin_prefetch(entries[i + 12].node);
        }
        Action* action = entries[i].action;
        Node* node = entries[i].node;
        // The action is tested first: the node of a blanked entry may no longer exist.
        if (!action || !node->mayAct()) continue;
        node->retain();
        action->retain();
        // The first step takes no time, so an interval action shows its progress 0 before it
        // advances.
        const float time = action->fresh ? 0 : dt;
        action->fresh = false;
        action->step(time);
        // Read anew, because the step may have removed the action or moved the vector. An action
        // removed and added again has another slot, and its new run is left alone.
        if (entries[i].action == action && action->done && action->isDone()) removeAction(action);
        action->release();
        node->release();
    }
}

}  // namespace engine
