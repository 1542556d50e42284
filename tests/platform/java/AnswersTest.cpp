#include "java/Answers.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>

#include <filesystem>

#include "java/JniHelper.h"
#include "java/Machine.h"

using java::JniHelper;
using java::JniMethodInfo;
using java::Machine;

namespace {

const char* const SERVICE = "xy/lynx/korvservice/KorvServiceCpp";
// Filled by the native function below, so a test can tell whether and with what the answer has
// come.
std::vector<int> ticketAnswers;

// Passes the argument even where the signature takes none, in which case it is not read. Returns
// null if the method does not exist.
jobject callObject(const char* className, const char* method, const char* signature, const char* argument = "") {
    JniMethodInfo info{};
    if (!JniHelper::getStaticMethodInfo(info, className, method, signature)) return nullptr;
    return info.env->CallStaticObjectMethod(info.classID, info.methodID, JniHelper::newString(info.env, argument));
}

std::string callText(const char* className, const char* method) {
    return JniHelper::jstring2string(static_cast<jstring>(callObject(className, method, "()Ljava/lang/String;")));
}

// Returns void because ASSERT_TRUE requires it. A failure leaves only this helper, and the test
// goes on.
void callVoid(const char* method, const char* signature, const char* argument) {
    JniMethodInfo info{};
    ASSERT_TRUE(JniHelper::getStaticMethodInfo(info, SERVICE, method, signature));
    info.env->CallStaticVoidMethod(info.classID, info.methodID, JniHelper::newString(info.env, argument));
}

}  // namespace

// The name spells out the package, class and method by the rules of JNI, which is how the call
// from the Java side gets here.
extern "C" JNIEXPORT void Java_xy_lynx_korvservice_KorvServiceCpp_onQuilloSupportTicketResponse(JNIEnv*, jclass,
                                                                                                jboolean answered) {
    ticketAnswers.push_back(answered);
}

TEST(Answers, TheDeviceKnowsWhatTheGameAsksFirst) {
    java::installAnswers();
    EXPECT_EQ(callText("xy/lynx/games/mobile/unique/Unique", "getLanguage"), "ru");
    EXPECT_EQ(callText("com/kq/gravetide/Gravetide", "getAssetsStorageLocation"), "");
    EXPECT_NE(callText(SERVICE, "getOpenUDID"), "");
    // These are the methods without arguments that return an int. None of them may answer zero,
    // which a method without a real answer could give.
    const char* const numbers[][2] = {{SERVICE, "getReachability"},
                                      {"xy/lynx/games/mobile/unique/Unique", "getTotalRamSize"},
                                      {"xy/lynx/games/mobile/unique/Unique", "getFreeMem"},
                                      {"com/kq/utils/Utils", "getFreeDiskSpace"},
                                      {"com/kq/gravetide/Gravetide", "getAppCreationTime"}};
    for (const auto& [className, method] : numbers) {
        JniMethodInfo info{};
        ASSERT_TRUE(JniHelper::getStaticMethodInfo(info, className, method, "()I"));
        EXPECT_GT(info.env->CallStaticIntMethod(info.classID, info.methodID), 0) << method;
    }
}

TEST(Answers, CapitalsInEveryLanguage) {
    java::installAnswers();
    const char* const signature = "(Ljava/lang/String;)Ljava/lang/String;";
    // Covers letters beyond ASCII, the sharp s that becomes two letters, and a character outside
    // the basic plane, which must come through unchanged.
    jobject upper =
        callObject("com/kq/utils/Utils", "toUpper", signature, "ab1 \u0451\u044f \u00e9\u00df \u03c9 \U0001F600");
    EXPECT_EQ(JniHelper::jstring2string(static_cast<jstring>(upper)), "AB1 \u0401\u042f \u00c9SS \u03a9 \U0001F600");
}

