/*
 * Implements delayed release: autorelease puts an object into one shared list, and drain later
 * gives up one reference for each entry.
 */
#include "engine/Base.h"

namespace engine {

namespace {
std::vector<RefCounted*>& pool() {
    static auto& objects = *new std::vector<RefCounted*>;
    return objects;
}
}  // namespace

RefCounted::~RefCounted() {
    // Deleted outright while the pool still counts on it.
    if (pooled > 0) pool().erase(std::remove(pool().begin(), pool().end(), this), pool().end());
}

void RefCounted::autorelease() {
    pool().push_back(this);
    ++pooled;
}

void AutoreleasePool::drain() {
    while (!pool().empty()) {
        RefCounted* object = pool().back();
        pool().pop_back();
        // Lowered before release, so that a destructor run by it counts only the entries still in
        // the pool.
        --object->pooled;
        object->release();
    }
}

StringObject* StringObject::create(std::string text) {
    auto* object = new StringObject(std::move(text));
    object->autorelease();
    return object;
}

}  // namespace engine
