/*
 * Draws a player: a figure whose body and weapon play on separate tracks, with effects for wounds,
 * death and shots. A check in each frame picks the body's animation from the model, but leaves it
 * alone during a burst, when bulletLaunched drives it. The aim goes from localRotation through a
 * WeaponPose into the time of a frozen weapon animation, and the barrel's bones give it back as
 * points. Changing the body clears both tracks, so holdWeapon has to run again before an aim can
 * show.
 */
#include "Battle/View/BattlePlayerView.h"

#include <utility>

#include "Battle/ClientBattle.h"
#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/View/BattleViewMath.h"
#include "Battle/View/BattleWindow.h"
#include "Battle/View/HeroBar.h"
#include "Battle/View/SkeletonPlay.h"
#include "Battle/View/WeaponPose.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Debug/QKLog.h"
#include "Sound/SoundManager.h"
#include "UI/Screens/Screens.h"
#include "UI/Tutorial/TutorialHints.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "engine/Shapes.h"

using namespace engine;
using namespace BattleViewMath;
using skeleton::SkeletonNode;
using skeleton::TrackEntry;

namespace {

const char* skinOf(Gender gender, bool isUser) {
    // The user's own hero never shares a skin with another player's, even if both have the same
    // gender.
    if (gender == Gender::Girl) return isUser ? "char_2" : "char_4";
    return isUser ? "char_1" : "char_3";
}

}  // namespace

// Life

BattlePlayerView* BattlePlayerView::create(ClientBattle* battle, int playerId) {
    auto* view = new (std::nothrow) BattlePlayerView;
    if (view && view->init(battle, playerId)) return view;
    delete view;
    return nullptr;
}

bool BattlePlayerView::init(ClientBattle* owner, int id) {
    Node::init();
    setAnchorPoint({0.5f, 0.5f});
    playerId = id;
    battle = owner;
    const BattlePlayer* player = getPlayer();
    if (!player) {
        qkAssertFailed(__FILE__, __func__, 56, "player not found");
        return false;
    }
    setContentSize(Size(87, 97) * deviceScale());

    skeleton = SkeletonPlay::createFigure("heroes/character_boy.json", "heroes/character_boy.txt.atlas");
    skeleton->setAnimation(Body, "idle", true);
    // The weapon's track has to exist before initAim, which moves its time to measure the barrel.
    holdWeapon();
    skeleton->setPosition(getAnchorPointInPoints());
    initAim();
    dieEffect = addHiddenEffect("character_die", 21);
    woundEffect = addHiddenEffect("character_wound", 22);

    // A beginner chooses his hero when his first battle has been set up already.
    const UserController* user = UserController::instance();
    const bool isUser = user->uid == playerId;
    const bool isBeginner = isUser && user->tutorialController->isGroupActive(BeginnerTutorial::group);
    gender = isBeginner ? user->gender : static_cast<Gender>(player->info.gender);
    skeleton->setSkin(skinOf(gender, isUser));
    addChild(skeleton);

    player->context.notifier.addObserver<BattleModelProtocol>(this);
    if (battle->getSelfPlayer() == player) addHeroBar(*player);
    if (isUser) addReloadRing();

    // After a rebuild he may be in the middle of anything.
    updateReloading();
    updatePosition();
    updateRotation();
    updateAlive();
    if (player->dead) {
        if (TrackEntry* entry = dieEffect->setAnimation(0, "die", false)) entry->trackTime = 1000;  // long over
        dieEffect->setVisible(true);
        // A step of zero seconds applies the track time at once, so a player who is dead already
        // isn't seen dying again.
        dieEffect->update(0);
    }
    // Only the id counts here, as playerDash reads both ends of the dash from the model.
    if (player->isDashing()) playerDash(playerId, player->getDashTo(), 0);

    // The cast picks the overload that takes the frame's time.
    const auto everyFrame = static_cast<void (BattlePlayerView::*)(float)>(&BattlePlayerView::updateReloading);
    QKSingleton<QKCallManager>::instance()->scheduleEveryFrame(QKFuncCreate(this, everyFrame));
    return true;
}

