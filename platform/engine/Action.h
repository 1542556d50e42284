#pragma once

#include <cstddef>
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
    virtual bool isDone() const { return true; }
    virtual Action* clone() const { return nullptr; }    // where it makes no sense: null
    virtual Action* reverse() const { return nullptr; }  // likewise

    Node* getTarget() const { return target; }  // not retained; null unless it runs
    void setTag(int value) { tag = value; }
    int getTag() const { return tag; }

protected:
    friend class Sequence;
    virtual float unusedTime(float dt) const { return dt; }  // of the last step, once done

    Node* target = nullptr;

private:
    friend class ActionManager;

    int tag = -1;
};

// An action with a duration.
class IntervalAction : public Action {
public:
    bool initWithDuration(float seconds);
    float getDuration() const { return duration; }

    void startWithTarget(Node* node) override;
    void step(float dt) override;
    bool isDone() const override { return elapsed >= duration && stepped; }

protected:
    float unusedTime(float dt) const override;

    double elapsed = 0;  // seconds
    float duration = 0;
    bool stepped = false;  // an action without duration still gets its one update
};

// Steps the actions of all nodes. The director owns it.
class ActionManager {
public:
    void addAction(Action* action, Node* target);  // starts it at once
    void removeAction(Action* action);
    void removeAllActionsFromTarget(Node* target);
    Action* getActionByTag(int tag, const Node* target) const;

    void update(float dt);

private:
    std::vector<Action*> actions;
};

}  // namespace engine
