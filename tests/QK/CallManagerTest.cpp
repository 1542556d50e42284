#include "QK/QKCallManager/QKCallManager.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <optional>
#include <thread>

#include "support/Asserts.h"

namespace {

using Texts = std::vector<std::string>;

struct Target : QKCallableProtocol {
    std::vector<float> calls;  // what each got
    std::function<void()> onCall;

    void run() { runFor(-1); }
    void runFor(float elapsed) {
        calls.push_back(elapsed);
        if (onCall) onCall();
    }
};

struct CallManager : testing::Test {
    QKCallManager manager;
    Target target;

    QKFunctorT<void> once() { return QKFuncCreate(&target, &Target::run); }
    QKFunctorT<void, float> repeated() { return QKFuncCreate(&target, &Target::runFor); }
    void tick(int times, float dt) {
        for (int i = 0; i < times; ++i) manager.tick(dt);
    }
};

}  // namespace

TEST_F(CallManager, PerformsOnceWhenTheTimeHasPassed) {
    manager.perform(once(), 1);
    tick(60, 1 / 60.f);  // sixty of these steps stay a little below one in float
    EXPECT_EQ(target.calls.size(), 0);
    tick(1, 1 / 60.f);
    EXPECT_EQ(target.calls.size(), 1);

    manager.performInNextFrame(once());
    EXPECT_EQ(target.calls.size(), 1);
    tick(1, 0);
    EXPECT_EQ(target.calls.size(), 2);
    tick(100, 1);
    EXPECT_EQ(target.calls.size(), 2);
    EXPECT_EQ(manager.lastDt, 1);
}

TEST_F(CallManager, RepeatsWithTheTimeSinceTheLastCall) {
    manager.schedule(repeated(), 1, 3);
    for (float dt : {0.5f, 0.75f, 10.f, 0.5f, 0.5f, 10.f}) manager.tick(dt);
    EXPECT_EQ(target.calls, (std::vector<float>{1.25f, 10, 1}));  // what is over is dropped; then the three are done
}

TEST_F(CallManager, EveryFrameFollowsTheTimeScaleOfItsTarget) {
    manager.scheduleEveryFrame(repeated());
    manager.tick(0);
    target.setCallerTimeScale(2);
    manager.tick(0.25f);
    target.setCallerTimeScale(0);
    manager.tick(1);
    EXPECT_EQ(target.calls, std::vector<float>{0.5f});
    EXPECT_EQ(manager.lastDt, 1);
}

TEST_F(CallManager, DropsTheCallsOfTheDead) {
    auto dying = std::make_unique<Target>();
    manager.perform(QKFuncCreate(dying.get(), &Target::run), 0);
    manager.schedule(QKFuncCreate(dying.get(), &Target::runFor), 1, 0);
    manager.perform(once(), 0);
    target.onCall = [&] { dying.reset(); };
    manager.tick(0);
    tick(3, 1);
    EXPECT_EQ(target.calls.size(), 1);
}

// Three calls are due together; the first cancels the second and queues a new one.
TEST_F(CallManager, CallbacksMayQueueAndCancel) {
    Target b, c, d;
    std::string order;
    target.onCall = [&] {
        order += 'A';
        manager.breakByTarget(&b);
        manager.performInNextFrame(QKFuncCreate(&d, &Target::run));
    };
    b.onCall = [&] { order += 'B'; };
    c.onCall = [&] { order += 'C'; };
    d.onCall = [&] { order += 'D'; };
    for (Target* due : {&target, &b, &c}) manager.perform(QKFuncCreate(due, &Target::run), 1);
    manager.schedule(QKFuncCreate(&b, &Target::runFor), 1, 0);
    manager.tick(1);
    EXPECT_EQ(order, "AC");
    manager.tick(0);
    EXPECT_EQ(order, "ACD");
}

TEST_F(CallManager, ARepeatedCallMayCancelItself) {
    target.onCall = [&] { manager.breakByTarget(&target); };
    manager.schedule(repeated(), 1, 0);
    tick(3, 1);
    EXPECT_EQ(target.calls.size(), 1);
}

