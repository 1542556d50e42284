/*
 * Numbers observers as they are constructed and, when one dies, runs the removal stored under its
 * number; an observer that never joined a list has none.
 */
#include "QK/Observer/BaseObserverProtocol.h"

namespace {
int lastId = 0;
}

BaseObserverProtocol::BaseObserverProtocol() : id(++lastId) {}

BaseObserverProtocol::~BaseObserverProtocol() {
    const auto removal = removeMap().find(id);
    if (removal == removeMap().end()) return;
    removal->second(this);
    removeMap().erase(removal);
}

std::map<int, BaseObserverProtocol::Removal>& BaseObserverProtocol::removeMap() {
    static auto& forever = *new std::map<int, Removal>();
    return forever;
}
