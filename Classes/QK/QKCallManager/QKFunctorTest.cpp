/*
 * Checks by assertion that functors hand over arguments and results, call nothing once their
 * object is gone, and fire at the expected tick or stay silent after a cancel. The targets are
 * objects on the stack, so the braces decide when each one dies. The first two parts call functors
 * directly; the third queues them in the game's call manager and moves its time by hand. Calls
 * that must not run carry a probe whose assertion fails when it is reached, either at once or
 * after a flag is cleared.
 */
#include "QK/QKCallManager/QKFunctorTest.h"

#include <functional>
#include <string>

#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"

using std::placeholders::_1;

namespace {

// Target of the test calls, with a method for each kind of signature. Leaving its scope runs the
// base destructor, which ends its live time while functors aimed at it may remain.
struct Obj : QKCallableProtocol {
    static int counter;

    const int number = ++counter;
    std::string name = "default";
    // Set by the two setCalled methods; the tests clear it between ticks, so that it tells about
    // the latest tick alone.
    bool called = false;

    void voidFuncVoid() {}
    void voidFuncInt(int) {}
    void voidFuncString(std::string) {}
    void voidFuncFunc(int value, const std::function<void(int)>& function) { function(value); }
    const std::string& crefStrFuncVoid() { return name; }
    std::string& refStrFuncVoid() { return name; }
    void voidFuncRefSrting(const std::string& source, std::string& target) { target = source; }
    int intFuncVoid() { return 123; }
    void setCalledToTrue() { called = true; }
    void setCalledToTrueWithDt(float) { called = true; }
    // A functor can only bind a member function of a callable object. This one runs whatever
    // lambda a test binds, so the lambda is reached only if the functor finds its object live.
    void recall(std::function<void()> function) { function(); }
    void recallWithDt(std::function<void()> function, float) { function(); }
};

int Obj::counter = 0;

struct Test : QKCallableProtocol {
    int call(int, int) { return 0; }
    void c(int, int) {}
};

QKCallManager& callManager() { return *QKSingleton<QKCallManager>::instance(); }

// Moves the manager's time on by count steps of dt: ticks(30, 0.1f) is 3 seconds.
void ticks(int count, float dt) {
    for (int i = 0; i < count; ++i) callManager().tick(dt);
}

// Nothing runs it: that it compiles is the check.
[[maybe_unused]] void func() {
    Test test;
    // The 1 is bound and _1 stays open, so a method of two ints becomes a functor that takes one.
    const QKFunctorT<int, int> notCalled = QKFuncCreate<int, int>(&test, &Test::call, 1, _1);
    const QKFunctorT<void> called = QKFuncCreate(&test, &Test::c, 1, 2);
    called();
}

}  // namespace

// The log lines around each part show which one a failed assertion belongs to.
void QKFunctorTest() {
    QK_LOG("UNKNOWN", "start testSimpleCalls");
    testSimpleCalls();
    QK_LOG("UNKNOWN", "finish testSimpleCalls");
    QK_LOG("UNKNOWN", "start testDeadObjectCalls");
    testDeadObjectCalls();
    QK_LOG("UNKNOWN", "finish testDeadObjectCalls");
    QK_LOG("UNKNOWN", "start testPerformsAndSchedulesCalls");
    testPerformsAndSchedulesCalls();
    QK_LOG("UNKNOWN", "finish testPerformsAndSchedulesCalls");
}

