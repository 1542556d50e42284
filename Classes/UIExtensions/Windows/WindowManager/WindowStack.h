#pragma once

#include "UIExtensions/Windows/Window/Window.h"

// The shown windows, bottom first, each held by a reference. What is asked for and is not there is reported, and null.
class WindowStack {
public:
    using Objects = engine::RefVector<Window>;

    WindowStack() { objects.reserve(10); }
    virtual Objects getObjects() const { return objects; }
    virtual void setObjects(Objects value) { objects = std::move(value); }
    virtual ~WindowStack() = default;

    void addObject(Window* window) { objects.pushBack(window); }
    void insertObject(Window* window, unsigned index) { objects.insert(index, window); }
    Window* takeObject();  // removes the top one, which lives on only if somebody else holds it
    void removeObjectAtIntex(int index);
    void removeAllObjects() { objects.clear(); }

    int count() const { return static_cast<int>(objects.size()); }
    Window* objectAtIndex(int index) const;
    int indexOfObject(const Window* window) const { return objects.getIndex(window); }  // -1 when absent
    bool checkForObject(const Window* window) const { return indexOfObject(window) >= 0; }
    Window* getObject() const;  // the top one
    Window* getObject(Window* window) const;

private:
    bool checkIndex(int index, const char* func, int line) const;

    Objects objects;
};