TEST(Answers, OnlyWebAddressesCanBeOpened) {
    java::installAnswers();
    JniMethodInfo info{};
    ASSERT_TRUE(JniHelper::getStaticMethodInfo(info, "com/kq/utils/Utils", "canOpenURL", "(Ljava/lang/String;)Z"));
    const auto can = [&](const char* url) {
        return info.env->CallStaticBooleanMethod(info.classID, info.methodID, info.env->NewStringUTF(url)) == JNI_TRUE;
    };
    EXPECT_TRUE(can("https://example.com"));
    EXPECT_FALSE(can("file:///etc/passwd"));
}

TEST(Answers, TheAccountAndItsUserOutliveTheProgram) {
    // An array and not a constant, since mkdtemp() writes the chosen name over the X characters.
    char folder[] = "/tmp/gravetide-answers-XXXXXX";
    ASSERT_TRUE(mkdtemp(folder));
    java::Desktop desktop;
    // The slash is needed because file names are appended directly, as in the check of device_id
    // below.
    desktop.folder = std::string(folder) + "/";
    java::installAnswers(desktop);
    const std::string id = callText(SERVICE, "getOpenUDID");
    EXPECT_EQ(id.size(), 32u);
    EXPECT_EQ(callText(SERVICE, "getLastAuthorizedUserId"), "");
    callVoid("authUser", "(Ljava/lang/String;)V", "17");
    struct stat file {};
    EXPECT_EQ(stat((desktop.folder + "device_id").c_str(), &file), 0);
    // Only the owner may read or write the id.
    EXPECT_EQ(file.st_mode & 0777, 0600u);

    // Installing again with the same folder must find the saved id and user there.
    java::installAnswers(desktop);  // as the next run does
    EXPECT_EQ(callText(SERVICE, "getOpenUDID"), id);
    EXPECT_EQ(callText(SERVICE, "getLastAuthorizedUserId"), "17");
    // An id given from outside goes before the one in the folder.
    desktop.deviceId = "second player";
    java::installAnswers(desktop);
    EXPECT_EQ(callText(SERVICE, "getOpenUDID"), "second player");
    std::filesystem::remove_all(folder);
}

TEST(Answers, SupportAnswersAboutTicketsInALaterFrame) {
    java::installAnswers();
    JniMethodInfo info{};
    ASSERT_TRUE(JniHelper::getStaticMethodInfo(info, SERVICE, "checkQuilloSupportTickets", "(D)V"));
    info.env->CallStaticVoidMethod(info.classID, info.methodID, 0.0);
    // Nothing may arrive during the call itself. The answer comes with runLater(), as a single
    // false.
    EXPECT_TRUE(ticketAnswers.empty());
    const int before = Machine::get().liveLocalReferences();
    Machine::get().runLater();
    EXPECT_EQ(ticketAnswers, std::vector<int>{0});
    // The later call must give back the local references it made, or they would pile up with each
    // frame.
    EXPECT_EQ(Machine::get().liveLocalReferences(), before);
}

