#pragma once

#include <algorithm>
#include <cstddef>
#include <map>
#include <new>
#include <string>
#include <utility>
#include <vector>

#include "engine/Hooks.h"

namespace engine {

class Node;

// Base of everything that is shared by counting references. A new object has one reference, its creator's. Main thread
// only.
class RefCounted {
public:
    RefCounted() = default;
    virtual ~RefCounted();
    RefCounted(const RefCounted&) = delete;
    RefCounted& operator=(const RefCounted&) = delete;

    void retain() { ++references; }
    // The last reference stays counted while the object is destroyed, so its destructor may hand it out and get it
    // back.
    void release() {
        if (references == 1) {
            delete this;
        } else {
            --references;
        }
    }
    void autorelease();  // gives up one reference at the end of the current turn of the main loop
    unsigned getReferenceCount() const { return references; }

private:
    friend struct AutoreleasePool;

    unsigned references = 1;
    unsigned pooled = 0;  // how many references the pool holds
};

struct AutoreleasePool {
    static void drain();  // also drains what is added meanwhile
};

// What a static creator does: a new object whose init succeeded, autoreleased, or null.
template <class T, class Init>
T* createAutoreleased(Init init) {
    T* object = new (std::nothrow) T;
    if (!object) return nullptr;
    if (!init(object)) {
        delete object;
        return nullptr;
    }
    object->autorelease();
    return object;
}

using Selector = void (RefCounted::*)(Node*);

// A text that is counted, for callers who want it to live as long as the frame.
class StringObject : public RefCounted {
public:
    explicit StringObject(std::string text) : text(std::move(text)) {}
    static StringObject* create(std::string text);

    const std::string text;
};

// Holds a reference of its own.
template <class T>
class RefPtr {
public:
    RefPtr() = default;
    RefPtr(T* object) : object(object) {
        if (object) object->retain();
    }
    RefPtr(const RefPtr& other) : RefPtr(other.object) {}
    RefPtr(RefPtr&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    ~RefPtr() {
        if (object) object->release();
    }
    RefPtr& operator=(RefPtr other) noexcept {  // the old object goes last: its destructor may read this pointer
        std::swap(object, other.object);
        return *this;
    }
    static RefPtr adopt(T* created) {  // takes over the reference of creation
        RefPtr pointer;
        pointer.object = created;
        return pointer;
    }

    T* get() const { return object; }
    T* operator->() const { return object; }
    T& operator*() const { return *object; }
    operator T*() const { return object; }

private:
    T* object = nullptr;
};

// A list that holds a reference to each of its objects. It refuses null.
template <class T>
class RefVector {
public:
    using const_iterator = typename std::vector<T*>::const_iterator;

    RefVector() = default;
    RefVector(const RefVector& other) : objects(other.objects) {
        for (T* object : objects) object->retain();
    }
    RefVector(RefVector&& other) noexcept : objects(std::move(other.objects)) { other.objects.clear(); }
    ~RefVector() { clear(); }
    RefVector& operator=(RefVector other) noexcept {
        objects.swap(other.objects);
        return *this;
    }

    void pushBack(T* object) { insert(size(), object); }
    void insert(size_t index, T* object) {
        ENGINE_ASSERT(object, "a list of objects refuses null");
        if (!object) return;
        objects.insert(objects.begin() + static_cast<std::ptrdiff_t>(std::min(index, objects.size())), object);
        object->retain();
    }
    void erase(size_t index) {
        if (index >= objects.size()) return;
        T* object = objects[index];
        objects.erase(objects.begin() + static_cast<std::ptrdiff_t>(index));
        object->release();
    }
    void eraseObject(T* object) {  // the first entry of it
        const int index = getIndex(object);
        if (index >= 0) erase(static_cast<size_t>(index));
    }
    void clear() {
        std::vector<T*> old;
        old.swap(objects);
        for (T* object : old) object->release();
    }
    void reserve(size_t capacity) { objects.reserve(capacity); }

    size_t size() const { return objects.size(); }
    bool empty() const { return objects.empty(); }
    T* at(size_t index) const { return index < objects.size() ? objects[index] : nullptr; }
    int getIndex(const T* object) const {  // -1 when absent
        for (size_t i = 0; i < objects.size(); ++i) {
            if (objects[i] == object) return static_cast<int>(i);
        }
        return -1;
    }
    const_iterator begin() const { return objects.begin(); }
    const_iterator end() const { return objects.end(); }

    template <class Less>
    void sort(Less less) {
        std::sort(objects.begin(), objects.end(), less);
    }

private:
    std::vector<T*> objects;
};

// An ordered table that holds a reference to each of its objects. It refuses null.
template <class K, class T>
class RefMap {
public:
    using const_iterator = typename std::map<K, RefPtr<T>>::const_iterator;

    void insert(const K& key, T* object) {  // replaces
        ENGINE_ASSERT(object, "a table of objects refuses null");
        if (object) objects[key] = object;
    }
    T* at(const K& key) const {  // null when absent
        const auto found = objects.find(key);
        return found == objects.end() ? nullptr : found->second.get();
    }
    void erase(const K& key) {
        const auto found = objects.find(key);
        if (found == objects.end()) return;
        const RefPtr<T> object = found->second;  // goes last: its destructor may use this table
        objects.erase(found);
    }
    void clear() {
        std::map<K, RefPtr<T>> old;
        old.swap(objects);
    }
    size_t size() const { return objects.size(); }
    bool empty() const { return objects.empty(); }
    const_iterator begin() const { return objects.begin(); }
    const_iterator end() const { return objects.end(); }

private:
    std::map<K, RefPtr<T>> objects;
};

}  // namespace engine
