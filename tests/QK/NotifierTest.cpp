/*
 * Checks in which order observers are told, what a handler may change while a notification runs,
 * and how observers and their notifier pass to another thread. Handlers append to the shared list
 * heard, which is cleared before a run, so that a run is compared as one list. Registration goes
 * by interface: a Listener has two protocol bases and is added for each of them separately. A move
 * needs the observers to leave on the old thread before they enter on the new one, where the
 * notifier then changes its thread too.
 */
#include "QK/QKLocalObserver/QKNotifier.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <thread>

#include "QK/QKCallManager/QKCallManager.h"
#include "support/Asserts.h"

namespace {

using Texts = std::vector<std::string>;

struct MobProtocol : QKObserverProtocol {
    virtual void died(std::string how) = 0;
};
struct RoundProtocol : QKObserverProtocol {
    virtual void ended(int number) = 0;
};

Texts heard;  // of all observers, in order

struct Listener : MobProtocol, RoundProtocol {
    explicit Listener(std::string name) : name(std::move(name)) {}
    const std::string name;
    std::function<void()> onDied;

    // Both bases bring their own QKObserverProtocol, so a bare id would be ambiguous. Removal from
    // the MobProtocol observers needs this one.
    int mobId() const { return MobProtocol::id; }
    void died(std::string how) override {
        heard.push_back(name + " " + how);
        if (onDied) onDied();
    }
    void ended(int number) override { heard.push_back(name + " round " + std::to_string(number)); }
};

struct RaceProtocol : QKObserverProtocol {
    virtual void begun() { heard.push_back("default"); }
    virtual void ended(int) { heard.push_back("default"); }
    virtual void paused() { heard.push_back("default"); }

    // The type of each member pointer tells who defines the handler: for T = Last, &T::begun is a
    // member of RaceProtocol, but &T::ended is a member of Ender and so overridden.
    template <class T>
    static constexpr auto handlers = std::make_tuple(&T::begun, &T::ended);
};
struct Ender : RaceProtocol {
    void ended(int number) override { heard.push_back("ended " + std::to_string(number)); }
};
struct Last final : Ender {
    void paused() override { heard.push_back("paused"); }
};
struct Mute final : RaceProtocol {};

struct Notifier : testing::Test {
    QKNotifier notifier;
    std::unique_ptr<Listener> a = std::make_unique<Listener>("a");
    std::unique_ptr<Listener> b = std::make_unique<Listener>("b");
    std::unique_ptr<Listener> c = std::make_unique<Listener>("c");

    Notifier() { heard.clear(); }

    void add(const std::unique_ptr<Listener>& listener) { notifier.addObserver<MobProtocol>(listener.get()); }
    Texts notify() {
        heard.clear();
        notifier.notify(&MobProtocol::died, "x");
        return heard;
    }
};

}  // namespace

TEST_F(Notifier, CallsTheObserversOfAnInterfaceInTheirAge) {
    EXPECT_EQ(notify(), Texts{});
    // Added as c, a, b but told as a, b, c: what counts is the order in which the fixture created
    // them, not the order of adding.
    for (auto* listener : {&c, &a, &b}) add(*listener);
    add(a);  // a second time changes nothing
    notifier.addObserver<RoundProtocol>(b.get());
    EXPECT_EQ(notify(), (Texts{"a x", "b x", "c x"}));
    heard.clear();
    notifier.notify(&RoundProtocol::ended, 7);
    EXPECT_EQ(heard, Texts{"b round 7"});
}

TEST_F(Notifier, EveryObserverGetsTheWholeArgument) {
    add(a);
    add(b);
    const std::string text = "by a bullet that is too long to be copied in place";
    // The text is a temporary and died takes its argument by value, so moving it into the call of
    // a would leave nothing for b.
    notifier.notify(&MobProtocol::died, std::string(text));
    EXPECT_EQ(heard, (Texts{"a " + text, "b " + text}));
}

TEST_F(Notifier, HandlersMayChangeTheObservers) {
    struct {
        const char* what;
        std::function<void()> change;  // by a, when it is called first; a and b are observers
        // heard belongs to the run in which the change happens, heardNext to the one after it,
        // when a changes nothing more.
        Texts heard, heardNext;
    } cases[] = {
        {"adds one", [&] { add(c); }, {"a x", "b x"}, {"a x", "b x", "c x"}},
        {"removes the next", [&] { notifier.removeObserver<MobProtocol>(b->mobId()); }, {"a x"}, {"a x"}},
        {"removes itself", [&] { notifier.removeObserver<MobProtocol>(a->mobId()); }, {"a x", "b x"}, {"b x"}},
        {"destroys the next", [&] { b.reset(); }, {"a x"}, {"a x"}},
        {"removes and adds the next again",
         [&] {
             // Added again during the run, b counts as new and has to wait for the next one.
             notifier.removeObserver<MobProtocol>(b->mobId());
             add(b);
         },
         {"a x"},
         {"a x", "b x"}},
        {"adds and removes one",
         [&] {
             add(c);
             notifier.removeObserver<MobProtocol>(c->mobId());
         },
         {"a x", "b x"},
         {"a x", "b x"}},
        {"removes a stranger", [&] { notifier.removeObserver<MobProtocol>(12345); }, {"a x", "b x"}, {"a x", "b x"}},
        {"adds one and notifies",
         [&] {
             // The inner run comes while the outer one is still at a, so "a y" and "b y" precede
             // "b x". c is told by neither of them, only by the next run.
             add(c);
             notifier.notify(&MobProtocol::died, "y");
         },
         {"a x", "a y", "b y", "b x"},
         {"a x", "b x", "c x"}},
    };
    for (const auto& test : cases) {
        // New listeners replace those of the last case, whose registrations end with them.
        // Creating them in this order keeps their age a, b, c.
        a = std::make_unique<Listener>("a");
        b = std::make_unique<Listener>("b");
        c = std::make_unique<Listener>("c");
        add(a);
        add(b);
        bool changed = false;
        a->onDied = [&] {
            if (!changed) {
                // Set before the change, because a change that notifies calls this handler again
                // and would otherwise never end.
                changed = true;
                test.change();
            }
        };
        EXPECT_EQ(notify(), test.heard) << test.what;
        EXPECT_EQ(notify(), test.heardNext) << test.what;
    }
}

