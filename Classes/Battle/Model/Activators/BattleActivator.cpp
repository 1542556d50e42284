/*
 * Carries out a pick-up's one-time effect and then sees it out of the battle. activate() takes it
 * off the field, runs the effect chosen by its kind, tells observers and books makeUseless() for
 * five seconds later. That call only raises two flags; the manager's next update does the
 * deleting. The numbers of an effect come from the article's parameters, and a bomb can set off
 * further activators through the same activate(). init() has to run before anything that places,
 * hides or activates, since those work on the body.
 */
#include "Battle/Model/Activators/BattleActivator.h"

#include <ostream>

#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Directors/BattleDirectorCampaign.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Physics/BattlePhysics.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/Model/Protocols/BattleActivatorProtocol.h"
#include "Battle/Model/Utils/BattleStateHash.h"
#include "Common/Numbers.h"

std::ostream& operator<<(std::ostream& out, ActivatorKind kind) {
    switch (kind) {
        case ActivatorKind::BULLETS:
            return out << "BULLETS";
        case ActivatorKind::POWER:
            return out << "POWER";
        case ActivatorKind::POISON:
            return out << "POISON";
        case ActivatorKind::AIM_DIST:
            return out << "AIM_DIST";
        case ActivatorKind::FREEZE:
            return out << "FREEZE";
        case ActivatorKind::BOMB:
            return out << "BOMB";
        default:
            return out << "UNKNOWN";
    }
}

// The id comes from the counter that bullets and mobs share, and stateHash() includes that
// counter. An activator made on one device alone would therefore shift the later ids there and
// make the hashes differ.
BattleActivator::BattleActivator(BattleContext& context, const ActivatorArticle& article)
    : BattleEntity(context), id(context.nextEntityId()), article(article), kind(article.kind) {}

BattleActivator::~BattleActivator() {
    // Observers are told while the body still exists. They get only the id, and destroyActivator()
    // has by then taken the activator out of the manager's table.
    context.notifier.notify(&BattleActivatorProtocol::activatorDestroy, id);
    context.model.physics->destroyBody(body);
}

// The body takes up one cell by one and carries our id. The kind ACTIVATOR tells it from the other
// bodies made through this call.
void BattleActivator::init() { body = context.model.physics->createMobBody(id, {1, 1}, BattleBody::Kind::ACTIVATOR); }

void BattleActivator::setAnchorCell(QKVec2<int> cell) {
    context.logs.detail(" \\/ activator {} to {}", id, cell);
    body->setAnchorCell(cell);
    context.notifier.notify(&BattleActivatorProtocol::activatorMoved, id);
}

void BattleActivator::setHidden(bool nowHidden) {
    hidden = nowHidden;
    body->setMaterial(!hidden);
    context.notifier.notify(&BattleActivatorProtocol::activatorHided, id, hidden);
}

// Marks without deleting, because this runs as a delayed call on the activator itself. The
// manager's flag spares it a search in updates where nothing was marked.
void BattleActivator::makeUseless() {
    useless = true;
    context.model.activatorsManager->hasUseless = true;
}

void BattleActivator::activate() {
    if (hidden) {
        qkAssertFailed(__FILE__, __func__, 42, "activator inactive");
        return;
    }
    setHidden(true);  // before the effect, or two bombs would set each other off for ever
    activateImpl();
    context.notifier.notify(&BattleActivatorProtocol::activatorActivated, id);
    // Counted in model time. Within a step the call manager ticks before the activators' manager
    // updates, so the deletion follows in the step in which this falls due.
    context.callManager.perform(QKFuncCreate(this, &BattleActivator::makeUseless), 5000);
}

