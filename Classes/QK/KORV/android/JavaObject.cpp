/*
 * Calls getters and setters and reads fields of a Java object by name. Each access looks its
 * member up anew in the class reference taken by the constructor, and the signature has to match
 * the Java declaration exactly. A lookup that gives null skips the access.
 */
#include "QK/KORV/android/JavaObject.h"

namespace korv {

// GetObjectClass must not be given null, so a null object leaves type without a class.
JavaObject::JavaObject(JNIEnv* env, jobject object)
    : env(env), object(object), type(env, object ? env->GetObjectClass(object) : nullptr) {}

// The caller passes the JNI function that fits the return type: getInt pairs CallIntMethod with
// "()I", getLong CallLongMethod with "()J".
template <class Number>
Number JavaObject::get(Number (JNIEnv::*call)(jobject, jmethodID, ...), const char* getter,
                       const char* signature) const {
    const jmethodID method = type.method(getter, signature);
    const Number result = method ? (env->*call)(object, method) : 0;
    return threw(env) ? 0 : result;
}

int JavaObject::getInt(const char* getter) const { return get(&JNIEnv::CallIntMethod, getter, "()I"); }
long long JavaObject::getLong(const char* getter) const { return get(&JNIEnv::CallLongMethod, getter, "()J"); }
float JavaObject::getFloat(const char* getter) const { return get(&JNIEnv::CallFloatMethod, getter, "()F"); }

std::string JavaObject::getText(const char* getter) const {
    const jmethodID method = type.method(getter, "()Ljava/lang/String;");
    return method ? LocalRef(env, env->CallObjectMethod(object, method)).text() : "";
}

template <class Value>
void JavaObject::set(const char* setter, const char* signature, Value value) const {
    if (const jmethodID method = type.method(setter, signature)) env->CallVoidMethod(object, method, value);
    threw(env);
}

void JavaObject::set(const char* setter, int number) const { set(setter, "(I)V", number); }

// The temporary Java string lives until the whole statement ends, and so outlasts the call of the
// setter.
void JavaObject::set(const char* setter, const std::string& text) const {
    set(setter, "(Ljava/lang/String;)V", LocalRef(env, text).get());
}

double JavaObject::doubleField(const char* name) const {
    const jfieldID field = type.field(name, "D");
    return field ? env->GetDoubleField(object, field) : 0;
}

std::string JavaObject::textField(const char* name) const {
    const jfieldID field = type.field(name, "Ljava/lang/String;");
    return field ? LocalRef(env, env->GetObjectField(object, field)).text() : "";
}

// The size is read once, before the first visit. Null elements still count, so a list of a, null,
// b is visited with 0 and 2. Each reference is released at the end of its round, which keeps long
// lists from filling the table of local references.
void JavaObject::forEach(const std::function<void(jobject, int)>& visit) const {
    const int size = getInt("size");
    const jmethodID at = type.method("get", "(I)Ljava/lang/Object;");
    for (int index = 0; at && index < size; ++index) {
        const LocalRef element(env, env->CallObjectMethod(object, at, index));
        if (element.get()) visit(element.get(), index);
    }
}

}  // namespace korv
