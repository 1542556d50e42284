/*
 * Acts as a Java virtual machine whose methods are C++ functions registered with Machine::on.
 * Native code gets an Environment by attaching its thread, looks up a class and a method, and
 * calls; the call reads its arguments by the method's parameter letters, is recorded, and runs the
 * function, whose Value becomes a number or a local reference. References and the pending
 * exception belong to one thread. Methods, field names, recorded calls and postponed calls are
 * shared, guarded by the machine's mutex.
 */
#include "java/Machine.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <type_traits>
#include <unordered_map>

#include "java/Utf16.h"
#include "java/android/log.h"

namespace java {
namespace {

constexpr size_t MOST_CALLS = 2000;  // kept in Machine::calls

void complain(const char* what) { __android_log_print(ANDROID_LOG_ERROR, "java", "%s", what); }

// As a Java programmer would write the value; objects inside objects only to a small depth.
std::string describe(const Value& value, int depth = 3) {
    // One overload for each kind of Value, picked by std::visit; depth is how many more levels may
    // be opened.
    struct {
        int depth;
        std::string operator()(std::monostate) const { return "null"; }
        std::string operator()(bool value) const { return value ? "true" : "false"; }
        std::string operator()(int32_t value) const { return std::to_string(value); }
        std::string operator()(int64_t value) const { return std::to_string(value); }
        std::string operator()(float value) const { return operator()(static_cast<double>(value)); }
        std::string operator()(double value) const {
            char digits[32];
            snprintf(digits, sizeof digits, "%g", value);
            return digits;
        }
        std::string operator()(const std::string& value) const { return '"' + value + '"'; }
        std::string operator()(const Ref& object) const {
            if (!object) return "null";
            // The depth also ends the recursion for an object that contains itself.
            if (depth == 0 || (object->fields.empty() && object->items.empty())) return object->className;
            std::string inside;
            for (const Value& item : object->items) inside += (inside.empty() ? "" : ", ") + describe(item, depth - 1);
            for (const auto& [name, field] : object->fields) {
                inside += (inside.empty() ? "" : ", ") + name + ": " + describe(field, depth - 1);
            }
            // Objects with items look like lists, others like maps: a list of "a" and 2 gives
            // ["a", 2], and a Pair gives {first: "a", second: 2}.
            return object->items.empty() ? '{' + inside + '}' : '[' + inside + ']';
        }
    } words{depth};
    return std::visit(words, value);
}

}  // namespace

// Any other kind of value, null included, gives "", so callers need no check of their own.
std::string text(const Value& value) {
    const auto* text = std::get_if<std::string>(&value);
    return text ? *text : "";
}

// Its address is the jmethodID that native code holds and may keep, so an entry must stay where it
// is once it is made.
struct Machine::Method {
    std::string className;
    std::string name;
    std::string parameters;  // one letter each: Z I J F D, L for any object
    Function function;       // guarded by the machine's mutex
};

// What a thread that Java knows works with. Made when the thread is attached, deleted when it is detached.
struct Environment : JNIEnv {
    // Null until this thread is attached, and again after it is detached.
    static thread_local Environment* current;

    explicit Environment(Machine& machine) : machine(machine) { functions = &table(); }
    // References that the thread never deleted end with it, so they leave the machine's count too.
    ~Environment() { machine.liveReferences -= static_cast<int>(references.size()); }

    static const JNINativeInterface_& table();
    static Environment& of(JNIEnv* env) { return *static_cast<Environment*>(env); }

    // Files a value under a new local reference of this thread. An empty Value and an empty Ref
    // both become null, so null is never counted as a reference.
    jobject refer(const Value& value) {
        const auto* object = std::get_if<Ref>(&value);
        if (std::holds_alternative<std::monostate>(value) || (object && !*object)) return nullptr;
        do {
            // References are plain numbers, 16, 32, 48 and so on, not addresses. They keep rising
            // instead of filling gaps, so a deleted one stays unknown and its use is noticed. The
            // loop skips null and numbers still in use, should the counter wrap around.
            last += 16;
        } while (last == 0 || references.count(last) != 0);
        references[last] = value;
        ++machine.liveReferences;
        return reinterpret_cast<jobject>(last);
    }

