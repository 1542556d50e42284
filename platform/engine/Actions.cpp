/*
 * Provides the ready-made actions. The simple interval ones note the node's state when they start
 * and compute the new state from the progress in update(), while the instant ones do their work in
 * a single update(1). Wrappers drive their inner actions by hand, so the manager knows only the
 * outermost one: EaseIn passes on progress, Sequence and RepeatForever pass on seconds. Their
 * inner actions may stop or restart the wrapper in the middle of a step, which the run counters
 * detect.
 */
#include "engine/Actions.h"

#include <cmath>

#include "engine/Node.h"

namespace engine {

namespace {

float blend(float from, float to, float t) { return from * (1 - t) + to * t; }  // exact at both ends

// A copy, or whatever else the function gives, of every action; empty if one has none.
template <class Function>
std::vector<Action*> mapped(const RefVector<Action>& actions, Function function) {
    std::vector<Action*> results;
    for (Action* action : actions) {
        results.push_back(function(action));
        // One null spoils the whole result; callers notice by comparing sizes.
        if (!results.back()) return {};
    }
    return results;
}

}  // namespace

Delay* Delay::create(float duration) {
    return createAutoreleased<Delay>([&](Delay* action) { return action->initWithDuration(duration); });
}

MoveTo* MoveTo::create(float duration, const Vec2& to) {
    return createAutoreleased<MoveTo>([&](MoveTo* action) {
        action->to = to;
        return action->initWithDuration(duration);
    });
}

void MoveTo::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    // Read at the start and not in create(), so that within a sequence the move begins wherever
    // the earlier actions left the node.
    from = node->getPosition();
}

void MoveTo::update(float t) { target->setPosition(from.lerp(to, t)); }

MoveBy* MoveBy::create(float duration, const Vec2& by) {
    return createAutoreleased<MoveBy>([&](MoveBy* action) {
        action->by = by;
        return action->initWithDuration(duration);
    });
}

void MoveBy::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    from = last = node->getPosition();
}

void MoveBy::update(float t) {
    // Whatever else moved the node since the last update is added to the origin. With by 10 and an
    // origin of 0, half time puts the node at 5; if something then moves it to 8, the origin
    // becomes 3 and the move ends at 13.
    from += target->getPosition() - last;
    last = from + by * t;
    target->setPosition(last);
}

ScaleTo* ScaleTo::create(float duration, float scaleX, float scaleY) {
    return createAutoreleased<ScaleTo>([&](ScaleTo* action) {
        action->to = {scaleX, scaleY};
        return action->initWithDuration(duration);
    });
}

void ScaleTo::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    from = {node->getScaleX(), node->getScaleY()};
}

void ScaleTo::update(float t) {
    // The first setter can be overridden and may stop this action, which clears target; the local
    // reference keeps the node usable for the second.
    const RefPtr<Node> node(target);
    node->setScaleX(blend(from.x, to.x, t));
    node->setScaleY(blend(from.y, to.y, t));
}

FadeTo* FadeTo::create(float duration, uint8_t opacity) {
    return createAutoreleased<FadeTo>([&](FadeTo* action) {
        action->to = opacity;
        return action->initWithDuration(duration);
    });
}

void FadeTo::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    from = node->getOpacity();
}

// The difference is an int, so fading down works too: from 255 to 0 at half time gives 127.5, cut
// to 127.
void FadeTo::update(float t) { target->setOpacity(static_cast<uint8_t>(from + (to - from) * t)); }

FadeIn* FadeIn::create(float duration) {
    return createAutoreleased<FadeIn>([&](FadeIn* action) {
        action->to = 255;
        return action->initWithDuration(duration);
    });
}

FadeTo* FadeIn::reverse() const { return FadeOut::create(duration); }

FadeOut* FadeOut::create(float duration) {
    // The goal is the default 0 of FadeTo, so only the duration needs setting.
    return createAutoreleased<FadeOut>([&](FadeOut* action) { return action->initWithDuration(duration); });
}

FadeTo* FadeOut::reverse() const { return FadeIn::create(duration); }

Blink* Blink::create(float duration, int times) {
    return createAutoreleased<Blink>([&](Blink* action) {
        action->times = times;
        return action->initWithDuration(duration);
    });
}

void Blink::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    wasVisible = node->isVisible();
}