TEST_F(CallManager, CancelsWhatMatchesAndNothingElse) {
    Target other;
    struct {
        QKCallManager::BreakType type;
        const QKCallableProtocol* target;
        int tag;
        std::string left;  // of the calls a (target, tag 1), b (target, tag 2), c (other, tag 1)
    } cases[] = {
        {QKCallManager::ByTag, nullptr, 1, "b"},
        {QKCallManager::ByTarget, &target, 0, "c"},
        {QKCallManager::ByTarget, nullptr, 0, "abc"},
        {QKCallManager::ByFunction, nullptr, 0, "bc"},
        {QKCallManager::All, nullptr, 0, ""},
        {QKCallManager::ByTargetAndTag, &target, 1, "bc"},
        {QKCallManager::ByTargetAndTag, &target, 3, "abc"},
        {QKCallManager::ByTargetAndTag, nullptr, 1, "abc"},
        {QKCallManager::BreakType(5), &target, 1, "abc"},
    };
    for (const auto& test : cases) {
        const QKFunctorT<void> calls[] = {QKFuncCreate(1, &target, &Target::run),
                                          QKFuncCreate(2, &target, &Target::run),
                                          QKFuncCreate(1, &other, &Target::run)};
        for (const auto& call : calls) manager.perform(call, 1);
        manager.breakFunc(test.type, calls[0], test.target, test.tag);
        std::string left;
        for (int i = 0; i < 3; ++i) {
            if (calls[i].get()->target) left += char('a' + i);
        }
        EXPECT_EQ(left, test.left) << test.type;
        target.calls.clear();
        other.calls.clear();
        manager.tick(1);
        EXPECT_EQ(target.calls.size() + other.calls.size(), test.left.size()) << test.type;
    }
}

TEST_F(CallManager, FindsAFunctorByTargetAndTag) {
    const auto first = QKFuncCreate(1, &target, &Target::run);
    manager.perform(first, 1);
    manager.perform(QKFuncCreate(1, &target, &Target::run), 1);
    EXPECT_EQ(manager.getFirstFunctonByTargetAndTag(&target, 1).get(), first.get());
    EXPECT_FALSE(manager.getFirstFunctonByTargetAndTag(&target, 2));
    manager.breakByTargetAndTag(&target, 1);
    EXPECT_FALSE(manager.getFirstFunctonByTargetAndTag(&target, 1));
    EXPECT_FALSE(manager.getFirstFunctonByTargetAndTag(nullptr, 1));
}

// A connection that is made again may lie where the old one lay: the old one's timer is not its own.
TEST_F(CallManager, ANewObjectAtADeadOnesPlaceHasNoFunctors) {
    std::optional<Target> place;
    place.emplace();
    manager.schedule(QKFuncCreate(1, &*place, &Target::runFor), 1, 0);
    place.emplace();
    EXPECT_FALSE(manager.getFirstFunctonByTargetAndTag(&*place, 1));
}

TEST_F(CallManager, ReportsMisuseAndGoesOn) {
    struct {
        const char* what;
        std::function<void()> queue;
        Texts messages;
        std::vector<float> calls;  // in two ticks of 1
    } cases[] = {
        {"nothing to perform", [&] { manager.perform({}, 0); }, {"Functor can't be NULL!"}, {}},
        {"nothing to schedule", [&] { manager.schedule({}, 1, 0); }, {"Functor can't be NULL!"}, {}},
        {"negative delay", [&] { manager.perform(once(), -1); }, {"delay must be greater than zero"}, {-1}},
        {"no interval", [&] { manager.schedule(repeated(), 0, 0); }, {"interval must be greater than zero"}, {1, 1}},
        {"one repetition",
         [&] { manager.schedule(repeated(), 1, 1); },
         {"repeatNum = 1 mean perform", "incorrect repeatNum"},
         {1}},
        {"-2 repetitions", [&] { manager.schedule(repeated(), 1, -2); }, {"incorrect repeatNum"}, {1}},
        {"queued twice",
         [&] {
             const auto functor = once();
             manager.perform(functor, 1);
             manager.perform(functor, 2);
         },
         {"alredy performed"},
         {-1, -1}},
        {"queued again after a cancel",
         [&] {
             const auto functor = once();
             manager.perform(functor, 1);
             manager.breakByFunction(functor);
             manager.perform(functor, 2);
         },
         {"alredy performed"},
         {-1}},
        {"cancelled before it was queued",
         [&] {
             const auto functor = once();
             manager.breakByFunction(functor);
             manager.breakByFunction({});
             manager.perform(functor, 2);
         },
         {},
         {-1}},
    };
    ExpectedAsserts asserts;
    for (const auto& test : cases) {
        target.calls.clear();
        test.queue();
        EXPECT_EQ(asserts.take(), test.messages) << test.what;
        tick(2, 1);
        EXPECT_EQ(target.calls, test.calls) << test.what;
        manager.breakFunc(QKCallManager::All, {}, nullptr, 0);
    }
}