    // Null for null, and for a reference that is deleted or belongs to another thread.
    Value valueOf(jobject reference) {
        if (!reference) return {};
        const auto found = references.find(reinterpret_cast<uintptr_t>(reference));
        if (found != references.end()) return found->second;
        complain("a local reference was used after its end or on another thread");
        return {};
    }

    // Null also for a string, as those are held as text and not as objects.
    Ref objectOf(jobject reference) {
        const Value value = valueOf(reference);
        const auto* object = std::get_if<Ref>(&value);
        return object ? *object : nullptr;
    }

    Value field(jobject reference, jfieldID id) {
        const Ref object = objectOf(reference);
        if (!object || !id) return {};
        // A field id is the address of its name, as GetFieldID made it. A name that the object
        // does not hold reads as null.
        const auto found = object->fields.find(*reinterpret_cast<const std::string*>(id));
        return found == object->fields.end() ? Value{} : found->second;
    }

    void remove(jobject reference) {
        if (!reference) return;
        if (references.erase(reinterpret_cast<uintptr_t>(reference)) == 0) {
            complain("a local reference was deleted twice or on another thread");
        } else {
            --machine.liveReferences;
        }
    }

    // A class is an ordinary object that carries its name, which nameOf reads back. Each request
    // makes a new reference, for the caller to delete.
    jclass classNamed(const std::string& name) {
        const Ref object = std::make_shared<Object>("java/lang/Class");
        object->fields["name"] = name;
        return static_cast<jclass>(refer(object));
    }

    std::string nameOf(jclass reference) {
        const Ref object = objectOf(reference);
        return object ? text(object->fields["name"]) : "";
    }

    // Java allows nothing but cleaning up while an exception is pending.
    bool mayCall() const {
        if (exception) complain("Java was called with an exception pending");
        return !exception;
    }

    jmethodID method(jclass owner, const char* name, const char* signature) {
        if (!mayCall()) return nullptr;
        // The key is the name followed directly by the signature, such as "size()I", as
        // Machine::on builds it.
        Machine::Method* found = machine.find(nameOf(owner), std::string(name) + signature);
        // An unknown method leaves an exception pending, as in Java, and the caller has to clear
        // it.
        exception = !found;
        return reinterpret_cast<jmethodID>(found);
    }

    // The way of every method and constructor call; self is null for static methods. The list must
    // hold what the signature says, since nothing in it tells the types. A missing id or a pending
    // exception gives an empty Value, and nothing is recorded.
    Value call(const Ref& self, jmethodID id, va_list list) {
        if (!id || !mayCall()) return {};
        const auto& method = *reinterpret_cast<const Machine::Method*>(id);
        std::vector<Value> arguments;
        std::string words;
        for (const char type : method.parameters) {
            Value value;
            // Through "..." C++ passes small integers as int and float as double, so they have to
            // be taken out as those types and narrowed afterwards.
            switch (type) {
                case 'Z':
                    value = va_arg(list, int) != 0;
                    break;
                case 'I':
                    value = static_cast<int32_t>(va_arg(list, int));
                    break;
                case 'J':
                    value = static_cast<int64_t>(va_arg(list, jlong));
                    break;
                case 'F':
                    value = static_cast<float>(va_arg(list, double));
                    break;
                case 'D':
                    value = va_arg(list, double);
                    break;
                default:
                    // Resolved to the value itself, so functions never see references of the
                    // calling thread.
                    value = valueOf(va_arg(list, jobject));
            }
            words += (arguments.empty() ? "" : ", ") + describe(value);
            arguments.push_back(std::move(value));
        }
        // Copied under the mutex but run without it, because functions may use the machine
        // themselves: checkQuilloSupportTickets calls later, which would wait forever for a mutex
        // that its own thread holds.
        Machine::Function function;
        {
            std::lock_guard<std::mutex> lock(machine.mutex);
            auto& calls = machine.calls;
            // The older half goes at once, so the remaining entries are moved once in a thousand
            // calls instead of at each one.
            if (calls.size() >= MOST_CALLS) calls.erase(calls.begin(), calls.begin() + MOST_CALLS / 2);
            calls.push_back(method.className + '.' + method.name + '(' + words + ')');
            function = method.function;
        }
        try {
            return function ? function(self, arguments) : Value{};
        } catch (const Exception&) {
            exception = true;
            return {};
        }
    }

