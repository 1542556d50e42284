#include "QK/AndroidLogStream.h"

#include <iostream>

#include "android/log.h"

int AndroidLogStream::overflow(int c) {
    line += static_cast<char>(c);
    if (line.back() == '\n') {
        __android_log_print(ANDROID_LOG_WARN, "xy.lynx.games", "%s", line.c_str());
        line.clear();
    }
    return c;
}

void redirectCoutOnAndroidForQK() {
    // Never deleted: std::cout is still flushed after the end of all static objects.
    static AndroidLogStream* const stream = new AndroidLogStream;
    std::cout.rdbuf(stream);
}
