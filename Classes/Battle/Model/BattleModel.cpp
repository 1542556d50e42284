/*
 * Builds a battle from its parameters, drives it in fixed steps and takes it down again. The
 * public updates turn seconds, milliseconds or a target time into whole steps and carry the rest
 * over; updateImpl() then passes a step through the managers, the physics and the director. Those
 * parts reach one another through the context, so init() must come first and their order of
 * creation and destruction matters. stateHash() sums up the state for comparison, and the thread
 * methods hand the battle from one thread to another.
 */
#include "Battle/Model/BattleModel.h"

#include <cmath>
#include <ostream>

#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/Bullets/BattleBulletsManager.h"
#include "Battle/Model/Directors/BattleDirectorCampaign.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Physics/BattlePhysics.h"
#include "Battle/Model/Players/BattlePlayersManager.h"
#include "Battle/Model/Utils/BattleStateHash.h"
#include "Common/Numbers.h"

namespace {

// Fixed, so that the battle doesn't depend on how callers slice the time. Another length would
// change the course of battles, and devices with different values would drift apart.
constexpr int STEP = 16;  // ms

const char* nameOf(BattleKind kind) {
    switch (kind) {
        case BattleKind::CAMPAIGN:
            return "CAMPAIGN";
        case BattleKind::COOP_CAMPAIGN:
            return "COOP_CAMPAIGN";
        case BattleKind::TURN_PVP:
            return "TURN_PVP";
        default:
            return "UNKNOWN";
    }
}

// What a destructor tells observers may lead them back here: the part stays reachable while it goes.
template <class Part>
void destroy(std::unique_ptr<Part>& part) {
    // unique_ptr::reset() would clear the pointer before deleting. Here the object is deleted
    // first, and release() then drops the pointer without deleting again.
    delete part.get();
    part.release();
}

}  // namespace

// The base is constructed before ownContext and may only bind the reference, which is all
// BattleEntity's constructor does with it.
BattleModel::BattleModel() : BattleEntity(ownContext), ownContext(*this) {}

BattleModel::~BattleModel() {
    context.notifier.notify(&BattleModelProtocol::battleDestructing);
    destroy(director);
    destroy(bulletsManager);
    destroy(playersManager);
    destroy(mobsManager);
    destroy(activatorsManager);
    // Last of the parts, because bullets and activators give their bodies back to it in their
    // destructors.
    destroy(physics);
    context.logs.event("BattleModel full destroy");
}

void BattleModel::init(BattleModelInitParams params) {
    context.logs.enabled = true;
    context.logs.detailEnabled = true;
    initParams = std::move(params);
    logParams();
    // Seeded before the parts exist, so whatever they draw already comes from the battle's own
    // sequence.
    context.random.setSeed(initParams.seed);

    bulletsManager = std::make_unique<BattleBulletsManager>(context);
    playersManager = std::make_unique<BattlePlayersManager>(context);
    mobsManager = std::make_unique<BattleMobsManager>(context);
    activatorsManager = std::make_unique<BattleActivatorsManager>(context);
    // Needs the bullets' manager, which therefore has to exist by now.
    physics = std::make_unique<BattlePhysics>(time, *bulletsManager);
    if (initParams.kind == BattleKind::CAMPAIGN || initParams.kind == BattleKind::COOP_CAMPAIGN) {
        director = std::make_unique<BattleDirectorCampaign>(context);
    } else {
        qkAssertFailed(__FILE__, __func__, 77, "unknown battle kind");
        // A plain director keeps the pointer filled for kinds without one of their own: init(),
        // updateImpl() and stateHash() use it unchecked.
        director = std::make_unique<BattleDirector>(context);
    }
    // The edges draw from the same counter as the entities. Moving these two calls changes the ids
    // that later objects get.
    const int groundEdgeId = context.nextEntityId();
    const int topEdgeId = context.nextEntityId();
    physics->init(initParams.geometry, groundEdgeId, topEdgeId);
    director->init();
    setState(BattleModelState::READY);
}

void BattleModel::logParams() const {
    BattleLogs& logs = context.logs;
    const auto logPlayer = [&](const char* title, const BattlePlayerInfo& player) {
        logs.event(title);
        BattleLogNest nest(logs);
        logs.event("uid: {}", player.id);
        logs.event("name: {}", player.name);
        logs.event("hero: {}", player.hero.article.id);
        logs.event("boosters: {}", BattleLogs::containerToString(player.busters));
        logs.event("stats:");
        BattleLogNest statsNest(logs);
        logs.event("{}", player.stats);
    };
    logs.event("BattleModel init");
    BattleLogNest nest(logs);
    logs.event("kind: {}", nameOf(initParams.kind));
    logPlayer("player 1:", initParams.player1);
    if (initParams.player2.id != 0) logPlayer("player 2:", initParams.player2);
}

void BattleModel::update(double seconds) {
    double whole;
    // The fraction is kept, or frames would lose time: 16.7 ms gives 16 and keeps 0.7, and the
    // next 16.7 ms make 17.4, which gives 17 and keeps 0.4.
    carriedFraction = std::modf(seconds * 1000.0 + carriedFraction, &whole);
    update(toInt(whole));
}