    Machine& machine;
    std::unordered_map<uintptr_t, Value> references;
    uintptr_t last = 0;  // reference handed out
    bool exception = false;
};

thread_local Environment* Environment::current = nullptr;

namespace {

template <class Result>
Result toNative(Environment& environment, const Value& value) {
    // Objects become a new local reference; the other branch converts between kinds of numbers, so
    // an int32_t answer also serves a method that returns float. Null, text and objects count as 0
    // there.
    if constexpr (std::is_same_v<Result, jobject>) {
        return environment.refer(value);
    } else {
        return std::visit(
            [](const auto& held) -> Result {
                if constexpr (std::is_arithmetic_v<std::decay_t<decltype(held)>>) return static_cast<Result>(held);
                return Result();
            },
            value);
    }
}

// Every Call...MethodV and, with a class as the target, every CallStatic...MethodV.
template <class Result, class Target>
Result JNICALL callMethod(JNIEnv* env, Target target, jmethodID method, va_list arguments) {
    Environment& environment = Environment::of(env);
    // For a static call the class is not needed, since the method id already names its owner.
    const Ref self = std::is_same_v<Target, jclass> ? nullptr : environment.objectOf(target);
    const Value value = environment.call(self, method, arguments);
    return toNative<Result>(environment, value);
}

template <class Character>
const Character* copyOut(const Character* data, size_t length, jboolean* isCopy) {
    // The extra element is zeroed by the parentheses and ends the text. The copy belongs to the
    // caller until the matching Release function deletes it.
    auto* copy = new Character[length + 1]();
    std::copy_n(data, length, copy);
    if (isCopy) *isCopy = JNI_TRUE;
    return copy;
}

}  // namespace

const JNINativeInterface_& Environment::table() {
    // Built once and shared by all threads. Functions that are not set below stay null, so native
    // code must not use them; a newly needed one has to be added here.
    static const JNINativeInterface_ filled = [] {
        JNINativeInterface_ t{};

        t.FindClass = [](JNIEnv* env, const char* name) -> jclass {
            Environment& e = of(env);
            if (!e.mayCall()) return nullptr;
            {
                std::lock_guard<std::mutex> lock(e.machine.mutex);
                // Overwriting is fine: mayCall has just found no exception. A class exists as soon
                // as one method is registered for it.
                e.exception = e.machine.classes.count(name) == 0;
            }
            return e.exception ? nullptr : e.classNamed(name);
        };
        t.GetObjectClass = [](JNIEnv* env, jobject object) -> jclass {
            const Value value = of(env).valueOf(object);
            // Text is held without an object, so its class has to be named here.
            if (std::holds_alternative<std::string>(value)) return of(env).classNamed("java/lang/String");
            const Ref held = of(env).objectOf(object);
            return held ? of(env).classNamed(held->className) : nullptr;
        };
        // Both share one lookup, since a registration does not say whether a method is static.
        t.GetMethodID = t.GetStaticMethodID = [](JNIEnv* env, jclass owner, const char* name, const char* signature) {
            return of(env).method(owner, name, signature);
        };

        // The forms that take a va_list are enough: the C++ methods with "..." in jni.h pass their
        // arguments on to these.
        t.CallVoidMethodV = [](JNIEnv* env, jobject object, jmethodID method, va_list arguments) {
            of(env).call(of(env).objectOf(object), method, arguments);
        };
        t.CallStaticVoidMethodV = [](JNIEnv* env, jclass, jmethodID method, va_list arguments) {
            of(env).call(nullptr, method, arguments);
        };
        t.CallBooleanMethodV = callMethod<jboolean, jobject>;
        t.CallIntMethodV = callMethod<jint, jobject>;
        t.CallLongMethodV = callMethod<jlong, jobject>;
        t.CallFloatMethodV = callMethod<jfloat, jobject>;
        t.CallObjectMethodV = callMethod<jobject, jobject>;
        t.CallStaticBooleanMethodV = callMethod<jboolean, jclass>;
        t.CallStaticIntMethodV = callMethod<jint, jclass>;
        t.CallStaticLongMethodV = callMethod<jlong, jclass>;
        t.CallStaticFloatMethodV = callMethod<jfloat, jclass>;
        t.CallStaticObjectMethodV = callMethod<jobject, jclass>;
        t.NewObjectV = [](JNIEnv* env, jclass owner, jmethodID constructor, va_list arguments) -> jobject {
            // The object exists before its constructor, which fills it as self and whose result is
            // ignored. That is why an empty function is enough for a constructor with nothing to
            // do.
            const Ref made = std::make_shared<Object>(of(env).nameOf(owner));
            of(env).call(made, constructor, arguments);
            return of(env).exception ? nullptr : of(env).refer(made);
        };

        // The fields of an object are those it holds, so any name finds an id.
        t.GetFieldID = [](JNIEnv* env, jclass, const char* name, const char*) -> jfieldID {
            Machine& machine = of(env).machine;
            std::lock_guard<std::mutex> lock(machine.mutex);
            // The id is the address of the name inside the set, so a name must never be moved or
            // removed there. Asking again for the same name gives the same id.
            return reinterpret_cast<jfieldID>(const_cast<std::string*>(&*machine.fieldNames.insert(name).first));
        };
        t.GetObjectField = [](JNIEnv* env, jobject object, jfieldID field) {
            return of(env).refer(of(env).field(object, field));
        };
        t.GetDoubleField = [](JNIEnv* env, jobject object, jfieldID field) {
            return toNative<jdouble>(of(env), of(env).field(object, field));
        };

        t.NewString = [](JNIEnv* env, const jchar* units, jsize count) {
            return static_cast<jstring>(of(env).refer(toUtf8(units, static_cast<size_t>(count))));
        };
        t.NewStringUTF = [](JNIEnv* env, const char* utf8) -> jstring {
            if (!utf8) return nullptr;
            for (const char* at = utf8; *at; at++) {
                // In UTF-8 a byte from 0xF0 up begins a character of four bytes; the euro sign
                // begins with 0xE2 and passes. The cast is needed where char is signed and such
                // bytes would be negative.
                if (static_cast<uint8_t>(*at) < 0xF0) continue;
                complain("NewStringUTF knows no characters of four bytes: a device would stop the game here");
                return nullptr;
            }
            return static_cast<jstring>(of(env).refer(std::string(utf8)));
        };
        t.GetStringLength = [](JNIEnv* env, jstring string) {
            // Counted in UTF-16 units, to match GetStringChars, while GetStringUTFLength counts
            // bytes: "é" is 1 here and 2 there.
            return static_cast<jsize>(toUtf16(text(of(env).valueOf(string))).size());
        };
        t.GetStringChars = [](JNIEnv* env, jstring string, jboolean* isCopy) {
            const std::vector<jchar> units = toUtf16(text(of(env).valueOf(string)));
            return copyOut(units.data(), units.size(), isCopy);
        };
        t.ReleaseStringChars = [](JNIEnv*, jstring, const jchar* units) { delete[] units; };
        t.GetStringUTFLength = [](JNIEnv* env, jstring string) {
            return static_cast<jsize>(text(of(env).valueOf(string)).size());
        };
        t.GetStringUTFChars = [](JNIEnv* env, jstring string, jboolean* isCopy) {
            const std::string utf8 = text(of(env).valueOf(string));
            return copyOut(utf8.data(), utf8.size(), isCopy);
        };
        t.ReleaseStringUTFChars = [](JNIEnv*, jstring, const char* utf8) { delete[] utf8; };

        t.DeleteLocalRef = [](JNIEnv* env, jobject reference) { of(env).remove(reference); };
        // Allowed while an exception is pending, like deleting references and releasing text: none
        // of these asks mayCall.
        t.ExceptionCheck = [](JNIEnv* env) -> jboolean { return of(env).exception; };
        t.ExceptionClear = [](JNIEnv* env) { of(env).exception = false; };
        return t;
    }();
    return filled;
}

Machine::Machine() {
    static const JNIInvokeInterface_ table = [] {
        JNIInvokeInterface_ t{};
        t.GetEnv = [](JavaVM*, void** env, jint) -> jint {
            *env = static_cast<JNIEnv*>(Environment::current);
            return *env ? JNI_OK : JNI_EDETACHED;
        };
        t.AttachCurrentThread = [](JavaVM*, void** env, void*) -> jint {
            // Attaching again keeps the environment, with its references and any pending
            // exception.
            if (!Environment::current) Environment::current = new Environment(Machine::get());
            *env = static_cast<JNIEnv*>(Environment::current);
            return JNI_OK;
        };
        t.DetachCurrentThread = [](JavaVM*) -> jint {
            if (!Environment::current) return JNI_EDETACHED;
            // Every reference and environment pointer of this thread is invalid from here on.
            delete Environment::current;
            Environment::current = nullptr;
            return JNI_OK;
        };
        return t;
    }();
    javaVm.functions = &table;
}

Machine& Machine::get() {
    // Never destroyed, so threads that detach while the program is ending still find it.
    static Machine& machine = *new Machine;
    return machine;
}

void Machine::on(const std::string& className, const std::string& method, const std::string& signature,
                 Function function) {
    std::string parameters;
    // Reduces the parameters to one letter each: "(Ljava/lang/String;I[J)V" gives "LIL", as arrays
    // are objects too.
    for (size_t at = 1; at < signature.size() && signature[at] != ')'; at++) {
        parameters += signature[at] == '[' ? 'L' : signature[at];
        while (signature[at] == '[') at++;
        // Jumps to the end of the class name. The limit matters when ';' is missing: npos would
        // wrap to 0 at the next step and start the scan again.
        if (signature[at] == 'L') at = std::min(signature.find(';', at), signature.size());
    }
    std::lock_guard<std::mutex> lock(mutex);
    auto& known = classes[className][method + signature];
    // An existing entry is kept and only its function replaced, so method ids already handed out
    // stay valid and lead to the new answer.
    if (!known) known.reset(new Method{className, method, parameters, {}});
    known->function = std::move(function);
}

Machine::Method* Machine::find(const std::string& className, const std::string& methodAndSignature) {
    std::lock_guard<std::mutex> lock(mutex);
    const auto owner = classes.find(className);
    if (owner == classes.end()) return nullptr;
    const auto method = owner->second.find(methodAndSignature);
    return method == owner->second.end() ? nullptr : method->second.get();
}

// May be called from any thread, also from inside a registered function; the call runs on the
// thread that calls runLater.
void Machine::later(std::function<void()> call) {
    std::lock_guard<std::mutex> lock(mutex);
    waiting.push_back(std::move(call));
}

void Machine::runLater() {
    std::vector<std::function<void()>> due;
    {
        std::lock_guard<std::mutex> lock(mutex);
        // Taken out first and run without the mutex, so a call may use later itself. What it adds
        // waits for the next runLater, which keeps this loop finite.
        due.swap(waiting);
    }
    for (const auto& call : due) call();
}

// The calling thread must be attached, since the reference is filed in its environment and works
// only there.
jobject Machine::newReference(const Value& value) { return Environment::current->refer(value); }

}  // namespace java