SkeletonNode* BattlePlayerView::addHiddenEffect(const std::string& name, int z) {
    SkeletonNode* effect = SkeletonPlay::createEffect(name);
    effect->setPosition(getAnchorPointInPoints());
    effect->setVisible(false);
    addChild(effect, z);
    return effect;
}

void BattlePlayerView::addHeroBar(const BattlePlayer& player) {
    heroBar = HeroBar::create();
    if (!heroBar) return;
    heroBar->setPosition(getContentSize().width / 2, -50 * deviceScale());
    addChild(heroBar);
    heroBar->setHp(player.hp, player.getMaxHealth());
}

void BattlePlayerView::addReloadRing() {
    Sprite* ring = SpriteFactory::crSprite(Screens::atlas, "reload_2.png");
    Sprite* rim = SpriteFactory::crSprite(Screens::atlas, "reload_1.png");
    // Both sprites must be there before either is kept, so updateReloading need test only
    // reloadProgress.
    if (!ring || !rim) return;
    reloadProgress = ProgressTimer::create(ring);
    reloadBack = rim;
    for (Node* node : std::initializer_list<Node*>{reloadProgress, reloadBack}) {
        node->setPosition(getAnchorPointInPoints() + Vec2(0, 180 * deviceScale()));
        addChild(node);
    }
}

BattlePlayer* BattlePlayerView::getPlayer() const { return battle ? battle->getModel().getPlayer(playerId) : nullptr; }

void BattlePlayerView::battleDestructing() {
    // The battle is forgotten before the window removes us, so getPlayer gives null from then on.
    // The removal comes last, as the window may let go of this view.
    BattleWindow* window = std::exchange(battle, nullptr)->getWindow();
    if (window) window->removePlayer(this);
}

// Body

void BattlePlayerView::updateReloading(float /*dt*/) { updateReloading(); }

// The animation is worked out from the model's state and not from events, so a view built in the
// middle of a dash or a reload catches up by itself.
void BattlePlayerView::updateReloading() {
    const BattlePlayer* player = getPlayer();
    if (!player) return;

    const bool charging = player->isCharging();
    if (reloadProgress) {
        reloadProgress->setVisible(charging);
        reloadBack->setVisible(charging);
        // The ring shows what is left: 0.25 of the charging time gives 25 percent, and it empties
        // towards the end.
        if (charging) reloadProgress->setPercentage(player->getChargingLeftNormalised().toFloat() * 100);
    }
    if (player->getPerformedBullets() != 0) return;  // during a burst the shots move him

    const bool dashing = player->isDashing();
    // A dash takes precedence over a reload if both go on at once.
    const std::string wanted = dashing ? getRunAnimName() : charging ? getRechargeAnimName() : "idle";
    const TrackEntry* current = skeleton->getCurrent(Body);
    // Without this the animation would start anew in every frame and never get past its first
    // pose.
    if (current && current->name == wanted) return;

    resetPose();
    TrackEntry* entry = skeleton->setAnimation(Body, wanted, true);
    if (entry && dashing) entry->timeScale = BattleSettings::instance()->getDashAnimScale();
    // During a dash or a reload the weapon's track stays empty, so the body's animation alone
    // poses the figure.
    if (!dashing && !charging) holdWeapon();
}

void BattlePlayerView::resetPose() {
    skeleton->clearTracks();
    // Clearing the tracks leaves the bones as they were last posed, so without this parts of the
    // old animation would linger in the next one.
    skeleton->setToSetupPose();
}

// A negative scale mirrors the figure, which is drawn looking right.
void BattlePlayerView::face(bool left) { skeleton->setScaleX(left ? -deviceScale() : deviceScale()); }

void BattlePlayerView::playerMoved(int id) {
    if (id == playerId) updatePosition();
}

