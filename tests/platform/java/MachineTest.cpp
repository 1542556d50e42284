#include "java/Machine.h"

#include <gtest/gtest.h>

#include <thread>

#include "java/DeviceLog.h"
#include "java/JniHelper.h"

using java::JniHelper;
using java::JniMethodInfo;
using java::Machine;
using java::Ref;
using java::Value;

namespace {

using Values = std::vector<Value>;

// Clears the pending exception, the recorded calls and the log before each test. Functions
// registered with on() are not removed here, so a test should register what it relies on itself.
class MachineTest : public testing::Test {
protected:
    MachineTest() {
        // Needed for each test, as the helper may have been left with a null machine by the test
        // that checks that case.
        JniHelper::setJavaVM(machine.vm());
        env = JniHelper::getEnv();
        env->ExceptionClear();
        machine.calls.clear();
        java::takeLog();
    }

    Machine& machine = Machine::get();
    JNIEnv* env;
};

}  // namespace

TEST_F(MachineTest, ArgumentsAndResultsOfEveryTypeCrossUnchanged) {
    // The handler captures both by reference: a test line sets the result before a call and reads
    // the received arguments after it.
    Values received;
    Value result;
    const auto record = [&](const Ref&, const Values& arguments) {
        received = arguments;
        return result;
    };
    const std::string parameters = "(ZIJFDLjava/lang/String;[IJ)";
    // The six registrations differ only in their return type, so the whole signature must tell
    // them apart.
    for (const char* type : {"V", "Z", "I", "J", "F", "Ljava/lang/String;"})
        machine.on("a/B", "m", parameters + type, record);

    jclass owner = env->FindClass("a/B");
    jstring text = env->NewStringUTF("word");
    const auto method = [&](const char* type) {
        return env->GetStaticMethodID(owner, "m", (parameters + type).c_str());
    };
    const jlong large = 0x123456789ABCDEF;
// These go through C variable arguments, where 1.5f travels as a double and JNI_TRUE as an int.
// The machine can restore the types only from the signature. The nullptr stands for the int array.
#define ARGUMENTS JNI_TRUE, -7, large, 1.5f, 0.1, text, nullptr, -large

    result = true;
    EXPECT_EQ(env->CallStaticBooleanMethod(owner, method("Z"), ARGUMENTS), 1);
    EXPECT_EQ(received, (Values{true, -7, int64_t{large}, 1.5f, 0.1, "word", {}, int64_t{-large}}));
    result = INT32_MIN;
    EXPECT_EQ(env->CallStaticIntMethod(owner, method("I"), ARGUMENTS), INT32_MIN);
    result = int64_t{large};
    EXPECT_EQ(env->CallStaticLongMethod(owner, method("J"), ARGUMENTS), large);
    result = 5.5f;
    EXPECT_EQ(env->CallStaticFloatMethod(owner, method("F"), ARGUMENTS), 5.5f);
    result = "answer";
    auto answer = static_cast<jstring>(env->CallStaticObjectMethod(owner, method("Ljava/lang/String;"), ARGUMENTS));
    EXPECT_EQ(JniHelper::jstring2string(answer), "answer");
    // Emptied first, so that the eight arguments counted below can only come from the void call.
    received.clear();
    env->CallStaticVoidMethod(owner, method("V"), ARGUMENTS);
    EXPECT_EQ(received.size(), 8u);
    EXPECT_EQ(machine.calls.size(), 6u);
    // The record shows the arguments but not the return type; 81985529216486895 is
    // 0x123456789ABCDEF in decimal.
    EXPECT_EQ(machine.calls[0], "a/B.m(true, -7, 81985529216486895, 1.5, 0.1, \"word\", null, -81985529216486895)");
}

TEST_F(MachineTest, ObjectsHaveMethodsAndFields) {
    // A constructor is registered as a void method named <init>; it gets the new object as self
    // and returns an empty value.
    machine.on("a/Box", "<init>", "(I)V", [](const Ref& self, const Values& arguments) {
        self->fields["size"] = arguments[0];
        return Value{};
    });
    machine.on("a/Box", "grow", "()I", [](const Ref& self, const Values&) {
        Value& size = self->fields["size"];
        // The assignment yields the stored field, so one expression both keeps the new size and
        // returns it: 4 becomes 5.
        return size = std::get<int32_t>(size) + 1;
    });
    jclass known = env->FindClass("a/Box");
    jobject box = env->NewObject(known, env->GetMethodID(known, "<init>", "(I)V"), 4);
    jclass own = env->GetObjectClass(box);
    EXPECT_EQ(env->CallIntMethod(box, env->GetMethodID(own, "grow", "()I")), 5);

    // An object can also be built directly, with no method registered for its class, and handed to
    // JNI code as a new local reference.
    const Ref product = std::make_shared<java::Object>("a/Product");
    product->fields = {{"title", "Gold"}, {"priceValue", 1.25}};
    jobject object = machine.newReference(product);
    jclass owner = env->GetObjectClass(object);
    const auto field = [&](const char* name, const char* type) { return env->GetFieldID(owner, name, type); };
    jobject title = env->GetObjectField(object, field("title", "Ljava/lang/String;"));
    EXPECT_EQ(JniHelper::jstring2string(static_cast<jstring>(title)), "Gold");
    // The product has no "sku" entry: the field reads as null.
    EXPECT_EQ(env->GetObjectField(object, field("sku", "Ljava/lang/String;")), nullptr);
    EXPECT_EQ(env->GetDoubleField(object, field("priceValue", "D")), 1.25);
}