TEST_F(Notifier, MovesToAnotherThreadWithItsObservers) {
    add(a);
    add(b);
    // Only a belongs to the group that moves, and only with its MobProtocol side.
    const std::set<const QKObserverProtocol*> group{static_cast<MobProtocol*>(a.get())};
    ExpectedAsserts asserts;
    std::thread([&] {
        // Each of these three calls asserts once, since the notifier still belongs to the thread
        // that created it.
        notify();
        add(a);
        notifier.removeObserver<MobProtocol>(a->mobId());
    }).join();
    const std::string foreign = "You can use this function only from native thread!";
    EXPECT_EQ(asserts.take(), (Texts{foreign, foreign, foreign}));

    QKNotifier::onObserversLeaveThread(group);
    std::thread([&] {
        QKNotifier::onObserversEnterThread(group);
        notifier.changeThread();
        EXPECT_EQ(notify(), Texts{"a x"});  // b stayed behind
        // b never left the first thread, so it isn't among the living of this one.
        add(b);
        QKNotifier::onObserversLeaveThread(group);
    }).join();
    EXPECT_EQ(asserts.take(), Texts{"object already destroyed or created at different thread"});
    // The notifier stayed with the thread that has ended, so now its first thread is the foreign
    // one.
    notify();
    EXPECT_EQ(asserts.take(), Texts{foreign});

    QKNotifier::onObserversEnterThread(group);
    // Built while a still exists, as the id is also needed for the message about its destruction.
    const std::string name = "QKObserverProtocol " + std::to_string(a->mobId());
    QKNotifier::onObserversEnterThread(group);
    EXPECT_EQ(asserts.take(), Texts{name + " already in live list"});
    // Once a has left, its destructor doesn't find it among the living of this thread and asserts.
    QKNotifier::onObserversLeaveThread(group);
    a.reset();
    EXPECT_EQ(asserts.take(), Texts{name + " was created in different thread?"});
}

TEST_F(Notifier, FindsTheLiveObserversOfAType) {
    // Implements MobProtocol without being a Listener, so it must not be among the results.
    struct Other : MobProtocol {
        void died(std::string) override {}
    } other;
    const auto found = QKNotifier::getTypedLiveObservers<Listener>();
    ASSERT_EQ(found.size(), 6);  // three listeners with two interfaces each
    EXPECT_EQ(found.at(static_cast<MobProtocol*>(b.get())), b.get());
    EXPECT_EQ(found.at(static_cast<RoundProtocol*>(b.get())), b.get());
}

TEST(NotifierHandlers, ObserversAreLeftOutWhereTheyKeepTheDefault) {
    QKNotifier notifier;
    Last last;
    Mute mute;
    const auto tellAll = [&] {
        heard.clear();
        notifier.notify(&RaceProtocol::begun);
        notifier.notify(&RaceProtocol::ended, 3);
        notifier.notify(&RaceProtocol::paused);  // not listed: told to everybody
        return heard;
    };
    notifier.addObserver<RaceProtocol>(&last);
    notifier.addObserver<RaceProtocol>(&mute);
    // Nobody is told of begun, as neither class overrides it. Only last hears ended, and both hear
    // paused, where mute keeps the default.
    EXPECT_EQ(tellAll(), (Texts{"ended 3", "paused", "default"}));

    Ender* perhapsMore = &last;  // its class doesn't tell what the object overrides
    notifier.addObserver<RaceProtocol>(perhapsMore);
    // Ender isn't final, so last is now told of begun as well, which gives the first "default". It
    // is still called only once for each event.
    EXPECT_EQ(tellAll(), (Texts{"default", "ended 3", "paused", "default"}));

    notifier.removeObserver<RaceProtocol>(last.id);
    EXPECT_EQ(tellAll(), Texts{"default"});
}

// Objects that live until the process ends die after the lists of the living.
TEST(NotifierDeathTest, ObserversAndCallablesMayDieAtExit) {
    // In this style the child process runs the test program anew instead of going on from a fork
    // in the middle of it.
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    const auto exitWithObjects = [] {
        // Turns an assert during the exit into code 1, which fails the expectation of 0.
        QKLog::assertListener = [](const QKLog::AssertReport&) { _exit(1); };
        struct Late : Listener, QKCallableProtocol {
            Late() : Listener("late") {}
            // A further observer is born and dies here, while the static objects are already being
            // destroyed.
            ~Late() { Listener("made even later"); }
        };
        static Late late;
        exit(0);
    };
    EXPECT_EXIT(exitWithObjects(), testing::ExitedWithCode(0), "");
}
