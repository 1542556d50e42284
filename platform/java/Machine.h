#pragma once

#include <jni.h>

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <variant>
#include <vector>

namespace java {

struct Object;
using Ref = std::shared_ptr<Object>;
// What Java code and native code hand each other. Nothing = null or void; texts are UTF-8.
using Value = std::variant<std::monostate, bool, int32_t, int64_t, float, double, std::string, Ref>;

struct Object {
    explicit Object(std::string className) : className(std::move(className)) {}
    std::string className;                // "java/util/ArrayList"
    std::map<std::string, Value> fields;  // of a HashMap: its entries
    std::vector<Value> items;             // of a list
};

std::string text(const Value&);  // "" for anything but a text

// Thrown by a method's function: the native caller finds a Java exception pending.
struct Exception {};

// The Java side of the game without Java: native code reaches it through the ordinary JNI functions, and each
// method is a C++ function registered here. One for the process, never destroyed; any thread may use it.
class Machine {
public:
    using Function = std::function<Value(Ref self, const std::vector<Value>& arguments)>;  // self: null when static

    static Machine& get();
    JavaVM* vm() { return &javaVm; }

    // Adds or replaces a method; a constructor is called "<init>". An empty function answers nothing: 0, false, null.
    // A class exists as soon as it has a method.
    void on(const std::string& className, const std::string& method, const std::string& signature, Function);

    // The latest calls, oldest first, like: com/kq/utils/Utils.canOpenURL("http://x", 5, null)
    // Read and clear it only while no other thread calls Java.
    std::vector<std::string> calls;

    int liveLocalReferences() const { return liveReferences; }  // of all threads

    // Calls that Java makes into native code by itself come in a later frame, never inside the call that caused them.
    void later(std::function<void()>);
    void runLater();  // main thread, once a frame: what was handed to later() before

    // For who plays Java's part in a call to a native method. The calling thread must be attached; the reference is
    // a local one, to be deleted.
    jobject newReference(const Value&);

private:
    friend struct Environment;
    struct Method;

    Machine();
    Method* find(const std::string& className, const std::string& methodAndSignature);

    JavaVM javaVm;
    std::mutex mutex;                                                               // guards the four below and calls
    std::map<std::string, std::map<std::string, std::unique_ptr<Method>>> classes;  // methods are never removed
    std::set<std::string> fieldNames;  // a field's id points to its name here
    std::vector<std::function<void()>> waiting;
    std::atomic<int> liveReferences{0};
};

}  // namespace java
