/*
 * Turns touches into an aim line and into requests to shoot or use the ability. A touch inside the
 * arena becomes a direction from the hero, aimTo poses his weapon by it and reads the real shot
 * back from the muzzle, and attack hands that shot to the battle. The request starts actionTimer,
 * which blocks further shots and abilities of the local player until the model plays the attack or
 * the timer runs out. Shots for a partner take the same path, but leave the line and the lock
 * alone.
 */
#include <cstdlib>
#include <iterator>

#include "Battle/ClientBattle.h"
#include "Battle/Model/Mobs/BattleMob.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/View/BattlePlayerView.h"
#include "Battle/View/BattleViewMath.h"
#include "Battle/View/BattleWindow.h"
#include "UI/CommonWidgets/TexturedCurve/TexturedCurve.h"
#include "UI/Dev/BattleDebugLayer.h"
#include "UI/Screens/Screens.h"
#include "UI/Tutorial/TutorialHints.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"

using namespace engine;
using namespace BattleViewMath;

namespace {

constexpr float ACTION_LOCK = 5;  // of the timer; that is 2.5 s, for a request that the model never plays

}  // namespace

// The finger

bool BattleWindow::onTouchBegan(Touch* touch, Event*) {
    processTouch(touch);
    // The touch is taken even when the hero can't attack now, so he may become able to while the
    // finger is down.
    return true;
}

void BattleWindow::onTouchMoved(Touch* touch, Event*) { processTouch(touch); }

void BattleWindow::onTouchEnded(Touch* touch, Event*) {
    if (!isEnabled() || !canAttack() || isActionLocked()) return;
    // The direction is computed afresh from where the finger lifts, and aimDir is not used.
    // Lifting it outside the arena shoots nothing.
    if (const auto direction = getAimDirFromTouch(touch->getLocation())) shoot(getOwnId(), *direction);
}

// The line follows the finger even while a request is on its way.
void BattleWindow::processTouch(const Touch* touch) {
    if (!isEnabled() || !canAttack()) return;
    if (const auto direction = getAimDirFromTouch(touch->getLocation())) aimTo(getOwnId(), *direction);
}

bool BattleWindow::canAttack() const {
    const BattlePlayer* self = getSelfPlayer();
    return self && self->canAttack();
}

std::optional<Vec2> BattleWindow::getAimDirFromTouch(Vec2 location) const {
    const Vec2 point = arena->convertToNodeSpace(location);
    if (!Rect(Vec2(), arena->getContentSize()).containsPoint(point)) return std::nullopt;
    const BattlePlayerView* hero = getSelfPlayerView();
    QK_ASSERT(hero, "fail to find self player");
    if (!hero) return std::nullopt;
    // Measured from the hero's own position, not from the muzzle. With the hero at (400, 0), a
    // touch at (700, 400) gives (300, 400) and so (0.6, 0.8).
    return (point - hero->getPosition()).getNormalized();
}

// The aim

// The shot is that of the weapon as it is posed, which can't point everywhere.
std::optional<BattleWindow::Shot> BattleWindow::aimTo(int playerId, Vec2 direction) {
    BattlePlayerView* hero = getPlayerView(playerId);
    QK_ASSERT(hero, "no local player view");
    if (!hero) return std::nullopt;

    // The pose must be set before getArenaAim, which reads the muzzle from the figure as it now
    // stands.
    hero->setLocalRotation(direction);
    Vec2 muzzle;
    Vec2 barrel;
    hero->getArenaAim(muzzle, barrel);
    const Shot shot{toFix16(muzzle), toFix16(barrel)};
    // A partner's shot ends here, because aimDir, the debug layer and the line belong to the local
    // player.
    if (playerId != getOwnId()) return shot;

    aimDir = direction;
    if (debugLayer) {
        debugLayer->aimStart = shot.start;
        debugLayer->aimDir = shot.dir;
    }
    drawAimTrace(shot);
    return shot;
}

