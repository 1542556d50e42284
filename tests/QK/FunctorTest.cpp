#include <gtest/gtest.h>

#include <thread>

#include "QK/QKCallManager/QKCallManager.h"
#include "support/Asserts.h"

using std::placeholders::_1;
using std::placeholders::_2;

namespace {

struct Named {  // a base that knows nothing of calls
    std::string name = "none";
    void setName(std::string to) { name = std::move(to); }
    const std::string& getName() const { return name; }
};

struct Target : QKCallableProtocol, Named {
    float sum = 0;
    void add(float value) { sum += value; }
    int divide(int a, int b) const { return a / b; }
    void write(std::string& to) { to = "written"; }
    int five() { return 5; }
};

template <class Work>
void onAnotherThread(Work work) {
    std::thread(work).join();
}

}  // namespace

TEST(Functor, BindsInEveryForm) {
    Target target;
    QKFuncCreate(&target, &Target::add, 1.f)();
    QKFuncCreate(&target, &Target::add)(2);  // one float and nothing bound: given by the call
    QKFuncCreate(7, &target, &Target::add)(4);
    EXPECT_EQ(target.sum, 7);
    EXPECT_EQ(QKFuncCreate(7, &target, &Target::add).get()->tag, 7);
    EXPECT_EQ(QKFuncCreate(&target, &Target::five).get()->tag, 0);

    const auto swapped = QKFuncCreate<int, int, int>(&target, &Target::divide, _2, _1);
    EXPECT_EQ(swapped(3, 12), 4);

    const auto named = QKFuncCreate(&target, &Target::setName, "bound");
    named();
    target.name.clear();
    named();  // the bound text is still there
    EXPECT_EQ(target.name, "bound");
    QKFuncCreate<void, std::string>(&target, &Target::setName, _1)("given");
    EXPECT_EQ(QKFuncCreate<const std::string&>(&target, &Target::getName)(), "given");
}

TEST(Functor, CallsNothingOnceItsTargetIsDead) {
    std::string text = "untouched";
    QKFunctorT<void> write;
    QKFunctorT<int> number;
    QKFunctorT<const std::string&> name;
    EXPECT_EQ(number(), 0);  // none bound yet
    {
        Target target;
        write = QKFuncCreate(&target, &Target::write, std::ref(text));
        number = QKFuncCreate<int>(&target, &Target::five);
        name = QKFuncCreate<const std::string&>(&target, &Target::getName);
        EXPECT_TRUE(write.isValid());
        EXPECT_EQ(number(), 5);
    }
    EXPECT_FALSE(write.isValid());
    write();
    EXPECT_EQ(text, "untouched");
    EXPECT_EQ(number(), 0);
    EXPECT_EQ(name(), "");
}

// A window's close button calls a functor that the window holds.
TEST(Functor, MayDestroyItsHolderWhileItRuns) {
    struct Window : QKCallableProtocol {
        QKFunctorT<void> closeFunctor;
        std::string& closed;
        explicit Window(std::string& closed) : closed(closed) {}
        void close(const std::string& reason) {
            std::string& to = closed;
            delete this;
            to = reason;
        }
    };
    std::string closed;
    auto* window = new Window(closed);
    const std::string reason = "because the player wanted to see the map again";
    window->closeFunctor = QKFuncCreate(window, &Window::close, reason);
    window->closeFunctor();
    EXPECT_EQ(closed, reason);
}

TEST(Callable, IsLiveOnlyInItsOwnThread) {
    Target target;
    const auto five = QKFuncCreate<int>(&target, &Target::five);
    onAnotherThread([&] {
        EXPECT_FALSE(QKCallManager::isObjectValid(&target));  // also in a thread that never had a callable
        EXPECT_EQ(five(), 0);
    });
    EXPECT_TRUE(QKCallManager::isObjectValid(&target));
    EXPECT_FALSE(QKCallManager::isObjectValid(nullptr));
    EXPECT_FALSE(QKCallManager::isObjectValid(0));
}

TEST(Callable, IdsAreNeverReused) {
    const int first = Target().getCallableProtocolObjectId();
    Target second;
    EXPECT_GT(first, 0);
    EXPECT_EQ(second.getCallableProtocolObjectId(), first + 1);
    EXPECT_EQ(second.getCallableProtocolTypeId(), first + 2);  // from the same sequence
    EXPECT_EQ(Target().getCallableProtocolTypeId(), first + 2);
    EXPECT_EQ(Target().getCallableProtocolObjectId(), first + 4);
}

TEST(Callable, MovesToAnotherThreadAndDiesThere) {
    auto moved = std::make_unique<Target>();
    Target stays;
    const auto five = QKFuncCreate<int>(moved.get(), &Target::five);
    const std::set<const QKCallableProtocol*> group{moved.get()};

    QKCallManager::onCallablesLeaveThread(group);
    EXPECT_EQ(five(), 0);
    EXPECT_TRUE(QKCallManager::isObjectValid(&stays));
    QKCallManager::onCallablesLeaveThread(group);  // not listed any more: nothing happens
    onAnotherThread([&] {
        QKCallManager::onCallablesEnterThread(group);
        EXPECT_EQ(five(), 5);
        moved.reset();
        EXPECT_EQ(five(), 0);
    });
}

TEST(Callable, ReportsWhatEntersTwiceOrDiesInAForeignThread) {
    ExpectedAsserts asserts;
    auto target = std::make_unique<Target>();
    const std::string name = "QKCallableProtocol " + std::to_string(target->getCallableProtocolObjectId());
    Target other;
    QKCallManager::onCallablesLeaveThread({&other});
    QKCallManager::onCallablesEnterThread({target.get(), &other});
    EXPECT_EQ(asserts.take(), std::vector<std::string>{name + " already in live list"});
    EXPECT_TRUE(QKCallManager::isObjectValid(&other));

    onAnotherThread([&] { target.reset(); });
    EXPECT_EQ(asserts.take(), std::vector<std::string>{name + " was created in different thread?"});
}
