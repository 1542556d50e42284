#pragma once

#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/Model/Utils/BattleDirection.h"
#include "Battle/Model/Utils/EntityTable.h"
#include "Battle/Model/Utils/QKRect2.h"

// Who stands where on the grid. The lookup gives the one entity of a cell, or null; hidden and dead ones are found like
// all others, and it is for the caller to tell them apart.

// Of several on one cell the oldest.
template <class T>
T* getSomeAtCell(const EntityTable<T>& entities, QKVec2<int> cell) {
    for (const auto& entry : entities) {
        if (entry.second->body->covers(cell)) return entry.second;
    }
    return nullptr;
}

// On the border of the area and up to `radius` cells around it, corners included.
template <class T, class Lookup>
EntityTable<T> getSomeAtRadius(QKRect2<int> area, int radius, Lookup lookup) {
    EntityTable<T> found;
    const int right = area.x + area.width - 1;
    const int top = area.y + area.height - 1;
    for (int x = area.x - radius; x <= right + radius; ++x) {
        for (int y = area.y - radius; y <= top + radius; ++y) {
            if (area.x < x && x < right && area.y < y && y < top) continue;
            if (T* entity = lookup(QKVec2<int>{x, y})) found.insert(entity->id, entity);
        }
    }
    return found;
}

// On the `count` cells that follow the start.
template <class T, class Lookup>
EntityTable<T> getSomeAtDirection(QKVec2<int> start, int count, BattleDirection direction, Lookup lookup) {
    EntityTable<T> found;
    const QKVec2<int> step = cellStep(direction);
    for (int i = 0; i < count; ++i) {
        start += step;
        if (T* entity = lookup(start)) found.insert(entity->id, entity);
    }
    return found;
}

// Those that are marked, while the table still has them: whoever hears of it may look them up.
template <class T>
void deleteUseless(EntityTable<T>& entities) {
    const EntityTable<T> all = entities;
    for (const auto& entry : all) {
        if (!entry.second->useless) continue;
        delete entry.second;
        entities.erase(entry.first);
    }
}
