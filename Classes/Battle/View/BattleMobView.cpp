/*
 * Shows one mob of the battle's model: its figure, its health, and the effects and sounds of what
 * befalls it. init copies the mob's looks and subscribes to the notices of the model and of the
 * mob; the mob's callbacks compare the id first, and where they need the current state they read
 * it back through getMob. Death takes two steps: mobDead plays the last animation with smoke and
 * then hides the view, while mobDestroy has the window remove it.
 */
#include "Battle/View/BattleMobView.h"

#include <cmath>

#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Mobs/BattleMob.h"
#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/View/BattleViewMath.h"
#include "Battle/View/BattleWindow.h"
#include "Battle/View/HealthBars.h"
#include "Battle/View/SkeletonPlay.h"
#include "QK/Debug/QKLog.h"
#include "Sound/SoundManager.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Fonts.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "engine/Actions.h"

using namespace engine;
using namespace BattleViewMath;
using skeleton::SkeletonNode;

namespace {

void playHitSound() { SoundManager::instance()->playEffect("zombie_damage_v2_shorter_quieter", false, false); }

}  // namespace

// Life

BattleMobView* BattleMobView::create(ClientBattle* battle, int mobId, RenderGrouppableController* controller) {
    auto* view = new (std::nothrow) BattleMobView;
    if (view && view->init(battle, mobId, controller)) return view;
    delete view;
    return nullptr;
}

bool BattleMobView::init(ClientBattle* battle, int id, RenderGrouppableController* controller) {
    // getMob finds the mob through the battle, so this must come before it.
    bind(battle, controller);
    mobId = id;
    const BattleMob* mob = getMob();
    QK_ASSERT(mob, "no mob for id " << mobId);
    if (!mob) return false;
    sizeInCells = {mob->article.width, mob->article.height};
    mobSkin = mob->article.getSkin();
    QK_ASSERT(mobSkin.id != 0, "no skin");
    if (mobSkin.id == 0) return false;

    addFigure(*mob->body, "mobs/" + mobSkin.skeleton, "mobs/" + mobSkin.atlas, mobSkin.skin, mobSkin.animIdle, Mob);
    skeletonNode->setEventListener([this](skeleton::TrackEntry*, const std::string& event) { spineEvent(event); });
    // The failing checks return before this point, so a view that create deletes has never been
    // registered with the notifier.
    mob->context.notifier.addObserver<BattleModelProtocol>(this);
    mob->context.notifier.addObserver<BattleMobProtocol>(this);

    // The bar is centred by the content size that addFigure has set, and updateHp needs the bar
    // and the label to be there.
    addHealthBar();
    updateHp();
    updatePosition();
    if (mob->hidden) setVisible(false);  // a big one that was pushed out at the top still has its centre on the field
    return true;
}

BattleMob* BattleMobView::getMob() const {
    // The mob is looked up by its id at each call, so the view holds no pointer that could outlive
    // it.
    const BattleModel* model = getModel();
    return model ? model->getMob(mobId) : nullptr;
}

void BattleMobView::mobDead(int id) {
    if (id != mobId) return;
    setVisible(true);  // the model has just taken it off the field

    float seconds = playLastAnimation(mobSkin.animDeath);
    // The figure goes when its own animation ends, and the whole view when the longer of the two
    // does: with a death of 1.2 seconds and smoke of 2, the figure vanishes after 1.2 and the view
    // after 2.
    if (seconds > 0) skeletonNode->runAction(Sequence::create({Delay::create(seconds), Hide::create()}));

    SkeletonNode* smoke = SkeletonPlay::createEffect("efx_deathsmoke");
    if (const skeleton::TrackEntry* entry = smoke->setAnimation(0, "idle", false)) {
        smoke->setScale(deviceScale() * static_cast<float>(sizeInCells.x));
        addAtCenter(smoke, Smoke);
        seconds = std::max(seconds, entry->duration);
    }
    SoundManager::instance()->playEffect("zombie_death_v2", false, false);
    hideAfter(seconds);
}

void BattleMobView::mobDestroy(int id) {
    if (id != mobId) return;
    if (BattleWindow* window = getWindow()) window->removeMob(this);
}

void BattleMobView::battleDestructing() {
    if (BattleWindow* window = unbind()) window->removeMob(this);
}

// Place and health

void BattleMobView::mobMoved(int id) {
    if (id == mobId) updatePosition();
}

void BattleMobView::mobHided(int id, bool hidden) {
    if (id == mobId) setVisible(!hidden);
}

void BattleMobView::mobHpChanged(int id) {
    if (id == mobId) updateHp();
}

void BattleMobView::updatePosition() {
    const BattleMob* mob = getMob();
    QK_ASSERT(mob, "no mob for id " << mobId);
    if (mob) placeOver(*mob->body);
}

