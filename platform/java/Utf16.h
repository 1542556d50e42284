#pragma once

#include <jni.h>

#include <string>
#include <vector>

namespace java {

// Between the native side's texts and Java's. What is no valid character becomes U+FFFD.
std::vector<jchar> toUtf16(const std::string& utf8);
std::string toUtf8(const jchar* units, size_t count);

}  // namespace java
