/*
 * Keeps the nodes on screen in step with the battle model. The check methods walk the model's
 * tables and create a view where an id has none, so calling them again makes no doubles; adopt
 * hands a new view to the arena and to the table of its kind, and dismiss undoes both. Bullets
 * have no views but borrow sprites from a pool that is dealt out anew on each update. Effects lie
 * in a layer of their own, whose children move by one cell when a turn ends or is taken back.
 */
#include <algorithm>
#include <limits>

#include "Battle/ClientBattle.h"
#include "Battle/Model/Activators/BattleActivator.h"
#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/Bullets/BattleBullet.h"
#include "Battle/Model/Bullets/BattleBulletsManager.h"
#include "Battle/Model/Mobs/BattleMob.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/View/BattleActivatorView.h"
#include "Battle/View/BattleMobView.h"
#include "Battle/View/BattlePlayerView.h"
#include "Battle/View/BattleViewMath.h"
#include "Battle/View/BattleWindow.h"
#include "Battle/View/SkeletonPlay.h"
#include "Common/Numbers.h"
#include "Sound/SoundManager.h"
#include "UI/Dev/BattleDebugLayer.h"
#include "UI/Screens/Screens.h"
#include "UI/Tutorial/TutorialHints.h"
#include "UIExtensions/RenderGrouppable/RenderGrouppableControllerNode.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"

using namespace engine;
using namespace BattleViewMath;

namespace {

// A new view comes with a reference of its maker's; afterwards only the arena and the table hold it.
template <class View>
void adopt(View* view, int id, RefMap<int, View>& views, Node* arena) {
    if (!view) return;
    arena->addChild(view);
    views.insert(id, view);
    view->release();
}

template <class View>
void dismiss(View* view, int id, RefMap<int, View>& views) {
    // Once the table lets go, the arena may hold the last reference. This one keeps the view alive
    // until removeFromParent has returned.
    const RefPtr<View> held(view);
    views.erase(id);
    view->removeFromParent();
}

// The lower an effect stands, the further in front it is drawn: y 60 gives -60, which lies over
// the -120 of y 120. toInt clamps the depth of an effect that is too far off for an int.
int depthOf(const Node* effect) { return toInt(-effect->getPositionY()); }

}  // namespace

// The views of the old model have left with it. The new one has caught up with the battle unseen.
void BattleWindow::modelSwitched(BattleModel* model) {
    if (debugLayer) debugLayer->modelSwitched(model);
    model->context.notifier.addObserver<BattleModelProtocol>(this);
    // We were not observing while the new model caught up, so its tables are compared in full.
    checkMobs();
    checkActivators();
    checkPlayers();
    updateWaveCounter();
    if (aimDir && canAttack()) {
        aimTo(getOwnId(), *aimDir);
    } else {
        hideAim();
    }
    checkResurrection();
}

// Views

void BattleWindow::checkPlayers() {
    if (!battle || BeginnerTutorial::step() == BeginnerTutorial::choosingHero) return;
    for (const auto& [playerId, player] : getModel()->getPlayers()) {
        if (playerViews.at(playerId)) continue;
        BattlePlayerView* view = BattlePlayerView::create(battle, playerId);
        QK_ASSERT(view, "fail to create player view");
        if (view) view->setLocalZOrder(Players);
        adopt(view, playerId, playerViews, arena);
    }
}

void BattleWindow::checkMobs() {
    if (!battle) return;
    const EntityTable<BattleMob> mobs = getModel()->mobsManager->getMobs();
    for (const auto& [mobId, mob] : mobs) {
        if (!mob->alive || mobViews.at(mobId)) continue;
        BattleMobView* view = BattleMobView::create(battle, mobId, renderGroupNode->getController());
        QK_ASSERT(view, "fail to create mob view");
        adopt(view, mobId, mobViews, arena);
    }
}

void BattleWindow::checkActivators() {
    if (!battle) return;
    const EntityTable<BattleActivator> activators = getModel()->activatorsManager->getActivators();
    for (const auto& [activatorId, activator] : activators) {
        // Tested afresh on each call: an activator that was hidden gets its view at the first
        // check after it appears.
        if (activator->hidden || activator->article.skin.empty() || activatorViews.at(activatorId)) continue;
        BattleActivatorView* view = BattleActivatorView::create(battle, activatorId, renderGroupNode->getController());
        QK_ASSERT(view, "fail to create activator view");
        adopt(view, activatorId, activatorViews, arena);
    }
}

void BattleWindow::removePlayer(BattlePlayerView* view) { dismiss(view, view->getPlayerId(), playerViews); }