TEST_F(MachineTest, FailedLookupsLeaveNothingBehindInTheHelperButAnExceptionInTheEnvironment) {
    machine.on("a/B", "there", "()I", {});
    const int before = machine.liveLocalReferences();
    JniMethodInfo info{};
    // One lookup fails on the return type, one on the method name and one on the class.
    for (const auto& [name, method, signature] :
         {std::array{"a/B", "there", "()V"}, std::array{"a/B", "gone", "()I"}, std::array{"a/C", "there", "()I"}}) {
        EXPECT_FALSE(JniHelper::getStaticMethodInfo(info, name, method, signature));
        EXPECT_FALSE(env->ExceptionCheck());
        // In the first two cases the class is found before the method fails, so the helper has to
        // release that class reference itself.
        EXPECT_EQ(machine.liveLocalReferences(), before);
        EXPECT_EQ(java::takeLog().size(), 1u);
    }
    ASSERT_TRUE(JniHelper::getStaticMethodInfo(info, "a/B", "there", "()I"));
    // The method was registered with an empty handler, and calling it gives zero.
    EXPECT_EQ(info.env->CallStaticIntMethod(info.classID, info.methodID), 0);

    EXPECT_EQ(env->FindClass("a/C"), nullptr);
    EXPECT_TRUE(env->ExceptionCheck());
    EXPECT_EQ(env->FindClass("a/B"), nullptr);  // nothing works until it is cleared
    env->ExceptionClear();
    EXPECT_EQ(env->GetStaticMethodID(info.classID, "there", "()V"), nullptr);
    EXPECT_TRUE(env->ExceptionCheck());
    env->ExceptionClear();
    // After a successful lookup the class reference belongs to the caller, who has to delete it to
    // bring the count back.
    env->DeleteLocalRef(info.classID);
    EXPECT_EQ(machine.liveLocalReferences(), before);
}

TEST_F(MachineTest, AMethodCanLeaveAnException) {
    // The thrown C++ exception does not reach the caller: the call returns 0 and an exception is
    // left pending in the environment. The lambda names its return type because a body that only
    // throws would give void.
    machine.on("a/B", "fails", "()I", [](const Ref&, const Values&) -> Value { throw java::Exception(); });
    JniMethodInfo info{};
    ASSERT_TRUE(JniHelper::getStaticMethodInfo(info, "a/B", "fails", "()I"));
    EXPECT_EQ(env->CallStaticIntMethod(info.classID, info.methodID), 0);
    EXPECT_TRUE(env->ExceptionCheck());
}