void BattlePlayerView::updatePosition() {
    const BattlePlayer* player = getPlayer();
    if (!player) return qkAssertFailed(__FILE__, __func__, 217, "no player for id " + std::to_string(playerId));

    const Vec2 place = toPoints({player->position, 0});
    // Without a move the flashes stay and play to their end.
    if (place == getPosition()) return;
    setPosition(place);
    // The flashes are children of our parent and wouldn't move along with him, so they would hang
    // where he stood.
    for (Node* flash : shotEffects) flash->removeFromParent();
    shotEffects.clear();
}

void BattlePlayerView::playerDash(int id, Fix16 /*target*/, int /*durationMs*/) {
    if (id != playerId) return;
    const BattlePlayer* player = getPlayer();
    if (!player) return qkAssertFailed(__FILE__, __func__, 205, "no player for id " + std::to_string(playerId));
    // From 7 to 3 he looks left, from 3 to 7 right; a dash that ends where it began also turns him
    // left.
    face(player->getDashTo() <= player->getDashFrom());
}

// Health

void BattlePlayerView::playerHpChanged(int id, int hp, int maxHp) {
    // A player without a hero bar shows no wounds either, because the return comes before the
    // effect.
    if (id != playerId || !heroBar) return;
    heroBar->setHp(hp, maxHp);
    // The new value is stored whether it rose or fell: from 80 to 65 shows a wound, then 65 to 70
    // doesn't, but a later 68 does, being compared with 70.
    if (hp >= std::exchange(lastHp, hp)) return;

    const TrackEntry* wound = woundEffect->getCurrent(0);
    if (wound && wound->trackTime <= wound->duration) return;  // the last one still shows
    woundEffect->setVisible(true);
    woundEffect->setAnimation(0, "wound_1", false);
}

void BattlePlayerView::playerDied(int id) {
    if (id != playerId) return;
    dieEffect->setAnimation(0, "die", false);
    dieEffect->setVisible(true);
    updateAlive();
}

void BattlePlayerView::playerRised(int id) {
    if (id != playerId) return;
    // The effect has been visible since the death, so only its animation changes.
    dieEffect->setAnimation(0, "resurrect", false);
    updateAlive();
}

void BattlePlayerView::updateAlive() {
    const BattlePlayer* player = getPlayer();
    if (!player) return;
    // The figure follows the model's flag, which makes this right after a rebuild as well as after
    // an event. The death effect is a separate child and stays in view.
    skeleton->setVisible(!player->dead);
    if (heroBar) heroBar->setVisible(!player->dead);
}

// Weapon

void BattlePlayerView::holdWeapon() {
    // With a time scale of 0 the animation doesn't run by itself: its track time serves as the
    // aim, and updateRotation sets it.
    if (TrackEntry* entry = skeleton->setAnimation(Weapon, "rotate_weapon", true)) entry->timeScale = 0;
}

void BattlePlayerView::initAim() {
    TrackEntry* weapon = skeleton->getCurrent(Weapon);
    const std::optional<Barrel> level = poseBarrel(__func__, 238);
    if (!level) return;
    // The track stands at its start here, which gives one limit of the barrel's angle; the other
    // is measured at lastTime. If a bone is missing, the limit keeps the value it had.
    minWeaponAngle = level->angle();

    if (weapon) weapon->trackTime = WeaponPose::lastTime;
    // This leaves the weapon at the far end of its animation, until updateRotation in init gives
    // it the real aim.
    if (const std::optional<Barrel> raised = poseBarrel(__func__, 252)) maxWeaponAngle = raised->angle();
}

// Bones lie where the last update left them, so the figure first takes the times that were written since.
std::optional<BattlePlayerView::Barrel> BattlePlayerView::poseBarrel(const char* function, int line) const {
    skeleton->update(0);
    const skeleton::Bone* start = skeleton->findBone("JNT_weapon_start");
    const skeleton::Bone* end = skeleton->findBone("JNT_weapon_end");
    if (start && end) return Barrel{{start->worldX, start->worldY}, {end->worldX, end->worldY}};
    // The report bears the caller's function and line: for 238, a missing start bone gives 238 and
    // a missing end bone 240.
    qkAssertFailed(__FILE__, function, start ? line + 2 : line, start ? "endBone not found" : "startBone not found");
    return std::nullopt;
}

