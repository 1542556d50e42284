#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/Base.h"

namespace engine {

// Something that happens to a node over time. Node::runAction starts it, the manager steps it once a frame; others may
// start and step it by hand.
class Action : public RefCounted {
public:
    virtual void startWithTarget(Node* node) { target = node; }
    virtual void step(float) {}    // seconds since the last step
    virtual void update(float) {}  // the progress, 0 to exactly 1
    virtual void stop() { target = nullptr; }
    virtual bool isDone() const { return done; }
    virtual Action* clone() const { return nullptr; }    // where it makes no sense: null
    virtual Action* reverse() const { return nullptr; }  // likewise

    Node* getTarget() const { return target; }  // not retained; null unless it runs
    void setTag(int value) { tag = value; }
    int getTag() const { return tag; }

    // For those who chain actions: how much of the last step, of dt seconds, was left when this one was done.
    virtual float unusedTime(float dt) const { return dt; }

protected:
    Node* target = nullptr;

private:
    friend class ActionManager;
    friend class Node;

    int tag = -1;
    uint32_t place = 0;  // of the manager's entry for it; 0: the manager does not run it
    bool fresh = false;  // not stepped by the manager yet

protected:
    bool done = true;  // false spares asking isDone(), which then has to agree
};

// An action with a duration.
class IntervalAction : public Action {
public:
    bool initWithDuration(float seconds);
    float getDuration() const { return duration; }

    void startWithTarget(Node* node) override;
    void step(float dt) override;
    bool isDone() const final { return done; }

    float unusedTime(float dt) const override;

protected:
    float duration = 0;
    double elapsed = 0;  // seconds
};

// Steps the actions of all nodes. The director owns it.
class ActionManager {
public:
    void addAction(Action* action, Node* target);  // starts it at once; the first step comes with the next update
    void removeAction(Action* action);
    void removeAllActionsFromTarget(Node* target);
    Action* getActionByTag(int tag, const Node* target) const;
    // The node that it runs the action on; or null.
    Node* getNode(const Action* action) const { return entries[action->place].node; }

    void update(float dt);

private:
    struct Entry {
        Action* action;  // retained; null when it was removed
        Node* node;
        Action* next;  // of the same node
    };
    std::vector<Entry> entries = std::vector<Entry>(1);  // in order of arrival; the first stands for none
    bool gaps = false;
};

}  // namespace engine
