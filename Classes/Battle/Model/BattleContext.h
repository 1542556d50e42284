#pragma once

#include <thread>

#include "Battle/Model/Utils/BattleLog.h"
#include "Battle/Model/Utils/BattleRandom.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKLocalObserver/QKNotifier.h"

class BattleModel;

// What all objects of one battle share. It is a member of the model and outlives everything else in it.
struct BattleContext : Noncopyable {
    explicit BattleContext(BattleModel& model) : model(model) {}

    // Numbers bullets, mobs, their abilities, activators and the arena's edges, in order of creation.
    int nextEntityId() { return ++lastEntityId; }

    BattleModel& model;
    // The only one that may use the battle; none while it changes threads.
    std::thread::id ownerThread = std::this_thread::get_id();
    QKCallManager callManager;  // in milliseconds of model time
    QKNotifier notifier;
    BattleLogs logs;
    BattleRandom random{logs};
    int lastEntityId = 0;
};