void Blink::update(float t) {
    const float turn = t * static_cast<float>(times);
    // Each turn hides the node in its first half and shows it in the second. With 2 times, t = 0.1
    // gives turn 0.2, hidden, and t = 0.3 gives 0.6, visible.
    target->setVisible(t < 1 ? turn - std::floor(turn) >= 0.5f : wasVisible);
}

void Blink::stop() {
    // Only a blink cut short has to restore the visibility; a finished one did so in its last
    // update, and later changes by others must stand.
    if (target && !isDone()) target->setVisible(wasVisible);
    IntervalAction::stop();
}

Tween* Tween::create(float duration, const std::string& key, float from, float to) {
    return createAutoreleased<Tween>([&](Tween* action) {
        action->key = key;
        action->from = from;
        action->to = to;
        return action->initWithDuration(duration);
    });
}

void Tween::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    // Null for a node that is no TweenDelegate; update() then does nothing.
    delegate = dynamic_cast<TweenDelegate*>(node);
    ENGINE_ASSERT(delegate, "a tween needs a node that takes its value: " + key);
}

void Tween::update(float t) {
    if (delegate) delegate->updateTweenAction(blend(from, to, t), key);
}

void Tween::stop() {
    delegate = nullptr;
    IntervalAction::stop();
}

EaseIn* EaseIn::create(IntervalAction* action, float rate) {
    ENGINE_ASSERT(action, "nothing to ease");
    if (!action) return nullptr;
    return createAutoreleased<EaseIn>([&](EaseIn* ease) {
        ease->action = action;
        ease->rate = rate;
        return ease->initWithDuration(action->getDuration());
    });
}

void EaseIn::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    action->startWithTarget(node);
}

// The inner action gets progress directly, not through its step(). With rate 2, t = 0.5 becomes
// 0.25, while 1 stays 1, so the inner action still reaches its end.
void EaseIn::update(float t) { action->update(std::pow(t, rate)); }

void EaseIn::stop() {
    action->stop();
    IntervalAction::stop();
}

EaseIn* EaseIn::clone() const {
    // Null both when the inner action can't be copied and when its copy is no interval action.
    auto* copy = dynamic_cast<IntervalAction*>(action->clone());
    return copy ? create(copy, rate) : nullptr;
}

Sequence* Sequence::create(const std::vector<Action*>& actions) {
    return createAutoreleased<Sequence>([&](Sequence* sequence) {
        float sum = 0;
        for (Action* action : actions) {
            sequence->actions.pushBack(action);
            // Instant actions add nothing: a delay of 1, a call and a move of 2 make 3 seconds. A
            // RepeatForever counts as one round.
            if (const auto* interval = dynamic_cast<IntervalAction*>(action)) sum += interval->getDuration();
        }
        return sequence->initWithDuration(sum);
    });
}

void Sequence::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    // The loop in step() never runs for an empty list, so nothing there would set done.
    done = actions.empty();
    current = 0;
    currentStarted = false;
    ++run;
}

// Hands the time of the step from action to action. With actions of 1 and 2 seconds, a first step
// of 1.5 ends the first with 0.5 unused, and the second starts and gets that 0.5 at once. An
// instant action uses no time and passes all of it on.
void Sequence::step(float dt) {
    elapsed += dt;
    unused = dt;
    while (current < actions.size()) {
        Action* action = actions.at(current);
        if (!currentStarted) {
            // Set before the start, so that a stop() called from within it also reaches this
            // action.
            currentStarted = true;
            action->startWithTarget(target);
        }
        const unsigned thisRun = run;
        const float now = unused;
        action->step(now);
        // The members now belong to another run, or to none, and must not be touched.
        if (run != thisRun) return;  // stopped, or started anew, by what the step called
        if (!action->isDone()) {
            unused = 0;
            return;
        }
        unused = action->unusedTime(now);
        // All state moves on before the action's stop(), which may call back: a stop() of the
        // sequence from there must not stop the same action twice.
        currentStarted = false;
        done = ++current == actions.size();
        action->stop();
        if (run != thisRun) return;
    }
}

// Serves wrappers such as EaseIn, which know only progress. With duration 4 and 1 second elapsed,
// t = 0.5 makes a step of 1 second. Progress that runs backwards gives a step of 0, since a
// sequence can't be rewound.
void Sequence::update(float t) {
    // All of the time at the end: rounding must not leave the last action unfinished.
    step(t < 1 ? std::max(0.f, static_cast<float>(t * duration - elapsed)) : duration + 1);
}

void Sequence::stop() {
    // Counted first, so that a step() in progress sees the change as soon as its call returns.
    ++run;
    if (currentStarted) {
        currentStarted = false;
        actions.at(current)->stop();
    }
    IntervalAction::stop();
}

