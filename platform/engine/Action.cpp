#include "engine/Action.h"

#include <algorithm>

#include "engine/Node.h"

namespace engine {

bool IntervalAction::initWithDuration(float seconds) {
    duration = seconds;
    return true;
}

void IntervalAction::startWithTarget(Node* node) {
    Action::startWithTarget(node);
    elapsed = 0;
    stepped = false;
}

void IntervalAction::step(float dt) {
    stepped = true;
    elapsed += dt;
    update(elapsed < duration ? static_cast<float>(elapsed / duration) : 1.f);
}

float IntervalAction::unusedTime(float dt) const {
    return std::max(0.f, std::min(dt, static_cast<float>(elapsed - duration)));
}

void ActionManager::addAction(Action* action, Node* target) {
    ENGINE_ASSERT(action && target, "can't run an action that is null, or without a node");
    if (!action || !target) return;
    ENGINE_ASSERT(!action->owner, "can't run an action that is running");
    if (action->owner) return;

    action->retain();
    action->owner = target;
    action->fresh = true;
    action->place = entries.size();
    entries.push_back({action, target});
    Action** last = &target->firstAction;
    while (*last) last = &(*last)->next;
    *last = action;
    action->startWithTarget(target);
}

void ActionManager::removeAction(Action* action) {
    if (!action || !action->owner) return;
    Action** link = &action->owner->firstAction;
    while (*link != action) link = &(*link)->next;
    *link = action->next;
    action->next = nullptr;
    action->owner = nullptr;
    entries[action->place].action = nullptr;
    gaps = true;
    action->stop();
    action->target = nullptr;
    action->release();
}

void ActionManager::removeAllActionsFromTarget(Node* target) {
    const RefPtr<Node> kept(target);
    // What its end starts anew stays.
    for (size_t count = entries.size(); target->firstAction && target->firstAction->place < count;) {
        removeAction(target->firstAction);
    }
}

Action* ActionManager::getActionByTag(int tag, const Node* target) const {
    for (Action* action = target->firstAction; action; action = action->next) {
        if (action->tag == tag) return action;
    }
    return nullptr;
}

void ActionManager::update(float dt) {
    if (gaps) {
        gaps = false;
        size_t end = 0;
        for (const Entry& entry : entries) {
            if (!entry.action) continue;
            entry.action->place = end;
            entries[end++] = entry;
        }
        entries.resize(end);
    }
    // A step may stop, start and free anything. What it starts comes behind, and waits for the next frame.
    const size_t count = entries.size();
    for (size_t i = 0; i < count; ++i) {
        if (i + 4 < count) {  // memory is what thousands of actions wait for
            __builtin_prefetch(entries[i + 4].action);
            __builtin_prefetch(entries[i + 4].node);
        }
        Action* action = entries[i].action;
        Node* node = entries[i].node;
        if (!action || !node->mayAct()) continue;
        node->retain();
        action->retain();
        const float time = action->fresh ? 0 : dt;
        action->fresh = false;
        action->step(time);
        if (entries[i].action == action && action->isDone()) removeAction(action);
        action->release();
        node->release();
    }
}

}  // namespace engine
