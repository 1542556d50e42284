/*
 * Chooses one command at a time from the state of the battle: a dead player rises, a living one
 * casts if he can and otherwise shoots. For a shot, aim tries a fan of directions, follows each
 * through its bounces with the physics' own trace and keeps the one with the best score. Between
 * calls only the number of casts and the one rise are remembered.
 */
#include "world/AutoPlayer.h"

#include <map>

#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/Mobs/BattleMob.h"
#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/Model/Physics/BattlePhysics.h"

std::optional<BattlePlayerCommand> AutoPlayer::decide(const BattleModel& battle, int delay) {
    const BattlePlayer* player = battle.getPlayer(playerId);
    if (!player) return {};
    BattlePlayerCommand command;
    command.playerId = playerId;
    command.sendTime = battle.time;
    command.applyTime = battle.time + delay;
    // Copied into just the part that is chosen below. Its playerId, which must not be 0, is how
    // HeadlessBattle::play and writeCommands tell which part is filled.
    const BattleCommandHeader header = command;
    if (player->dead) {
        if (risen || player->isRiseExpired()) return {};
        // Used up by the decision itself, whether or not the caller carries it out.
        risen = true;
        static_cast<BattleCommandHeader&>(command.rise) = header;
    } else if (player->canAbil()) {
        // The second ability costs less, so now and then it is its turn.
        static_cast<BattleCommandHeader&>(command.abil) = header;
        // Counted before the test, so casts 3, 6, 9 and so on take the second slot.
        command.abil.slot = ++casts % 3 == 0 ? AbilSlot::Second : AbilSlot::Primary;
    } else if (player->canAttack()) {
        static_cast<BattleCommandHeader&>(command.attack) = header;
        command.attack.position = player->position;
        command.attack.aimStart = {player->position, 0.5};
        command.attack.aimDir = aim(battle, command.attack.aimStart);
    } else {
        return {};
    }
    return command;
}

QKVec2<Fix16> AutoPlayer::aim(const BattleModel& battle, QKVec2<Fix16> start) {
    const int directions = 48;
    const int bounces = 20;
    const int rows = battle.arenaCellsSize().y;
    QKVec2<Fix16> best{0, 1};
    int bestScore = -1;
    // Steps of 180 / 48 = 3.75 degrees, from 3.75 to 176.25. Starting at 1 leaves out the level
    // shot, which would gain no height.
    for (int i = 1; i < directions; ++i) {
        const Fix16 angle = Fix16::fromRaw(FIX16_PI / directions * i);
        const QKVec2<Fix16> dir{cos(angle), sin(angle)};
        QKVec2<Fix16> from = start;
        QKVec2<Fix16> towards = dir;
        std::map<int, int> hits;
        int score = 0;
        for (int bounce = 0; bounce < bounces; ++bounce) {
            const std::vector<BattlePhysics::Contact> contacts = battle.physics->bulletTrace(from, towards);
            // Checked before scoring, so the leg that ends on the ground adds nothing.
            if (contacts.empty() || contacts.back().bodyId == battle.physics->getGroundEdgeId()) break;
            for (const BattlePhysics::Contact& contact : contacts) {
                // With 10 rows, a mob anchored in row 2 gives 2 * (20 - 2) = 36 for the first
                // blow, 18 for the second and 12 for the third. An activator gives 10 for each
                // contact.
                const BattleMob* mob = battle.getMob(contact.bodyId);
                // The closer it has come, the more urgent; a second blow to the same mob is worth less.
                if (mob) score += 2 * (2 * rows - mob->body->getAnchorCell().y) / ++hits[mob->id];
                if (!mob && battle.activatorsManager->getActivator(contact.bodyId)) score += rows;
            }
            // The next leg goes on from the last contact, in the direction that it left the bullet
            // with.
            from = contacts.back().point;
            towards = contacts.back().dir;
        }
        // A tie keeps the earlier direction, the one with the smaller angle.
        if (score <= bestScore) continue;
        bestScore = score;
        best = dir;
    }
    return best;
}