void BattleMobView::addHealthBar() {
    const bool small = sizeInCells.x == 1;
    const float unit = 2 * deviceScale();  // a point of a small device
    Sprite* hpBarFill = SpriteFactory::crSprite(
        Screens::atlas, small ? "health-bar-small-fill-red.png" : "health-bar-med-fill-red.png");
    // The back is made only if the fill exists, so a bar that is there has both parts.
    hpBarBack = hpBarFill ? Scale9Sprite::create(Screens::atlas, "health-bar-small-bg.png", 0.f) : nullptr;
    if (!hpBarBack) return;

    const Size fillSize = hpBarFill->getContentSize();
    // With a deviceScale of 1 the unit is 2: the back is 4 larger than the fill each way, and the
    // fill stands at 2, 2, which leaves a rim of 2 all round.
    hpBarBack->setContentSize({fillSize.width + std::ceil(2 * unit), fillSize.height + std::ceil(2 * unit)});
    hpBarBack->setPosition(getContentSize().width / 2, 8 * unit);
    addChild(hpBarBack, HealthBar);
    hpBarFill->setAnchorPoint({0, 0});
    hpBarFill->setPosition(std::ceil(unit), std::ceil(unit));
    hpBarBack->addChild(hpBarFill, 10);
    hpBarProgress = {hpBarFill, TextureRectProgressBarHelper::Orientation::Horizontal};

    hpLabel = HealthBars::createNumber(small ? FONT_RUBCB_42 : FONT_RUBCB_68, "1E2F35");
    if (!hpLabel) return;
    const Vec2 barEnd(hpBarBack->getBoundingBox().getMaxX(), 0);
    hpLabel->setAnchorPoint({1, 0});
    // The anchor is the number's lower right corner. For a mob one cell wide it lies 2 units
    // beyond the bar's end and 2 below the view's bottom edge; for a wider one 2 units inside and
    // 3 above.
    hpLabel->setPosition(barEnd + (small ? Vec2(2, -2) : Vec2(-2, 3)) * unit);
    addChild(hpLabel, HealthNumber);
}

void BattleMobView::updateHp() {
    const BattleMob* mob = getMob();
    if (!mob) return;
    const int hp = mob->stats.hp;
    hpBarProgress.setProgress(HealthBars::fraction(hp, mob->stats.getStats().maxHp));
    if (hpBarBack) hpBarBack->setVisible(hp > 0);
    // The label is created only after hpBarBack, so past this check the bar's width can be read
    // below.
    if (!hpLabel) return;
    hpLabel->setVisible(hp > 0);
    HealthBars::showNumber(hpLabel, hp, 0.7f * hpBarBack->getContentSize().width);  // wider, it would hide the mob
}

// Wounds, abilities and effects

void BattleMobView::mobWound(int id) {
    if (id == mobId) playWound();
}

void BattleMobView::playWound() { playThenIdle(mobSkin.animWound); }

void BattleMobView::mobAbilCast(int id) {
    // An empty animation name counts as played, so a mob without one still shows the effects
    // below.
    if (id != mobId || !playThenIdle(mobSkin.animAbil)) return;
    const BattleMob* mob = getMob();
    if (!mob) return;
    if (mob->article.kind == MobKind::HEALER) {
        playEffect("efx_ghost_ability", "ability", Ground);
    } else if (mob->article.kind == MobKind::MINI_BOSS) {
        // The two halves enclose the mob: Ground is 10 and AbilityOverMob 50, with the figure at
        // 30 between them.
        playEffect("efx_zombie_boss_ability", "efx_ability_down", Ground);
        playEffect("efx_zombie_boss_ability", "efx_ability_up", AbilityOverMob);
    }
}

void BattleMobView::mobAffected(int id, const std::string& effect) {
    if (id != mobId) return;
    if (effect == "bullet") {
        playBulletHit();
        playHitSound();
    } else if (effect == "electrobullet") {
        playEffect("lightning_damage", "damage", OverMob);
        playHitSound();
    } else if (effect == "poison") {
        playEffect("poison_damage", "damage", OverMob);
    } else if (effect == "heal") {
        playEffect("ghost_heal", "heal_down", UnderMob);
        playEffect("ghost_heal", "heal_up", OverMob);
    } else if (effect == "inspire") {
        playEffect("efx_ability_enthusiasm", "ability", UnderMob);
    }
}

void BattleMobView::playBulletHit() {
    const BattleMob* mob = getMob();
    SkeletonNode* spark = playEffect("efx_damage", "damage", OverMob);
    if (!mob || !spark) return;
    // This replaces the centre that addAtCenter gave, so the spark shows where the model says the
    // mob was hit.
    spark->setPosition(getAnchorPointInPoints() + toPoints(mob->hitOffset));
    spark->setScale(deviceScale() / 2);
}

bool BattleMobView::playThenIdle(const std::string& animation) {
    const bool known = animation.empty() || SkeletonPlay::playThenIdle(skeletonNode, animation, mobSkin.animIdle);
    QK_ASSERT(known, "animation not found");
    return known;
}

SkeletonNode* BattleMobView::playEffect(const std::string& name, const std::string& animation, Layer layer) {
    SkeletonNode* effect = SkeletonPlay::playAndRemove(SkeletonPlay::createEffect(name), animation);
    if (effect) addAtCenter(effect, layer);
    return effect;
}

// The bone belongs to the arena: it flies on whatever becomes of the mob.
void BattleMobView::spineEvent(const std::string& event) {
    if (event != "boneThrow" || !getParent()) return;
    constexpr float cellsPerSecond = 12;

    SkeletonNode* bone = SkeletonPlay::createEffect("oblects");
    bone->setSkin("bone_1");
    bone->setAnimation(0, "idle", true);
    // The start is in the parent's coordinates, as the bone will be the parent's child.
    const Vec2 start = getPosition() - Vec2(0.3f * cellSize(), 0);
    bone->setPosition(start);
    bone->setVisible(false);  // until it has taken its first pose
    getParent()->addChild(bone, 30);
    // The time grows with the height, so the speed is the same from any row: 6 cells above the
    // bottom edge the bone needs 6 / 12 = 0.5 seconds to reach it. Then it removes itself.
    bone->runAction(
        Sequence::create({Delay::create(0.001f), ToggleVisibility::create(),
                          MoveTo::create(start.y / cellSize() / cellsPerSecond, {start.x, 0}), RemoveSelf::create()}));
}
