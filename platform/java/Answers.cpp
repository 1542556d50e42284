/*
 * Answers the Java calls of the game with C++ functions, registered in the Machine by class,
 * method and signature. Fixed answers are stored as values, while memory, disk and time are asked
 * of Linux at each call. Answers that remember something, such as the last user and the
 * notifications, share a small object with its own mutex, which the registered functions keep
 * alive together. Java objects are modelled as named fields and a list of items. installAnswers
 * registers each group and only then hands the virtual machine to JniHelper.
 */
#include "java/Answers.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/sysinfo.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <clocale>
#include <cstdio>
#include <ctime>
#include <cwctype>
#include <fstream>
#include <random>
#include <utility>

#include "java/JniHelper.h"
#include "java/Machine.h"
#include "java/Utf16.h"
#include "java/android/log.h"

namespace java {
namespace {

using Values = std::vector<Value>;

const char* const UNIQUE = "xy/lynx/games/mobile/unique/Unique";
const char* const UTILS = "com/kq/utils/Utils";
const char* const ACTIVITY = "com/kq/gravetide/Gravetide";
const char* const KEYBOARD = "com/kq/gravetide/NativeKeyboardDlg";
const char* const SERVICE = "xy/lynx/korvservice/KorvServiceCpp";
const char* const PUSH = "xy/lynx/korvservice/KORVPushNotification";

// Known, so that calls find them, and recorded by the machine; a desktop has nothing to do for them.
const struct {
    const char* className;
    const char* method;
    // In JNI form and part of the key, so it must match the game's request to the letter. This is
    // also what keeps the two flurryEvent entries apart.
    const char* signature;
} SILENT[] = {
    {UTILS, "setScreenOn", "(Z)V"},
    {UTILS, "hasGoogleAccount", "()Z"},
    {UTILS, "hideLoadingWidget", "()V"},
    {KEYBOARD, "show", "(ZZF)V"},
    {KEYBOARD, "setMaxSymbols", "(I)V"},
    {KEYBOARD, "setMaxLines", "(I)V"},
    {KEYBOARD, "setText", "(Ljava/lang/String;)V"},
    {KEYBOARD, "setRect", "(FFFF)V"},
    {KEYBOARD, "hide", "()V"},
    {KEYBOARD, "hideKeyboardOnly", "()V"},
    {KEYBOARD, "getKBHeight", "()F"},
    {KEYBOARD, "getStatusBarHeight", "()I"},
    {KEYBOARD, "getLinesCount", "()I"},
    {KEYBOARD, "getSoftbuttonsbarWidth", "()I"},
    {KEYBOARD, "getSoftbuttonsbarHeight", "()I"},
    {KEYBOARD, "isKeyboardVisible", "()Z"},
    {KEYBOARD, "isVisible", "()Z"},
    {SERVICE, "getAdvertisingIdentifier", "()Ljava/lang/String;"},
    {SERVICE, "isAuthorized", "()Z"},
    {SERVICE, "registerNewUser", "(Ljava/lang/String;)V"},
    {SERVICE, "initQuilloSupport", "(Ljava/lang/String;)V"},
    {SERVICE, "openQuilloSupportWithCategoryAndText", "(Ljava/lang/String;Ljava/lang/String;)V"},
    {SERVICE, "flurryEvent", "(Ljava/lang/String;)V"},
    {SERVICE, "flurryEvent", "(Ljava/lang/String;Ljava/util/Map;)V"},
    {SERVICE, "flurryEventStart", "(Ljava/lang/String;Ljava/util/Map;)V"},
    {SERVICE, "flurryEventStop", "(Ljava/lang/String;Ljava/util/Map;)V"},
    {SERVICE, "sendGAEvent", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;J)V"},
    {SERVICE, "sendGAScreen", "(Ljava/lang/String;)V"},
    {SERVICE, "sendGASocEvent", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"},
    {SERVICE, "sendGATimings", "(Ljava/lang/String;JLjava/lang/String;Ljava/lang/String;)V"},
    {SERVICE, "sendAFEvent", "(Ljava/lang/String;Ljava/lang/String;)V"},
    {SERVICE, "sendHandleException", "(Ljava/lang/String;Ljava/lang/String;)V"},
    {SERVICE, "markUserAsCheater", "(IILjava/lang/String;)V"},
    {SERVICE, "addMetric", "(IIII)V"},
    {SERVICE, "getProductsInfo", "(Ljava/util/ArrayList;)V"},
    {SERVICE, "buyItem", "(Ljava/lang/String;Ljava/lang/String;)V"},
    {SERVICE, "restoreTransaction", "()V"},
    {SERVICE, "closePayment", "(Ljava/lang/String;Ljava/lang/String;)V"},
    {SERVICE, "addSamsungProductPrice", "(Ljava/lang/String;Ljava/lang/String;D)V"},
    {SERVICE, "vitrineSetTitle", "(Ljava/lang/String;)V"},
    {SERVICE, "vitrineOpenAppBanner", "(I)V"},
    {SERVICE, "vitrineLoadData", "(I)V"},
    {SERVICE, "vitrineOpen", "(I)V"},
    {SERVICE, "vitrineClose", "(I)V"},
    {SERVICE, "vitrineRelease", "(I)V"},
    {SERVICE, "showKorvAd", "()V"},
    {SERVICE, "canShowOnlyVideoAd", "()Z"},
};

// The value is fixed at registration and the same for every call; the arguments and the object are
// ignored.
void answer(const char* className, const char* method, const char* signature, Value value) {
    Machine::get().on(className, method, signature, [value](const Ref&, const Values&) { return value; });
}

// Two small private files remember the device's id and its last user.
std::string readLine(const std::string& path) {
    // A file that is missing and one that is empty both give "", which the callers take as nothing
    // remembered.
    std::string line;
    std::ifstream file(path);
    std::getline(file, line);
    return line;
}

// Replaces the whole file, readable by its owner alone. A failure, a short write included, is only
// logged: the game goes on, and the value may be lost to the next run.
void keep(const std::string& path, const std::string& line) {
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    const bool written = file >= 0 && write(file, line.data(), line.size()) == static_cast<ssize_t>(line.size());
    if (file >= 0) close(file);
    if (!written) __android_log_print(ANDROID_LOG_ERROR, "java", "Can't write %s", path.c_str());
}

// The first that exists wins: the id from outside, the fixed "desktop" when there is no folder,
// the id in the file, and at last a new random one, which is written down for the next run.
std::string deviceId(const Desktop& desktop) {
    if (!desktop.deviceId.empty()) return desktop.deviceId;
    if (desktop.folder.empty()) return "desktop";
    const std::string path = desktop.folder + "device_id";
    std::string id = readLine(path);
    if (id.empty()) {
        std::random_device random;
        for (int i = 0; i < 4; i++) {
            // Eight digits and the closing zero. The padding keeps leading zeros, 0xab12 becoming
            // "0000ab12", so four rounds always give 32 characters.
            char digits[9];
            snprintf(digits, sizeof digits, "%08x", random());
            id += digits;
        }
        keep(path, id);
    }
    return id;
}

std::string toUpper(const std::string& lower) {
    // Made once and passed explicitly, so that letters beyond ASCII are raised whatever locale the
    // process has set. If it can't be made, the current locale decides.
    static const locale_t everyLanguage = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    std::vector<jchar> upper;
    // towupper_l turns one character into exactly one, which is why the case below needs its own
    // branch: "straße" becomes "STRASSE".
    for (const jchar unit : toUtf16(lower)) {
        if (unit == 0xDF) {  // the German sharp s has no capital of its own
            upper.insert(upper.end(), 2, 'S');
        } else {
            upper.push_back(static_cast<jchar>(everyLanguage ? towupper_l(unit, everyLanguage) : towupper(unit)));
        }
    }
    return toUtf8(upper.data(), upper.size());
}

int32_t megabytes(uint64_t count, uint64_t unit) {
    // The product is taken first, then shifted by 20 bits, which divides by 1048576 and drops the
    // fraction: 2000000 units of 4096 bytes are 7812.5 and give 7812. The limit comes before the
    // cast, since a larger count would not fit Java's int.
    return static_cast<int32_t>(std::min<uint64_t>(count * unit >> 20, INT_MAX));
}

void installDevice(const Desktop& desktop) {
    Machine& machine = Machine::get();
    // Found once, so the three methods that return an id below agree with each other during the
    // whole run.
    const std::string id = deviceId(desktop);
    // This name hides the function text in here, hence the full java::text further down.
    const char* const text = "()Ljava/lang/String;";
    answer(UNIQUE, "getVersionName", text, "1.0.0");
    answer(UNIQUE, "getVersionCode", text, "1");
    answer(UNIQUE, "getLanguage", text, "ru");
    answer(UNIQUE, "getPackageName", text, "com.kq.gravetide");
    answer(UNIQUE, "getDeviceId", text, id);
    answer(UNIQUE, "getAndroidId", text, id);
    answer(UNIQUE, "getAndroidVersion", text, "10");
    answer(SERVICE, "getOpenUDID", text, id);
    answer(SERVICE, "getCountry", text, "US");
    answer(SERVICE, "getReachability", "()I", 1);
    machine.on(UNIQUE, "getTotalRamSize", "()I", [](const Ref&, const Values&) {
        // Cleared first, so a failed sysinfo reports 0 megabytes instead of leftovers from the
        // stack.
        struct sysinfo memory {};
        sysinfo(&memory);
        return megabytes(memory.totalram, memory.mem_unit);
    });
    machine.on(UNIQUE, "getFreeMem", "()I", [](const Ref&, const Values&) {
        struct sysinfo memory {};
        sysinfo(&memory);
        return megabytes(memory.freeram, memory.mem_unit);
    });
    machine.on("xy/lynx/games/mobile/QK", "getLocalTimeZone", "()F", [](const Ref&, const Values&) {
        const time_t now = time(nullptr);
        tm local{};
        localtime_r(&now, &local);
        // tm_gmtoff is in seconds and includes summer time when it is in force. The cast before
        // the division keeps parts of an hour: 19800 gives 5.5.
        return static_cast<float>(local.tm_gmtoff) / 3600;  // hours east of Greenwich
    });

    answer(ACTIVITY, "getAssetsStorageLocation", text, "");
    machine.on(ACTIVITY, "getAppCreationTime", "()I", [](const Ref&, const Values&) {
        struct stat program {};
        // The link leads to the running program's own file, so the answer is when that file was
        // last modified, in seconds since 1970.
        stat("/proc/self/exe", &program);
        return static_cast<int32_t>(program.st_mtime);
    });
    // The function is copied, so the Desktop may go away after the installation. It may also be
    // empty, and calling an empty std::function would throw.
    machine.on(ACTIVITY, "closeApplication", "()V", [close = desktop.closeApplication](const Ref&, const Values&) {
        if (close) close();
        return Value{};
    });

    machine.on(UTILS, "toUpper", "(Ljava/lang/String;)Ljava/lang/String;",
               [](const Ref&, const Values& arguments) { return toUpper(java::text(arguments[0])); });
    machine.on(UTILS, "canOpenURL", "(Ljava/lang/String;)Z", [](const Ref&, const Values& arguments) {
        const std::string url = java::text(arguments[0]);
        // Searching backwards from position 0 can only match at the very start, so this tests for
        // a prefix without scanning the whole address.
        return url.rfind("http://", 0) == 0 || url.rfind("https://", 0) == 0;
    });
    machine.on(UTILS, "getFreeDiskSpace", "()I", [folder = desktop.folder](const Ref&, const Values&) {
        struct statvfs disk {};
        // Measures the file system of the kept folder, or of the current directory when nothing is
        // kept.
        statvfs(folder.empty() ? "." : folder.c_str(), &disk);
        // f_bavail counts the blocks open to ordinary users, leaving out what is reserved for
        // root, in units of f_frsize.
        return megabytes(disk.f_bavail, disk.f_frsize);
    });
    // The name itself serves as the id, so whoever receives the id gets back what was asked for.
    machine.on(UTILS, "getSoundResourceIdByName", "(Ljava/lang/String;)Ljava/lang/String;",
               [](const Ref&, const Values& arguments) { return arguments[0]; });
}

// What the service calls when it knows about the player's tickets; the program exports it, as for any Java.
void reportNoTicketAnswer() {
    using Callback = void (*)(JNIEnv*, jclass, jboolean);
    // Looked up by its JNI name while running, so this code links without the game. When the
    // program exports no such function, the answer is dropped.
    const auto callback = reinterpret_cast<Callback>(
        dlsym(RTLD_DEFAULT, "Java_xy_lynx_korvservice_KorvServiceCpp_onQuilloSupportTicketResponse"));
    JNIEnv* env = JniHelper::getEnv();
    if (!callback || !env) return;
    jclass service = env->FindClass(SERVICE);
    callback(env, service, JNI_FALSE);
    // A local reference lasts here until it is deleted or its thread is detached; returning from a
    // function does not end it.
    env->DeleteLocalRef(service);
}

void installService(const Desktop& desktop) {
    Machine& machine = Machine::get();

    // Shared by the three methods below, which may be called from different threads.
    struct User {
        std::mutex mutex;
        std::string id;
        std::string path;  // where it is kept; may be empty
        void set(const std::string& newId) {
            std::lock_guard<std::mutex> lock(mutex);
            // The same user signing in again does not rewrite the file.
            if (id == newId) return;
            id = newId;
            // Written with the mutex still held, so when two threads change the user, the file
            // ends up with the same id as the memory.
            if (!path.empty()) keep(path, id);
        }
    };
    // Held by the registered functions, which live on after this function returns.
    const auto user = std::make_shared<User>();
    if (!desktop.folder.empty()) {
        user->path = desktop.folder + "last_user";
        user->id = readLine(user->path);
    }
    machine.on(SERVICE, "getLastAuthorizedUserId", "()Ljava/lang/String;", [user](const Ref&, const Values&) {
        std::lock_guard<std::mutex> lock(user->mutex);
        return user->id;
    });
    machine.on(SERVICE, "authUser", "(Ljava/lang/String;)V", [user](const Ref&, const Values& arguments) {
        // text gives "" for null, so signing in without an id has the same effect as
        // removeCurrentUser.
        user->set(text(arguments[0]));
        return Value{};
    });
    machine.on(SERVICE, "removeCurrentUser", "()V", [user](const Ref&, const Values&) {
        // Stored as an empty file, which the next run reads back as no user.
        user->set("");
        return Value{};
    });

    machine.on(SERVICE, "checkQuilloSupportTickets", "(D)V", [](const Ref&, const Values&) {
        // Not called from here: the game is still inside its own call. The answer waits in the
        // machine until runLater, as a real service would also reply later.
        Machine::get().later(reportNoTicketAnswer);
        return Value{};
    });
}

void installCollections() {
    Machine& machine = Machine::get();
    // No function is needed: the new object starts without fields, which is an empty map.
    machine.on("java/util/HashMap", "<init>", "()V", {});
    machine.on("java/util/HashMap", "put", "(Ljava/lang/Object;Ljava/lang/Object;)Ljava/lang/Object;",
               [](const Ref& self, const Values& arguments) {
                   // Like Java's put, this returns the value that the key had before. For a new
                   // key that is an empty Value, which reaches the game as null. Keys are told
                   // apart by their text only.
                   return std::exchange(self->fields[text(arguments[0])], arguments[1]);
               });

    const char* const list = "java/util/ArrayList";
    // The argument is the initial capacity, which a vector can do without.
    machine.on(list, "<init>", "(I)V", {});
    machine.on(list, "add", "(Ljava/lang/Object;)Z", [](const Ref& self, const Values& arguments) {
        self->items.push_back(arguments[0]);
        return true;
    });
    machine.on(list, "size", "()I",
               [](const Ref& self, const Values&) { return static_cast<int32_t>(self->items.size()); });
    machine.on(list, "get", "(I)Ljava/lang/Object;", [](const Ref& self, const Values& arguments) {
        // A negative index turns into a huge unsigned number, so the one comparison below refuses
        // both ends: -1 and the size itself.
        const auto at = static_cast<size_t>(std::get<int32_t>(arguments[0]));
        // The machine turns this into a pending Java exception, which the game has to clear before
        // it calls Java again.
        if (at >= self->items.size()) throw Exception();
        return self->items[at];
    });

    machine.on("android/util/Pair", "<init>", "(Ljava/lang/Object;Ljava/lang/Object;)V",
               [](const Ref& self, const Values& arguments) {
                   // Kept as fields under these names, so native code reads them through
                   // GetFieldID and GetObjectField.
                   self->fields = {{"first", arguments[0]}, {"second", arguments[1]}};
                   return Value{};
               });
}

// Notifications are kept, so that they can be asked for; a desktop never shows one.
void installNotifications() {
    Machine& machine = Machine::get();
    machine.on(
        PUSH, "create", "(Ljava/lang/String;IJ)Lxy/lynx/korvservice/KORVPushNotification;",
        [](const Ref&, const Values& arguments) {
            // The game makes notifications with this static method rather than a constructor, so
            // the object is put together here. Properties not set below read as null until their
            // setter is called.
            const Ref push = std::make_shared<Object>(PUSH);
            push->fields = {
                {"Message", arguments[0]}, {"Id", arguments[1]}, {"UnixTimeStamp", arguments[2]}, {"GroupId", -1}};
            return push;
        });
    // Each entry becomes a getter and a setter: {"Id", "I"} registers getId with "()I" and setId
    // with "(I)V". The names are also the keys of the fields, so they must match those that create
    // fills in.
    const struct {
        const char* name;
        const char* type;
    } properties[] = {{"Id", "I"},
                      {"Message", "Ljava/lang/String;"},
                      {"UnixTimeStamp", "J"},
                      {"GroupId", "I"},
                      {"GroupTitle", "Ljava/lang/String;"},
                      {"GroupMessage", "Ljava/lang/String;"},
                      {"LargeIcon", "Ljava/lang/String;"},
                      {"Title", "Ljava/lang/String;"},
                      {"Sound", "Ljava/lang/String;"}};
    for (const auto& property : properties) {
        // A copy for the two functions to capture, as the table is gone when they run.
        const std::string name = property.name;
        machine.on(PUSH, "get" + name, std::string("()") + property.type,
                   [name](const Ref& self, const Values&) { return self->fields[name]; });
        machine.on(PUSH, "set" + name, std::string("(") + property.type + ")V",
                   [name](const Ref& self, const Values& arguments) {
                       self->fields[name] = arguments[0];
                       return Value{};
                   });
    }

    // Notifications by the id they had when they were added; a later setId does not move them.
    struct Pushes {
        std::mutex mutex;
        std::map<int32_t, Ref> byId;
    };
    const auto pushes = std::make_shared<Pushes>();
    machine.on(SERVICE, "addLocalPush", "(Lxy/lynx/korvservice/KORVPushNotification;)V",
               [pushes](const Ref&, const Values& arguments) {
                   const auto* push = std::get_if<Ref>(&arguments[0]);
                   // Null arrives as an empty Value, not as a Ref, and ends in a Java exception
                   // instead of an entry without an object.
                   if (!push) throw Exception();
                   std::lock_guard<std::mutex> lock(pushes->mutex);
                   // A second notification with the same id takes the place of the first.
                   pushes->byId[std::get<int32_t>((*push)->fields["Id"])] = *push;
                   return Value{};
               });
    machine.on(SERVICE, "removeLocalPush", "(I)V", [pushes](const Ref&, const Values& arguments) {
        std::lock_guard<std::mutex> lock(pushes->mutex);
        // An id that is not there is ignored.
        pushes->byId.erase(std::get<int32_t>(arguments[0]));
        return Value{};
    });
    machine.on(SERVICE, "getLocalPush", "(I)Lxy/lynx/korvservice/KORVPushNotification;",
               [pushes](const Ref&, const Values& arguments) {
                   std::lock_guard<std::mutex> lock(pushes->mutex);
                   const auto found = pushes->byId.find(std::get<int32_t>(arguments[0]));
                   // No match becomes Java's null.
                   return found == pushes->byId.end() ? nullptr : found->second;
               });
    machine.on(SERVICE, "getAllLocalPushes", "()Ljava/util/List;", [pushes](const Ref&, const Values&) {
        const Ref list = std::make_shared<Object>("java/util/ArrayList");
        std::lock_guard<std::mutex> lock(pushes->mutex);
        // Ordered by id. The list is a new one, so the game can change it freely, but the
        // notifications in it are the kept objects themselves: a setter called on one changes what
        // later calls return.
        for (const auto& [id, push] : pushes->byId) list->items.emplace_back(push);
        return list;
    });
}

}  // namespace

void installAnswers(const Desktop& desktop) {
    // With an empty function a call is still recorded and returns an empty Value, which the game
    // sees as false, 0 or null by the return type. So hasGoogleAccount says false and getKBHeight
    // says 0.
    for (const auto& method : SILENT) Machine::get().on(method.className, method.method, method.signature, {});
    installDevice(desktop);
    installService(desktop);
    installCollections();
    installNotifications();
    // Last, so that at the first installation no thread gets an environment from JniHelper before
    // the answers are in place.
    JniHelper::setJavaVM(Machine::get().vm());
}

}  // namespace java