void BattlePlayerView::setLocalRotation(Vec2 direction) {
    localRotation = direction;
    updateRotation();
}

void BattlePlayerView::updateRotation() {
    const WeaponPose pose = WeaponPose::forAim(localRotation, minWeaponAngle, maxWeaponAngle);
    face(pose.mirrored);
    // While he dashes or reloads there is no weapon track, so an aim then only turns the figure.
    if (TrackEntry* weapon = skeleton->getCurrent(Weapon)) weapon->trackTime = pose.trackTime;
}

void BattlePlayerView::getLocalAim(Vec2& start, Vec2& end) const {
    const std::optional<Barrel> barrel = poseBarrel(__func__, 400);
    // Both outputs stay as the caller set them if a bone is missing.
    if (!barrel) return;
    // Bones are in the skeleton's own space; the way through world space takes in its position,
    // its scale and the mirroring by face.
    start = convertToNodeSpace(skeleton->convertToWorldSpace(barrel->start));
    end = convertToNodeSpace(skeleton->convertToWorldSpace(barrel->end));
}

void BattlePlayerView::getArenaAim(Vec2& position, Vec2& direction) const {
    Vec2 start, end;
    getLocalAim(start, end);
    const Vec2 muzzle = convertToWorldSpace(end);
    // The result is in cells: with cells of 50 points, a muzzle at x = 150 in the parent gives 3.
    position = (getParent() ? getParent()->convertToNodeSpace(muzzle) : muzzle) / cellSize();
    direction = (end - start).getNormalized();
}

// Shots

void BattlePlayerView::bulletLaunched(int /*bulletId*/, int id) {
    const BattlePlayer* player = id == playerId ? getPlayer() : nullptr;
    if (!player) return;

    // A partner has aimed on his own device: here only the model knows where.
    const bool moreFollow = player->getPerformedBullets() != 0;
    // A level direction counts as not aimed, since the end of each burst leaves one.
    const bool aimedHere = !std::isnan(localRotation.x) && !std::isnan(localRotation.y) && localRotation.y != 0;
    if (moreFollow && !aimedHere) setLocalRotation(toVec2(player->getAimDir()));

    // The check comes before the reset, so a figure that lacks the animation keeps its tracks.
    if (!skeleton->findAnimation("shoot")) return qkAssertFailed(__FILE__, __func__, 329, "animation not found");
    resetPose();
    holdWeapon();
    SkeletonPlay::playThenIdle(skeleton, "shoot", "idle");
    // holdWeapon has started the weapon's track anew, so the aim must be written again. The flash
    // comes after it because it is placed by the barrel's pose.
    updateRotation();
    showMuzzleFlash();

    // After the last shot the weapon is levelled but he keeps his side: (-0.4, 0.9) becomes (-1,
    // 0). Done before the flash, this would turn the flash level too.
    if (!moreFollow) setLocalRotation({localRotation.x < 0 ? -1.f : 1.f, 0});
    SoundManager::instance()->playEffect("zombie_shoot_v1", false, false);
}

void BattlePlayerView::showMuzzleFlash() {
    Vec2 start, end;
    getLocalAim(start, end);
    SkeletonNode* flash = SkeletonPlay::playAndRemove(SkeletonPlay::createEffect("skeleton"), "shot");
    if (!flash || !getParent()) return;

    // The barrel's end is measured from the view's lower left corner, but the position is that of
    // its anchor. At (300, 100) with the anchor at (40, 50), an end at (70, 60) gives (330, 110).
    flash->setPosition(end + getPosition() - getAnchorPointInPoints());
    // The angle comes in radians, counted against the clock: an aim 30 degrees upwards gives a
    // rotation of 330.
    flash->setRotation(360 - (end - start).getAngle() * 57.29578f);  // nodes turn clockwise
    getParent()->addChild(flash, 60);

    while (!shotEffects.empty() && !shotEffects.at(0)->getParent()) shotEffects.erase(0);  // those have played
    // The list lets updatePosition remove the flashes that still play when he moves.
    shotEffects.pushBack(flash);
}
