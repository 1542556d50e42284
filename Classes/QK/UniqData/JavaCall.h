#pragma once

#include <string>

// Calls a static Java method without arguments. False, with the result untouched, when there is none or it throws.
bool callJava(const char* classPath, const char* method, std::string& result);  // UTF-8; "" for null
bool callJava(const char* classPath, const char* method, int& result);
bool callJava(const char* classPath, const char* method, float& result);