void BattleActivator::activateImpl() {
    context.logs.event(" A activator {}", id);
    BattleLogNest nest(context.logs);
    context.logs.event(" kind: {}", kind);

    const auto read = [&](const char* key, const char* logFormat) {
        const int value = article.params.at(key).intValue();
        context.logs.event(logFormat, value);
        return value;
    };
    // Goes through the whole player table without looking at the dead flag.
    const auto giveToAll = [&](BattlePlayer::Buffs buff) {
        for (const auto& entry : getPlayers()) entry.second->addBuff(buff);
    };
    switch (kind) {
        case ActivatorKind::BULLETS: {
            const int num = read("num", " num: {}");
            const int shoots = read("shoots", " shoots: {}");
            // Buffs is filled by position: shoots, number of bullets, power, aim distance. What a
            // kind doesn't change stays 0.
            return giveToAll({shoots, num, 0, 0});
        }
        case ActivatorKind::POWER: {
            const int percent = read("shootPower", " power: {}");
            const int shoots = read("shoots", " shoots: {}");
            // The buff takes ten times the article's number: a shootPower of 25 goes in as 250.
            return giveToAll({shoots, 0, wrappingProduct(percent, 10), 0});
        }
        case ActivatorKind::POISON: {
            const int delay = read("delay", " delay: {}");
            const int power = read("power", " power: {}");
            const int shoots = read("shoots", " shoots: {}");
            for (const auto& entry : getPlayers()) entry.second->addPoison({delay, power}, shoots);
            return;
        }
        case ActivatorKind::AIM_DIST: {
            const int dist = read("dist", " dist: {}");
            const int shoots = read("shoots", " shoots: {}");
            return giveToAll({shoots, 0, 0, dist});
        }
        case ActivatorKind::FREEZE: {
            const int duration = read("duration", " duration: {}");
            // Only the campaign director has a wave timer to freeze. With another director the
            // assertion is reported and nothing freezes, yet the activator is spent, as activate()
            // has already hidden it.
            const auto director = dynamic_cast<BattleDirectorCampaign*>(context.model.director.get());
            if (director) return director->freezeWaveTimer(duration);
            return qkAssertFailed(__FILE__, __func__, 110, "wrong battle mode");
        }
        case ActivatorKind::BOMB: {
            const int power = read("bombPower", " power: {}");
            const int radius = read("bombRadius", " radius: {}");
            return explode(power, radius);
        }
        default:
            return;
    }
}

// Handles the article's directions one after another, in their order there. A mob reached by two
// of them is damaged twice, unless it is hidden by then.
void BattleActivator::explode(int power, int radius) {
    std::vector<BattleDirection> directions;
    const Amf& names = article.params.at("direction");
    for (int i = 0; i < names.size(); ++i) {
        directions.push_back(battleDirectionFromString(names[i].stringValue()));
    }
    // An article without directions makes one blast all round.
    if (directions.empty()) directions = {BattleDirection::ROUND};

    const BattleMobsManager& mobsManager = *context.model.mobsManager;
    const BattleActivatorsManager& activatorsManager = *context.model.activatorsManager;
    const QKVec2<int> cell = body->getAnchorCell();
    for (BattleDirection direction : directions) {
        context.logs.event(" direction: {}", static_cast<int>(direction));
        BattleLogNest nest(context.logs);
        const bool round = direction == BattleDirection::ROUND;
        // A round blast spreads from the rectangle of our cell; a directed one counts cells from
        // the anchor cell, with the radius as their number.
        const auto mobs = round ? mobsManager.getMobsAtRadius(body->getCellRect(), radius)
                                : mobsManager.getMobsAtDirection(cell, radius, direction);
        const auto activators = round ? activatorsManager.getActivatorsAtRadius(body->getCellRect(), radius)
                                      : activatorsManager.getActivatorsAtDirection(cell, radius, direction);
        for (const auto& entry : mobs) {
            if (!entry.second->hidden) entry.second->damage(power, Side::NONE);
        }
        for (const auto& entry : activators) {
            // Checked at this moment and not when the table was filled, because activating one
            // entry may hide others. If bombs B and C are both in our reach and B sets off C, the
            // loop finds C hidden and passes over it; activating it again would fail the
            // assertion. The same check skips ourselves.
            if (!entry.second->hidden) entry.second->activate();
        }
    }
}

// The article's id stands for its contents, so kind and parameters are not added.
void BattleActivator::addTo(BattleStateHash& hash) const {
    hash.add(id, article.id, hidden, useless, body->getAnchorCell());
}
