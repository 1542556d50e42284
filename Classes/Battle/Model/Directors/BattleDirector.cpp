/*
 * Runs the turns of a battle and puts mobs and activators on the field. switchTurn ends the old
 * turn and, unless the fight has finished meanwhile, raises the number and starts the next. At
 * both ends the derived class's hook runs first and the notifications follow, so observers see the
 * field as the hook left it. init must come first: it subscribes the director and starts turn 0. A
 * launched bullet starts the fight.
 */
#include "Battle/Model/Directors/BattleDirector.h"

#include <array>
#include <ostream>

#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Utils/BattleStateHash.h"

std::ostream& operator<<(std::ostream& out, BattleState state) {
    switch (state) {
        case BattleState::FIGHT:
            return out << "FIGHT";
        case BattleState::FINISHED:
            return out << "FINISHED";
        default:
            return out << "UNKNOWN";
    }
}

void BattleDirector::init() {
    context.notifier.addObserver<BattleModelProtocol>(this);
    context.notifier.addObserver<BattleMobProtocol>(this);
    startTurn();
}

void BattleDirector::start() { setState(BattleState::FIGHT); }

// Observers hear of the change while state still holds the old value; the new one comes only as
// the argument. Setting the same state again notifies again.
void BattleDirector::setState(BattleState newState) {
    context.logs.event("{}", newState);
    BattleLogNest nest(context.logs);
    context.notifier.notify(&BattleModelProtocol::directorStateChanged, newState);
    state = newState;
}

// Also a bullet that leaves after the end starts the fight again.
void BattleDirector::bulletLaunched(int, int) {
    if (state != BattleState::FIGHT) start();
}

void BattleDirector::switchTurn() {
    context.logs.event("TURN");
    BattleLogNest nest(context.logs);
    finishTurn();
    // finishTurnImpl may have ended the battle; then turnNum stays and no line comes in.
    if (state == BattleState::FINISHED) return;
    ++turnNum;
    startTurn();
}

void BattleDirector::finishTurn() {
    finishTurnImpl();
    // Both carry the number of the ending turn: after turn 3 come finishing 3, finished 3 and then
    // started 4.
    context.notifier.notify(&BattleModelProtocol::turnFinishing, turnNum);
    context.notifier.notify(&BattleModelProtocol::turnFinished, turnNum);
}

void BattleDirector::startTurn() {
    startTurnImpl();
    context.notifier.notify(&BattleModelProtocol::turnStarted, turnNum);
}

void BattleDirector::stepBack() { context.notifier.notify(&BattleModelProtocol::stepBacked); }

void BattleDirector::stepFront_DEBUG() { switchTurn(); }

void BattleDirector::addLine(int y, const BattleLine& line) {
    context.logs.event(" + line {}", y);
    BattleLogNest nest(context.logs);
    const QKVec2<int> size = arenaCellsSize();
    // Row 0 takes no line; with 10 rows, 1 to 9 are allowed.
    const bool fitsY = y >= 1 && y < size.y;
    QK_ASSERT(fitsY, "wrong line y");
    if (!fitsY) return;
    const bool fitsWidth = static_cast<int>(line.size()) == size.x;
    QK_ASSERT(fitsWidth, "wrong line width");
    if (!fitsWidth) return;

    bool placed = false;
    for (int x = 0; x < size.x; ++x) {
        const BattleCellArticleFiller& cell = line[x];
        if (cell.mobArticleId > 0) {
            BattleMob* mob = context.model.mobsManager->addMob(cell.mobArticleId);
            QK_ASSERT(mob, "fail to create mob");
            if (!mob) continue;
            // This draws from the shared random, so the order of cells from left to right decides
            // what each mob gets.
            generateDefenceToMob(mob);
            mob->setAnchorCell({x, y});
            placed = true;
        } else if (cell.activatorArticleId > 0) {
            BattleActivator* activator = context.model.activatorsManager->addActivator(cell.activatorArticleId);
            QK_ASSERT(activator, "fail to create activator");
            if (!activator) continue;
            activator->setAnchorCell({x, y});
            placed = true;
        }
    }
    if (placed) ++addedLinesNum;
}

// The entities were only hidden, so they are shown again on the cells they were pushed out from. A
// line whose entities are all gone doesn't count.
void BattleDirector::addLine(const std::vector<CellFiller>& line) {
    bool placed = false;
    const auto show = [&](auto* entity, QKVec2<int> cell) {
        if (!entity) return;  // it has died out there
        entity->setHidden(false);
        entity->setAnchorCell(cell);
        placed = true;
    };
    for (const CellFiller& filler : line) {
        if (filler.mobId != 0) {
            show(getMob(filler.mobId), filler.cell);
        } else {
            show(context.model.activatorsManager->getActivator(filler.activatorId), filler.cell);
        }
    }
    if (placed) ++addedLinesNum;
}

// All sides' defences and the poison
void BattleDirector::generateDefenceToMob(BattleMob* mob) {
    BattleRandom& random = context.random;
    const auto& modifiers = MobsDataHolder::instance()->getModifiers();
    // The 9 must match the draws that follow for tables of zeros alone: one for the bottom, the
    // shuffle, four sides and the poison.
    if (modifiers.empty()) return random.skip(9);  // there is nothing to win, but all draws count

    std::vector<int> gains;  // modifier ids, as often as they weigh
    std::vector<int> others;
    for (const auto& entry : modifiers) {
        const MobModifierArticle& modifier = entry.second;
        std::vector<int>& table = modifier.value > 0 ? gains : others;
        // A single modifier of weight 3 gives 3 ids beside the 5 zeros below, so 3 of 8 places
        // win.
        if (modifier.weight > 0) table.insert(table.end(), modifier.weight, modifier.id);
    }
    // The zeros also keep both tables from being empty, which the range in draw relies on.
    for (std::vector<int>* table : {&gains, &others}) table->insert(table->end(), 5, 0);  // nothing

    const auto draw = [&](const std::vector<int>& table) {
        return table[random.draw(0, static_cast<int>(table.size()) - 1)];
    };
    BattleMobStats& stats = mob->stats;
    // The bottom gets the first chance at a gain; if it wins, the loop below leaves it out.
    if (const int id = draw(gains); id > 0) stats.setDefence(Side::DOWN, id);

    std::array<Side, 4> sides{Side::LEFT, Side::RIGHT, Side::DOWN, Side::TOP};
    random.shuffle(sides);
    for (Side side : sides) {
        if (stats.getDefence(side) != 0) continue;
        if (const int id = draw(others); id > 0) stats.setDefence(side, id);
    }
    if (const int id = draw(gains); id > 0) stats.setPoison(id);
}

void BattleDirector::addTo(BattleStateHash& hash) const {
    hash.add(turnNum, addedLinesNum, static_cast<int>(state), static_cast<int>(pendingLines.size()));
    for (const auto& line : pendingLines) {
        for (const CellFiller& filler : line) hash.add(filler.mobId, filler.activatorId, filler.cell);
    }
}