// The argument is ignored: step() has already noted what remained after the last action, or 0 if
// one is still running.
float Sequence::unusedTime(float) const { return unused; }

Sequence* Sequence::clone() const {
    const auto copies = mapped(actions, [](Action* action) { return action->clone(); });
    // An empty sequence passes this test, 0 being equal to 0, and gets an empty copy.
    return copies.size() == actions.size() ? create(copies) : nullptr;
}

Sequence* Sequence::reverse() const {
    // Both the actions and their order are turned: a move by a, then by b, becomes one by -b, then
    // by -a. An action without a reverse, such as MoveTo, makes the result null.
    auto reversed = mapped(actions, [](Action* action) { return action->reverse(); });
    std::reverse(reversed.begin(), reversed.end());
    return reversed.size() == actions.size() ? create(reversed) : nullptr;
}

RepeatForever* RepeatForever::create(IntervalAction* action) {
    ENGINE_ASSERT(action, "nothing to repeat");
    if (!action) return nullptr;
    return createAutoreleased<RepeatForever>([&](RepeatForever* repeat) {
        repeat->action = action;
        return repeat->initWithDuration(action->getDuration());
    });
}

void RepeatForever::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    action->startWithTarget(node);
    ++run;
}

// Carries the rest of a step into the next round. With a round of 1 second, 0.75 elapsed and dt
// 0.5, the round ends with 0.25 left, which the new round gets at once. The base step() is not
// called, so done stays false and the repetition runs until it is stopped.
void RepeatForever::step(float dt) {
    const unsigned thisRun = run;
    action->step(dt);
    while (run == thisRun && action->isDone()) {
        const float left = action->unusedTime(dt);
        action->startWithTarget(target);
        // Without this check, a round that uses no time, such as a sequence of calls only, would
        // loop here endlessly.
        if (left <= 0 || left >= dt) return;  // a round without duration takes a frame
        dt = left;
        action->step(dt);
    }
}

void RepeatForever::stop() {
    ++run;
    action->stop();
    IntervalAction::stop();
}

RepeatForever* RepeatForever::clone() const {
    auto* copy = dynamic_cast<IntervalAction*>(action->clone());
    return copy ? create(copy) : nullptr;
}

RepeatForever* RepeatForever::reverse() const {
    auto* reversed = dynamic_cast<IntervalAction*>(action->reverse());
    return reversed ? create(reversed) : nullptr;
}

// No duration is set, so done keeps its default true and the manager drops the action after its
// first step. The other instant actions rely on the same.
CallFunction* CallFunction::create(std::function<void()> function) {
    return createAutoreleased<CallFunction>([&](CallFunction* action) {
        action->function = std::move(function);
        return true;
    });
}

void CallFunction::update(float) {
    // Calling an empty std::function would throw.
    if (function) function();
}

CallFunctionWithNode* CallFunctionWithNode::create(std::function<void(Node*)> function) {
    return createAutoreleased<CallFunctionWithNode>([&](CallFunctionWithNode* action) {
        action->function = std::move(function);
        return true;
    });
}

void CallFunctionWithNode::update(float) {
    if (function) function(target);
}

Show* Show::create() {
    return createAutoreleased<Show>([](Show*) { return true; });
}
void Show::update(float) { target->setVisible(true); }
Action* Show::reverse() const { return Hide::create(); }

Hide* Hide::create() {
    return createAutoreleased<Hide>([](Hide*) { return true; });
}
void Hide::update(float) { target->setVisible(false); }
Action* Hide::reverse() const { return Show::create(); }

ToggleVisibility* ToggleVisibility::create() {
    return createAutoreleased<ToggleVisibility>([](ToggleVisibility*) { return true; });
}
// Depends on the state at that moment, so two toggles cancel out; that is why the action can serve
// as its own reverse.
void ToggleVisibility::update(float) { target->setVisible(!target->isVisible()); }

// It has no reverse, so a sequence that contains it can't be reversed either.
RemoveSelf* RemoveSelf::create(bool cleanup) {
    return createAutoreleased<RemoveSelf>([&](RemoveSelf* action) {
        action->cleanup = cleanup;
        return true;
    });
}
// This may drop the node's last other reference; ActionManager::update() holds one until the step
// is over.
void RemoveSelf::update(float) { target->removeFromParentAndCleanup(cleanup); }

}  // namespace engine
