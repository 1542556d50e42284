/*
 * Redraws a battle model on a debug node from scratch in each update: the physics shapes first,
 * then launch points, the grid, bullets and mobs, so that what comes later lies on top. Positions
 * stay in the model's units, and the node's own scale brings them to the screen. Mob ids are
 * labels from a pool, which update rewinds and getLabel hands out again. A model has to go through
 * setDebugDraw before its first update, since that also tells its physics where to draw.
 */
#include "UI/Dev/BattleDebugDraw.h"

#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Bullets/BattleBulletsManager.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Physics/BattlePhysics.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/View/BattleViewMath.h"
#include "Battle/View/HealthBars.h"
#include "UI/Dev/Box2dDebugDraw.h"
#include "UIExtensions/Fonts.h"

using namespace engine;
using BattleViewMath::toVec2;

namespace {

constexpr Color4F green{0.3f, 1, 0.3f, 1};
constexpr Color4F blue{0.3f, 0.3f, 1, 1};
constexpr Color4F gridColor{0.3f, 1, 0.3f, 0.25f};
constexpr Color4F healthColor{1, 0.3f, 0.3f, 1};
constexpr Color4F inspiredColor{1, 1, 0, 1};
constexpr Color4F strongSideColor{0, 0, 1, 1};
constexpr Color4F weakSideColor{1, 0, 0, 1};
constexpr Color4F poisonColor{90 / 255.f, 0, 157 / 255.f, 1};
constexpr float dotRadius = 0.1f;

Color4F colorOf(MobKind kind) {
    switch (kind) {
        case MobKind::SOLDIER:
            return {0.5f, 0.5f, 0.5f, 1};
        case MobKind::SHOOTER:
            return {0.8f, 0.2f, 0.2f, 1};
        case MobKind::HEALER:
            return {0.2f, 0.8f, 0.2f, 1};
        default:
            return {};
    }
}

// The mob's cells, shrunk about their middle.
Rect rectOf(const BattleMob& mob, float scale) {
    // The size shrinks while the centre stays: a body of 2 x 2 cells around (5, 5) at scale 0.8
    // gives a size of 1.6 and an origin of (4.2, 4.2).
    const Vec2 size = toVec2(mob.body->getSize()) * scale;
    return {toVec2(mob.body->getCenter()) - size / 2, {size.x, size.y}};
}

}  // namespace

BattleDebugDraw::BattleDebugDraw() = default;

BattleDebugDraw::~BattleDebugDraw() { dropLabels(); }

void BattleDebugDraw::setDebugDraw(BattleModel& model, Box2dDebugDraw* node) {
    // Goes first, because the pooled labels hang on the former node, and getLabel would hand them
    // out again without moving them to the new one.
    dropLabels();
    draw = node;
    labelsParent = node;
    // Lets the labels fade with the node, as the drawn shapes do through the opacity worked into
    // their colours.
    if (labelsParent) labelsParent->setCascadeOpacityEnabled(true);
    model.physics->setDebugDraw(node);
}

void BattleDebugDraw::update(BattleModel& model) {
    if (!draw) return;
    draw->Clear();
    // The physics calls the node's polygon methods itself, and these look at this flag, so it must
    // be set before debugDraw.
    draw->drawingEnabled = enabled;
    // Comes before the early return: the labels are children, which Clear() leaves alone, and they
    // would stay on the screen after switching off.
    resetLabels();
    if (!enabled) return;

    model.physics->debugDraw();
    drawPlayers(model);
    drawGrid(model.arenaCellsSize());
    for (const auto& [id, bullet] : model.bulletsManager->getBullets()) {
        draw->disc(toVec2(bullet->getPosition()), dotRadius * BATTLE_CELL_SIZE.toFloat(), green);
    }
    for (const auto& [id, mob] : model.mobsManager->getMobs()) {
        if (!mob->hidden) drawMob(*mob);
    }
}

void BattleDebugDraw::drawPlayers(const BattleModel& model) {
    // First by the order of the table, so green does not tell who the local player is.
    Color4F color = green;  // the first one's
    for (const auto& [id, player] : model.getPlayers()) {
        draw->circle(toVec2(player->getBulletLaunchPos()), dotRadius, color);
        color = blue;
    }
}