void testSimpleCalls() {
    Obj obj;

    QKFuncCreate(&obj, &Obj::voidFuncVoid)();
    QKFuncCreate(&obj, &Obj::voidFuncInt, 1)();
    QKFuncCreate(&obj, &Obj::voidFuncString, "string")();
    QKFuncCreate<void, int>(&obj, &Obj::voidFuncInt, _1)(1);
    {
        int value = 0;
        const auto store = [&value](int given) { value = given; };
        // The 666 takes the place of _1 and the bound lambda comes second, so the method calls
        // store(666).
        QKFuncCreate<void, int>(&obj, &Obj::voidFuncFunc, _1, store)(666);
        QK_ASSERT(value == 666, "");
    }
    {
        obj.name = "default";
        // The return type must be named: without it QKFuncCreate makes a functor that returns
        // void. The result refers to obj.name itself, so it outlives the temporary functor and
        // shows the later change.
        const std::string& result = QKFuncCreate<const std::string&>(&obj, &Obj::crefStrFuncVoid)();
        QK_ASSERT(result == "default", "");
        obj.name = "changed";
        QK_ASSERT(result == "changed", "");
    }
    {
        obj.name = "default";
        const std::string& result = QKFuncCreate<const std::string&>(&obj, &Obj::refStrFuncVoid)();
        QK_ASSERT(result == "default", "");
    }
    {
        std::string target = "default";
        const std::string source = "changed";
        // Plain arguments are copied into the functor. The method writes to that copy, and the
        // local target keeps "default".
        QKFuncCreate(&obj, &Obj::voidFuncRefSrting, source, target)();
        QK_ASSERT(target == "default", "");
    }
    {
        std::string target = "default";
        std::string source = "changed";
        // With std::ref the functor holds references: it writes to the local target, and its
        // second call reads the new source. Both strings must outlive the functor.
        const auto functor = QKFuncCreate(&obj, &Obj::voidFuncRefSrting, std::ref(source), std::ref(target));
        functor();
        QK_ASSERT(target == "changed", "");
        source = "another changed";
        functor();
        QK_ASSERT(target == "another changed", "");
    }
}

void testDeadObjectCalls() {
    {
        QKFunctorT<int> functor;
        {
            Obj obj;
            functor = QKFuncCreate<int>(&obj, &Obj::intFuncVoid);
            QK_ASSERT(functor() == 123, "");
        }
        // The handle outlived obj, so the method is not entered and the result is int's default,
        // 0.
        QK_ASSERT(functor() == 0, "");
    }
    {
        Obj obj;
        obj.name = "default";
        const auto functor = QKFuncCreate<const std::string&>(&obj, &Obj::crefStrFuncVoid);
        QK_ASSERT(functor.call() == "default", "");
    }
    // A handle to no functor must still return a reference, so it gives one to a default string
    // that is never freed.
    QK_ASSERT(QKFunctorT<const std::string&>().call().empty(), "");

    std::string target = "default";
    {
        Obj obj;
        // Here std::string& is a parameter of the call, so _1 passes the caller's own string on
        // without a copy.
        const auto functor = QKFuncCreate<void, std::string&>(&obj, &Obj::voidFuncRefSrting, "changed", _1);
        functor(target);
        QK_ASSERT(target == "changed", "");
    }
    target = "default";
    QKFunctorT<void, std::string&>()(target);
    QK_ASSERT(target == "default", "");
}

