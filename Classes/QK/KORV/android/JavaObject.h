#pragma once

#include <functional>
#include <string>

#include "QK/KORV/android/LocalRef.h"

namespace korv {

// Reads and changes an object of the SDK through whatever its own class offers. When the object is null, the member is
// missing or it throws, nothing happens and the result is 0 or "".
class JavaObject {
public:
    JavaObject(JNIEnv* env, jobject object);  // the reference stays the caller's

    int getInt(const char* getter) const;
    long long getLong(const char* getter) const;
    float getFloat(const char* getter) const;
    std::string getText(const char* getter) const;
    void set(const char* setter, int number) const;
    void set(const char* setter, const std::string& text) const;

    double doubleField(const char* name) const;
    std::string textField(const char* name) const;

    // Of a list: its elements but the null ones. Each reference ends with its visit.
    void forEach(const std::function<void(jobject element, int index)>& visit) const;

private:
    template <class Number>
    Number get(Number (JNIEnv::*call)(jobject, jmethodID, ...), const char* getter, const char* signature) const;
    template <class Value>
    void set(const char* setter, const char* signature, Value value) const;

    JNIEnv* const env;
    const jobject object;
    const LocalRef type;
};

}  // namespace korv