void BattleDebugDraw::drawGrid(QKVec2<int> cells) {
    // Inner lines alone, without the border: 3 x 2 cells give vertical lines at x = 1 and 2 and a
    // horizontal one at y = 1.
    for (int x = 1; x < cells.x; ++x) draw->segment(toVec2({x, 0}), toVec2({x, cells.y}), gridColor);
    for (int y = 1; y < cells.y; ++y) draw->segment(toVec2({0, y}), toVec2({cells.x, y}), gridColor);
}

void BattleDebugDraw::drawMob(const BattleMob& mob) {
    const Vec2 center = toVec2(mob.body->getCenter());
    const Rect rect = rectOf(mob, 0.8f);
    // Just the width counts. For a body 2 cells wide the disc has a radius of 0.8, the inspired
    // ring 0.88 and the poison ring 0.45; that last one lies inside the disc and so must be drawn
    // after it.
    const float radius = rect.size.width / 2;
    draw->disc(center, radius, colorOf(mob.article.kind));
    if (mob.isInspired()) draw->circle(center, radius * 1.1f, inspiredColor);

    const float health = HealthBars::fraction(mob.stats.hp, mob.stats.getStats().maxHp);
    // A bar along the bottom edge, growing from the left: 1.6 wide at a quarter of the health, it
    // is 0.4 long.
    draw->segment(rect.origin, rect.origin + Vec2(rect.size.width * health, 0), healthColor);
    placeLabel(std::to_string(mob.id), mob.body->getCenter());

    drawDefences(mob);
    if (mob.stats.hasPoisonModifier()) draw->circle(center, rectOf(mob, 0.9f).size.width / 4, poisonColor);
}

void BattleDebugDraw::drawDefences(const BattleMob& mob) {
    // The sign picks the colour, strong above zero and weak below it; a side with no defence gets
    // no line.
    const auto drawSide = [&](Side side, Vec2 from, Vec2 to) {
        const int defence = mob.stats.getDefence(side);
        if (defence != 0) draw->segment(from, to, defence > 0 ? strongSideColor : weakSideColor);
    };
    // At 0.9 the sides of a square mob stay just outside its disc and its inspired ring.
    const Rect rect = rectOf(mob, 0.9f);
    const float left = rect.getMinX(), right = rect.getMaxX(), bottom = rect.getMinY(), top = rect.getMaxY();
    drawSide(Side::LEFT, {left, bottom}, {left, top});
    drawSide(Side::RIGHT, {right, bottom}, {right, top});
    drawSide(Side::TOP, {left, top}, {right, top});
    drawSide(Side::DOWN, {left, bottom}, {right, bottom});
}

// Labels

Label* BattleDebugDraw::getLabel() {
    // With the whole pool in use this index is one past the end, and the null got there is the cue
    // to make another label.
    Label* label = labels.at(labelsInUse);
    if (!label) {
        label = Label::create(FONT_RUBCB_58, "");
        // Returns before the count goes up, so the count and the pool stay in step.
        if (!label) return nullptr;
        label->setScale(1 / labelsParent->getScale());  // its letters keep their size
        label->enableOutline({0, 0, 0, 255});
        labelsParent->addChild(label);
        labels.pushBack(label);
    }
    ++labelsInUse;
    label->setVisible(true);
    return label;
}

void BattleDebugDraw::placeLabel(const std::string& text, QKVec2<Fix16> position) {
    Label* label = getLabel();
    if (!label) return;
    label->setString(text);
    label->setPosition(toVec2(position));
}

void BattleDebugDraw::resetLabels() {
    labelsInUse = 0;
    // Hidden, not removed, so that the next frame can reuse them. Those that getLabel does not
    // take again stay hidden, and so the id of a mob that is gone disappears.
    for (Label* label : labels) label->setVisible(false);
}

void BattleDebugDraw::dropLabels() {
    for (Label* label : labels) label->removeFromParent();
    labels.clear();
    labelsInUse = 0;
}