void testPerformsAndSchedulesCalls() {
    const float frame = 1 / 60.f;
    {
        Obj obj;
        callManager().performInNextFrame(QKFuncCreate(&obj, &Obj::setCalledToTrue));
        QK_ASSERT(!obj.called, "");
        callManager().tick(frame);
        QK_ASSERT(obj.called, "");
        obj.called = false;
        // A one-shot call is used up by its first tick, so this second one must leave the flag
        // alone.
        callManager().tick(frame);
        QK_ASSERT(!obj.called, "");
    }
    {
        Obj obj;
        callManager().perform(QKFuncCreate(&obj, &Obj::setCalledToTrue), 1);
        QK_ASSERT(!obj.called, "");
        // A delay of 1 in steps of 0.1 is due at tick 10. The loop goes on to 20 to show that it
        // does not fire again a second later.
        for (int i = 1; i <= 20; ++i) {
            obj.called = false;
            callManager().tick(0.1f);
            QK_ASSERT(obj.called == (i == 10), "");
        }
    }
    {
        Obj obj;
        callManager().schedule(QKFuncCreate<void, float>(&obj, &Obj::setCalledToTrueWithDt, _1), 0.3f, 0);
        QK_ASSERT(!obj.called, "");
        // A period of 0.3 is three steps of 0.1, so ticks 3, 6, 9 and so on to 30 must fire, and
        // no tick between them.
        for (int i = 1; i <= 30; ++i) {
            obj.called = false;
            callManager().tick(0.1f);
            QK_ASSERT(obj.called == (i % 3 == 0), "");
        }
    }

    // Calls of objects that are gone.
    {
        {
            Obj obj;
            const auto probe = [] { QK_ASSERT(false, "newer should be called"); };
            callManager().performInNextFrame(QKFuncCreate(&obj, &Obj::recall, probe));
        }
        // Nobody cancelled the call: the end of obj alone must keep it from running.
        ticks(10, frame);
    }
    // The second round builds a new Obj, perhaps at the address of the dead one, but with an id of
    // its own. Ten ticks make 1 second, well past the delay of 0.5.
    for (int i = 0; i < 2; ++i) {
        {
            Obj obj;
            const auto probe = [] { QK_ASSERT(false, "newer should be called"); };
            callManager().perform(QKFuncCreate(&obj, &Obj::recall, probe), 0.5f);
        }
        ticks(10, 0.1f);
    }
    {
        // Declared outside the scope of obj because the probe refers to it and the ticks after
        // that scope may still read it. From the moment it is false, a single further call fails
        // the assertion.
        bool mayRun = true;
        {
            Obj obj;
            const auto probe = [&mayRun] { QK_ASSERT(mayRun, "obj was destroed"); };
            callManager().schedule(QKFuncCreate<void, float>(&obj, &Obj::recallWithDt, probe, _1), 0.3f, 0);
            ticks(30, 0.1f);
        }
        mayRun = false;
        ticks(30, 0.1f);
    }

    // Calls cancelled by their object.
    {
        Obj obj;
        const auto probe = [] { QK_ASSERT(false, "newer should be called"); };
        callManager().perform(QKFuncCreate(&obj, &Obj::recall, probe), 1);
        // Stops at 0.9 of the 1 second, just before the call is due. As obj stays alive, only the
        // cancel can hold the call back during the next 2 seconds.
        ticks(9, 0.1f);
        callManager().breakByTarget(&obj);
        ticks(20, 0.1f);
    }
    {
        bool mayRun = true;
        Obj obj;
        const auto probe = [&mayRun] { QK_ASSERT(mayRun, "obj was destroed"); };
        callManager().schedule(QKFuncCreate<void, float>(&obj, &Obj::recallWithDt, probe, _1), 0.3f, 0);
        ticks(30, 0.1f);
        callManager().breakByTarget(&obj);
        mayRun = false;
        ticks(30, 0.1f);
    }

    // By their functor.
    {
        Obj obj;
        const auto probe = [] { QK_ASSERT(false, "newer should be called"); };
        // The handle is kept because it names the call to cancel: the queued copy shares its
        // state.
        const auto functor = QKFuncCreate(&obj, &Obj::recall, probe);
        callManager().perform(functor, 1);
        ticks(9, 0.1f);
        callManager().breakByFunction(functor);
        ticks(20, 0.1f);
    }
    {
        bool mayRun = true;
        Obj obj;
        const auto probe = [&mayRun] { QK_ASSERT(mayRun, "func was breaked"); };
        const auto functor = QKFuncCreate<void, float>(&obj, &Obj::recallWithDt, probe, _1);
        callManager().schedule(functor, 0.3f, 0);
        ticks(30, 0.1f);
        callManager().breakByFunction(functor);
        mayRun = false;
        ticks(30, 0.1f);
    }

    // By their object and tag.
    {
        Obj obj;
        const auto probe = [] { QK_ASSERT(false, "newer should be called"); };
        const auto functor = QKFuncCreate(100, &obj, &Obj::recall, probe);
        callManager().perform(functor, 1);
        ticks(9, 0.1f);
        callManager().breakByTargetAndTag(&obj, 100);
        ticks(20, 0.1f);
    }
    {
        bool mayRun = true;
        bool hasRun = false;
        Obj obj;
        const auto probe = [&mayRun, &hasRun] {
            hasRun = true;
            QK_ASSERT(mayRun, "func was breaked");
        };
        const auto functor = QKFuncCreate<void, float>(100, &obj, &Obj::recallWithDt, probe, _1);
        callManager().schedule(functor, 0.3f, 0);
        ticks(30, 0.1f);
        QK_ASSERT(hasRun, "");
        // No call has the tag 1000, so this must cancel nothing. Clearing hasRun afterwards makes
        // the next 3 seconds prove that the call with tag 100 still fires.
        callManager().breakByTargetAndTag(&obj, 1000);
        hasRun = false;
        ticks(30, 0.1f);
        QK_ASSERT(hasRun, "");
        // Now object and tag both match, and the repeated call has to end.
        callManager().breakByTargetAndTag(&obj, 100);
        mayRun = false;
        ticks(30, 0.1f);
    }
}