void BattleWindow::drawAimTrace(const Shot& shot) {
    const BattlePlayer* self = getSelfPlayer();
    if (!self || !aimCurve) return hideAim();

    // From the far end, so that the line's pattern begins there.
    const std::vector<QKVec2<Fix16>> trace = self->getAimTrace(shot.start, shot.dir);
    TexturedCurve::Polyline line;
    std::transform(trace.rbegin(), trace.rend(), std::back_inserter(line), toPoints);
    aimCurve->reinit(line);
    aimCurve->setVisible(true);

    // An earlier trace may have had more bounces, so all dots are hidden before the needed ones
    // are shown.
    for (Sprite* dot : aimDots) dot->setVisible(false);
    // The two ends of the line are no bounces: four points give dots at points 1 and 2. Adding 2
    // on the left keeps the unsigned size from wrapping around for a line of fewer than two
    // points.
    for (size_t bounce = 0; bounce + 2 < line.size(); ++bounce) {
        if (bounce == aimDots.size()) {
            Sprite* dot = SpriteFactory::crSprite(Screens::atlas, "aim_dot.png");
            if (!dot) return;
            // A child of the curve, so hideAim needs to hide only the curve.
            aimCurve->addChild(dot);
            aimDots.pushBack(dot);
        }
        aimDots.at(bounce)->setPosition(line[bounce + 1]);
        aimDots.at(bounce)->setVisible(true);
    }
}

void BattleWindow::hideAim() {
    if (aimCurve) aimCurve->setVisible(false);
}

// Requests

void BattleWindow::shoot(int playerId, Vec2 direction) {
    if (const std::optional<Shot> shot = aimTo(playerId, direction)) attack(playerId, *shot);
}

void BattleWindow::attack(int playerId, const Shot& shot) {
    // onTouchEnded and makeRandomShoot get here only after finding a player through the battle, so
    // the pointer is not null.
    battle->attack(playerId, shot.start, shot.dir);
    if (playerId != getOwnId()) return;
    actionTimer.startWithCustomDuration(ACTION_LOCK);
    aimDir.reset();
    hideAim();
}

void BattleWindow::playerAttack(int playerId) {
    if (playerId != getOwnId()) return;
    // The model has played the shot, so the next request need not wait for the timer.
    releaseActionLock();
    hideAim();
}

void BattleWindow::onAbil(Node*) {
    const BattlePlayer* self = getSelfPlayer();
    // Shots and the ability share one lock, so neither can be requested while the other is on its
    // way.
    if (self && self->canAbil() && !isActionLocked()) {
        battle->abil(AbilSlot::Primary);
        actionTimer.startWithCustomDuration(ACTION_LOCK);
    }
    // Ends the pause that checkAbilTutor made. It stands outside the check above, so a press that
    // casts nothing still resumes the battle.
    if (battle && BeginnerTutorial::step() == BeginnerTutorial::endingFirstBattle) battle->setPaused(false);
}

// This chance is not the battle's: only the command that comes of it is played.
void BattleWindow::makeRandomShoot(int playerId) {
    const BattlePlayer* player = getPlayer(playerId);
    if (!player) return;

    Vec2 target;
    const EntityTable<BattleMob>& mobs = getModel()->mobsManager->getMobs();
    if (mobs.empty()) {
        const float width = getArenaSize().x;
        // With no mobs the target is a random point along the width, at a height of half the
        // width. In an arena 7 wide, a roll of 5000 gives (3.5, 3.5).
        target = {width * static_cast<float>(lrand48() % 10000) / 10000, width / 2};
    } else {
        const BattleMob* mob = mobs.begin()[lrand48() % static_cast<long>(mobs.size())].second;
        target = toVec2(mob->body->getCenter());
    }
    // The player's position is just his x, and his y counts as 0. From x = 2, a mob at (5, 4)
    // gives (3, 4), normalized to (0.6, 0.8).
    shoot(playerId, Vec2(target.x - player->position.toFloat(), target.y).getNormalized());
}
