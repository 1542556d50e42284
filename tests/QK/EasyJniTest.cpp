#include <gtest/gtest.h>

#include "QK/KORV/android/EasyJNI.h"
#include "java/DeviceLog.h"
#include "java/Machine.h"

namespace {

struct EasyJni : testing::Test {
    void SetUp() override { java::JniHelper::setJavaVM(machine.vm()); }
    void TearDown() override { EXPECT_EQ(machine.liveLocalReferences(), 0); }

    java::Machine& machine = java::Machine::get();
};

}  // namespace

TEST_F(EasyJni, PassesValuesBothWays) {
    std::vector<java::Value> heard;
    machine.on("a/B", "show", "(ZIFDLjava/lang/String;Ljava/lang/String;)V",
               [&heard](java::Ref, const std::vector<java::Value>& arguments) {
                   heard = arguments;
                   return java::Value();
               });
    const char* const nothing = nullptr;
    EasyJNI::callStaticVoidMethod("a/B", "show", true, -5, 1.5f, 0.1, std::string("\xF0\x9F\x98\x80"), nothing);
    EXPECT_EQ(heard, (std::vector<java::Value>{true, -5, 1.5f, 0.1, std::string("\xF0\x9F\x98\x80"), std::string()}));

    const auto answer = [this](const char* signature, java::Value value) {
        machine.on("a/B", "get", signature, [value](java::Ref, const std::vector<java::Value>&) { return value; });
    };
    answer("()Z", true);
    answer("()I", -7);
    answer("()F", 2.5f);
    answer("()Ljava/lang/String;", std::string("text"));
    answer("(I)Ljava/lang/String;", {});
    EXPECT_TRUE(EasyJNI::callStaticBooleanMethod("a/B", "get"));
    EXPECT_EQ(EasyJNI::callStaticIntMethod("a/B", "get"), -7);
    EXPECT_EQ(EasyJNI::callStaticFloatMethod("a/B", "get"), 2.5f);
    EXPECT_EQ(EasyJNI::callStaticStringMethod("a/B", "get"), "text");
    EXPECT_EQ(EasyJNI::callStaticStringMethod("a/B", "get", 1), "") << "null is an empty text";
}

TEST_F(EasyJni, SurvivesWhatJavaDoesNotHaveOrThrows) {
    machine.on("a/B", "get", "()I",
               [](java::Ref, const std::vector<java::Value>&) -> java::Value { throw java::Exception(); });
    EXPECT_EQ(EasyJNI::callStaticIntMethod("a/B", "get"), 0);
    java::takeLog();
    EXPECT_EQ(EasyJNI::callStaticIntMethod("a/B", "get", "text"), 0);
    const java::LogLine line = java::takeLog().back();
    EXPECT_EQ(line.priority, 6);
    EXPECT_EQ(line.tag, "EasyJNI");
    EXPECT_EQ(
        line.text,
        "Failed to find static java method. Class name: a/B, method name: get, signature: (Ljava/lang/String;)I ");
    EXPECT_FALSE(EasyJNI::callStaticBooleanMethod("a/C", "get"));
    EXPECT_EQ(EasyJNI::callStaticFloatMethod("a/B", "get"), 0);
    EXPECT_EQ(EasyJNI::callStaticStringMethod("a/B", "get"), "");
    EasyJNI::callStaticVoidMethod("a/B", "get");
}