TEST_F(MachineTest, EveryCharacterSurvivesAndBrokenOnesAreReplaced) {
    const struct {
        std::string given, back;
        // Length in UTF-16 units, as Java counts. In the second case the letter, the Cyrillic
        // letter and the euro sign take one each and the emoji takes a surrogate pair: 1 + 1 + 1 +
        // 2 = 5. In the broken cases each byte that cannot be decoded becomes one U+FFFD, so E2 82
        // followed by "a" gives 3 units.
        int units;
    } cases[] = {
        {"", "", 0},
        {"a\xD0\xAF\xE2\x82\xAC\xF0\x9F\x98\x80", "a\xD0\xAF\xE2\x82\xAC\xF0\x9F\x98\x80", 5},
        {std::string("a\0b", 3), std::string("a\0b", 3), 3},
        {"\xF4\x8F\xBF\xBF", "\xF4\x8F\xBF\xBF", 2},
        {"\xFF"
         "a",
         "\xEF\xBF\xBD"
         "a",
         2},
        {"\xC3", "\xEF\xBF\xBD", 1},  // cut short
        {"\xE2\x82"
         "a",
         "\xEF\xBF\xBD\xEF\xBF\xBD"
         "a",
         3},                                                                          // cut short by a letter
        {"\xC0\x80", "\xEF\xBF\xBD\xEF\xBF\xBD", 2},                                  // overlong
        {"\xED\xA0\x80", "\xEF\xBF\xBD\xEF\xBF\xBD\xEF\xBF\xBD", 3},                  // half a pair
        {"\xF4\x90\x80\x80", "\xEF\xBF\xBD\xEF\xBF\xBD\xEF\xBF\xBD\xEF\xBF\xBD", 4},  // beyond the last
    };
    for (const auto& [given, back, units] : cases) {
        jstring text = JniHelper::newString(env, given);
        EXPECT_EQ(env->GetStringLength(text), units) << given;
        EXPECT_EQ(JniHelper::jstring2string(text), back);
        env->DeleteLocalRef(text);
    }
    // A low surrogate with no high one before it, and a high one with nothing after it; each
    // becomes one replacement character.
    const jchar halves[] = {0xDE00, 'a', 0xD83D};
    EXPECT_EQ(JniHelper::jstring2string(env->NewString(halves, 3)),
              "\xEF\xBF\xBD"
              "a\xEF\xBF\xBD");
    EXPECT_EQ(JniHelper::jstring2string(nullptr), "");
    // NewStringUTF takes JNI's modified UTF-8, which has no four-byte sequences. Such text has to
    // go through JniHelper::newString.
    EXPECT_EQ(env->NewStringUTF("\xF0\x9F\x98\x80"), nullptr);
}

TEST_F(MachineTest, AReferenceEndsWhenItIsDeletedAndStaysWithItsThread) {
    jstring text = env->NewStringUTF("mine");
    // A JNI local reference is valid only in the thread that made it; elsewhere the helper reads
    // an empty string.
    std::thread([&] { EXPECT_EQ(JniHelper::jstring2string(text), ""); }).join();
    EXPECT_EQ(JniHelper::jstring2string(text), "mine");
    env->DeleteLocalRef(text);
    EXPECT_EQ(JniHelper::jstring2string(text), "");
    // Two readings failed, one in the other thread and one after the deletion, with two log lines
    // each. The good reading logged nothing, and neither does deleting null below.
    EXPECT_EQ(java::takeLog().size(), 4u);  // each reading asks for the length, then for the characters
    env->DeleteLocalRef(nullptr);
    EXPECT_TRUE(java::takeLog().empty());
}

TEST_F(MachineTest, ThreadsCallAtTheSameTimeAndAreDetachedWhenTheyEnd) {
    machine.on("a/B", "echo", "(Ljava/lang/String;)Ljava/lang/String;",
               [](const Ref&, const Values& arguments) { return arguments[0]; });
    const int before = machine.liveLocalReferences();
    std::vector<std::thread> threads;
    for (int number = 0; number < 4; number++) {
        // The thread never attaches itself: the lookup in the helper provides an environment for
        // it.
        threads.emplace_back([number] {
            for (int i = 0; i < 100; i++) {
                JniMethodInfo info{};
                ASSERT_TRUE(
                    JniHelper::getStaticMethodInfo(info, "a/B", "echo", "(Ljava/lang/String;)Ljava/lang/String;"));
                // The words differ between threads, 0 to 99 in the first and 1000 to 1099 in the
                // second, so a mixed-up answer would show.
                const std::string word = std::to_string(number * 1000 + i);
                // The class, argument and answer references are deliberately not deleted, so that
                // the count after the joins shows they ended with the thread.
                jobject answer =
                    info.env->CallStaticObjectMethod(info.classID, info.methodID, JniHelper::newString(info.env, word));
                EXPECT_EQ(JniHelper::jstring2string(static_cast<jstring>(answer)), word);
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(machine.calls.size(), 400u);
    EXPECT_EQ(machine.liveLocalReferences(), before);  // what the threads left went with them
}

TEST_F(MachineTest, LaterMeansTheNextFrame) {
    std::string order;
    machine.later([&] {
        order += "a";
        // Added while the first round is running, so it waits for the second. The third runLater
        // shows that nothing runs twice.
        machine.later([&] { order += "c"; });
    });
    machine.later([&] { order += "b"; });
    EXPECT_EQ(order, "");
    machine.runLater();
    EXPECT_EQ(order, "ab");
    machine.runLater();
    machine.runLater();
    EXPECT_EQ(order, "abc");
}

// Uses no fixture, since its constructor would give the helper the machine again.
TEST(JniHelper, WithoutAMachineThereIsNoEnvironment) {
    JniHelper::setJavaVM(nullptr);
    JniMethodInfo info{};
    EXPECT_EQ(JniHelper::getEnv(), nullptr);
    EXPECT_FALSE(JniHelper::getStaticMethodInfo(info, "a/B", "there", "()I"));
}