TEST_F(CallManager, CancellingAFunctorQueuedTwiceCancelsBoth) {
    ExpectedAsserts asserts;
    const auto functor = repeated();
    manager.schedule(functor, 1, 0);
    manager.schedule(functor, 1, 0);
    EXPECT_EQ(asserts.take(), Texts{"alredy performed"});
    manager.removeFunctor(manager.getFirstFunctonByTargetAndTag(&target, 0));
    tick(2, 1);
    EXPECT_EQ(target.calls.size(), 0);
}

TEST_F(CallManager, ServesOneThreadUntilItChanges) {
    manager.perform(once(), 1);
    manager.tick(0.5f);
    ExpectedAsserts asserts;
    const std::set<const QKCallableProtocol*> group{&target};
    std::thread([&] {
        manager.perform(once(), 1);
        manager.schedule(repeated(), 1, 0);
        manager.breakByTarget(&target);
        manager.removeFunctor({});
        manager.tick(1);
    }).join();
    EXPECT_EQ(asserts.take(), (Texts{"You can use this function only from native thread!",
                                     "executing 'schedule' at wrong thread", "executing 'breakFunc' at wrong thread",
                                     "executing 'removeFunctor' at wrong thread", "executing 'tick' at wrong thread"}));
    EXPECT_EQ(manager.lastDt, 0.5f);

    QKCallManager::onCallablesLeaveThread(group);
    std::thread([&] {
        QKCallManager::onCallablesEnterThread(group);
        manager.changeThread();
        manager.tick(0.5f);
        QKCallManager::onCallablesLeaveThread(group);
    }).join();
    EXPECT_EQ(target.calls.size(), 1);
    QKCallManager::onCallablesEnterThread(group);
}

// What a functor holds may use the manager when it dies, even when the manager is what ends it.
TEST_F(CallManager, SurvivesWhatItsFunctorsDoWhenTheyDie) {
    struct Held {
        QKCallManager& manager;
        Target& target;
        ~Held() {
            manager.breakByTarget(&target);
            manager.performInNextFrame(QKFuncCreate(&target, &Target::run));
        }
    };
    struct Holder : QKCallableProtocol {
        void hold(std::shared_ptr<Held>) {}
    } holder;
    auto ending = std::make_unique<QKCallManager>();
    for (QKCallManager* each : {&manager, ending.get()}) {
        for (int i = 0; i < 2; ++i) {
            const auto held = std::make_shared<Held>(Held{*each, target});
            each->perform(QKFuncCreate(&holder, &Holder::hold, held), 1);
            each->perform(once(), 1);
        }
    }
    ending.reset();
    manager.breakByTarget(&holder);
    manager.tick(1);
    EXPECT_EQ(target.calls.size(), 1);  // the last one queued; the others were cancelled
}

TEST_F(CallManager, RefusesATickFromInsideACall) {
    ExpectedAsserts asserts;
    Target next;
    target.onCall = [&] { manager.tick(1); };
    manager.performInNextFrame(once());
    manager.performInNextFrame(QKFuncCreate(&next, &Target::run));
    tick(2, 1);
    EXPECT_EQ(asserts.take(), Texts{"tick inside a tick"});
    EXPECT_EQ(next.calls.size(), 1u);
}
