/*
 * Gives checked access to the ordered list of windows, with the bottom at index 0 and the top at
 * the end. A bad index or an unknown window is logged and answered with null or no change.
 */
#include "UIExtensions/Windows/WindowManager/WindowStack.h"

#include <sstream>

#include "QK/Debug/QKLog.h"
#include "QK/QKString.h"

// The caller passes its own name and line, so the log points to the method that was misused.
bool WindowStack::checkIndex(int index, const char* func, int line) const {
    const bool valid = index >= 0 && index < count();
    if (!valid) QKLog::logError(__FILE__, func, line, "Access violation!");
    return valid;
}

Window* WindowStack::takeObject() {
    // On an empty stack the index is -1, which fails the check.
    if (!checkIndex(count() - 1, __func__, 27)) return nullptr;
    Window* top = getObject();
    objects.erase(objects.size() - 1);
    return top;
}

void WindowStack::removeObjectAtIntex(int index) {
    if (checkIndex(index, __func__, 61)) objects.erase(static_cast<size_t>(index));
}

Window* WindowStack::objectAtIndex(int index) const {
    return checkIndex(index, __func__, 35) ? objects.at(static_cast<size_t>(index)) : nullptr;
}

Window* WindowStack::getObject() const {
    if (!objects.empty()) return objects.at(objects.size() - 1);
    QKLog::logError(__FILE__, __func__, 72, "Objects is empty!");
    return nullptr;
}

// A test for presence: it returns the same pointer when the window is listed. Null comes back as
// null without a log entry.
Window* WindowStack::getObject(Window* window) const {
    if (!window || checkForObject(window)) return window;
    std::ostringstream text;
    text << "Object " << window << " (" << classNameOf(window) << ") is not found!";
    QKLog::logError(__FILE__, __func__, 85, text.str());
    return nullptr;
}