void BattleWindow::removeMob(BattleMobView* view) { dismiss(view, view->getMobId(), mobViews); }

void BattleWindow::removeActivator(BattleActivatorView* view) { dismiss(view, view->getActivatorId(), activatorViews); }

void BattleWindow::recreateMobs() {
    // removeMob would erase from the table that this loop walks, so the table is cleared
    // afterwards. checkMobs then makes views for living mobs only.
    for (const auto& [mobId, view] : mobViews) view->removeFromParent();
    mobViews.clear();
    checkMobs();
}

// Bullets

void BattleWindow::updateBullets() {
    if (!battle) return;
    const EntityTable<BattleBullet>& bullets = getModel()->bulletsManager->getBullets();
    // The pool grows but never shrinks here: with 3 sprites and 5 bullets, 2 are added. When 2
    // bullets are left, the last loop hides the other 3.
    while (bulletSprites.size() < bullets.size()) {
        Sprite* sprite = SpriteFactory::crSprite(Screens::atlas, "bullet.png");
        // Without a sprite the pool can't grow, and this loop would never end.
        if (!sprite) return;
        arena->addChild(sprite, Bullets);
        bulletSprites.pushBack(sprite);
    }

    size_t used = 0;
    for (const auto& [bulletId, bullet] : bullets) {
        // A sprite serves whichever bullet has its place in the table now, so position, rotation
        // and picture are all set again.
        Sprite* sprite = bulletSprites.at(used++);
        sprite->setPosition(toPoints(bullet->getPosition()));
        sprite->setRotation(bulletRotation(bullet->getRotation()));
        sprite->setVisible(true);
        SpriteFrame* frame = SpriteFactory::instance()->getSpriteFrame(Screens::atlas, getImageForBullet(bullet));
        if (frame && !sprite->isFrameDisplayed(frame)) sprite->setSpriteFrame(frame);
    }
    while (used < bulletSprites.size()) bulletSprites.at(used++)->setVisible(false);
}

const std::string& BattleWindow::getImageForBullet(const BattleBullet* bullet) {
    BulletLook look;
    look.own = bullet->owner == getOwnId();
    look.poisoned = bullet->poison.power != 0;
    look.electric = bullet->electric;
    look.superOverPowered = bullet->isSuperOwerPowered();
    look.overPowered = bullet->isOwerPowered();
    look.additional = bullet->additional;
    return bulletFrameName(look);
}

// Effects

void BattleWindow::playerAbilCasted(int playerId, int) {
    // Any player's cast shows the fire, but only the local player's own frees the lock, and that
    // even without a battle.
    if (battle) showFirewall();
    if (playerId == getOwnId()) releaseActionLock();
}

// Across the row of the lowest mob; out of sight when there is none.
void BattleWindow::showFirewall() {
    // With no visible mob the row stays at this limit, far above the arena. The fire still plays
    // there and removes itself.
    int row = std::numeric_limits<int>::max();
    for (const auto& [mobId, mob] : getModel()->mobsManager->getMobs()) {
        if (!mob->hidden) row = std::min(row, mob->body->getCellRect().y);
    }

    Node* fire = SkeletonPlay::playAndRemove(SkeletonPlay::createEffect("obj_firewall"), "firewall");
    if (!fire) return;
    // The middle of the row: with cells of 100 points, row 3 gives y 350.
    fire->setPosition(Vec2(getArenaSize().x / 2, static_cast<float>(row) + 0.5f) * cellSize());
    addEffect(fire);
    SoundManager::instance()->playEffect("zombie_special_fire_v2", false, false);
}

// The depth is read from the position, so an effect must be placed before it comes here.
void BattleWindow::addEffect(Node* effect) { effectLayer->addChild(effect, depthOf(effect)); }

void BattleWindow::turnFinished(int) { shiftEffectLayer(-cellSize()); }

void BattleWindow::stepBacked() { shiftEffectLayer(cellSize()); }

// What leaves the field or sinks to the heroes' row is only hidden: its own action removes it.
void BattleWindow::shiftEffectLayer(float dy) {
    if (!battle) return;
    const float rows = static_cast<float>(getModel()->arenaCellsSize().y);
    const RefVector<Node> effects = effectLayer->getChildren();
    for (Node* effect : effects) {
        effect->setPositionY(effect->getPositionY() + dy);
        const float row = effect->getPositionY() / cellSize();
        // An effect at 2.5 rows moves to 1.5 and stays visible, and at 0.5 it is hidden. A step
        // back brings it to 1.5 and shows it again.
        effect->setVisible(row > 1 && row < rows);
        effect->setLocalZOrder(depthOf(effect));
    }
}
