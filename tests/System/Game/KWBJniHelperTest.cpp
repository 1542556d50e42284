/*
 * Checks the JNI helper against a simulated Java machine, in which a test registers the methods
 * that Java is to have. Lookups are made to fail at one stage after another before one succeeds,
 * and the log tells which stage it was. The second test calls the helper from many short-lived
 * threads.
 */
#include "KWBJniHelper.h"

#include <gtest/gtest.h>

#include <climits>
#include <thread>

#include "java/DeviceLog.h"
#include "java/Machine.h"

namespace {

using kinweb::KWBJniHelper;
using Texts = std::vector<std::string>;

Texts takeLog() {
    Texts lines;
    // The qualified name matters: a plain takeLog() would call this function itself.
    for (const java::LogLine& line : java::takeLog()) lines.push_back(line.tag + ": " + line.text);
    return lines;
}

TEST(KWBJniHelper, FindsMethodsAndLeavesNothingBehindWhenItDoesNot) {
    kinweb::KWBJniMethodInfo_ info{};
    // Has to run before any setJavaVM in this process, since the first expected log line is about
    // the missing environment.
    EXPECT_FALSE(KWBJniHelper::getStaticMethodInfo(info, "a/Friends", "count", "()I"));
    java::Machine& machine = java::Machine::get();
    machine.on("a/Friends", "count", "()I", [](java::Ref, const std::vector<java::Value>&) { return 3; });
    KWBJniHelper::setJavaVM(machine.vm());
    EXPECT_FALSE(KWBJniHelper::getStaticMethodInfo(info, "a/Foes", "count", "()I"));
    EXPECT_FALSE(KWBJniHelper::getStaticMethodInfo(info, "a/Friends", "count", "()V"));
    EXPECT_FALSE(KWBJniHelper::getMethodInfo(info, "a/Friends", "call", "()V"));
    EXPECT_EQ(takeLog(), (Texts{"KWBJniHelper: Failed to get the environment using GetEnv()",
                                "KWBJniHelper: Failed to find class of a/Foes",
                                "KWBJniHelper: Failed to find static method id of count",
                                "KWBJniHelper: Failed to find method id of call"}));
    // The last two lookups did find their class, so they held a local reference to it and had to
    // give it back on failure.
    EXPECT_EQ(machine.liveLocalReferences(), 0);

    ASSERT_TRUE(KWBJniHelper::getStaticMethodInfo(info, "a/Friends", "count", "()I"));
    // A failed JNI lookup leaves an exception pending, which the helper must have cleared.
    EXPECT_FALSE(info.env->ExceptionCheck());
    EXPECT_EQ(info.env->CallStaticIntMethod(info.classID, info.methodID), 3);
    // After a success the class reference belongs to the caller.
    info.env->DeleteLocalRef(info.classID);
}

TEST(KWBJniHelper, ServesMoreThreadsThanAProcessHasKeys) {
    KWBJniHelper::setJavaVM(java::Machine::get().vm());
    // Each thread ends before the next begins. If every thread cost a key that was not given back,
    // the last one would find none left.
    for (int count = 0; count < PTHREAD_KEYS_MAX + 1; ++count) {
        std::thread([] {
            JNIEnv* env = nullptr;
            ASSERT_TRUE(KWBJniHelper::getEnv(&env));
            const jstring name = env->NewStringUTF("Maren");
            EXPECT_EQ(KWBJniHelper::jstring2string(name), "Maren");
            EXPECT_EQ(KWBJniHelper::jstring2string(nullptr), "");
            env->DeleteLocalRef(name);
        }).join();
    }
    pthread_key_t key;
    EXPECT_EQ(pthread_key_create(&key, nullptr), 0);
}

}  // namespace