TEST(Answers, NotificationsAreKeptUntilRemoved) {
    java::installAnswers();
    JNIEnv* env = JniHelper::getEnv();
    const char* const type = "xy/lynx/korvservice/KORVPushNotification";
    jclass pushClass = env->FindClass(type);
    jclass service = env->FindClass(SERVICE);
    const auto create =
        env->GetStaticMethodID(pushClass, "create", (std::string("(Ljava/lang/String;IJ)L") + type + ";").c_str());
    const auto add = env->GetStaticMethodID(service, "addLocalPush", (std::string("(L") + type + ";)V").c_str());
    // Added with the larger id first, so that the expected 4, 9 shows the list is ordered by id
    // and not by time of adding.
    for (const int id : {9, 4}) {
        // The time needs more than 32 bits, so a value cut to an int on its way would be noticed.
        jobject push =
            env->CallStaticObjectMethod(pushClass, create, env->NewStringUTF("come back"), id, jlong{1} << 40);
        env->CallStaticVoidMethod(service, add, push);
    }
    const auto all = env->GetStaticMethodID(service, "getAllLocalPushes", "()Ljava/util/List;");
    // Asks for the list anew each time, so it shows the state after a removal. The group was not
    // given to create(), so it must be -1.
    const auto ids = [&] {
        std::vector<int> found;
        jobject list = env->CallStaticObjectMethod(service, all);
        jclass listClass = env->GetObjectClass(list);
        const int size = env->CallIntMethod(list, env->GetMethodID(listClass, "size", "()I"));
        for (int i = 0; i < size; i++) {
            jobject push = env->CallObjectMethod(list, env->GetMethodID(listClass, "get", "(I)Ljava/lang/Object;"), i);
            found.push_back(env->CallIntMethod(push, env->GetMethodID(pushClass, "getId", "()I")));
            EXPECT_EQ(env->CallLongMethod(push, env->GetMethodID(pushClass, "getUnixTimeStamp", "()J")),
                      jlong{1} << 40);
            EXPECT_EQ(env->CallIntMethod(push, env->GetMethodID(pushClass, "getGroupId", "()I")), -1);
        }
        return found;
    };
    EXPECT_EQ(ids(), (std::vector<int>{4, 9}));
    env->CallStaticVoidMethod(service, env->GetStaticMethodID(service, "removeLocalPush", "(I)V"), 4);
    EXPECT_EQ(ids(), std::vector<int>{9});
    const auto one = env->GetStaticMethodID(service, "getLocalPush", (std::string("(I)L") + type + ";").c_str());
    // A removed notification gives null, while the other one must still be found.
    EXPECT_EQ(env->CallStaticObjectMethod(service, one, 4), nullptr);
    EXPECT_NE(env->CallStaticObjectMethod(service, one, 9), nullptr);
}

TEST(Answers, ListsAndMapsAreReadableInTheCalls) {
    java::installAnswers();
    JNIEnv* env = JniHelper::getEnv();
    // The arguments go on as C varargs, which are not converted to fit the signature. Their types
    // must match it exactly, as the int 1 matches "I".
    const auto make = [&](const char* name, const char* signature, auto... arguments) {
        jclass type = env->FindClass(name);
        return env->NewObject(type, env->GetMethodID(type, "<init>", signature), arguments...);
    };
    // The number is only the capacity, so the list is still empty until the pair is added.
    jobject list = make("java/util/ArrayList", "(I)V", 1);
    jobject pair = make("android/util/Pair", "(Ljava/lang/Object;Ljava/lang/Object;)V", env->NewStringUTF("gold"),
                        env->NewStringUTF("10"));
    env->CallBooleanMethod(list, env->GetMethodID(env->GetObjectClass(list), "add", "(Ljava/lang/Object;)Z"), pair);
    jclass service = env->FindClass(SERVICE);
    env->CallStaticVoidMethod(service, env->GetStaticMethodID(service, "getProductsInfo", "(Ljava/util/ArrayList;)V"),
                              list);
    // The last recorded call shows lists in square brackets, and a pair as an object with the
    // fields first and second.
    EXPECT_EQ(Machine::get().calls.back(),
              "xy/lynx/korvservice/KorvServiceCpp.getProductsInfo([{first: \"gold\", second: \"10\"}])");

    jobject map = make("java/util/HashMap", "()V");
    const char* const put = "(Ljava/lang/Object;Ljava/lang/Object;)Ljava/lang/Object;";
    // Put in as b, then a, but expected as a, then b: the record sorts the keys, so it does not
    // depend on the order within the map. A null value is written as null.
    for (const char* key : {"b", "a"}) {
        env->CallObjectMethod(map, env->GetMethodID(env->GetObjectClass(map), "put", put), env->NewStringUTF(key),
                              nullptr);
    }
    env->CallStaticVoidMethod(service,
                              env->GetStaticMethodID(service, "flurryEvent", "(Ljava/lang/String;Ljava/util/Map;)V"),
                              env->NewStringUTF("start"), map);
    EXPECT_EQ(Machine::get().calls.back(),
              "xy/lynx/korvservice/KorvServiceCpp.flurryEvent(\"start\", {a: null, b: null})");
}
