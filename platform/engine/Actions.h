#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/Action.h"
#include "engine/Geometry.h"

namespace engine {

// The stock of actions. Those on places, scales and opacity use the node's overridable getters and setters.

class Delay : public IntervalAction {
public:
    static Delay* create(float duration);
    Delay* clone() const override { return create(duration); }
    Delay* reverse() const override { return create(duration); }
};

class MoveTo : public IntervalAction {
public:
    static MoveTo* create(float duration, const Vec2& to);
    void startWithTarget(Node* node) override;
    void update(float t) override;
    MoveTo* clone() const override { return create(duration, to); }

private:
    Vec2 from, to;
};

// Adds up with other movements of the same node.
class MoveBy : public IntervalAction {
public:
    static MoveBy* create(float duration, const Vec2& by);
    void startWithTarget(Node* node) override;
    void update(float t) override;
    MoveBy* clone() const override { return create(duration, by); }
    MoveBy* reverse() const override { return create(duration, -by); }

private:
    Vec2 by, from, last;  // last: where this action put the node
};

class ScaleTo : public IntervalAction {
public:
    static ScaleTo* create(float duration, float scale) { return create(duration, scale, scale); }
    static ScaleTo* create(float duration, float scaleX, float scaleY);
    void startWithTarget(Node* node) override;
    void update(float t) override;
    ScaleTo* clone() const override { return create(duration, to.x, to.y); }

private:
    Vec2 from, to;
};

class FadeTo : public IntervalAction {
public:
    static FadeTo* create(float duration, uint8_t opacity);
    void startWithTarget(Node* node) override;
    void update(float t) override;
    FadeTo* clone() const override { return create(duration, to); }

protected:
    uint8_t from = 0, to = 0;
};

class FadeIn : public FadeTo {
public:
    static FadeIn* create(float duration);
    FadeIn* clone() const override { return create(duration); }
    FadeTo* reverse() const override;
};

class FadeOut : public FadeTo {
public:
    static FadeOut* create(float duration);
    FadeOut* clone() const override { return create(duration); }
    FadeTo* reverse() const override;
};

// Hides and shows the node n times; at the end it is as visible as before.
class Blink : public IntervalAction {
public:
    static Blink* create(float duration, int times);
    void startWithTarget(Node* node) override;
    void update(float t) override;
    void stop() override;
    Blink* clone() const override { return create(duration, times); }
    Blink* reverse() const override { return create(duration, times); }

private:
    int times = 0;
    bool wasVisible = true;
};

// A node that Tween reports to.
class TweenDelegate {
public:
    virtual ~TweenDelegate() = default;
    virtual void updateTweenAction(float value, const std::string& key) = 0;
};

// Hands its node a value that runs from one number to another.
class Tween : public IntervalAction {
public:
    static Tween* create(float duration, const std::string& key, float from, float to);
    void startWithTarget(Node* node) override;
    void update(float t) override;
    void stop() override;
    Tween* clone() const override { return create(duration, key, from, to); }
    Tween* reverse() const override { return create(duration, key, to, from); }

private:
    std::string key;
    float from = 0, to = 0;
    TweenDelegate* delegate = nullptr;  // the target
};

// Runs another action with the progress t^rate.
class EaseIn : public IntervalAction {
public:
    static EaseIn* create(IntervalAction* action, float rate);
    void startWithTarget(Node* node) override;
    void update(float t) override;
    void stop() override;
    EaseIn* clone() const override;

private:
    RefPtr<IntervalAction> action;
    float rate = 1;
};

// One after the other, each started when it is due. A long frame runs everything due in it, in order.
class Sequence : public IntervalAction {
public:
    static Sequence* create(const std::vector<Action*>& actions);
    void startWithTarget(Node* node) override;
    void step(float dt) override;
    void update(float t) override;
    void stop() override;
    Sequence* clone() const override;
    Sequence* reverse() const override;

    float unusedTime(float dt) const override;

private:
    RefVector<Action> actions;
    size_t current = 0;
    bool currentStarted = false;
    unsigned run = 0;  // counts starts and stops, which may come from within a step
    float unused = 0;  // seconds of the last step
};

class RepeatForever : public IntervalAction {
public:
    static RepeatForever* create(IntervalAction* action);
    void startWithTarget(Node* node) override;
    void step(float dt) override;
    void stop() override;
    RepeatForever* clone() const override;
    RepeatForever* reverse() const override;

private:
    RefPtr<IntervalAction> action;
    unsigned run = 0;  // as of a sequence
};

// Done within one step.
class InstantAction : public Action {
public:
    void step(float) override { update(1); }
};

class CallFunction : public InstantAction {
public:
    static CallFunction* create(std::function<void()> function);
    void update(float t) override;
    CallFunction* clone() const override { return create(function); }

private:
    std::function<void()> function;
};

class CallFunctionWithNode : public InstantAction {
public:
    static CallFunctionWithNode* create(std::function<void(Node*)> function);
    void update(float t) override;
    CallFunctionWithNode* clone() const override { return create(function); }

private:
    std::function<void(Node*)> function;
};

class Show : public InstantAction {
public:
    static Show* create();
    void update(float t) override;
    Show* clone() const override { return create(); }
    Action* reverse() const override;
};

class Hide : public InstantAction {
public:
    static Hide* create();
    void update(float t) override;
    Hide* clone() const override { return create(); }
    Action* reverse() const override;
};

class ToggleVisibility : public InstantAction {
public:
    static ToggleVisibility* create();
    void update(float t) override;
    ToggleVisibility* clone() const override { return create(); }
    ToggleVisibility* reverse() const override { return create(); }
};

class RemoveSelf : public InstantAction {
public:
    static RemoveSelf* create(bool cleanup = true);
    void update(float t) override;
    RemoveSelf* clone() const override { return create(cleanup); }

private:
    bool cleanup = true;
};

}  // namespace engine