void BattleModel::updateTo(int newTime) {
    if (newTime < time) {
        // In 64 bits, as the difference of two ints may not fit into one.
        const int64_t dt = int64_t{newTime} - time;
        QKLog::logError(__FILE__, __func__, 114,
                        QKFmt("new server time: {} less than cur time: {} dt: {}", newTime, time, dt));
        return;
    }
    // Measured from the time of the last full step, while the carried milliseconds still count on
    // top. That is how the model can pass the target: at time 160 with 10 ms carried, a target of
    // 167 adds 7, makes 17 and takes a step to 176.
    update(newTime - time);
}

void BattleModel::update(int ms) {
    if (std::this_thread::get_id() != context.ownerThread) {
        qkAssertFailed(__FILE__, __func__, 125, "You can use this function only from native thread!");
        return;
    }
    // The first real passage of time starts a ready model; an update by 0 ms leaves it READY.
    // Before init() the state is CREATED, and the next line returns.
    if (state == BattleModelState::READY && ms >= 1) start();
    if (state != BattleModelState::RUNNING) return;
    // With 10 ms carried, 40 more make 50: three steps are run and 2 ms stay for the next call.
    const int total = wrappingSum(carriedMilliseconds, ms);
    carriedMilliseconds = total % STEP;
    for (int steps = total / STEP; steps > 0; --steps) updateImpl(STEP);
}

void BattleModel::updateImpl(int ms) {
    // Time moves on first, so all that happens within the step, log entries included, bears the
    // time of its end.
    time += ms;
    context.logs.modelTime = time;
    context.logs.detail("");
    // The order is a rule of the battle: what was due comes first, commands act before anything moves, and the director
    // sees the step's deaths last.
    context.callManager.tick(static_cast<float>(ms));
    playersManager->update(ms);
    bulletsManager->update(ms);
    physics->update(ms);
    mobsManager->update(ms);
    activatorsManager->update(ms);
    director->update(ms);
}

void BattleModel::reportModelCorrupted() {
    if (state == BattleModelState::CORRUPTED) return;
    context.logs.event("CORRUPTED");
    BattleLogNest nest(context.logs);
    // Set before observers are told, so they already see the new state, and a report made from
    // inside the notice returns at once.
    setState(BattleModelState::CORRUPTED);
    context.notifier.notify(&BattleModelProtocol::modelCorruped);
}

BattleModelResult BattleModel::getResult() const {
    BattleModelResult result;
    for (const auto& entry : getPlayers()) result.players[entry.first] = {entry.first, !entry.second->dead};
    return result;
}

// Two models may look alike and still go on differently, so the random counter and the last id are
// added too. The carried milliseconds are left out: they depend on how the time was dealt out and
// not on the battle. Needs the parts that init() makes.
uint64_t BattleModel::stateHash() const {
    BattleStateHash hash;
    hash.add(time, context.random.counter, context.lastEntityId);
    director->addTo(hash);
    const auto addAll = [&](const auto& entities) {
        for (const auto& entry : entities) entry.second->addTo(hash);
    };
    addAll(playersManager->getPlayers());
    addAll(mobsManager->getMobs());
    addAll(activatorsManager->getActivators());
    addAll(bulletsManager->getBullets());
    return hash.value;
}

BattlModelThreadDescr BattleModel::getThreadDescr() const {
    BattlModelThreadDescr descr;
    if (std::this_thread::get_id() != context.ownerThread) {
        qkAssertFailed(__FILE__, __func__, 160, "You can use this function only from native thread!");
        return descr;
    }
    // The registries list entities without regard to their battle, so those of another model have
    // to be sorted out.
    const auto isOurs = [&](const BattleEntity* entity) { return &entity->context.model == this; };
    for (const auto& entry : QKNotifier::getTypedLiveObservers<BattleEntity>()) {
        if (isOurs(entry.second)) descr.observers.insert(entry.first);
    }
    for (const auto& entry : QKCallManager::getTypedLiveCallables<BattleEntity>()) {
        if (isOurs(entry.second)) descr.callables.insert(entry.first);
    }
    return descr;
}

BattlModelThreadDescr BattleModel::leaveCurrentThread() {
    BattlModelThreadDescr descr = getThreadDescr();
    QKNotifier::onObserversLeaveThread(descr.observers);
    QKCallManager::onCallablesLeaveThread(descr.callables);
    // A default id stands for no thread. It is set last because getThreadDescr() works only while
    // the model still belongs to the calling thread.
    context.ownerThread = {};
    return descr;
}

void BattleModel::enterCurrentThread(BattlModelThreadDescr descr) {
    // Entering is possible only after leaving. A model that still has an owner stays as it is.
    if (context.ownerThread != std::thread::id()) {
        qkAssertFailed(__FILE__, __func__, 186, "model is not leave native thread yet");
        return;
    }
    QKNotifier::onObserversEnterThread(descr.observers);
    QKCallManager::onCallablesEnterThread(descr.callables);
    context.ownerThread = std::this_thread::get_id();
    context.callManager.changeThread();
    context.notifier.changeThread();
}
